/*
 * Paints one picture of 360 × 240 pixels per country code, by two routes that meet in the same
 * shape helpers. The table here holds a delegate for a code, which calls the helpers directly;
 * MoreFlags supplies lists of words, which Draw turns into the same kind of calls. Write runs both
 * routes and hands the pictures to the output. The helpers work in pixels from the upper left
 * corner and paint over what is there, so the order of calls within a flag, ground first, is part
 * of its design.
 */
using System.Globalization;
using Kestrava.Baker.Surfaces;
using SkiaSharp;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>The flags of all countries, most of them described by one line. Coats of arms are only hinted at, because a flag on a car is a hand wide.</summary>
static class FlagPictures
{
    /// <summary>
    /// The ratio is 3:2. Many drawings use fixed places such as the middle (180, 120), so a change
    /// here must be carried into them too.
    /// </summary>
    const int Width = 360, Height = 240; // pixels

    static readonly SKColor white = new(0xFFFFFFFF), red = new(0xFFD01C2B), blue = new(0xFF0B2F8A);

    /// <summary>
    /// The key becomes part of the file name, and a delegate runs only when its picture is written.
    /// Repeating a colour in a list widens its band: CO has four bands of 60 pixels, and the first
    /// two alike make one of 120.
    /// </summary>
    static readonly Dictionary<string, Action<Artist>> all = new()
    {
        ["AR"] = artist => { Rows(artist, "74ACDF FFFFFF 74ACDF"); Sun(artist, 180, 120, 22, new(0xFFF6B40E), 16); },
        ["AT"] = artist => Rows(artist, "ED2939 FFFFFF ED2939"),
        ["AU"] = Australia,
        ["BE"] = artist => Columns(artist, "111111 FDDA24 EF3340"),
        ["BG"] = artist => Rows(artist, "FFFFFF 00966E D62612"),
        ["BR"] = Brazil,
        ["CA"] = Canada,
        ["CH"] = artist => { Fill(artist, new(0xFFDA291C)); artist.Box(156, 48, 48, 144, white); artist.Box(108, 96, 144, 48, white); },
        ["CL"] = artist => { Rows(artist, "FFFFFF D52B1E"); artist.Box(0, 0, 120, 120, new(0xFF0039A6)); Star(artist, 60, 60, 30, white); },
        ["CN"] = China,
        ["CO"] = artist => Rows(artist, "FCD116 FCD116 003893 CE1126"),
        ["CZ"] = artist => { Rows(artist, "FFFFFF D7141A"); artist.Shape(new(0xFF11457E), new SKPoint(0, 0), new SKPoint(180, 120), new SKPoint(0, 240)); },
        ["DE"] = artist => Rows(artist, "111111 DD0000 FFCE00"),
        ["DK"] = artist => Cross(artist, new(0xFFC8102E), white),
        ["ES"] = artist => { Rows(artist, "AA151B F1BF00 F1BF00 AA151B"); Shield(artist, 118, 120, new(0xFFAA151B), new(0xFFC9A227)); },
        ["FI"] = artist => Cross(artist, white, new(0xFF002F6C)),
        ["FR"] = artist => Columns(artist, "0055A4 FFFFFF EF4135"),
        ["GB"] = artist => Union(artist, Width, Height),
        ["GR"] = Greece,
        ["HU"] = artist => Rows(artist, "CE2939 FFFFFF 477050"),
        ["ID"] = artist => Rows(artist, "E70011 FFFFFF"),
        ["IE"] = artist => Columns(artist, "169B62 FFFFFF FF883E"),
        ["IN"] = India,
        ["IT"] = artist => Columns(artist, "008C45 F4F9FF CD212A"),
        ["JP"] = artist => { Fill(artist, white); artist.Disc(180, 120, 72, new(0xFFBC002D)); },
        ["KR"] = Korea,
        ["MX"] = artist => { Columns(artist, "006847 FFFFFF CE1126"); artist.Disc(180, 120, 24, new(0xFF8A5A2B)); artist.Disc(182, 112, 12, new(0xFF4F7A3A)); },
        ["NL"] = artist => Rows(artist, "AE1C28 FFFFFF 21468B"),
        ["NO"] = artist => { Cross(artist, new(0xFFBA0C2F), white); Cross(artist, null, new(0xFF00205B), 0.5f); },
        ["PH"] = Philippines,
        ["PL"] = artist => Rows(artist, "FFFFFF DC143C"),
        ["PT"] = Portugal,
        ["RO"] = artist => Columns(artist, "002B7F FCD116 CE1126"),
        ["RU"] = artist => Rows(artist, "FFFFFF 0039A6 D52B1E"),
        ["SE"] = artist => Cross(artist, new(0xFF006AA7), new(0xFFFECC02)),
        ["TH"] = artist => Rows(artist, "A51931 F4F5F8 2D2A4A 2D2A4A F4F5F8 A51931"),
        ["TR"] = Turkey,
        ["UA"] = artist => Rows(artist, "0057B7 FFD700"),
        ["US"] = States,
        ["VN"] = artist => { Fill(artist, new(0xFFDA251D)); Star(artist, 180, 124, 74, new(0xFFFFFF00)); },
    };

