using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrava.Game.Navigation;

/// <summary>
/// A line of the navigation log while it is composed. If the log is off, nothing is composed, and the expressions between the braces are not evaluated.
/// Numbers look the same on every machine. A place reads "edge@metres"; the format "t" adds "/t" and the metres beside the centre. The format "yn" writes
/// a bool as one letter.
/// </summary>
[InterpolatedStringHandler]
public ref struct NavLogText
{
    DefaultInterpolatedStringHandler _text;

    public NavLogText(int literalLength, int formattedCount, out bool isOpen)
    {
        isOpen = NavLog.LogsEnabled;
        if (isOpen) _text = new(literalLength, formattedCount, CultureInfo.InvariantCulture);
    }

    public void AppendLiteral(string text) => _text.AppendLiteral(text);
    public void AppendFormatted<T>(T value, string? format = null) => _text.AppendFormatted(value, format);
    public void AppendFormatted(bool value, string? format = null) => _text.AppendLiteral(format == "yn" ? value ? "y" : "n" : value ? "True" : "False");

    public void AppendFormatted(EdgeLocation place, string? format = null)
    {
        _text.AppendFormatted(place.edgeId);
        _text.AppendLiteral("@");
        _text.AppendFormatted(place.s, "F1");
        if (format != "t") return;
        _text.AppendLiteral("/t");
        _text.AppendFormatted(place.t, "F1");
    }

    public string Finish() => _text.ToStringAndClear();
}
