namespace Kestrava.Realtime;

/// <summary>Names and codes as people pass them on, who heed no capitals.</summary>
public static class Spelling
{
    /// <summary>On a Turkish keyboard, i has the capital İ, and I the small letter ı.</summary>
    public static string Plain(string text) => text.Replace('İ', 'i').Replace('ı', 'i').ToLowerInvariant();
}
