/*
 * Turns a compact text table into polylines once, when the type is initialised, and then serves
 * them by lookup. IsRound works from the character and the corner's x alone, without consulting
 * the table.
 */
using System.Numerics;

namespace Kestrava.Baker.Shapes;

/// <summary>Capitals and digits as strokes through the points of a grid, three wide and five high.</summary>
static class Strokes
{
    /// <summary>
    /// Each pair of digits is a point, x then y, with y growing upwards; a space joins points and a
    /// comma lifts the pen. T is "10 14,04 24": a stem from (1,0) to (1,4), then a bar from (0,4)
    /// to (2,4).
    /// </summary>
    static readonly Dictionary<char, string> drawings = new()
    {
        ['A'] = "00 04 14 24 20,02 22", ['B'] = "00 04 14 23 12 21 10 00,02 12", ['C'] = "20 00 04 24", ['D'] = "00 04 14 23 21 10 00",
        ['E'] = "20 00 04 24,02 12", ['F'] = "00 04 24,02 12", ['G'] = "24 04 00 20 22 12", ['H'] = "00 04,20 24,02 22", ['I'] = "10 14",
        ['J'] = "01 00 20 24", ['K'] = "00 04,24 02 20", ['L'] = "04 00 20", ['M'] = "00 04 12 24 20", ['N'] = "00 04 20 24",
        ['O'] = "00 04 24 20 00", ['P'] = "00 04 24 22 02", ['Q'] = "00 04 24 20 00,11 20", ['R'] = "00 04 24 22 02,12 20",
        ['S'] = "00 20 22 02 04 24", ['T'] = "10 14,04 24", ['U'] = "04 00 20 24", ['V'] = "04 10 24", ['W'] = "04 00 12 20 24",
        ['X'] = "00 24,04 20", ['Y'] = "04 12 24,12 10", ['Z'] = "04 24 00 20",
        ['0'] = "00 04 24 20 00", ['1'] = "03 14 10", ['2'] = "04 24 22 02 00 20", ['3'] = "04 24 20 00,02 22", ['4'] = "04 02 22,24 20",
        ['5'] = "24 04 02 22 20 00", ['6'] = "24 04 00 20 22 02", ['7'] = "04 24 10", ['8'] = "00 04 24 20 00,02 22",
            ['9'] = "22 02 04 24 20 00",
        ['/'] = "00 24", ['-'] = "02 22", [' '] = "",
    };

    /// <summary>
    /// Must stay below drawings, since static fields are initialised in textual order.
    /// </summary>
    static readonly Dictionary<char, Vector2[][]> letters = drawings.ToDictionary(letter => letter.Key, letter =>
        letter.Value.Split(',', StringSplitOptions.RemoveEmptyEntries)
            .Select(stroke => stroke.Split(' ').Select(point => new Vector2(point[0] - '0', point[1] - '0')).ToArray()).ToArray());

    /// <summary>
    /// Throws for a character without a drawing, lower case included. Callers share the cached
    /// arrays, so they must not change them.
    /// </summary>
    public static Vector2[][] Of(char letter) => letters[letter];

    /// <summary>A corner of the grid that is a bend in the letter.</summary>
    public static bool IsRound(char letter, Vector2 corner) => "CGJOQSU0235689".Contains(letter) || "BDPR".Contains(letter) && corner.X > 0;
}
