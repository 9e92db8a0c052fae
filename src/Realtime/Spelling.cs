namespace Kestrava.Realtime;

/// <summary>Makes names and codes comparable, because people pass them on without regard to upper and lower case.</summary>
public static class Spelling
{
    /// <summary>On a Turkish keyboard, i has the capital İ, and I the small letter ı.</summary>
    public static string Plain(string text) => text.Replace('İ', 'i').Replace('ı', 'i').ToLowerInvariant();
}
