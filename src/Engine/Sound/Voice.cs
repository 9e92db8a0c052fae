namespace Kestrava.Engine.Sound;

/// <summary>
/// A sound that is computed while it plays, for as long as the game wants. The game sets its values whenever it likes and lets an
/// <see cref="AudioSource"/> play it; a voice smooths its own inputs, so they may jump.
/// </summary>
public abstract class Voice
{
    /// <summary>The next samples, one channel at 48 kHz. Runs beside the game and must not allocate.</summary>
    public abstract void Render(Span<float> output);
}
