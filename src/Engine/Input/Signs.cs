namespace Kestrava.Engine.Input;

/// <summary>
/// Translates signs such as "A D" word by word into what is printed on the player's device. They are drawn in every frame, so each is made once.
/// </summary>
sealed class Signs(Dictionary<string, string> printed)
{
    readonly Dictionary<string, string> made = [];

    public void Print(string name, string letter)
    {
        printed[name] = letter;
        made.Clear();
    }

    /// <summary>Names such as SHIFT stay.</summary>
    public string Of(string sign)
    {
        if (made.TryGetValue(sign, out string? its)) return its;
        return made[sign] = string.Join(' ', sign.Split(' ').Select(word => printed.GetValueOrDefault(word, word)));
    }

    public void Clear()
    {
        printed.Clear();
        made.Clear();
    }
}
