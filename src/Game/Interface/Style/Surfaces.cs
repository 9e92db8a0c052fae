using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Game.Interface.Style;

/// <summary>The materials and marks that all screens share, drawn with a <see cref="Pen"/>.</summary>
public static class Surfaces
{
    public const float Tag = 4, Segment = 8, Button = 10, Card = 12, Panel = 14, Dialog = 18; // radii
    public const float Margin = 32, PanelPadding = 20, CardGap = 12;

    const float ThinGlass = 0.62f;   // the thinnest that keeps letters readable in front of a white sky
    const float WithoutBlur = 0.82f;

    /// <summary>Dark glass: the blurred world, a tint, and an edge that catches light from above.</summary>
    public static void Glass(this Pen pen, SKRect box, float radius = Panel, float tint = ThinGlass, SKColor? color = null, bool softer = false,
        bool edge = true)
    {
        bool showsWorld = pen.World(box, radius, softer);
        pen.Box(box, (color ?? Ink.Dark).WithAlpha(Part(showsWorld ? tint : MathF.Max(tint, WithoutBlur))), radius);
        if (edge) pen.Edge(box, radius);
    }

    public static void Edge(this Pen pen, SKRect box, float radius, float strength = 1) =>
        pen.Outline(box, Ink.Light.WithAlpha(Part(0.18f * strength)), Ink.Light.WithAlpha(Part(0.055f * strength)), radius);

    /// <summary>The shadow of a panel that floats over others.</summary>
    public static void FloatingShadow(this Pen pen, SKRect box, float radius, float blur = 24, float drop = 10, float strength = 0.47f) =>
        pen.Shadow(box, Ink.Night.WithAlpha(Part(strength)), radius, blur, drop);

    /// <summary>Marks the focus of keyboard or pad: a light ring with a gap, never only a colour. At the edge of a list the gap is left out.</summary>
    public static void FocusRing(this Pen pen, SKRect box, float radius, float strength = 1)
    {
        if (strength <= 0) return;
        var ring = SKRect.Intersect(SKRect.Inflate(box, 5, 5), SKRect.Inflate(pen.Canvas.LocalClipBounds, -2.5f, -2.5f)); // leaves room for the line itself
        if (!ring.IsEmpty) pen.Outline(ring, Ink.Light.WithAlpha(Part(strength)), radius + 5, 2);
    }

    /// <summary>
    /// Marks the chosen one of several elements: a tick on its corner, which cannot be mistaken for the focus ring. At the edge of a list it
    /// moves inwards.
    /// </summary>
    public static void Chosen(this Pen pen, SKRect box, float strength = 1)
    {
        if (strength <= 0) return;
        float radius = MathF.Min(9, box.Height * 0.2f), inside = radius + 1.5f, over = radius * 0.6f;
        var seen = SKRect.Inflate(pen.Canvas.LocalClipBounds, -1, -1); // the bounds include the pixels of a soft edge
        float x = Math.Clamp(seen.Right - inside, box.Right - inside, box.Right - over), y = Math.Clamp(seen.Top + inside, box.Top + over, box.Top + inside);
        pen.Disc(x, y, radius + 1.5f, Ink.Night.WithAlpha(Part(0.6f * strength)));
        pen.Disc(x, y, radius, Ink.Primary.WithAlpha(Part(strength)));
        pen.Icon(Icons.Check, x, y, radius * 1.3f, Ink.Light.WithAlpha(Part(strength)));
    }

    /// <summary>Shows progress as dashes that fill one after the other.</summary>
    public static void Lane(this Pen pen, float x, float y, float width, float part, SKColor color, float height = 4, float dash = 14, float gap = 4,
        SKColor? empty = null)
    {
        int count = Math.Max(1, (int)MathF.Round((width + gap) / (dash + gap)));
        dash = (width + gap) / count - gap;
        float end = x + width * Math.Clamp(part, 0, 1), top = y - height / 2;
        for (int i = 0; i < count; i++)
        {
            float from = x + i * (dash + gap);
            pen.Box(SKRect.Create(from, top, dash, height), empty ?? Ink.Light.WithAlpha(44), height * 0.3f);
            if (end > from + 0.5f) pen.Box(SKRect.Create(from, top, MathF.Min(dash, end - from), height), color, height * 0.3f);
        }
    }

    public static float KeyWidth(string key) => MathF.Max(20, Pen.WidthOf(key, Letters.Micro) + 12);

    /// <summary>Draws the key or pad button that does the same as a click, and returns its width.</summary>
    public static float Key(this Pen pen, string key, float x, float y, SKColor color, bool shadow = false)
    {
        float width = KeyWidth(key);
        pen.Outline(SKRect.Create(x, y - 10, width, 20), color.WithAlpha((byte)(color.Alpha * 0.55f)), 5.5f, 1);
        pen.Text(key, x + width / 2, y, Letters.Micro, color, 0.5f, shadow);
        return width;
    }

    /// <summary>A pill with the number of things that can be claimed or answered.</summary>
    public static void Badge(this Pen pen, float x, float y, int count)
    {
        string text = count > 99 ? "99+" : count.ToString();
        float width = MathF.Max(17, Pen.WidthOf(text, Letters.Micro) + 9);
        pen.Box(SKRect.Create(x - width / 2, y - 8.5f, width, 17), Ink.Ember, 8.5f);
        pen.Text(text, x, y, Letters.Micro, Ink.Dark, 0.5f);
    }

    public static byte Part(float part) => (byte)(Math.Clamp(part, 0, 1) * 255 + 0.5f);
}
