namespace Kestrava.Engine.Interface;

public enum Weight { Regular, Medium, SemiBold, Bold }

/// <summary>How text is set.</summary>
/// <param name="Size">In units; capitals are 0.727 of it high.</param>
/// <param name="Wide">Horizontal stretch: 1.1 looks like a wide cut, 0.9 like a narrow one.</param>
/// <param name="Lean">Slant of the letters: 0.14 is 8 degrees.</param>
/// <param name="Track">Space between letters, in parts of the size.</param>
public readonly record struct TextStyle(float Size, Weight Weight = Weight.Medium, float Wide = 1, float Lean = 0, float Track = 0)
{
    const int SentenceSigns = 8, SentenceCapitals = 5; // "DRIVE 3 KM" is a sentence; "RON 95" or a price is not
    const float SpacedAlready = 0.03f;

    public const float Capitals = 0.727f, LineHeight = 1.36f; // parts of the size

    /// <summary>Sentences in capitals are set smaller and with more space, so that they do not seem to shout.</summary>
    internal TextStyle Calmed(string text)
    {
        if (Track >= SpacedAlready) return this;
        int capitals = 0, digits = 0;
        foreach (char letter in text)
        {
            if (char.IsLower(letter)) return this;
            if (char.IsUpper(letter)) capitals++;
            else if (char.IsDigit(letter)) digits++;
        }
        return capitals < SentenceCapitals || capitals + digits < SentenceSigns ? this : this with { Size = Size * 0.84f, Track = Track + 0.05f };
    }
}
