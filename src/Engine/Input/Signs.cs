namespace Kestrava.Engine.Input;

/// <summary>
/// Translates hints such as "A D" word by word into the labels on the player's device. Results are cached, because hints are drawn in every frame.
/// </summary>
sealed class Signs(Dictionary<string, string> printed)
{
    readonly Dictionary<string, string> made = [];

    public void Print(string name, string letter)
    {
        printed[name] = letter;
        made.Clear();
    }

    /// <summary>Words without a translation, such as SHIFT, stay as they are.</summary>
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
