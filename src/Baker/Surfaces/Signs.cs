/*
 * Paints two pictures: a grid of sixteen traffic signs, and a sheet with signpost names, digits
 * and two circuit boards. Traffic moves the canvas to the middle of a field and calls one small
 * method per sign, which draws in coordinates from -64 to 64. Those methods cover the whole field
 * first and then add their symbol. Boards places its words through NameAt and DigitAt, which are
 * public, so code that looks words up can use the same positions.
 */
using System.Numerics;
using Kestrava.Baker.World.Roads;
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>Pictures for traffic signs, signposts and boards.</summary>
static class Signs
{
    static readonly SKColor white = new(236, 236, 230), red = new(188, 16, 18), blue = new(14, 62, 150), black = new(18, 18, 20);

    /// <summary>
    /// Sixteen traffic signs in four rows: speeds 30, 50, 70, 90 · bend left, bend right, rocks, crossing · stop, give way, no entry, parking ·
    /// bus, roundabout, tunnel, harbour. The boards are cut to their shape when they are built.
    /// </summary>
    public static byte[] Traffic() => Artist.Draw(artist =>
    {
        // The index decides the field, four to a row: GiveWay is 9, so it lies in row 2, column 1,
        // both counted from 0. Moving an entry moves its picture.
        Action<Artist>[] all =
        [
            a => Speed(a, "30"), a => Speed(a, "50"), a => Speed(a, "70"), a => Speed(a, "90"),
            a => Bend(a, -1), a => Bend(a, 1), Rocks, Crossing,
            Stop, GiveWay, NoEntry, Parking,
            Bus, Roundabout, Tunnel, Harbour,
        ];
        artist.Canvas.Clear(new(140, 140, 138));
        for (int i = 0; i < all.Length; i++)
        {
            int sign = i;
            artist.InField(i % 4 * 128, i / 4 * 128, 128, 128, () =>
            {
                // Sign 6 gets its origin at 320, 192. The shift is counted from the picture's
                // corner, so it relies on the canvas being back in place before the next sign.
                artist.Canvas.Translate(sign % 4 * 128 + 64, sign / 4 * 128 + 64); // each is drawn round its middle
                all[sign](artist);
            });
        }
    });

    /// <summary>
    /// Paints over the whole field, corners included, so it has to come before any symbol.
    /// </summary>
    static void Fill(Artist a, SKColor color) => a.Box(-64, -64, 128, 128, color);

    static void Speed(Artist a, string limit)
    {
        Fill(a, red);
        a.Disc(0, 0, 46, white);
        a.Write(limit, 0, 20, 74, 56, black);
    }

    /// <summary>
    /// Ground for the triangular signs, to be called before the symbol is drawn. The line runs on
    /// along its first side after returning to the top, so that this corner is joined like the
    /// other two.
    /// </summary>
    static void Warning(Artist a)
    {
        Fill(a, white);
        a.Line(15, red, new(0, -62), new(62, 50), new(-62, 50), new(0, -62), new(62, 50));
    }

    /// <summary>
    /// side is -1 for left and 1 for right; multiplying x by it mirrors one drawing.
    /// </summary>
    static void Bend(Artist a, int side)
    {
        Warning(a);
        a.Line(9, black, new(-10 * side, 34), new(-10 * side, 8), new(12 * side, -8), new(8 * side, -24));
    }

    static void Rocks(Artist a)
    {
        Warning(a);
        a.Line(9, black, new(-24, 34), new(-8, 0), new(-8, -16));
        // Each stone lies 6 to the right of the last and 9 below it, from (4, -4) to (28, 32).
        for (int i = 0; i < 5; i++) a.Disc(4 + i * 6, -4 + i * 9, 5, black);
    }

    static void Crossing(Artist a)
    {
        Warning(a);
        a.Disc(0, -14, 7, black);
        // Body and one leg are a single line; the other leg starts from the same hip at (0, 14).
        a.Line(8, black, new(0, -4), new(0, 14), new(-12, 34));
        a.Line(8, black, new(0, 14), new(12, 34));
        a.Line(6, black, new(-14, 6), new(0, 0), new(14, 8));
    }

    static void Stop(Artist a)
    {
        Fill(a, red);
        a.Write("STOP", 0, 15, 96, 42, white);
    }

    /// <summary>
    /// The triangle of Warning turned upside down with a broader rim, closed in the same way by
    /// repeating the first side.
    /// </summary>
    static void GiveWay(Artist a)
    {
        Fill(a, white);
        a.Line(18, red, new(0, 62), new(62, -50), new(-62, -50), new(0, 62), new(62, -50));
    }

