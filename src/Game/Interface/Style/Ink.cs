using SkiaSharp;

namespace Kestrava.Game.Interface.Style;

/// <summary>
/// The colours of the interface. Ember marks the player and the main action, at most once on a screen. Blue means chosen, green means on, done or
/// rising, red means locked, falling or dangerous.
/// </summary>
public static class Ink
{
    static ColorSheet Sheet => ColorSheet.Instance;

    public static SKColor Primary => Sheet.primary;
    public static SKColor Accent => Sheet.accent;
    public static SKColor Success => Sheet.success;
    public static SKColor Error => Sheet.error;
    public static SKColor Warning => Sheet.warning;
    public static SKColor Gold => Sheet.goldOrange;
    public static SKColor Cash => Sheet.cashGreen;
    public static SKColor Dark => Sheet.dark;
    public static SKColor Light => Sheet.light;

    public static readonly SKColor Ember = new(0xFFFF7438), EmberLight = new(0xFFFF9D5C);
    public static readonly SKColor Steel = new(0xFF232A4A);  // chosen cards
    public static readonly SKColor Night = new(0xFF080A18);  // shade
    public static readonly SKColor Gem = new(0xFF3BA9FF);    // lighter than the sheet's blue, to read at 14 units
    public static readonly SKColor Rising = new(0xFF65E890), Falling = new(0xFFFF7474);

    // letters on glass, and lines between them
    public static SKColor Text => Light;
    public static SKColor Soft => Light.WithAlpha(178);
    public static SKColor Faint => Light.WithAlpha(140); // the faintest that is still readable on a card
    public static SKColor Line => Light.WithAlpha(28);

    /// <summary>Dark or light letters, whichever reads better on a colour.</summary>
    public static SKColor On(SKColor ground) =>
        0.2126f * Linear(ground.Red) + 0.7152f * Linear(ground.Green) + 0.0722f * Linear(ground.Blue) > 0.26f ? Dark : Light;

    public static SKColor Mix(SKColor a, SKColor b, float share) =>
        new(Between(a.Red, b.Red, share), Between(a.Green, b.Green, share), Between(a.Blue, b.Blue, share), Between(a.Alpha, b.Alpha, share));

    static byte Between(byte a, byte b, float share) => (byte)(a + (b - a) * Math.Clamp(share, 0, 1) + 0.5f);
    static float Linear(byte channel) => MathF.Pow(channel / 255f, 2.2f);
}
