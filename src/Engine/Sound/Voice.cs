namespace Kestrava.Engine.Sound;

/// <summary>
/// A sound that is computed while it plays, for as long as the game wants. The game may set its values at any time, and plays it through an
/// <see cref="AudioSource"/>. Voices smooth their own inputs, so values may jump.
/// </summary>
public abstract class Voice
{
    /// <summary>Writes the next samples, one channel at 48 kHz. Runs on another thread than the game and must not allocate.</summary>
    public abstract void Render(Span<float> output);
}
