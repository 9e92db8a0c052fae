/*
 * Draws the emoji chosen by Index with vector shapes, centred in its area. The indices run through
 * two tables in turn: faces, each put together from a kind of eyes and a kind of mouth, and then
 * icons with a colour. Draw picks the table; for a face it sets up a square of 36 units, paints
 * the head, and lets DrawEyes and DrawMouth add their shapes in those fixed coordinates. The
 * picker sends the same index to the effect manager, so the order of the tables matters outside
 * this class too.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Social.Emoji;

/// <summary>One emoji: a face, or a coloured icon.</summary>
public sealed class EmojiSign : Graphic, IContent
{
    enum Eyes { Open, Closed, Wink, Hearts, Glasses, Wide, Angry }
    enum Mouth { Smile, Laugh, Flat, Sad, Round, Tongue, Kiss }

    /// <summary>
    /// An entry's position is its Index. A face added here moves the icons up by one, since they
    /// start at faces.Length: the heart would go from 12 to 13.
    /// </summary>
    static readonly (Eyes Eyes, Mouth Mouth)[] faces =
    [
        (Eyes.Open, Mouth.Smile), (Eyes.Closed, Mouth.Laugh), (Eyes.Wink, Mouth.Smile), (Eyes.Glasses, Mouth.Smile),
        (Eyes.Wide, Mouth.Round), (Eyes.Hearts, Mouth.Laugh), (Eyes.Open, Mouth.Sad), (Eyes.Angry, Mouth.Flat),
        (Eyes.Wink, Mouth.Tongue), (Eyes.Closed, Mouth.Kiss), (Eyes.Open, Mouth.Flat), (Eyes.Angry, Mouth.Sad),
    ];

    static readonly SKColor yellow = new(0xFFFFC23D), blue = new(0xFF3BA9FF), grey = new(0xFFB9BFCE);
    static readonly Icon heart = new("M12 20.8C5.4 16 2.6 12.4 2.6 8.6a5 5 0 0 1 9.4-2.4 5 5 0 0 1 9.4 2.4c0 3.8-2.8 7.4-9.4 12.2z", "");
    static readonly Icon flame = new(
        "M12.6 2.2c.6 3.6 5.8 6 5.8 11.6a6.4 6.4 0 0 1-12.8 0c0-2.6 1.2-4.2 2.4-5.6.2 1.6.8 2.6 1.8 3 .2-3.6.8-6.4 2.8-9z", "");

    /// <summary>
    /// Static fields are initialised from top to bottom, so the colours and icons used here must
    /// stay above this table.
    /// </summary>
    static readonly (Icon Icon, SKColor Color)[] signs =
    [
        (heart, new(0xFFFF4D6A)), (flame, new(0xFFFF8A2B)), (Icons.Star, yellow), (Icons.Trophy, yellow), (Icons.Charge, yellow),
        (Icons.Gem, blue), (Icons.Drift, Ink.Light), (Icons.Events, Ink.Light), (Icons.Nitro, blue), (Icons.Wrench, grey),
        (Icons.Fuel, new(0xFFE9573C)), (Icons.Gift, new(0xFFFF7FB0)), (Icons.Horn, Ink.Light), (Icons.Wheel, grey),
        (Icons.Check, new(0xFF5FE92B)), (Icons.Close, Ink.Falling), (Icons.Cash, new(0xFF5FE92B)), (Icons.Host, yellow),
    ];

    static readonly SKColor skin = new(0xFFFFCB45), skinLow = new(0xFFF5A623), ink = new(0xFF4A2A0A);

    public int Index;
    public float Size = 36;

    public static int Count => faces.Length + signs.Length;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        float x = pen.Width / 2, y = pen.Height / 2;
        // With 12 faces and 18 icons, Index 12 gives signs[0] and Index 29 gives signs[17]. An
        // Index below 0 or from Count upwards throws.
        if (Index >= faces.Length)
        {
            var (icon, color) = signs[Index - faces.Length];
            pen.Icon(icon, x, y, Size * 0.92f, color, shadow: true);
            return;
        }
        pen.Canvas.Save();
        pen.Canvas.Translate(x - Size / 2, y - Size / 2);
        // Comes after Translate, so that the offset is in unscaled units. A Size of 72 doubles the
        // 36-unit drawing.
        pen.Canvas.Scale(Size / 36);
        pen.Box(SKRect.Create(1, 1, 34, 34), skin, skinLow, 17);
        DrawEyes(pen, faces[Index].Eyes);
        DrawMouth(pen, faces[Index].Mouth);
        pen.Canvas.Restore();
    }

    static void DrawEyes(Pen pen, Eyes eyes)
    {
        if (eyes == Eyes.Glasses)
        {
            pen.Box(SKRect.Create(5, 11, 26, 2.5f), ink, 1);
            pen.Box(SKRect.Create(6, 11, 11, 8), ink, 3.5f);
            pen.Box(SKRect.Create(19, 11, 11, 8), ink, 3.5f);
            return;
        }
        for (int side = -1; side <= 1; side += 2)
        {
            float x = 18 + side * 6.2f;
            // && binds before ||, so Closed draws this arc on both sides and Wink just on the
            // right. The left eye of a wink falls through to the plain disc.
            if (eyes == Eyes.Closed || eyes == Eyes.Wink && side > 0) pen.Arc(x, 16, 3, -70, 70, ink, 2, round: true);
            else if (eyes == Eyes.Hearts) pen.Icon(heart, x, 14, 10, new(0xFFE8304E));
            else if (eyes == Eyes.Wide)
            {
                pen.Disc(x, 14, 3.8f, SKColors.White);
                pen.Disc(x, 14, 2, ink);
            }
            else pen.Disc(x, 14.5f, 2.3f, ink);
            if (eyes != Eyes.Angry) continue;
            using var brow = new SKPathBuilder();
            // y grows downwards, so both brows drop from 8.6 at the outer end to 11 at the inner
            // one.
            brow.MoveTo(x - 3.4f, side < 0 ? 8.6f : 11);
            brow.LineTo(x + 3.4f, side < 0 ? 11 : 8.6f);
            using var line = brow.Detach();
            pen.Stroke(line, ink, 2);
        }
    }

    static void DrawMouth(Pen pen, Mouth mouth)
    {
        switch (mouth)
        {
            case Mouth.Smile:
                pen.Arc(18, 18.5f, 7.5f, 112, 248, ink, 2.2f, round: true);
                break;
            case Mouth.Sad:
                pen.Arc(18, 31, 6.5f, -52, 52, ink, 2.2f, round: true);
                break;
            case Mouth.Flat:
                pen.Box(SKRect.Create(12, 23.5f, 12, 2.2f), ink, 1);
                break;
            case Mouth.Round:
                pen.Disc(18, 25.5f, 3.8f, ink);
                break;
            case Mouth.Kiss:
                pen.Icon(heart, 18, 25.5f, 8, new(0xFFE8304E));
                break;
            // Handles Laugh and Tongue. The cut begins at 20.5, the centre of the dark disc, so
            // its upper half is left out. The tongue's top edge is at 27 - 4.6 = 22.4 for Tongue
            // and at 24.4 for Laugh. Restore ends the cut.
            default:
                pen.Canvas.Save();
                pen.Cut(SKRect.Create(9, 20.5f, 18, 11));
                pen.Disc(18, 20.5f, 8, ink);
                pen.Disc(18, mouth == Mouth.Tongue ? 27 : 29, 4.6f, new(0xFFFF6B7A));
                pen.Canvas.Restore();
                break;
        }
    }
}
