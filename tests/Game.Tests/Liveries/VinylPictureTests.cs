using Kestrava.Game.Liveries;
using SkiaSharp;

namespace Kestrava.Game.Tests.Liveries;

public sealed class VinylPictureTests
{
    [Theory]
    [InlineData(2048, 1, 512, 1)]
    [InlineData(1, 2048, 1, 512)]
    [InlineData(2048, 1024, 512, 256)]
    public void A_narrow_picture_of_another_player_keeps_a_row_when_it_is_made_smaller(int width, int height, int smallWidth, int smallHeight)
    {
        using var picture = new SKBitmap(width, height);
        using var file = picture.Encode(SKEncodedImageFormat.Png, 100);
        var texture = VinylPicture.CreateTextureFromBytes(file.ToArray(), 512);
        Assert.Equal((smallWidth, smallHeight), (texture!.Width, texture.Height));
    }
}