    /// <summary>
    /// Both loops build the same kind of path, so a country code should stand in just one of the
    /// two sources.
    /// </summary>
    public static void Write(BakeOutput output)
    {
        foreach (var (country, draw) in all) output.WritePicture($"flags/{country}_flag.png", Width, Height, draw);
        foreach (var (country, shapes) in MoreFlags.All())
            output.WritePicture($"flags/{country}_flag.png", Width, Height, artist =>
            {
                foreach (string[] shape in shapes) Draw(artist, shape);
            });
    }

    /// <summary>One shape of <see cref="MoreFlags"/>.</summary>
    static void Draw(Artist artist, string[] words)
    {
        // The invariant culture makes 0.5 read the same on a machine whose own culture writes
        // decimals with a comma.
        float At(int i) => float.Parse(words[i], CultureInfo.InvariantCulture);
        SKColor Color(int i) => SKColor.Parse(words[i]);
        // Reads x and y in turn up to the last word. Eight words with first = 2 give (8 - 2) / 2 =
        // 3 points; a single word left over at the end is ignored.
        SKPoint[] Points(int first) => [.. Enumerable.Range(0, (words.Length - first) / 2).Select(i => new SKPoint(At(first + i * 2), At(first + i * 2 + 1)))];
        // The first word picks the shape and the others are read by position, so their order in a
        // list must match the case here.
        switch (words[0])
        {
            // Joined again because Rows splits its colours at the spaces itself.
            case "row": Rows(artist, string.Join(' ', words[1..])); break;
            case "col": Columns(artist, string.Join(' ', words[1..])); break;
            case "cross": Cross(artist, Color(1), Color(2)); break;
            // Paints no ground, so it belongs after a shape that does. A share of 0.5 gives bars
            // of 23 pixels, which leave 11.5 of a full cross on both sides.
            case "inner": Cross(artist, null, Color(1), At(2)); break;
            case "wedge": artist.Shape(Color(1), new SKPoint(0, 0), new SKPoint(At(2), Height / 2), new SKPoint(0, Height)); break;
            case "box": artist.Box(At(1), At(2), At(3), At(4), Color(5)); break;
            case "disc": artist.Disc(At(1), At(2), At(3), Color(4)); break;
            // The count of points may be left out. Giving it also widens the waist to 0.55, so a
            // star with a written 5 is plumper than one that relies on the default of 5.
            case "star": Star(artist, At(1), At(2), At(3), Color(4), words.Length > 5 ? (int)At(5) : 5, waist: words.Length > 5 ? 0.55f : 0.382f); break;
            case "moon":
                artist.Disc(At(1), At(2), At(3), Color(4));
                // A smaller disc in the colour of the ground bites the crescent out. With radius
                // 50 and shift 10 it has radius 41, which leaves 19 pixels at the left and opens
                // the right. A shift of 0 keeps the moon full, but the word must still be there.
                if (At(6) > 0) artist.Disc(At(1) + At(6), At(2), At(3) * 0.82f, Color(5));
                break;
            case "line": artist.Line(At(1), Color(2), Points(3)); break;
            case "poly": artist.Shape(Color(1), Points(2)); break;
            case "arms": Shield(artist, At(1), At(2), Color(3), Color(4)); break;
            // Half of both sides fills the upper left quarter, over a ground that must be painted
            // before.
            case "union": Union(artist, Width / 2, Height / 2); break;
            default: throw new InvalidDataException($"No flag has a \"{words[0]}\"");
        }
    }

    // ---- shapes that many flags share

    static void Fill(Artist artist, SKColor color) => artist.Box(0, 0, Width, Height, color);

    static SKColor[] Colors(string words) => [.. words.Split(' ').Select(word => SKColor.Parse(word))];

