using System.Text;

namespace Kestrava.Engine.Rooms;

/// <summary>A text in words: its length, then one character in each.</summary>
public static class ReplicatedText
{
    static readonly string?[] recent = new string?[256]; // a cache, because the same few ids are read again and again

    public static void Write(Span<uint> words, string? text)
    {
        words.Clear();
        int length = 0;
        foreach (var letter in (text ?? "").EnumerateRunes())
        {
            if (length == words.Length - 1) break;
            words[++length] = (uint)letter.Value;
        }
        words[0] = (uint)length;
    }

    /// <summary>One word of the same, for texts inside records.</summary>
    public static uint WordAt(string? text, int index, int characters)
    {
        Span<uint> words = stackalloc uint[characters + 1];
        Write(words, text);
        return words[index];
    }

    public static string Read(ReadOnlySpan<uint> words)
    {
        uint hash = 0;
        foreach (uint letter in Letters(words)) hash = hash * 31 + letter;
        ref string? text = ref recent[hash % recent.Length];
        return text is not null && IsSame(words, text) ? text : text = Make(words);
    }

    static string Make(ReadOnlySpan<uint> words)
    {
        var text = new StringBuilder();
        foreach (uint letter in Letters(words)) text.Append(ToRune(letter));
        return text.ToString();
    }

    public static bool IsSame(ReadOnlySpan<uint> words, string text)
    {
        var letters = Letters(words);
        int next = 0;
        foreach (var letter in text.EnumerateRunes())
            if (next == letters.Length || ToRune(letters[next++]) != letter) return false;
        return next == letters.Length;
    }

    static ReadOnlySpan<uint> Letters(ReadOnlySpan<uint> words) => words.Slice(1, (int)Math.Min(words[0], (uint)words.Length - 1));

    static Rune ToRune(uint letter) => Rune.IsValid(letter) ? new(letter) : Rune.ReplacementChar; // it comes from another player, and may be invalid
}