    static void NoEntry(Artist a)
    {
        Fill(a, red);
        a.Line(22, white, new(-34, 0), new(34, 0));
    }

    static void Parking(Artist a)
    {
        Fill(a, blue);
        a.Write("P", 0, 36, 80, 98, white);
    }

    static void Bus(Artist a)
    {
        Fill(a, blue);
        a.Box(-42, -26, 84, 48, white, 8);
        a.Disc(-22, 26, 9, white);
        a.Disc(22, 26, 9, white);
        // Four windows of 15 at steps of 19 run from -36 to 36, which leaves 6 of the white body
        // at either end.
        for (int i = 0; i < 4; i++) a.Box(-36 + i * 19, -18, 15, 18, blue);
    }

    static void Roundabout(Artist a)
    {
        Fill(a, blue);
        using var ink = a.Ink(white, 11);
        // Three arcs of 78 degrees start 120 apart, which leaves gaps of 42 between them, less
        // what the line's ends may take.
        for (int i = 0; i < 3; i++) a.Canvas.DrawArc(new(-32, -32, 32, 32), i * 120, 78, false, ink);
    }

    static void Tunnel(Artist a)
    {
        Fill(a, blue);
        a.Disc(0, -4, 40, white);
        a.Disc(0, 0, 28, black);
        // As wide as the black disc, so the two merge into an arched opening.
        a.Box(-28, 0, 56, 34, black);
    }

    static void Harbour(Artist a)
    {
        Fill(a, blue);
        a.Line(9, white, new(0, -26), new(0, 36));
        a.Line(9, white, new(-30, 10), new(-18, 30), new(0, 38), new(18, 30), new(30, 10));
        a.Line(9, white, new(-14, -14), new(14, -14));
        using var ink = a.Ink(white, 8);
        // The ring's line reaches down to -23 and so overlaps the shank, which starts at -26.
        a.Canvas.DrawCircle(0, -36, 9, ink);
    }

    /// <summary>
    /// Two names side by side take 512 pixels. These sizes set both where words are drawn and what
    /// the position methods return.
    /// </summary>
    public const int NameWidth = 256, NameHeight = 32, DigitWidth = 20; // pixels

    /// <summary>Where the words of signposts lie in their picture, in pixels: names in two columns, and the ten digits behind the last one.</summary>
    public static Vector2 NameAt(int place) => new(place % 2 * NameWidth, place / 2 * NameHeight);
    /// <summary>
    /// The digits have a fixed place in the right half of the twelfth row, so places 0 to 22 are
    /// free for names; place 23 would fall on the digits. They end at x = 456 and y = 384, where
    /// the boards begin.
    /// </summary>
    public static Vector2 DigitAt(int digit) => new(256 + digit * DigitWidth, 352);

    /// <summary>The words of signposts, and two boards for the circuit below them.</summary>
    public static byte[] Boards() => Artist.Draw(artist =>
    {
        artist.Canvas.Clear(white);
        // A name's place is its index in Signposts.Names, so a new order there moves the words
        // here.
        foreach (var (place, name) in Signposts.Names.Index())
            artist.Write(name, NameAt(place).X + 4, NameAt(place).Y + 26, NameWidth - 10, 29, black, align: SKTextAlign.Left);
        for (int digit = 0; digit < 10; digit++)
            artist.Write($"{digit}", DigitAt(digit).X + DigitWidth / 2, DigitAt(digit).Y + 26, DigitWidth, 29, black);
        Board(0, white, new(170, 20, 20), "KITE RING", "2.3 km");
        Board(256, new(30, 34, 40), new(255, 214, 120), "START");

        void Board(float x, SKColor back, SKColor ink, params ReadOnlySpan<string> lines)
        {
            const float y = 384;
            artist.Box(x, y, 256, 128, back);
            // The rim is inset by 7 on all four sides: 7 + 242 + 7 = 256 and 7 + 114 + 7 = 128.
            using (var rim = artist.Ink(ink, 4)) artist.Canvas.DrawRoundRect(x + 7, y + 7, 242, 114, 9, 9, rim);
            float size = lines.Length == 1 ? 50 : 42;
            // Lines spread evenly about the board's middle at 64, and 0.36 of the size lowers the
            // baseline so that the letters look centred. One line of size 50 gets 64 + 18 = 82;
            // two of size 42 get about 55 and 103.
            for (int line = 0; line < lines.Length; line++)
                artist.Write(lines[line], x + 128, y + 64 + (line - (lines.Length - 1) / 2f) * size * 1.16f + size * 0.36f, 214, size, ink);
        }
    });
}
