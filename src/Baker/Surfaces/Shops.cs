/*
 * Paints three pictures for shopping streets: name boards, posters and shop windows. Each is a
 * fixed grid, and an entry's index in its array decides its place, so reordering an array moves
 * its pictures. Goods fills shelves by calling one of the four small methods at the bottom
 * repeatedly; they draw one article standing on the shelf and return how far to move on. Their
 * random numbers come from a single seeded source, so the windows come out alike on every run.
 */
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>Pictures for shopping streets: names over shops, goods behind their windows, posters.</summary>
static class Shops
{
    /// <summary>
    /// The index is the row on the picture. Eight rows of 64 pixels fill 512, so a ninth name would
    /// start below them. Colours are written as alpha, red, green, blue.
    /// </summary>
    static readonly (string Name, uint Back, uint Front)[] names =
    [
        ("MORIN BAKERY", 0xff3a2018, 0xfff0d8a8), ("Café Lantern", 0xff16302c, 0xffe8e0c8), ("TIDE & PAGE BOOKS", 0xff1c2438, 0xffe6c878),
        ("OLD QUAY BREAD", 0xff123a56, 0xffffffff),
        ("Vela Shirts", 0xff222222, 0xfff07030), ("CORAL FLOWERS", 0xff2c4020, 0xfff4d8dc), ("Anvil Coffee", 0xff40251a, 0xffffffff),
        ("SALT + LINEN", 0xffd8d2c4, 0xff22303a),
    ];

    /// <summary>Eight name boards, one a row.</summary>
    public static byte[] Names() => Artist.Draw(artist =>
    {
        // The board is laid down before its name, which would otherwise be covered. Even rows are
        // bold, odd ones not.
        for (int i = 0; i < names.Length; i++)
        {
            artist.Box(0, i * 64, 512, 64, names[i].Back);
            artist.Write(names[i].Name, 256, i * 64 + 46, 440, 40, names[i].Front, isBold: i % 2 == 0);
        }
    });

    /// <summary>Eight tall posters: concerts, a race, a ferry, fruit, a film, an opera, and two flags.</summary>
    public static byte[] Posters() => Artist.Draw(artist =>
    {
        (uint Back, uint Shape, uint Text, string Title, string Below)[] all =
        [
            (0xfff2e2c0, 0xffd8482c, 0xff30201c, "HARBOUR", "jazz nights"), (0xff16283c, 0xffe8a020, 0xfff6ecd0, "KITE CUP", "kite ring"),
            (0xffe86a3a, 0xfffff0d0, 0xffffffff, "ISLAND", "ferry"), (0xff2c6a58, 0xfff4c63c, 0xfffff8e0, "FRESH", "every day"),
            (0xfff4f0e8, 0xff2858a0, 0xff2858a0, "OPEN", "air cinema"), (0xff8a2038, 0xfff0a8a0, 0xffffffff, "OPERA", "at the fort"),
            (0xffffffff, 0xff1a5a9a, 0, "", ""), (0xffd83020, 0xffffffff, 0, "", ""),
        ];
        for (int i = 0; i < all.Length; i++)
        {
            // Four columns and two rows by whole-number division: poster 6 lies at x = 256, y =
            // 256.
            float x = i % 4 * 128, y = i / 4 * 256;
            // A for loop has one variable that its lambdas share; the copy gives this callback a
            // number of its own.
            int number = i;
            var poster = all[i];
            artist.InField(x, y, 128, 256, () =>
            {
                artist.Box(x, y, 128, 256, poster.Back);
                // An empty title marks a flag: it gets stripes and returns before the disc, bars
                // and words, so its text colour goes unused.
                if (poster.Title == "") // a flag's stripes
                {
                    // Poster 6 has stripes of 32 with equal gaps. Poster 7 has stripes of 20 that
                    // start 20 down, with gaps of 44.
                    var (first, high) = number == 6 ? (0, 32) : (20, 20);
                    for (int stripe = 0; stripe < 4; stripe++) artist.Box(x, y + stripe * 64 + first, 128, high, poster.Shape);
                    return;
                }
                artist.Disc(x + 64 + number % 3 * 9, y + 112, 46 - number % 2 * 8, poster.Shape);
                // Even posters have translucent bars, through which the disc shows; odd ones have
                // solid bars.
                var bars = number % 2 == 0 ? new SKColor(poster.Shape).WithAlpha(110) : poster.Shape;
                for (int bar = 0; bar < 5; bar++)
                {
                    // Only the top varies, as the height is 212 less the top. For poster 5, bar 3
                    // starts at 134 + 30 - 18 = 146 and is 66 high. The lowest top is 174, so the
                    // height stays positive.
                    float top = 134 + bar * (number % 3) * 5 - 18 * (bar % 2);
                    artist.Box(x + 8 + bar * 24, y + top, 16, 212 - top, bars); // the words below stay free
                }
                artist.Write(poster.Title, x + 64, y + 42, 112, 30, poster.Text);
                artist.Write(poster.Below, x + 64, y + 240, 112, 20, poster.Text, isBold: false);
            });
        }
    });

