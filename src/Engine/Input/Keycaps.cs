namespace Kestrava.Engine.Input;

/// <summary>
/// What is printed on the player's keyboard. A <see cref="Key"/> is a position, named after the letter that a US keyboard has there; where that has Y, a German
/// one has Z. Hints are translated here, so that they show the keys that the player has.
/// </summary>
public static class Keycaps
{
    static readonly Signs signs = new([]); // by the label on a US keyboard
    static readonly Dictionary<Key, Key> letters = []; // for each key, the position of its letter on a US keyboard

    /// <summary>Called by the window at its start, and whenever the keyboard layout changes.</summary>
    public static void Report(Key place, string letter)
    {
        if (letter.Length != 1 || letter[0] <= ' ') return;
        if (char.ToUpperInvariant(letter[0]) is >= 'A' and <= 'Z' and var its) letters[place] = Key.A + (its - 'A');
        if (OnAmerican(place) is not { } cap) return;
        signs.Print(cap, letter switch { "-" => "−", "=" => "+", "ı" => "I", "ß" => letter, _ => letter.ToUpperInvariant() });
    }

    /// <summary>Translates a hint: "A D" becomes "Q D" on a French keyboard.</summary>
    public static string Of(string keys) => signs.Of(keys);

    /// <summary>For shortcuts that follow the letter instead of the position, such as Ctrl+A: the key that has this letter on a US keyboard.</summary>
    public static Key ByLetter(Key place) => letters.GetValueOrDefault(place, place);

    static string? OnAmerican(Key place) => place switch
    {
        >= Key.A and <= Key.Z => place.ToString(),
        Key.Minus => "−",
        Key.Equals => "+", // means "more" in hints; Shift is not needed
        _ => null,
    };

    internal static void Reset()
    {
        signs.Clear();
        letters.Clear();
    }
}
