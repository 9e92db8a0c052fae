using Kestrava.Engine.Interface;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>
/// Splits a text around its number: "Time left: 22.3s", "312KPH". The text is translated as a whole, because parts are ambiguous: "Left" may be a side and
/// "S" a tier. The number gets the language's separators when it is drawn.
/// </summary>
readonly record struct FigureParts(string Before, string Figure, string After)
{
    public static FigureParts Of(string text)
    {
        string worded = Wording.Of(text);
        var (own, its) = (FigureIn(text), FigureIn(worded));
        return new(worded[..its.Start].TrimEnd(), text[own], worded[its.End..].TrimStart());
    }

    static Range FigureIn(string text)
    {
        int from = text.AsSpan().IndexOfAnyInRange('0', '9');
        if (from < 0) return text.Length..;
        if (from > 0 && text[from - 1] is '+' or '-') from--;
        return from..(text.AsSpan().LastIndexOfAnyInRange('0', '9') + 1);
    }
}
