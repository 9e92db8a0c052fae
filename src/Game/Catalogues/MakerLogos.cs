using System.Globalization;
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Catalogues;

/// <summary>The logos of the car makers. Cars wear them in chrome; menus show them in a ring, where they would otherwise look like signs for actions.</summary>
public static class MakerLogos
{
    /// <summary>Lines through "x,y" points around the middle, y upwards: a stair, a gate, a horned bar, an eye, a flame.</summary>
    public static readonly IReadOnlyDictionary<string, string> Lines = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase)
    {
        ["Tavik"] = "-4,2.6 4,2.6;-4,0 1.5,0;-4,-2.6 -1,-2.6",
        ["Ostrel"] = "-3.4,-3 -3.4,3 3.4,3 3.4,-3;0,-3 0,.6",
        ["Corvane"] = "-5,3 -3.6,-1 3.6,-1 5,3;-1.6,-3.2 1.6,-3.2",
        ["Ilvane"] = "-4.6,-1.4 -2.4,1.6 0,2.4 2.4,1.6 4.6,-1.4;-.9,-1.6 .9,-1.6",
        ["Sarrano"] = "-2.6,-3.4 -1.2,.4 -2.2,3.6;1.4,-3.4 2.8,.4 1.8,3.6",
    };

    const string Ring = "M1.2 12a10.8 10.8 0 1 0 21.6 0a10.8 10.8 0 1 0-21.6 0z";

    static readonly Dictionary<string, Icon> icons = Lines.ToDictionary(static logo => logo.Key, static logo => ToIcon(logo.Value));

    /// <summary>The first word of a car's name is its maker.</summary>
    public static Icon? Of(string carName) => icons.GetValueOrDefault(carName.Split(' ')[0]);

    static Icon ToIcon(string lines) =>
        new("", Ring + string.Concat(lines.Split(';').Select(static line => $"M{string.Join('L', line.Split(' ').Select(OnGrid))}")));

    static string OnGrid(string point)
    {
        const float Middle = Icon.Grid / 2, Scale = 1.45f;
        float[] at = [.. point.Split(',').Select(static number => float.Parse(number, CultureInfo.InvariantCulture))];
        return string.Create(CultureInfo.InvariantCulture, $"{Middle + Scale * at[0]} {Middle - Scale * at[1]}");
    }
}
