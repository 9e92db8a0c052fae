using System.Globalization;

namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>Converts values to and from the texts that are cached on the device.</summary>
static class LiveConfigText
{
    public static string? Write(object value) => value switch
    {
        bool yes => yes ? "true" : "false",
        int number => number.ToString(CultureInfo.InvariantCulture),
        float number => number.ToString(CultureInfo.InvariantCulture),
        string text => text,
        _ => null,
    };

    /// <summary>Returns null if the text is no value of the type of <paramref name="like"/>.</summary>
    public static object? Read(string text, object like)
    {
        const NumberStyles Float = NumberStyles.Float | NumberStyles.AllowThousands;
        return like switch
        {
            bool => bool.TryParse(text, out bool yes) ? yes : null,
            int => int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number) ? number : null,
            float => float.TryParse(text, Float, CultureInfo.InvariantCulture, out float number) ? number : null,
            string => text,
            _ => null,
        };
    }
}
