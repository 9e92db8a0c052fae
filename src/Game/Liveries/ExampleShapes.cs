/*
 * Turns a text table into filled Skia paths, kept by shape name, and draws any of them as a small
 * picture. Read joins the pieces of a line, each built by Piece, into one path. Piece calls itself
 * for the words that repeat or mirror, so in "turn 1 both M..." the path is mirrored first and
 * turned afterwards. The table is read once, when All is initialised, so one malformed line makes
 * All and Picture fail for all shapes.
 */
using System.Globalization;
using Kestrava.Game.Menus.Progress;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>
/// The shapes that vinyls are made of. A line is "number name: piece; piece ...", drawn in a square of 100 units round the middle, y downwards. A piece is a
/// path, "o x y r" (a circle), "star points outer inner" or one of these after "turn n" (n times round the middle), "row columns rows right down" or "both"
/// (with its mirror image). Where two pieces overlap there is a hole.
/// </summary>
static class ExampleShapes
{
    /// <summary>
    /// The number at the start of a line is not used, but the name must be unique. Semicolons only
    /// stand between pieces, since an empty piece throws. A point is filled if an odd number of
    /// outlines surround it: in target, radius 45 lies in one circle and is filled, 30 lies in two
    /// and is empty, 20 in three and is filled, 5 in four and is empty. Fading checks have their
    /// middles 10 units apart, while the squares shrink from 10 to 1.6.
    /// </summary>
    const string Lines = """
        1 square: M-50 -50H50V50H-50Z
        2 disc: o 0 0 50
        3 ring: o 0 0 50; o 0 0 42
        4 triangle: M-50 50L0 -50L50 50Z
        5 slant: M-34 -50H50L34 50H-50Z
        6 plate: M-40 -50H40Q50 -50 50 -40V40Q50 50 40 50H-40Q-50 50 -50 40V-40Q-50 -50 -40 -50Z
        10 0: M-30 -38L-18 -50H18L30 -38V38L18 50H-18L-30 38Z; M-11 -31H11V31H-11Z
        11 1: M-14 -50H12V50H-8V-28H-24V-42Z
        12 2: M-30 -38L-18 -50H18L30 -38V-6L-9 21V31H30V50H-30V11L11 -16V-31H-11V-17H-30Z
        13 3: M-30 -38L-18 -50H18L30 -38V-9L21 0L30 9V38L18 50H-18L-30 38V17H-11V31H11V9H-8V-9H11V-31H-11V-17H-30Z
        14 4: M-30 -50H-11V-3H7V-50H26V-3H34V16H26V50H7V16H-30Z
        15 5: M-30 -50H28V-31H-11V-13H18L30 -1V38L18 50H-18L-30 38V17H-11V31H11V6H-30Z
        16 6: M-30 -38L-18 -50H18L30 -38V-19H11V-31H-11V-12H18L30 0V38L18 50H-18L-30 38Z; M-11 7H11V31H-11Z
        17 7: M-30 -50H30V-31L5 50H-16L9 -31H-30Z
        18 8: M-30 -38L-18 -50H18L30 -38V-9L21 0L30 9V38L18 50H-18L-30 38V9L-21 0L-30 -9Z; M-11 -32H11V-9H-11Z; M-11 9H11V32H-11Z
        19 9: M30 38L18 50H-18L-30 38V19H-11V31H11V12H-18L-30 0V-38L-18 -50H18L30 -38Z; M11 -7H-11V-31H11Z
        20 twin stripes: M-50 -50H50V-8H-50Z; M-50 8H50V50H-50Z
        21 rally stripes: M-50 -50H50V10H-50Z; M-50 22H50V34H-50Z; M-50 43H50V50H-50Z
        22 spear: M-50 -6C-20 -20 20 -44 50 -50V50C20 40 -20 12 -50 6Z
        23 hockey stick: M-50 14L22 6C34 4 40 -10 44 -50H50V22C50 28 46 32 40 32L-50 26Z
        24 slashes: row 5 1 20 0 M-50 50L-36 -50H-24L-38 50Z
        25 chevrons: row 3 1 30 0 M-50 -50H-34L-10 0L-34 50H-50L-26 0Z
        26 speed lines: M-50 -50H50L44 -38H-10Z; M-30 -26H42L36 -14H6Z; M-44 -2H34L28 10H-4Z; M-16 22H26L20 34H10Z; M-36 44H18L16 50H-8Z
        27 fading bars: M-50 -50H-30V50H-50Z; M-24 -50H-8V50H-24Z; M-2 -50H10V50H-2Z; M16 -50H24V50H16Z; M30 -50H35V50H30Z; M41 -50H43V50H41Z
        30 lightning: M10 -50L-26 8H-4L-14 50L26 -12H4L24 -50Z
        31 flash: M-50 20L-6 -22L-12 2L50 -34L4 22L10 -2Z
        32 flames: M50 -42C20 -46 4 -34 -12 -36C-24 -38 -34 -44 -50 -38C-36 -36 -30 -26 -16 -24C-4 -22 4 -26 10 -20C-6 -16 -20 -18 -34 -8C-20 -12 -12 -6 0 -6C10 -6 14 -10 20 -4C4 2 -10 0 -24 14C-10 6 0 12 12 8C20 6 24 8 26 12C12 14 2 22 -8 36C8 24 20 30 32 24C40 20 44 24 50 30Z
        33 flame: M0 50C-30 50 -38 26 -28 4C-24 14 -20 16 -14 16C-22 -10 -8 -32 12 -50C8 -30 14 -22 22 -12C24 -18 24 -22 22 -28C38 -8 42 50 0 50Z; M0 44C-14 44 -18 32 -10 20C-8 26 -4 28 0 26C-4 14 2 8 8 2C8 12 18 20 16 32C15 40 8 44 0 44Z
        34 wave: M-50 20C-30 -30 0 -50 30 -38C44 -32 50 -18 44 -6C40 2 30 2 28 -6C27 -11 31 -14 34 -12C32 -22 14 -24 6 -8C-2 10 14 30 50 30V50H-50Z
        35 swell: M-50 0C-38 -24 -26 -24 -16 0S6 24 16 0S40 -24 50 0V22C40 -2 26 -2 16 22S-6 46 -16 22S-38 -2 -50 22Z
        40 shark: M-50 4C-34 -12 -14 -18 2 -18L12 -42C18 -34 22 -24 24 -15C32 -12 38 -8 41 -5L50 -26C51 -12 49 -4 45 1C48 6 49 12 50 20L39 6C32 10 24 12 16 13L14 30C6 26 0 20 -4 14C-18 15 -30 14 -38 12L-26 6C-36 8 -44 8 -50 4Z; o -33 -3 2; M-16 -8Q-12 0 -16 7H-14Q-9 0 -14 -8Z; M-10 -9Q-6 0 -10 7H-8Q-3 0 -8 -9Z
        41 gull: M-50 -22C-34 -36 -16 -28 -4 -6C0 -10 6 -10 9 -6C18 -28 34 -38 50 -30C36 -26 26 -14 18 4C12 16 4 20 -2 22L-14 32L-10 18C-14 14 -16 10 -17 4C-24 -10 -34 -20 -50 -22Z
        42 fox: M-50 -46L-20 -28H20L50 -46L42 2L0 46L-42 2Z; M-40 -30L-34 -2L-22 -20Z; M40 -30L34 -2L22 -20Z; M-28 2L-10 10L-14 16L-26 10Z; M28 2L10 10L14 16L26 10Z; M-7 32H7L0 41Z
        43 turtle: o 4 0 27; M-24 -7C-34 -14 -46 -10 -50 0C-46 10 -34 14 -24 7Z; both M6 -30C2 -44 -10 -50 -16 -50C-18 -42 -16 -34 -12 -26Z; M26 20C34 26 36 38 32 42C24 40 18 34 16 27Z; M26 -20C34 -26 36 -38 32 -42C24 -40 18 -34 16 -27Z; M-12 26C-16 34 -18 42 -16 50C-10 50 2 44 6 30Z; star 6 16 14
        44 bull: M-50 -40C-46 -18 -36 -12 -22 -12C-14 -18 14 -18 22 -12C36 -12 46 -18 50 -40C54 -10 44 4 26 4L20 14L14 42L6 50H-6L-14 42L-20 14L-26 4C-44 4 -54 -10 -50 -40Z; M-16 6L-5 12L-12 16Z; M16 6L5 12L12 16Z; o -5 40 2.5; o 5 40 2.5
        45 paw: M0 -6C14 -6 30 18 28 32C26 44 12 40 0 38C-12 40 -26 44 -28 32C-30 18 -14 -6 0 -6Z; o -32 -6 10; o -13 -26 11; o 13 -26 11; o 32 -6 10
        50 checks: row 5 5 20 20 M-50 -50H-40V-40H-50Z; row 5 5 20 20 M-40 -40H-30V-30H-40Z
        51 fading checks: row 1 5 0 20 M-50 -50H-40V-40H-50Z; row 1 5 0 20 M-40 -40H-30V-30H-40Z; row 1 5 0 20 M-29.6 -49.6H-20.4V-40.4H-29.6Z; row 1 5 0 20 M-19.1 -39.1H-10.9V-30.9H-19.1Z; row 1 5 0 20 M-8.6 -48.6H-1.4V-41.4H-8.6Z; row 1 5 0 20 M1.9 -38.1H8.1V-31.9H1.9Z; row 1 5 0 20 M12.5 -47.5H17.5V-42.5H12.5Z; row 1 5 0 20 M23.1 -36.9H26.9V-33.1H23.1Z; row 1 5 0 20 M33.7 -46.3H36.3V-43.7H33.7Z; row 1 5 0 20 M44.2 -35.8H45.8V-34.2H44.2Z
        52 laurel: turn 1 both M4 48C28 44 44 22 42 -6L38 -5C39 20 24 38 4 44Z; both M40 -4C32 -14 32 -26 38 -36C46 -26 47 -14 40 -4Z; both M39 14C28 8 24 -2 26 -14C36 -8 42 2 39 14Z; both M31 30C20 28 12 20 11 8C22 10 30 18 31 30Z; both M17 42C8 42 0 36 -3 27C8 26 15 32 17 42Z
        53 target: o 0 0 50; o 0 0 38; o 0 0 26; o 0 0 13
        54 check strip: row 10 1 10 0 M-50 -50H-45V0H-50Z; row 10 1 10 0 M-45 0H-40V50H-45Z
        55 check ribbon: row 48 1 2.083 0 M-50 -50H-48.958V0H-50Z; row 48 1 2.083 0 M-48.958 0H-47.917V50H-48.958Z
        60 splat: M-8 -38C-2 -52 10 -44 6 -30C12 -26 22 -40 32 -36C40 -30 28 -22 24 -14C32 -8 50 -14 49 -2C46 8 32 0 26 6C30 18 46 24 38 34C28 40 24 24 14 20C8 26 14 46 2 49C-10 46 -2 30 -8 22C-18 22 -26 38 -36 32C-42 22 -26 18 -24 8C-30 0 -48 6 -49 -6C-44 -16 -32 -6 -24 -12C-24 -20 -38 -28 -30 -36C-20 -40 -18 -26 -10 -26Z; o 40 -44 4; o -44 44 5; o 46 46 3; o -42 -46 3; o 20 46 2.5; o -18 -48 2
        61 drips: M-50 -50H50V-24C50 -12 42 -12 42 -24C42 -32 34 -32 34 -22V20C34 32 24 32 24 20V-18C24 -28 16 -28 16 -18V-4C16 6 8 6 8 -4V-16C8 -26 0 -26 0 -16V38C0 50 -12 50 -12 38V-14C-12 -24 -20 -24 -20 -14V6C-20 16 -28 16 -28 6V-20C-28 -28 -36 -28 -36 -20V24C-36 32 -44 32 -44 24V-30Z
        62 confetti: turn 7 M10 -44L18 -40L12 -34Z; turn 5 M20 -22L30 -20L26 -14L18 -16Z; turn 9 M2 -30L6 -26L0 -22Z; turn 4 o 8 10 3; turn 11 o 30 36 1.6
        70 star: star 5 50 19.1
        71 compass: star 4 50 10; turn 4 M6 -14L24 -24L14 -6Z
        72 sun: o 0 0 26; turn 12 M-5 -32H5L0 -50Z
        73 setting sun: M-50 4A50 50 0 0 1 50 4Z; M-48 10H48L46 16H-46Z; M-42 23H42L38 28H-38Z; M-32 36H32L26 40H-26Z; M-18 47H18L10 50H-10Z
        74 palm: M-4 50C-2 24 -2 2 4 -16L9 -14C4 4 4 26 8 50Z; M6 -18C-4 -34 -26 -38 -40 -20C-26 -24 -12 -22 4 -15Z; M6 -18C14 -36 36 -38 46 -20C32 -26 20 -22 8 -15Z; M4 -17C-14 -22 -32 -10 -34 10C-26 -2 -12 -10 5 -14Z; M8 -17C24 -20 38 -8 40 10C30 -2 20 -10 7 -14Z; M5 -18C-2 -34 4 -46 16 -50C12 -38 12 -28 8 -17Z
        75 island: M-50 34C-34 26 -24 20 -16 8C-10 -2 -4 -12 2 -24C6 -30 10 -30 14 -24C20 -12 24 -6 30 6C36 18 42 28 50 34Z; M-50 38H50V42H-50Z; M-36 46H38V50H-36Z
        76 southern stars: M-20 -50L-17 -42L-9 -42L-15 -37L-13 -29L-20 -34L-27 -29L-25 -37L-31 -42L-23 -42Z; M22 -30L25 -22L33 -22L27 -17L29 -9L22 -14L15 -9L17 -17L11 -22L19 -22Z; M-30 0L-27 8L-19 8L-25 13L-23 21L-30 16L-37 21L-35 13L-41 8L-33 8Z; M8 18L11 26L19 26L13 31L15 39L8 34L1 39L3 31L-3 26L5 26Z; M38 10L39.500 14L43.500 14L40.500 16.500L41.500 20.500L38 18L34.500 20.500L35.500 16.500L32.500 14L36.500 14Z
        """;

