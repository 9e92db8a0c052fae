/*
 * Draws the options of a Choice as words in a row, underlines the chosen one and adds a key hint
 * if there is room. Created hands TabAt to the Choice, so that a position can be turned into an
 * option. NaturalWidth, TabAt and Draw must all step by word width plus Gap, or positions would no
 * longer match the words drawn.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>Tabs as plain words, with a mark under the open one.</summary>
public sealed class TabsLook : Graphic, IContent
{
    const float Gap = 28;
    static readonly TextStyle style = Letters.BodyBold;

    [Needed] public Choice Choice = null!;
    Glide focus;

    public TabsLook() => CatchesTouches = true;

    string Keys => Choice.FollowsShoulders ? Hint.Tabs.Text : "";

    public float NaturalWidth
    {
        get
        {
            // Starts one gap below zero because each word adds a gap after itself: words of 50 and
            // 60 give −28 + 78 + 88 = 138. Without options, the Max below lifts −28 to 0.
            float width = -Gap;
            foreach (string option in Choice.Options) width += Pen.WidthOf(option, style) + Gap;
            return MathF.Max(0, width) + (Keys.Length > 0 ? Gap + Surfaces.KeyWidth(Keys) : 0);
        }
    }

    public float HeightAt(float width) => style.Size * 2.6f;

    protected override void Created() => Choice.OptionAt = TabAt;

    int TabAt(float part)
    {
        // Half a gap puts the border between two tabs in the middle of their gap: a first word 50
        // wide owns positions below 64. Beyond the last tab, the chosen one is returned.
        float left = part * Area.Width + Gap / 2;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            left -= Pen.WidthOf(Choice.Options[i], style) + Gap;
            if (left < 0) return i;
        }
        return Choice.Chosen;
    }

    protected override void Draw(Pen pen)
    {
        float x = 0, middle = pen.Height / 2;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            bool isOpen = i == Choice.Chosen;
            float width = pen.Text(Choice.Options[i], x, middle, style, isOpen ? Ink.Text : Ink.Light.WithAlpha(140));
            if (isOpen)
            {
                pen.Box(SKRect.Create(x, middle + style.Size * 0.95f, MathF.Min(width, 28), 3), Ink.Light, 1);
                var word = SKRect.Create(x - 4, middle - style.Size * 0.7f, width + 8, style.Size * 1.4f);
                pen.FocusRing(word, 4, focus.Towards(Choice.ShowsFocus, Motion.Hover));
            }
            x += width + Gap;
        }
        // At its natural width the row fits exactly, so half a unit of tolerance keeps rounding
        // from hiding the hint.
        if (Keys.Length > 0 && !Hint.Tabs.IsWritten && Focus.IsOnTop(Object) && x + Surfaces.KeyWidth(Keys) <= pen.Width + 0.5f) pen.Key(Keys, x, middle, Ink.Light.WithAlpha(140));
    }
}