    static void Rows(Artist artist, string words)
    {
        var colors = Colors(words);
        // The cast keeps fractions, as with 13 rows of 18.46 pixels. The extra pixel reaches under
        // the next row, which is painted over it, so that no gap shows where the border falls
        // between two pixels.
        for (int i = 0; i < colors.Length; i++) artist.Box(0, i * Height / (float)colors.Length, Width, Height / (float)colors.Length + 1, colors[i]);
    }

    static void Columns(Artist artist, string words)
    {
        var colors = Colors(words);
        for (int i = 0; i < colors.Length; i++) artist.Box(i * Width / (float)colors.Length, 0, Width / (float)colors.Length + 1, Height, colors[i]);
    }

    /// <summary>A Nordic cross, which stands nearer to the pole.</summary>
    static void Cross(Artist artist, SKColor? ground, SKColor cross, float share = 1)
    {
        // Null keeps what is already painted, which lets a second, narrower cross lie inside the
        // first, as in NO.
        if (ground is { } color) Fill(artist, color);
        float wide = 46 * share;
        artist.Box(130 - wide / 2, 0, wide, Height, cross);
        artist.Box(0, 120 - wide / 2, Width, wide, cross);
    }

    /// <summary>
    /// Builds an outline whose corners lie in turn on the radius and on radius * waist. The turn is
    /// in radians, clockwise from a tip that points straight up. A waist of 0.382 gives the
    /// five-pointed star with straight lines from tip to tip.
    /// </summary>
    public static void Star(Artist artist, float x, float y, float radius, SKColor color, int points = 5, float turn = 0, float waist = 0.382f)
    {
        var corners = new SKPoint[points * 2];
        for (int i = 0; i < corners.Length; i++)
        {
            // Neighbouring corners are half a point apart: 36 degrees for five points. The cosine
            // is subtracted below because y grows downwards.
            var (sin, cos) = MathF.SinCos(turn + i * MathF.PI / points);
            float r = i % 2 == 0 ? radius : radius * waist;
            corners[i] = new(x + r * sin, y - r * cos);
        }
        artist.Shape(color, corners);
    }

    static void Sun(Artist artist, float x, float y, float radius, SKColor color, int rays)
    {
        Star(artist, x, y, radius, color, rays, waist: 0.55f);
        artist.Disc(x, y, radius * 0.5f, color);
    }

    static void Shield(Artist artist, float x, float y, SKColor field, SKColor frame)
    {
        // The frame goes first and the field covers all but a rim of it, 5 pixels wide at the
        // sides and 6 at the top and bottom. Both are a box with a disc below, which rounds the
        // foot.
        artist.Box(x - 20, y - 26, 40, 40, frame, 4);
        artist.Disc(x, y + 12, 20, frame);
        artist.Box(x - 15, y - 20, 30, 32, field, 3);
        artist.Disc(x, y + 11, 15, field);
        // A block above the shield, 4 pixels clear of it, hints at a crown.
        artist.Box(x - 12, y - 42, 24, 12, frame, 4);
    }

    /// <summary>
    /// Takes its size as arguments so that it can fill a whole flag or just a corner; the
    /// thicknesses follow from the height.
    /// </summary>
    static void Union(Artist artist, float width, float height) => artist.InField(0, 0, width, height, () =>
    {
        // The width of the red cross: 48 pixels at a height of 240. The white below it is 79.2
        // wide, so 15.6 show on both sides.
        float w = height / 5;
        artist.Box(0, 0, width, height, new(0xFF012169));
        // White comes before red, and the diagonals before the upright cross, because each pass
        // covers part of the one before.
        foreach (var (color, thick) in new[] { (white, w * 1.1f), (red, w * 0.42f) })
        {
            // The ends overshoot the corners by 9 and 6, which keeps to the diagonal of a 3:2
            // field and puts the ends of the lines outside it.
            artist.Line(thick, color, new SKPoint(-9, -6), new SKPoint(width + 9, height + 6));
            artist.Line(thick, color, new SKPoint(width + 9, -6), new SKPoint(-9, height + 6));
        }
        foreach (var (color, thick) in new[] { (white, w * 1.65f), (red, w) })
        {
            artist.Box(width / 2 - thick / 2, 0, thick, height, color);
            artist.Box(0, height / 2 - thick / 2, width, thick, color);
        }
    });

    // ---- countries with a drawing of their own

