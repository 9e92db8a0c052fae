/*
 * Paints square pictures that tile over paint, one per name in the table, and Write sends them out
 * with holes allowed, so that bare paint can show through. Colours come from Dark and Light, where
 * cover becomes the alpha. A pattern repeats without seams in one of three ways: its cells fit the
 * picture a whole number of times, Around draws it on all sides, or it is sampled from
 * RepeatingNoise. Patterns with chance in them use fixed seeds, so a bake gives the same picture
 * again.
 */
using System.Numerics;
using Kestrava.Baker.Surfaces;
using SkiaSharp;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>Patterns that repeat on paint. They only darken or lighten the paint below them, so that each works with every colour.</summary>
static class PaintPatterns
{
    /// <summary>
    /// Several patterns divide this into whole pixels, by up to 32 cells, so another size must
    /// divide as evenly or gaps appear at the edges.
    /// </summary>
    const int Size = 512; // pixels

    static readonly Dictionary<string, Action<Artist>> all = new()
    {
        ["brushed"] = Brushed, ["camo"] = Camouflage, ["carbon"] = Carbon, ["checks"] = Checks, ["contour"] = Contour,
        ["dots"] = Dots, ["forged"] = Forged, ["honey"] = Honeycomb, ["hounds"] = Houndstooth, ["palms"] = Palms,
        ["pixels"] = Pixels, ["shards"] = Shards, ["stripes"] = Stripes, ["tartan"] = Tartan, ["waves"] = Waves,
    };

    public static void Write(BakeOutput output)
    {
        foreach (var (name, draw) in all) output.WritePicture($"paints/{name}.png", Size, Size, draw, hasHoles: true);
    }

    /// <summary>
    /// Cover must lie between 0 and 1, because the cast cuts off fractions and doesn't clamp: 0.5
    /// becomes 127.
    /// </summary>
    static SKColor Dark(float cover) => new(8, 10, 14, (byte)(cover * 255));
    static SKColor Light(float cover) => new(250, 250, 246, (byte)(cover * 255));

    /// <summary>Draws across the edges too: what leaves on one side comes in on the other, so that the pattern repeats without seams.</summary>
    static void Around(Artist artist, Action draw)
    {
        // Nine copies, shifted by -512, 0 or 512 both ways. The action runs once per copy, so
        // random values must be drawn before the call, or the copies would differ and the edges no
        // longer match. It may move the canvas freely, since the state is restored after it.
        for (int i = 0; i < 9; i++)
        {
            artist.Canvas.Save();
            artist.Canvas.Translate((i % 3 - 1) * Size, (i / 3 - 1) * Size);
            draw();
            artist.Canvas.Restore();
        }
    }

    // ---- materials

    /// <summary>A twill: each thread runs over two others and under two.</summary>
    static void Carbon(Artist artist)
    {
        const int Threads = 8, Wide = Size / Threads;
        for (int i = 0; i < Threads * Threads; i++)
        {
            int x = i % Threads, y = i / Threads;
            // The sum moves the two-and-two rhythm along by one thread per row, which makes the
            // diagonal. Eight threads hold the period of 4 twice, so the edges match.
            bool isUpright = (x + y) % 4 < 2;
            // The gradient runs across the thread, dark at both edges and thinner in the middle,
            // which makes it look round.
            SKPoint from = new(x * Wide, y * Wide), to = isUpright ? from + new SKPoint(Wide, 0) : from + new SKPoint(0, Wide);
            using var ink = artist.Ink(SKColors.Black);
            using var shade = SKShader.CreateLinearGradient(from, to, [Dark(0.97f), Dark(isUpright ? 0.5f : 0.72f), Dark(0.97f)], SKShaderTileMode.Clamp);
            ink.Shader = shade;
            artist.Canvas.DrawRect(from.X, from.Y, Wide, Wide, ink);
        }
    }

    /// <summary>Chips of carbon that were pressed together at random.</summary>
    static void Forged(Artist artist)
    {
        // Lays an even ground first, so that places no chip reaches are covered too.
        artist.Canvas.Clear(Dark(0.6f));
        var random = new Random(3);
        for (int i = 0; i < 420; i++)
        {
            float x = random.Next(Size), y = random.Next(Size), turn = random.NextSingle() * 180;
            float length = random.Next(40, 110), width = random.Next(14, 44), tone = random.NextSingle();
            // Seven in ten chips are dark, with a cover of 0.25 to 0.95; the others are light,
            // with 0.225 at most.
            var color = tone < 0.7f ? Dark(0.25f + tone) : Light((tone - 0.7f) * 0.75f);
            Around(artist, () =>
            {
                artist.Canvas.Translate(x, y);
                artist.Canvas.RotateDegrees(turn);
                artist.Shape(color, new(-length / 2, -width / 2), new(length / 2 - 9, -width / 2),
                    new(length / 2, width / 2), new(-length / 2 + 12, width / 2));
            });
        }
    }

