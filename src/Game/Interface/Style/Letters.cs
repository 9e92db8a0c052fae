using Kestrava.Engine.Interface;

namespace Kestrava.Game.Interface.Style;

/// <summary>The text styles. Slanted text is for everything that moves: speed, points, countdowns, lap times.</summary>
public static class Letters
{
    const float Leaning = 0.14f; // 8 degrees

    /// <summary>The speed.</summary>
    public static readonly TextStyle Speed = new(84, Weight.Bold, 0.9f, Leaning, -0.02f);

    /// <summary>The name of a place, points.</summary>
    public static readonly TextStyle Hero = new(52, Weight.Bold, 1.12f, Track: -0.02f);

    /// <summary>Titles of screens.</summary>
    public static readonly TextStyle Headline = new(34, Weight.Bold, 1.1f, Track: -0.015f);

    /// <summary>Cars, panels, figures.</summary>
    public static readonly TextStyle Title = new(24, Weight.Bold, 1.06f, Track: -0.01f);

    /// <summary>Rows of menus, large buttons.</summary>
    public static readonly TextStyle Lead = new(18, Weight.SemiBold);

    /// <summary>Most text.</summary>
    public static readonly TextStyle Body = new(15), BodyBold = new(15, Weight.SemiBold);

    /// <summary>Second lines.</summary>
    public static readonly TextStyle Label = new(13), LabelBold = new(13, Weight.SemiBold);

    /// <summary>Units, keys, tags.</summary>
    public static readonly TextStyle Micro = new(11, Weight.SemiBold, Track: 0.05f);

    /// <summary>The slanted version of a style, for values that move.</summary>
    public static TextStyle Running(this TextStyle style) => style with { Lean = Leaning, Wide = MathF.Min(style.Wide, 0.96f) };
}