    static void Australia(Artist artist)
    {
        Fill(artist, new(0xFF012169));
        Union(artist, 180, 120);
        Star(artist, 90, 182, 34, white, 7, waist: 0.45f);
        // The radius also picks the shape: stars of 17 get seven points, the one of 9 gets five.
        foreach (var (x, y, r) in new[] { (270f, 42f, 17f), (226f, 106f, 17f), (312f, 92f, 17f), (270f, 200f, 17f), (291f, 130f, 9f) })
            Star(artist, x, y, r, white, r > 10 ? 7 : 5, waist: 0.45f);
    }

    static void Brazil(Artist artist)
    {
        Fill(artist, new(0xFF009739));
        artist.Shape(new(0xFFFEDD00), new SKPoint(30, 120), new SKPoint(180, 20), new SKPoint(330, 120), new SKPoint(180, 220));
        artist.Disc(180, 120, 60, new(0xFF012169));
        // A clip can only be narrowed, so the state is saved here and restored after the band;
        // otherwise the stars, and whatever follows, would stay clipped to the globe.
        artist.Canvas.Save();
        using var builder = new SKPathBuilder();
        builder.AddCircle(180, 120, 60);
        using var globe = builder.Detach();
        artist.Canvas.ClipPath(globe, antialias: true);
        // A piece of a much larger circle: its top lies at y = 230 - 122 = 108, left of the
        // middle, so the band arches through the globe and falls to the right.
        using (var band = artist.Ink(white, 11)) artist.Canvas.DrawCircle(150, 230, 122, band);
        artist.Canvas.Restore();
        foreach (var (x, y) in new[] { (150f, 140f), (172f, 152f), (196f, 148f), (214f, 136f), (160f, 162f), (190f, 166f), (205f, 92f), (140f, 122f) })
            Star(artist, x, y, 4.5f, white);
    }

    static void Canada(Artist artist)
    {
        Columns(artist, "D80621 FFFFFF FFFFFF D80621");
        // The right half of the leaf as offsets from the middle of the flag, from the upper tip to
        // the foot of the stem, with y downwards.
        ReadOnlySpan<(float X, float Y)> half =
        [
            (0, -74), (13, -49), (27, -56), (20, -14), (38, -33), (43, -22), (66, -26), (58, -3), (68, 4), (36, 30), (40, 42), (5, 37), (6, 72),
        ];
        var leaf = new SKPoint[half.Length * 2];
        for (int i = 0; i < half.Length; i++)
        {
            leaf[i] = new(180 + half[i].X, 120 + half[i].Y);
            // The mirrored points fill the array from its end, so the outline runs down the right
            // side and back up the left. The order matters: 13 points give 26 corners, and the
            // first and last meet at the tip.
            leaf[^(i + 1)] = new(180 - half[i].X, 120 + half[i].Y);
        }
        artist.Shape(new(0xFFD80621), leaf);
    }

    static void China(Artist artist)
    {
        Fill(artist, new(0xFFDE2910));
        Star(artist, 60, 60, 36, new(0xFFFFDE00));
        // The turn aims a tip of each small star at the middle of the large one, (60, 60). For
        // (120, 24) it is Atan2(-60, -36), about -121 degrees, which points down to the left.
        foreach (var (x, y) in new[] { (120f, 24f), (144f, 48f), (144f, 84f), (120f, 108f) })
            Star(artist, x, y, 12, new(0xFFFFDE00), turn: MathF.Atan2(60 - x, y - 60));
    }

    static void Greece(Artist artist)
    {
        Rows(artist, "0D5EAF FFFFFF 0D5EAF FFFFFF 0D5EAF FFFFFF 0D5EAF FFFFFF 0D5EAF");
        float row = Height / 9f;
        // The corner field is five of the nine rows high and just as wide, about 133 pixels. The
        // arms of its cross take the third fifth, so they line up with the third row.
        artist.Box(0, 0, row * 5, row * 5, new(0xFF0D5EAF));
        artist.Box(row * 2, 0, row, row * 5, white);
        artist.Box(0, row * 2, row * 5, row, white);
    }

