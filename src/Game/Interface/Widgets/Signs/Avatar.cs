using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A player's picture: a helmet in colours of his own, until there is a better one.</summary>
public sealed class Avatar : Graphic, IContent
{
    static readonly uint[] shells = [0xFFF2F4F8, 0xFFFFB02E, 0xFF33C6A4, 0xFFF0546A, 0xFF8F7BFF, 0xFF5BB8FF, 0xFF20242F, 0xFFB8E34B];
    static readonly uint[] grounds = [0xFF2B5CE9, 0xFF23407F, 0xFF0E5A55, 0xFF5A1F43, 0xFF33267A, 0xFF164A78, 0xFF8A5A2B, 0xFF3E5A1C];
    static readonly SKPath helmet = SKPath.ParseSvgPathData("M20 7c8.4 0 13 5.2 13 13.5 0 6.5-1.5 12-4 14.5H11c-2.5-2.5-4-8-4-14.5C7 12.2 11.6 7 20 7z");
    static readonly SKPath stripe = SKPath.ParseSvgPathData("M17.6 7.1L22.4 7.1 23 16 17 16z");
    static readonly SKPath visor = SKPath.ParseSvgPathData("M9 17.5c6-2.2 16-2.2 22 0 1 0 1.5 7.6-.5 8.6-6 2-15 2-21 0-2-1-1.5-8.6-.5-8.6z");
    static readonly SKPath shine = SKPath.ParseSvgPathData("M12 18.6c3-.9 6-1.2 9-1.2l-4 8.8c-2 0-4.2-.3-6-.8-1.2-.8-.8-6.4 1-6.8z");

    /// <summary>The colours follow the name, so a player looks the same to everybody.</summary>
    public string PlayerName = "";
    public bool IsYou;
    public float Size = 44;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        uint seed = 17;
        foreach (char letter in PlayerName) seed = seed * 31 + letter;
        SKColor shell = shells[seed % 8], ground = grounds[(seed * 3 + seed / 8) % 8];
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        pen.Canvas.Save();
        pen.Cut(box, Size * 0.24f);
        pen.Box(box, ground);
        pen.Canvas.Translate(box.Left, box.Top);
        pen.Canvas.Scale(Size / 40);
        pen.Box(SKRect.Create(6, 33, 28, 14), Ink.Mix(shell, Ink.Dark, 0.45f), 8);
        pen.Path(helmet, shell);
        pen.Path(stripe, Ink.Mix(ground, Ink.Light, 0.35f));
        pen.Path(visor, new(0xFF12162B));
        pen.Path(shine, Ink.Light.WithAlpha(60));
        pen.Canvas.Restore();
        if (IsYou) pen.Outline(SKRect.Inflate(box, 2, 2), Ink.Ember, Size * 0.24f + 2, 2);
    }
}
