/*
 * Paints twelve plate designs and writes each to two pictures of equal size, one blank and one
 * lettered. Write walks the table, whose entries join a name and sample letters to a drawing
 * method; for the lettered picture it runs that method again and puts the letters on top. Some
 * entries are lambdas that set colours for Banded, Headed or Bordered, the others have a method of
 * their own. Order matters throughout, because later shapes cover earlier ones.
 */
using Kestrava.Baker.Surfaces;
using SkiaSharp;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>
/// The designs of number plates: colours, bands, borders and small signs. Each exists without letters, for players who write their own, and with some.
/// </summary>
static class PlatePictures
{
    const int Width = 1040, Height = 220; // pixels: two for each millimetre

    static readonly SKColor white = new(0xFFF4F4F0), ink = new(0xFF15171C), blue = new(0xFF0B3FA0), red = new(0xFFC8102E), gold = new(0xFFF6C21A);

    /// <summary>
    /// The name becomes part of the file name, and Write also compares it to choose colour and
    /// position, so a renamed entry must be changed there too.
    /// </summary>
    static readonly (string Name, string Letters, Action<Artist> Draw)[] all =
    [
        ("KV", "KES 241", Island),
        ("EU", "M KV 241", artist => Banded(artist, white, blue, "", stars: true)),
        ("GB", "KV26 KES", artist => Banded(artist, gold, new(0xFF12603A), "UK")),
        ("US", "KES 241", Sunset),
        ("US-2", "KESTRAVA", Night),
        ("BR", "KES2V41", artist => Headed(artist, white, blue, "BRASIL")),
        ("TR", "34 KES 241", artist => Banded(artist, white, blue, "TR")),
        ("UA", "KA 2410 KV", Ukraine),
        ("JP", "KV 24-10", artist => Bordered(artist, white, new(0xFF0E6B3C), 14)),
        ("IN", "MH 24 KV 0241", artist => Banded(artist, white, white, "IND", letters: blue)),
        ("AU", "KES 241", artist => Headed(artist, new(0xFFFFD447), ink, "AUSTRALIA", isBand: false)),
        ("CH", "ZH 241 026", Switzerland),
    ];

    public static void Write(BakeOutput output)
    {
        foreach (var (name, letters, draw) in all)
        {
            output.WritePicture($"plates/LicensePlate_{name}.png", Width, Height, draw);
            output.WritePicture($"plates/LicensePlate_{name}_written.png", Width, Height, artist =>
            {
                draw(artist);
                bool isDark = name is "KV" or "US-2";
                // Balanced designs have their letters around the middle, 520; the rest move to
                // 560, away from the band or shield at the left.
                artist.Write(letters, name is "US" or "US-2" or "JP" or "AU" or "BR" ? Width / 2 : 560, 178, 760, 148, isDark ? white : ink);
            });
        }
    }

    /// <summary>
    /// If letters is null the words are white, so IN, whose band is white too, passes blue.
    /// </summary>
    static void Banded(Artist artist, SKColor ground, SKColor band, string words, bool stars = false, SKColor? letters = null)
    {
        artist.Box(0, 0, Width, Height, ground);
        artist.Box(0, 0, 94, Height, band);
        if (stars)
            for (int i = 0; i < 12; i++)
            {
                // Starts at the top and goes clockwise, as y grows downwards: 0 gives (47, 54), 3
                // gives (77, 84).
                var (sin, cos) = MathF.SinCos(i * MathF.Tau / 12);
                FlagPictures.Star(artist, 47 + 30 * sin, 84 - 30 * cos, 7.5f, gold);
            }
        if (words.Length > 0) artist.Write(words, 47, 188, 80, 46, letters ?? white);
    }

    /// <summary>
    /// Without a band, head colours the words and a border instead.
    /// </summary>
    static void Headed(Artist artist, SKColor ground, SKColor head, string words, bool isBand = true)
    {
        artist.Box(0, 0, Width, Height, ground);
        if (isBand) artist.Box(0, 0, Width, 52, head);
        artist.Write(words, Width / 2, 42, 600, 42, isBand ? white : head);
        if (!isBand) Bordered(artist, null, head, 6);
    }

    /// <summary>
    /// A null ground keeps what is already painted; Headed needs that, since its words come first.
    /// </summary>
    static void Bordered(Artist artist, SKColor? ground, SKColor line, float width)
    {
        if (ground is { } color) artist.Box(0, 0, Width, Height, color);
        using var paint = artist.Ink(line, width);
        artist.Canvas.DrawRoundRect(18, 18, Width - 36, Height - 36, 16, 16, paint);
    }

    static void Island(Artist artist)
    {
        artist.Box(0, 0, Width, Height, new(0xFF14182C));
        // Both shapes lean by 50 from top to bottom, which keeps the gap between them at 12.
        artist.Shape(new(0xFFFF7438), new SKPoint(0, 0), new SKPoint(96, 0), new SKPoint(46, Height), new SKPoint(0, Height));
        artist.Shape(new(0xFFFFC233), new SKPoint(108, 0), new SKPoint(122, 0), new SKPoint(72, Height), new SKPoint(58, Height));
        artist.Write("KV", 38, 192, 66, 48, white);
    }

    static void Sunset(Artist artist)
    {
        // The stops are parts of the height, so the sky is plain white from 0.75 * 220 = 165 down.
        using var sky = new SKPaint
        {
            Shader = SKShader.CreateLinearGradient(new(0, 0), new(0, Height), [new(0xFF2B4C9B), new(0xFFF08A5D), new(0xFFFFE2A8), white],
                [0, 0.25f, 0.42f, 0.75f], SKShaderTileMode.Clamp),
        };
        artist.Canvas.DrawRect(0, 0, Width, Height, sky);
        // Each hill is 230 wide but they stand 130 apart, so they overlap; the peaks cycle through
        // 168, 156 and 144.
        for (int i = 0; i < 9; i++) // hills on the horizon
            artist.Shape(new(0xFF7D5A86), new SKPoint(i * 130 - 80, 208), new SKPoint(i * 130 + 30, 168 - i % 3 * 12), new SKPoint(i * 130 + 150, 208));
        artist.Box(0, 206, Width, 14, new(0xFF4A3A66));
        artist.Write("SUNSHINE COAST", Width / 2, 44, 600, 36, white);
    }

    static void Night(Artist artist)
    {
        artist.Box(0, 0, Width, Height, new(0xFF101216));
        artist.Box(0, 0, Width, 16, red);
        artist.Box(0, Height - 16, Width, 16, blue);
        FlagPictures.Star(artist, 62, 110, 34, gold);
        FlagPictures.Star(artist, Width - 62, 110, 34, gold);
    }

    static void Ukraine(Artist artist)
    {
        artist.Box(0, 0, Width, Height, white);
        artist.Box(0, 0, 94, 110, new(0xFF0057B7));
        artist.Box(0, 110, 94, 110, new(0xFFFFD700));
        artist.Write("UA", 47, 186, 70, 46, new(0xFF0057B7));
    }

    static void Switzerland(Artist artist)
    {
        artist.Box(0, 0, Width, Height, white);
        artist.Box(28, 62, 84, 96, red, 12);
        artist.Box(61, 78, 18, 64, white);
        artist.Box(38, 101, 64, 18, white);
        // Counts by rows, so 1 and 2 are top right and bottom left, which makes a chequer.
        for (int i = 0; i < 4; i++) artist.Box(940 + i % 2 * 32, 78 + i / 2 * 32, 32, 32, i is 1 or 2 ? gold : new(0xFF1D6FB8)); // a canton
    }
}