    static void India(Artist artist)
    {
        Rows(artist, "FF9933 FFFFFF 138808");
        SKColor navy = new(0xFF000080);
        using (var ring = artist.Ink(navy, 4)) artist.Canvas.DrawCircle(180, 120, 32, ring);
        for (int i = 0; i < 24; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 24);
            // Spokes stand 15 degrees apart and end at 30, the inner edge of a ring 4 wide at
            // radius 32. The hub comes last, to cover where they crowd together.
            artist.Line(1.6f, navy, new SKPoint(180, 120), new SKPoint(180 + 30 * sin, 120 + 30 * cos));
        }
        artist.Disc(180, 120, 6, navy);
    }

    static void Korea(Artist artist)
    {
        Fill(artist, white);
        SKColor above = new(0xFFCD2E3A), below = new(0xFF0047A0), ink = new(0xFF111111);
        artist.Canvas.Save();
        // Turned by the angle of the flag's diagonal, atan(240 / 360), so that the halves below
        // can be laid out level.
        artist.Canvas.RotateDegrees(33.7f, 180, 120);
        artist.Disc(180, 120, 60, below);
        // The upper half is laid over a full disc of the other colour. The two small discs then
        // carry each colour across the dividing line, which bends it into an S, so they must come
        // last.
        artist.InField(100, 40, 160, 80, () => artist.Disc(180, 120, 60, above));
        artist.Disc(150, 120, 30, above);
        artist.Disc(210, 120, 30, below);
        artist.Canvas.Restore();
        // The last value has one bit per bar, lowest bit first: 5 splits the outer two, 2 the
        // middle one, 7 all three and 0 none.
        foreach (var (x, y, turn, broken) in new[] { (78f, 52f, -56.3f, 0), (282f, 52f, 56.3f, 5), (78f, 188f, 56.3f, 2), (282f, 188f, -56.3f, 7) })
        {
            artist.Canvas.Save();
            artist.Canvas.RotateDegrees(turn, x, y);
            for (int i = 0; i < 3; i++)
            {
                artist.Box(x - 30, y - 19 + i * 15, 60, 10, ink);
                // The gap is white paint over the bar, a pixel higher on both sides so that no ink
                // is left at its ends.
                if ((broken >> i & 1) == 1) artist.Box(x - 2.5f, y - 20 + i * 15, 5, 12, white);
            }
            artist.Canvas.Restore();
        }
    }

    static void Philippines(Artist artist)
    {
        Rows(artist, "0038A8 CE1126");
        // A tip at 208 makes the triangle equal-sided: the slanting sides are √(208² + 120²),
        // about 240, like the edge at the pole.
        artist.Shape(white, new SKPoint(0, 0), new SKPoint(208, 120), new SKPoint(0, 240));
        Sun(artist, 70, 120, 42, new(0xFFFCD116), 8);
        foreach (var (x, y) in new[] { (18f, 32f), (18f, 208f), (176f, 120f) }) Star(artist, x, y, 11, new(0xFFFCD116));
    }

    static void Portugal(Artist artist)
    {
        Fill(artist, new(0xFFFF0000));
        artist.Box(0, 0, 144, Height, new(0xFF046A38));
        using (var ring = artist.Ink(new(0xFFFFE900), 9)) artist.Canvas.DrawCircle(144, 120, 44, ring);
        Shield(artist, 144, 124, white, new(0xFFDA291C));
        // Sets five small shields in a cross: 0, 2 and 4 form the row at -9, 0 and 9 pixels, while
        // 1 and 3 stay in the middle column, above and below it.
        for (int i = 0; i < 5; i++) artist.Box(140.5f + (i - 2) * (i % 2 == 0 ? 4.5f : 0), 112 + (i is 1 ? -9 : i is 3 ? 11 : 2), 7, 8, blue, 2);
    }

    static void Turkey(Artist artist)
    {
        Fill(artist, new(0xFFE30A17));
        artist.Disc(130, 120, 60, white);
        // The ground colour, shifted 15 to the right, cuts the crescent: 27 pixels remain at the
        // left and none at the right.
        artist.Disc(145, 120, 48, new(0xFFE30A17));
        // A quarter turn to the left points one tip at the moon.
        Star(artist, 204, 120, 30, white, turn: -MathF.PI / 2);
    }

    static void States(Artist artist)
    {
        Rows(artist, string.Join(' ', Enumerable.Range(0, 13).Select(i => i % 2 == 0 ? "B22234" : "FFFFFF")));
        // Seven of the thirteen rows high, so the lower edge meets the border of a row.
        artist.Box(0, 0, 152, Height * 7 / 13f, new(0xFF3C3B6E));
        // Rows of 6 and 5 stars alternate, the shorter ones shifted by half a step of 25: 5 × 6 +
        // 4 × 5 = 50.
        for (int row = 0; row < 9; row++)
            for (int column = 0; column < (row % 2 == 0 ? 6 : 5); column++)
                Star(artist, 13 + (column + row % 2 * 0.5f) * 25, 13 + row * 12.9f, 6.2f, white);
    }
}