    static void Brushed(Artist artist)
    {
        var random = new Random(7);
        for (int i = 0; i < 5200; i++)
        {
            float x = random.Next(Size), y = random.NextSingle() * Size, length = random.Next(60, 420), tone = random.NextSingle();
            var color = tone < 0.5f ? Dark(0.06f + tone * 0.3f) : Light((tone - 0.5f) * 0.34f);
            // A line starts inside the picture and leaves it at the right. The copy one width to
            // the left brings that rest back in; lines are shorter than 512, so one copy is
            // enough.
            foreach (int side in (ReadOnlySpan<int>)[-Size, 0]) artist.Line(1, color, new(x + side, y), new(x + side + length, y));
        }
    }

    static void Tartan(Artist artist)
    {
        (int At, int Width, SKColor Color)[] bands =
        [
            (0, 150, Dark(0.42f)), (196, 60, Dark(0.42f)), (300, 60, Dark(0.42f)),
            (222, 8, Light(0.6f)), (326, 8, Light(0.6f)), (70, 8, Light(0.4f)),
        ];
        // Each band is drawn as a column and as a row. Both are translucent, so the crossings come
        // out stronger, as in woven cloth.
        foreach (var (at, width, color) in bands)
        {
            artist.Box(at, 0, width, Size, color);
            artist.Box(0, at, Size, width, color);
        }
        // Starting one width to the left covers the lower left half too. The step of 8 divides
        // 512, so the hatching meets itself at the edges.
        for (int i = -Size; i < Size; i += 8) artist.Line(1.6f, Dark(0.16f), new(i, 0), new(i + Size, Size)); // the weave
    }

    static void Houndstooth(Artist artist)
    {
        const int Tooth = Size / 4, Half = Tooth / 2, Step = Tooth / 4;
        for (int i = 0; i < 16; i++)
        {
            artist.Canvas.Save();
            artist.Canvas.Translate(i % 4 * Tooth, i / 4 * Tooth);
            var color = Dark(0.86f);
            artist.Box(0, 0, Half, Half, color);
            artist.Shape(color, new(Half, 0), new(Half + Step, 0), new(Half, Step));
            // This slanting piece ends at the right edge of its tile, against the square of the
            // next one, which joins them into a tooth. The piece at the lower left does the same
            // downwards.
            artist.Shape(color, new(Tooth, 0), new(Tooth, Step), new(Half + Step, Half), new(Half, Half));
            artist.Shape(color, new(0, Half), new(Step, Half), new(0, Half + Step));
            artist.Shape(color, new(Half, Half), new(Half, Half + Step), new(Step, Tooth), new(0, Tooth));
            artist.Canvas.Restore();
        }
    }

    // ---- camouflage and eye-catchers

    /// <summary>Patches with soft outlines, wider than high; each tone covers the one before.</summary>
    static void Camouflage(Artist artist)
    {
        // Noise above 0.56 is painted. The factor 90 takes the cover from nothing to full within
        // 1/90 of noise, a narrow soft rim. The darkest tone comes last and lies on top.
        foreach (var (seed, color) in ((int, SKColor)[])[(31, Light(0.34f)), (17, Dark(0.42f)), (5, Dark(0.74f))])
            PaintField(artist, color, (x, y) => (RepeatingNoise.Rough(x / (float)Size, y / (float)Size, 3, 3, seed) - 0.56f) * 90);
    }

