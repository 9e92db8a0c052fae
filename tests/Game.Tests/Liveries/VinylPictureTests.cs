/*
 * Checks that a picture larger than the limit of 512 is scaled down in proportion, without losing
 * its short side.
 */
using Kestrava.Game.Liveries;
using SkiaSharp;

namespace Kestrava.Game.Tests.Liveries;

public sealed class VinylPictureTests
{
    [Theory]
    [InlineData(2048, 1, 512, 1)]
    [InlineData(1, 2048, 1, 512)]
    [InlineData(2048, 1024, 512, 256)]
    public void A_very_narrow_picture_keeps_at_least_one_pixel_when_scaled_down(int width, int height, int smallWidth, int smallHeight)
    {
        using var picture = new SKBitmap(width, height);
        using var file = picture.Encode(SKEncodedImageFormat.Png, 100);
        // The scale is 512 / 2048 = 1/4, so a side of 1 would become 0.25 and vanish if it were
        // not kept at one pixel.
        var texture = VinylPicture.CreateTextureFromBytes(file.ToArray(), 512);
        Assert.Equal((smallWidth, smallHeight), (texture!.Width, texture.Height));
    }
}