    /// <summary>Four shops, each seen from the street: bread, clothes, books, flowers.</summary>
    public static byte[] Goods() => Artist.Draw(artist =>
    {
        // One source serves the four shops in turn. A further random draw in any article changes
        // the articles after it, in later shops too.
        var chance = new Random(4);
        // Walls and goods are matched by index and must stay equally long.
        uint[] walls = [0xff8a6a48, 0xffa8a49c, 0xff5c4030, 0xff7c8a6c];
        Func<Artist, float, float, Random, float>[] goods = [Bread, Shirt, Book, Flowers];
        for (int i = 0; i < goods.Length; i++)
        {
            float x = i % 2 * 256, y = i / 2 * 256;
            int shop = i;
            artist.InField(x, y, 256, 256, () =>
            {
                artist.Box(x, y, 256, 256, walls[shop]);
                for (int lamp = 0; lamp < 3; lamp++)
                {
                    // The translucent glow goes first, then the bright lamp over it.
                    artist.Disc(x + 48 + lamp * 80, y + 22, 22, new(255, 236, 190, 150));
                    artist.Disc(x + 48 + lamp * 80, y + 22, 9, 0xfffff4d8);
                }
                for (int row = 0; row < 3; row++)
                {
                    // Shelves lie at 104, 166 and 228. With boards 6 thick, 56 pixels are free
                    // between them; the tallest goods, flowers, need 44.
                    float shelf = y + 104 + row * 62, end = x + 246;
                    artist.Box(x, shelf, 256, 6, 0xff3a2416);
                    // The step must be positive or the loop would not end. Only the start is
                    // tested against end: the ninth loaf starts at 238 and reaches 264, beyond the
                    // field's 256.
                    for (float at = x + 6; at < end;) at += goods[shop](artist, at, shelf, chance) + 3;
                }
            });
        }
    });

    // each puts one thing on a shelf and returns its width

    static float Bread(Artist artist, float x, float shelf, Random chance)
    {
        int baked = chance.Next(52);
        float height = 13 + chance.Next(8);
        // The centre is half the height above the shelf, so loaves of any height rest on it. Red
        // and green rise together, to at most 241 and 171, which fits a byte.
        artist.Oval(x + 13, shelf - height / 2, 13, height / 2, new((byte)(190 + baked), (byte)(120 + baked), 54));
        return 26;
    }

    static float Shirt(Artist artist, float x, float shelf, Random chance)
    {
        var color = SKColor.FromHsl(chance.Next(360), 40, 30 + chance.Next(42));
        artist.Box(x + 4, shelf - 38, 28, 38, color, 5);
        artist.Box(x, shelf - 35, 36, 9, color);
        // Two more than the 36 drawn, which adds to the caller's gap of 3.
        return 38;
    }

    static float Book(Artist artist, float x, float shelf, Random chance)
    {
        float width = 7 + chance.Next(5), height = 30 + chance.Next(14);
        // Drawn one pixel narrower than the width returned, so that neighbouring books stay apart.
        artist.Box(x, shelf - height, width - 1, height, SKColor.FromHsl(chance.Next(360), 52, 34 + chance.Next(32)));
        return width;
    }

    static float Flowers(Artist artist, float x, float shelf, Random chance)
    {
        // Hues run from 300 past 360 to 67, from pink through red to yellow; the remainder brings
        // 400 back to 40.
        var color = SKColor.FromHsl((300 + chance.Next(128)) % 360, 78, 62);
        artist.Box(x + 6, shelf - 24, 12, 16, 0xff38602c);
        for (int flower = 0; flower < 6; flower++) artist.Disc(x + 4 + chance.Next(17), shelf - 24 - chance.Next(16), 5, color);
        // The pot comes last and covers the lowest 4 pixels of the green.
        artist.Box(x + 5, shelf - 12, 14, 12, 0xff3a2416);
        return 24;
    }
}