    /// <summary>Paints a colour wherever the function is positive; values below 1 cover only in part.</summary>
    static void PaintField(Artist artist, SKColor color, Func<int, int, float> cover)
    {
        // Alpha is kept apart from the colour here, as SetPixel receives it. Drawing the finished
        // bitmap blends it over earlier tones instead of replacing them.
        using var field = new SKBitmap(Size, Size, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        for (int y = 0; y < Size; y++)
            for (int x = 0; x < Size; x++) field.SetPixel(x, y, color.WithAlpha((byte)(color.Alpha * Math.Clamp(cover(x, y), 0, 1))));
        artist.Canvas.DrawBitmap(field, 0, 0, SKSamplingOptions.Default);
    }

    static void Pixels(Artist artist)
    {
        const int Cells = 32, Cell = Size / Cells;
        for (int i = 0; i < Cells * Cells; i++)
        {
            int x = i % Cells, y = i / Cells;
            float noise = RepeatingNoise.Rough(x / (float)Cells, y / (float)Cells, 4, 4, seed: 2);
            // The arms are tried in order, so the second means 0.38 to 0.48. Noise from 0.48 to
            // 0.62 gives null and leaves the paint bare.
            SKColor? color = noise switch { < 0.38f => Dark(0.74f), < 0.48f => Dark(0.36f), > 0.62f => Light(0.4f), _ => null };
            if (color is { } seen) artist.Box(x * Cell, y * Cell, Cell, Cell, seen);
        }
    }

    /// <summary>The lines of equal height on a map.</summary>
    static void Contour(Artist artist)
    {
        PaintField(artist, Light(0.8f), static (x, y) =>
        {
            // The slope is the change of height per pixel, from the neighbours at the right and
            // below. Dividing by it turns a difference in height into pixels, so lines keep their
            // width on steep and gentle ground.
            float level = Height(x, y), slope = Vector2.Distance(new(Height(x + 1, y), Height(x, y + 1)), new(level)), nearest = MathF.Round(level);
            // Every fourth line is thicker. At level 4.1 and slope 0.1 the line is 1 pixel away,
            // and 3.2 - 1 = 2.2 covers fully; at 5.2 it is 2 away, and 1.7 - 2 leaves it bare. The
            // lower limit avoids dividing by zero on flat ground.
            return (nearest % 4 == 0 ? 3.2f : 1.7f) - MathF.Abs(level - nearest) / MathF.Max(slope, 0.004f);
        });

        static float Height(int x, int y) => RepeatingNoise.Rough(x / (float)Size, y / (float)Size, 3, 3, seed: 4) * 15;
    }

    static void Shards(Artist artist)
    {
        const int Cells = 6;
        var random = new Random(12);
        var corners = new SKPoint[Cells * Cells];
        // Shifts stay within 30 pixels, less than half a cell of 85, so neighbouring corners can't
        // change places.
        for (int i = 0; i < corners.Length; i++) corners[i] = new(random.Next(-30, 30), random.Next(-30, 30));
        for (int i = 0; i < Cells * Cells * 2; i++)
        {
            // Two triangles share a cell: i = 14 and 15 both give cell 7, which is x = 1, y = 1.
            int x = i / 2 % Cells, y = i / 2 / Cells;
            float tone = random.NextSingle();
            var color = tone < 0.62f ? Dark(tone * 0.95f) : Light((tone - 0.62f) * 0.9f);
            SKPoint[] shard = i % 2 == 0 ? [Corner(x, y), Corner(x + 1, y), Corner(x, y + 1)] : [Corner(x + 1, y), Corner(x + 1, y + 1), Corner(x, y + 1)];
            Around(artist, () => artist.Shape(color, shard));
        }

        // The shift wraps round: corner 6 takes that of corner 0, so the shards at opposite edges
        // fit together.
        SKPoint Corner(int x, int y) => new SKPoint(x * Size / (float)Cells, y * Size / (float)Cells) + corners[x % Cells + y % Cells * Cells];
    }

    static void Palms(Artist artist)
    {
        var random = new Random(21);
        for (int i = 0; i < 16; i++)
        {
            Vector2 foot = new(random.Next(Size), random.Next(Size));
            float turn = random.NextSingle() * MathF.Tau, length = random.Next(150, 230);
            // The fronds take turns: dark with 0.3, dark with 0.56, then light.
            var color = i % 3 == 2 ? Light(0.42f) : Dark(0.3f + i % 3 * 0.26f);
            Around(artist, () => Frond(artist, foot, turn, length, color));
        }
    }

    static void Frond(Artist artist, Vector2 foot, float turn, float length, SKColor color)
    {
        var along = new Vector2(MathF.Cos(turn), MathF.Sin(turn));
        for (int i = 2; i < 13; i++)
        {
            // Leaves are longest near the middle of the stem, where the sine peaks at a share of
            // about 0.49, and shorten towards both ends.
            float share = i / 13f, leaf = length * 0.5f * MathF.Sin(share * 2.6f + 0.3f);
            // The angle to the stem shrinks from about 1.06 to 0.6 radians, so leaves lean forward
            // towards the tip.
            foreach (int side in (ReadOnlySpan<int>)[-1, 1]) artist.Leaf(foot + along * (length * share), turn + side * (1.15f - 0.6f * share), leaf, 8, color);
        }
        artist.Leaf(foot, turn, length * 1.1f, 5, color);
    }

    // ---- plain shapes

    static void Checks(Artist artist)
    {
        const int Cells = 4, Cell = Size / Cells;
        // Adding the row number shifts the colours by one per row; without it, an even count of
        // cells would give columns.
        for (int i = 0; i < Cells * Cells; i++)
            artist.Box(i % Cells * Cell, i / Cells * Cell, Cell, Cell, (i + i / Cells) % 2 == 0 ? Dark(0.92f) : Light(0.9f));
    }

    static void Stripes(Artist artist)
    {
        // A stripe moves one full width to the right on its way up, and the pattern repeats every
        // 256 pixels, so all edges match. The start at -512 fills the upper left corner.
        for (int x = -Size; x <= Size; x += Size / 2)
        {
            artist.Shape(Light(0.92f), new(x, Size), new(x + 96, Size), new(x + 96 + Size, 0), new(x + Size, 0));
            artist.Shape(Light(0.92f), new(x + 128, Size), new(x + 148, Size), new(x + 148 + Size, 0), new(x + 128 + Size, 0));
        }
    }

    /// <summary>Dots of changing size, as in a coarse print.</summary>
    static void Dots(Artist artist)
    {
        const int Rows = 16, Step = Size / Rows;
        for (int i = 0; i < Rows * Rows; i++)
        {
            int x = i % Rows, y = i / Rows;
            // One wave over the 16 rows: the radius grows from about 2.1 at the top to 16.9 in the
            // middle and shrinks again. The largest dots pass half the step of 32, so they run
            // together.
            float size = 0.5f - 0.5f * MathF.Cos(MathF.Tau * (y + 0.5f) / Rows);
            Around(artist, () => artist.Disc((x + y % 2 * 0.5f) * Step, (y + 0.5f) * Step, 2 + size * 15, Dark(0.82f)));
        }
    }

    /// <summary>
    /// Corners as shares of a cell, from the middle. Tip to tip is 1.333 cells, so the points reach
    /// into the shifted rows above and below.
    /// </summary>
    static readonly SKPoint[] hexagon = [new(0, -0.667f), new(0.5f, -0.333f), new(0.5f, 0.333f), new(0, 0.667f), new(-0.5f, 0.333f), new(-0.5f, -0.333f)];

    static void Honeycomb(Artist artist)
    {
        const int Across = 6, Down = 8; // cells; even, so that the shifted rows meet
        float wide = Size / (float)Across, high = Size / (float)Down;
        // This ground becomes the walls: cells are drawn at 0.84 of their size and leave it bare
        // between them.
        artist.Canvas.Clear(Dark(0.82f));
        for (int i = 0; i < Across * Down; i++)
        {
            SKPoint middle = new((i % Across + i / Across % 2 * 0.5f) * wide, (i / Across + 0.5f) * high), half = new(0, high * 0.6f);
            using var outline = new SKPathBuilder();
            outline.AddPoly(Cell(middle, 0.84f), true);
            using var path = outline.Detach();
            using var ink = artist.Ink(SKColors.Black);
            // The fill fades from top to bottom. The Src mode set below replaces the ground
            // instead of adding to it; otherwise a cell could never be lighter than the walls.
            using var shade = SKShader.CreateLinearGradient(middle - half, middle + half, [Dark(0.5f), Dark(0.06f)], SKShaderTileMode.Clamp);
            (ink.Shader, ink.BlendMode) = (shade, SKBlendMode.Src);
            Around(artist, () => artist.Canvas.DrawPath(path, ink));
        }

        SKPoint[] Cell(SKPoint middle, float size) =>
            [.. hexagon.Select(corner => middle + new SKPoint(corner.X * wide * size, corner.Y * high * size))];
    }

    /// <summary>Rings of water, row over row.</summary>
    static void Waves(Artist artist)
    {
        const int Across = 4, Down = 8;
        float wide = Size / (float)Across, high = Size / (float)Down;
        // From top to bottom, since each row clears the part of the row above that it covers. It
        // starts one row early, for rings that reach in over the upper edge.
        for (int y = -1; y <= Down + 1; y++)
        {
            for (int x = -1; x <= Across; x++)
            {
                // The & gives 1 for row -1 as well, where % would give -1 and shift that row the
                // wrong way.
                float middle = (x + (y & 1) * 0.5f) * wide, foot = y * high + wide / 2;
                // Transparent ink only wipes in Src mode; with normal blending it would change
                // nothing and the rings behind would show through.
                using var clear = artist.Ink(SKColors.Transparent);
                clear.BlendMode = SKBlendMode.Src;
                artist.Canvas.DrawCircle(middle, foot, wide / 2, clear);
                for (int ring = 0; ring < 3; ring++)
                {
                    // The radii are 59, 41 and 23. Half the stroke takes the outermost to 63.5,
                    // just inside the cleared disc of 64.
                    using var ink = artist.Ink(ring == 1 ? Dark(0.5f) : Light(0.75f), 9);
                    artist.Canvas.DrawCircle(middle, foot, wide / 2 - 5 - ring * 18, ink);
                }
            }
        }
    }
}
