/*
 * Paints four cut-out pictures: a twig, a conifer bough, a palm frond and a crowd. Each method
 * hands Artist.DrawCard a callback, which draws with the artist and takes its variation from
 * chance. Later shapes go over earlier ones, so the order of the calls decides what hides what.
 * Random values are used up in sequence, so one draw more or fewer changes what follows it in the
 * same picture.
 */
using System.Numerics;
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>What trees are made of, and the crowd on a grandstand: cards with holes.</summary>
static class Foliage
{
    const float Middle = Layer.Size / 2f;

    /// <summary>A twig with some hundred leaves.</summary>
    public static byte[] Twig() => Artist.DrawCard(new(104, 104, 100), (artist, chance) =>
    {
        for (int stem = 0; stem < 9; stem++)
        {
            // Nine stems divide the circle into steps of about 0.70 radians. The random turn stays
            // below 0.5, so neighbours keep their order and cannot coincide.
            float turn = stem / 9f * MathF.Tau + chance.NextSingle() * 0.5f, length = 150 + 80 * chance.NextSingle();
            var middle = new Vector2(Middle);
            var end = middle + new Vector2(MathF.Cos(turn), MathF.Sin(turn)) * length;
            artist.Line(5, new(90, 74, 62), new(middle.X, middle.Y), new(end.X, end.Y));
            for (int i = 0; i < 13; i++)
            {
                // Even and odd leaves turn to opposite sides. The jitter is at most 0.45 against
                // 0.85, so a leaf stands 0.40 to 1.30 radians off its stem and keeps to its side.
                float leafTurn = turn + (i % 2 == 0 ? 0.85f : -0.85f) + (chance.NextSingle() - 0.5f) * 0.9f,
                    leaf = 46 + 22 * chance.NextSingle();
                var tone = Artist.Tone(0.62f + 0.62f * chance.NextSingle(), 0.22f * (chance.NextSingle() - 0.35f));
                // With 13 leaves, dividing by 12 puts the last one exactly on the tip; the first
                // sits 12% of the way out.
                artist.Leaf(Vector2.Lerp(middle, end, 0.12f + 0.88f * i / 12), leafTurn, leaf, leaf * 0.25f, tone);
            }
        }
    });

    /// <summary>
    /// A bough of a conifer: its stem runs down the middle, side twigs with gaps between them are brushes of short needles.
    /// </summary>
    public static byte[] Bough() => Artist.DrawCard(new(96, 100, 98), (artist, chance) =>
    {
        for (int twig = 0; twig < 15; twig++)
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                // The two sides are staggered by 18 pixels. Dividing by 16 and not 15 keeps the
                // last twig from shrinking to nothing: at twig 14 the reach is still 35 to 50.
                float y = 12 + twig * 32 + 9 * side, reach = 240 * MathF.Pow(1 - twig / 16f, 0.75f) * (0.70f + 0.30f * chance.NextSingle());
                float slope = 0.55f + 0.2f * chance.NextSingle();
                for (int i = 0; i < 46; i++)
                {
                    float along = i / 45f, needle = 25 - 8 * along;
                    // 0.5 radians is roughly the direction in which the twig slopes, mirrored for
                    // the left side; needles then spread alternately to both sides of it.
                    float turn = (side > 0 ? 0.5f : MathF.PI - 0.5f) + (i % 2 == 0 ? 0.95f : -0.95f) + (chance.NextSingle() - 0.5f) * 0.5f;
                    float x = Middle + side * reach * along, down = y + reach * along * slope;
                    artist.Line(4.2f, Artist.Tone(0.55f + 0.8f * chance.NextSingle(), 0.05f), new(x, down),
                        new(x + MathF.Cos(turn) * needle, down + MathF.Sin(turn) * needle));
                }
            }
    });

    /// <summary>A palm frond; its stem runs down the middle.</summary>
    public static byte[] Frond() => Artist.DrawCard(new(110, 110, 90), (artist, chance) =>
    {
        const int leaflets = 38; // air shows between them
        artist.Line(11, new(150, 140, 96), new(Middle, 0), new(Middle, 500));
        for (int i = 0; i < leaflets; i++)
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                float y = 8 + i * 12.4f + 4 * chance.NextSingle();
                // The sine makes leaflets longest near i = 17 (up to 245), about half that at the
                // top and a third at the bottom.
                float length = 245 * MathF.Sin(0.55f + 2.3f * i / leaflets) * (0.86f + 0.14f * chance.NextSingle());
                var tone = Artist.Tone(0.6f + 0.6f * chance.NextSingle(), 0.16f);
                artist.Shape(tone, new(Middle, y - 7), new(Middle + side * length, y + 58 + 22 * chance.NextSingle()), new(Middle, y + 7));
            }
    });

    /// <summary>Four rows of eleven spectators, each row six metres wide.</summary>
    public static byte[] People() => Artist.DrawCard(new(70, 60, 56), (artist, chance) =>
    {
        for (int i = 0; i < 44; i++)
        {
            // Feet stand on the lower edge of the row: spectator 12 is in row 1, so with tall = 90
            // the head begins at 256 - 90 = 166.
            float x = i % 11 * 46.5f + 23, tall = 84 + chance.Next(22), head = i / 11 * 128 + 128 - tall;
            int hue = chance.Next(360), sway = chance.Next(9) - 4;
            bool cheers = chance.Next(3) == 0, hasLongHair = chance.Next(2) == 0;
            int skin = 110 + chance.Next(90);
            var shirt = SKColor.FromHsl(hue, 18 + chance.Next(50), 18 + chance.Next(50));
            var face = new SKColor((byte)skin, (byte)(skin * 0.74f), (byte)(skin * 0.58f));
            var hair = new SKColor((byte)(30 + chance.Next(70)), (byte)(24 + chance.Next(36)), 20);

            // The shirt ends 112 below the head's start, more than the greatest height of 105, so
            // no gap opens at the row's lower edge.
            artist.Box(x - 17, head + 22, 34, 90, shirt, 12);
            // Long hair comes before the face so that it hangs behind it; the cap of hair comes
            // after and covers the brow.
            if (hasLongHair) artist.Box(x - 12 + sway, head - 2, 24, 34, hair, 9);
            artist.Oval(x + sway, head + 10, 10, 13, face);
            artist.Oval(x + sway, head + 2, 11, 8, hair);
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                if (!cheers) artist.Line(10, shirt, new(x + side * 15, head + 34), new(x + side * 17, head + 66));
                else
                {
                    artist.Line(10, shirt, new(x + side * 14, head + 32), new(x + side * 21, head + 9));
                    artist.Line(8, face, new(x + side * 21, head + 9), new(x + side * 16, head - 13));
                }
            }
        }
    });
}
