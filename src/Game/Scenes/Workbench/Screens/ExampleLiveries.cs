/*
 * Composes car liveries from decals. With puts Tail at the bottom and the caller's decals above
 * it, in the order given, and has DecalPainter draw them for the coupe; WithBanner adds a window
 * layer that is drawn separately. The colours must stay above the decals in the text, because
 * static fields are set from top to bottom and a decal made earlier would get colour zero.
 */
using System.Numerics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Liveries;
using Kestrava.Game.Workshop;
using SkiaSharp;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The livery of the pictures, from the lowest layer to the highest. On the left side of a car, the way to the nose runs to the left.</summary>
static class ExampleLiveries
{
    public static readonly SKColor Cream = new(0xFFF3EDDF), Ink = new(0xFF10182A), Sun = new(0xFFFFB81C), Red = new(0xFFE23A1E);
    public static readonly SKColor[] Kept = [Cream, Ink, Sun, Red, new(0xFF0F8C94), new(0xFF1246A0)];

    /// <summary>
    /// The cream slant covers the ink one of the same size but sits 0.12 further along, which
    /// leaves a strip of ink showing.
    /// </summary>
    public static readonly Decal[] Tail =
    [
        new("slant", PaintSheet.Left, new(2.10f, 0.40f), new(3.2f, 1.9f), Ink), new("slant", PaintSheet.Left, new(2.22f, 0.40f), new(3.2f, 1.9f), Cream),
        new("", PaintSheet.Left, new(1.62f, 0.665f), new(0.10f), Ink) { Text = "MAREA", IsItalic = true },
        new("square", PaintSheet.Rear, new(0, 0.95f), new(1.9f), Cream),
    ];

    public static readonly Decal Shark = new("shark", PaintSheet.Left, new(0.02f, 0.42f), new(0.86f, 0.62f), Cream, -4);
    public static readonly Decal Word = new("", PaintSheet.Left, new(0.04f, 0.42f), new(0.17f), Sun) { Text = "SIDEWAYS", IsItalic = true };

    /// <summary>
    /// The ring follows the disc of the same size, or it would be covered. The digits sit 0.11 to
    /// either side of the centre: -0.09 and 0.13 around 0.02.
    /// </summary>
    public static readonly Decal[] Number =
    [
        new("disc", PaintSheet.Left, new(0.02f, 0.40f), new(0.60f), Cream), new("ring", PaintSheet.Left, new(0.02f, 0.40f), new(0.60f), Ink),
        new("4", PaintSheet.Left, new(-0.09f, 0.40f), new(0.33f), Ink), new("1", PaintSheet.Left, new(0.13f, 0.40f), new(0.33f), Ink),
    ];

    public static readonly Decal[] Banner =
    [
        new("square", PaintSheet.Front, new(0, 0.99f), new(2, 0.40f), Sun),
        new("", PaintSheet.Front, new(0, 0.81f), new(0.1f), Ink) { Text = "ISLAND CUP", IsItalic = true },
    ];

    public static Dress With(params Decal[] more) =>
        new() { Body = ExampleItems.Red, Livery = DecalPainter.Draw(CarContent.Car("coupe"), [.. Tail, .. more]) };

    public static Dress WithBanner() => With() with { WindowLivery = DecalPainter.Draw(CarContent.Car("coupe"), Banner, 1024, goesOn: false) };
}