    /// <summary>
    /// The paths are shared by all callers and can be changed, so whoever wants to transform one
    /// must copy it first.
    /// </summary>
    public static readonly IReadOnlyDictionary<string, SKPath> All = Read();

    static Dictionary<string, SKPath> Read()
    {
        var all = new Dictionary<string, SKPath>();
        // Trimming also removes the carriage returns that a source file with Windows line ends
        // puts into the literal.
        foreach (string line in Lines.Split('\n', StringSplitOptions.TrimEntries))
        {
            int colon = line.IndexOf(':');
            // The fill rule is set on the joined path, so that it counts overlaps between pieces
            // and not only within one.
            using var whole = new SKPathBuilder { FillType = SKPathFillType.EvenOdd };
            foreach (string piece in line[(colon + 1)..].Split(';')) whole.AddPath(Piece(piece.Trim()));
            // Only the first space ends the number, so "20 twin stripes" gets the key "twin
            // stripes" and "10 0" the key "0". Add throws on a name that occurs twice.
            all.Add(line[(line.IndexOf(' ') + 1)..colon], whole.Detach());
        }
        return all;
    }

    static SKPath Piece(string text)
    {
        // Without a space IndexOf gives -1, and the maximum makes the word one character long.
        // Path data such as "M-50 -50H50V50H-50Z" gives the word "M-50", which matches no case and
        // so reaches the default.
        string word = text[..Math.Max(1, text.IndexOf(' '))], rest = text[word.Length..].Trim();
        using var path = new SKPathBuilder();
        switch (word)
        {
            case "o":
                var circle = Take(3);
                path.AddCircle(circle[0], circle[1], circle[2]);
                break;
            case "star":
                var star = Take(3);
                int points = (int)star[0];
                // Corners alternate between the outer and the inner radius. The sine goes to x and
                // the negative cosine to y, so the first corner points straight up. For "star 5 50
                // 19.1" there are 10 corners, 36 degrees apart: corner 0 is at (0, -50), corner 1
                // at about (11.2, -15.5).
                path.AddPoly([.. Enumerable.Range(0, points * 2).Select(i =>
                {
                    var (x, y) = MathF.SinCos(i * MathF.PI / points);
                    return new SKPoint(x * star[1 + i % 2], -y * star[1 + i % 2]);
                })], true);
                break;
            case "turn":
                int times = (int)Take(1)[0];
                var one = Piece(rest);
                // The first copy stays where it is and the others follow at equal angles: "turn
                // 12" places them 30 degrees apart.
                for (int i = 0; i < times; i++) path.AddPath(one, SKMatrix.CreateRotationDegrees(360f * i / times));
                break;
            case "row":
                var steps = Take(4);
                var cell = Piece(rest);
                // The piece's own coordinates give the first copy, and the others are moved from
                // there: in "row 5 5 20 20" the last of 25 goes 80 to the right and 80 down.
                for (int y = 0; y < steps[1]; y++)
                    for (int x = 0; x < steps[0]; x++) path.AddPath(cell, SKMatrix.CreateTranslation(x * steps[2], y * steps[3]));
                break;
            case "both":
                var half = Piece(rest);
                path.AddPath(half);
                // The mirror axis is x = 0, so a half that crosses it overlaps its image and gets
                // a hole there.
                path.AddPath(half, SKMatrix.CreateScale(-1, 1));
                break;
            // Path data is parsed from the whole text, because its first word is already part of
            // it. A misspelt word also ends up here.
            default: return SKPath.ParseSvgPathData(text) ?? throw new FormatException(text);
        }
        return path.Detach();

        // Takes numbers off the front of rest and leaves what follows, so it must run before rest
        // is passed to Piece. With a count of 4, "5 1 20 0 M-50 50L-36 -50" gives 5, 1, 20 and 0
        // and leaves "M-50 50L-36 -50".
        float[] Take(int count)
        {
            string[] parts = rest.Split(' ', count + 1, StringSplitOptions.RemoveEmptyEntries);
            rest = parts.Length > count ? parts[count] : "";
            // The invariant culture reads "2.083" alike on devices that use a decimal comma.
            return [.. parts.Take(count).Select(part => float.Parse(part, CultureInfo.InvariantCulture))];
        }
    }

    /// <summary>For a card or a row of the layers.</summary>
    public static SKImage Picture(string shape, SKColor color, int pixels = 128)
    {
        using var surface = SKSurface.Create(new SKImageInfo(pixels, pixels, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var paint = new SKPaint { Color = color, IsAntialias = true };
        surface.Canvas.Translate(pixels / 2f, pixels / 2f);
        // The square of 100 units gets a margin of 3 on each side, so that smoothed edges are not
        // cut off. With 128 pixels a unit is about 1.21 pixels, and a shape reaches about 60
        // pixels from the middle at 64.
        surface.Canvas.Scale(pixels / 106f);
        surface.Canvas.DrawPath(All[shape], paint);
        return surface.Snapshot();
    }
}
