/*
 * Splits a typed line at its spaces into a queue from which a command takes its arguments from
 * left to right. Taking a word removes it, so the order of calls is the order of the arguments,
 * and a missing or wrong word ends in a Failure.
 */
using System.Globalization;
using System.Numerics;

namespace Kestrava.Pilot;

/// <summary>A typed line, taken word by word.</summary>
sealed class Words(string line)
{
    readonly Queue<string> left = new(line.Split(' ', StringSplitOptions.RemoveEmptyEntries));

    public bool HasMore => left.Count > 0;

    public string Next() => left.TryDequeue(out string? word) ? word : throw new Failure("A word is missing");

    /// <summary>All that is left, with single spaces.</summary>
    public string Rest()
    {
        string rest = HasMore ? string.Join(' ', left) : throw new Failure("A word is missing");
        left.Clear();
        return rest;
    }

    /// <summary>A text that may end in a number of its own.</summary>
    public (string Text, float Number) TextAndNumber(float otherwise)
    {
        string rest = Rest();
        int gap = rest.LastIndexOf(' ');
        // "red car 12" gives "red car" and 12, while "12" alone has no gap and stays text. The
        // span begins with the space, which the parser allows.
        return gap > 0 && float.TryParse(rest.AsSpan(gap), CultureInfo.InvariantCulture, out float number) ? (rest[..gap], number) : (rest, otherwise);
    }

    public float Number() => Next() is var word && float.TryParse(word, CultureInfo.InvariantCulture, out float number) ? number
        : throw new Failure($"\"{word}\" is no number");

    /// <summary>
    /// The default stands in for a missing word only; a word that is no number still throws.
    /// </summary>
    public float Number(float otherwise) => HasMore ? Number() : otherwise;

    /// <summary>
    /// Arguments are evaluated from left to right, so X is typed first.
    /// </summary>
    public Vector2 Point() => new(Number(), Number());

    public bool IsNumber => left.TryPeek(out string? word) && float.TryParse(word, CultureInfo.InvariantCulture, out _);

    public T Name<T>() where T : struct, Enum => Next() is var word && Enum.TryParse(word, ignoreCase: true, out T name) ? name
        : throw new Failure($"There is no \"{word}\", only {string.Join(' ', Enum.GetNames<T>())}");
}

/// <summary>The reason why a command failed.</summary>
sealed class Failure(string why) : Exception(why);
