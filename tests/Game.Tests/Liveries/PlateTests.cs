/*
 * Checks that text written on a number plate fits it in width and height, whatever its length or
 * script. PlaceOnPlate gives half the plate's size, to which the half size and the outline of the
 * painted text are compared.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.Tests.Liveries;

public sealed class PlateTests
{
    [Theory]
    [InlineData("KV-57X4", 0.5f)]
    [InlineData("AS MUCH AS ONE CAN SAY", 0.85f)]
    [InlineData("مرحبا بكم في جزيرتنا الجميلة", 0.85f)]
    public void Text_of_any_length_fits_on_a_number_plate(string words, float least)
    {
        var plate = VinylPainter.PlaceOnPlate(Vector2.One); // half of it
        var decal = new VinylDecalData
        {
            isText = true, text = words, fontId = VinylPainter.PlateFont, isBold = true, scale = new(VinylSceneController.PlateLetters),
        };
        // The lower limit matters as much as the upper one: long texts must shrink, but still fill
        // 85% of the width.
        Assert.InRange(VinylPainter.HalfSizeOf(decal).X / plate.X, least, 0.95f);
        using var written = VinylPainter.OutlineOf(decal, new());
        // Top is negative above the middle, so the larger of the two is the farthest reach of a
        // letter up or down.
        Assert.True(MathF.Max(-written.TightBounds.Top, written.TightBounds.Bottom) < plate.Y * 0.95f, "Letters hang over the edge");
    }
}
