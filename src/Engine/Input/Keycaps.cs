namespace Kestrava.Engine.Input;

/// <summary>
/// What is printed on the player's keyboard. A <see cref="Key"/> is a place, named after what an American board has there; where that has a Y,
/// a German one has a Z. Signs ask here, so that they show what the player finds under his fingers.
/// </summary>
public static class Keycaps
{
    static readonly Signs signs = new([]); // for each American keycap
    static readonly Dictionary<Key, Key> letters = []; // the American place of what each key says

    /// <summary>The window tells it at its start, and whenever the player takes another layout.</summary>
    public static void Report(Key place, string letter)
    {
        if (letter.Length != 1 || letter[0] <= ' ') return;
        if (char.ToUpperInvariant(letter[0]) is >= 'A' and <= 'Z' and var its) letters[place] = Key.A + (its - 'A');
        if (OnAmerican(place) is not { } cap) return;
        signs.Print(cap, letter switch { "-" => "−", "=" => "+", "ı" => "I", "ß" => letter, _ => letter.ToUpperInvariant() });
    }

    /// <summary>"A D" is "Q D" on a French board.</summary>
    public static string Of(string keys) => signs.Of(keys);

    /// <summary>For what goes by letters everywhere, such as Ctrl+A: the key that an American board would have for what this one says.</summary>
    public static Key ByLetter(Key place) => letters.GetValueOrDefault(place, place);

    static string? OnAmerican(Key place) => place switch
    {
        >= Key.A and <= Key.Z => place.ToString(),
        Key.Minus => "−",
        Key.Equals => "+", // as a sign for more, without Shift
        _ => null,
    };

    internal static void Reset()
    {
        signs.Clear();
        letters.Clear();
    }
}
