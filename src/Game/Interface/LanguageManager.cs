namespace Kestrava.Game.Interface;

/// <summary>The language in which the game speaks to the player.</summary>
public static class LanguageManager
{
    /// <summary>With the new code.</summary>
    public static event Action<string>? OnLanguageChanged;

    /// <summary>"pt-BR" becomes "pt"; what is no language becomes the other.</summary>
    public static string NormalizeIso6391(string? code, string fallback)
    {
        string language = (code ?? "").Trim().Split('-', '_')[0].ToLowerInvariant();
        return language.Length == 2 && language.All(char.IsAsciiLetter) ? language : fallback;
    }

    internal static void TellLanguageChanged(string code) => OnLanguageChanged?.Invoke(code);
}
