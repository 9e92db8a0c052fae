/*
 * Holds the shared palette and turns a car's score into a tier letter with its colour.
 * TierCalculator picks the tier and asks the sheet in ColorSheet.Instance for the colour at each
 * call, so a sheet put in place by Initialize counts from the next call on, while colours handed
 * out earlier stay as they were. A default sheet exists from the start, so reading Instance needs
 * no prior Initialize.
 */
using Kestrava.Game.Economy;
using SkiaSharp;

namespace Kestrava.Game.Interface.Style;

/// <summary>The colours that code anywhere in the game refers to by name. Those that only the interface needs are in <see cref="Ink"/>.</summary>
public sealed class ColorSheet
{
    public static ColorSheet Instance { get; private set; } = new();

    public SKColor primary = new(0xFF2B5CE9), primaryDark = new(0xFF15489A), accent = new(0xFF8AE007), dark = new(0xFF0F1129);
    /// <summary>
    /// The first byte is the opacity: 0x38 is 56 of 255, about 22 percent, and 0x46 is about 27
    /// percent.
    /// </summary>
    public SKColor darkTransparent = new(0x38183057), greyTransparent = new(0x463B3F46), light = new(0xFFF5F7FA);

    public SKColor success = new(0xFF5FE92B), error = new(0xFFE92F2B), warning = new(0xFFD4C717), disabled = new(0xFF222222);

    public SKColor cashGreen = new(0xFF5FE92B), goldOrange = new(0xFFFAAC08), gemBlue = new(0xFF088AE9);

    public SKColor graphGridColor = new(0x8062646F), graphAxisColor = new(0x80BAC0CF);
    public SKColor graphCurrentValueColor = new(0xFFE6E6E6), graphPreviewValueColor = new(0xFF33CC33);

    public SKColor tierFColor = new(0xFF2D2D2D), tierEColor = new(0xFF007ACC), tierDColor = new(0xFFD4AF37), tierCColor = new(0xFF009650);
    public SKColor tierBColor = new(0xFFDC7828), tierAColor = new(0xFFC82828), tierSColor = new(0xFF8C28C8);

    /// <summary>Makes this the sheet in use.</summary>
    public void Initialize() => Instance = this;

    public SKColor GetTierColor(StoreTier tier) => tier switch
    {
        StoreTier.F => tierFColor,
        StoreTier.E => tierEColor,
        StoreTier.D => tierDColor,
        StoreTier.C => tierCColor,
        StoreTier.B => tierBColor,
        StoreTier.A => tierAColor,
        StoreTier.S => tierSColor,
        _ => SKColors.White,
    };
}

/// <summary>Finds the tier for a car's score.</summary>
public static class TierCalculator
{
    public static (string Tier, SKColor Color) CalculateTier(int prValue)
    {
        // The arms are tried from the top, so each needs only its upper limit: 99 gives F, 100
        // gives E, 600 and above give S. Negative scores also give F.
        var tier = prValue switch
        {
            < 100 => StoreTier.F,
            < 200 => StoreTier.E,
            < 300 => StoreTier.D,
            < 400 => StoreTier.C,
            < 500 => StoreTier.B,
            < 600 => StoreTier.A,
            _ => StoreTier.S,
        };
        return (tier.ToString(), ColorSheet.Instance.GetTierColor(tier));
    }
}
