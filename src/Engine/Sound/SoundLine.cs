namespace Kestrava.Engine.Sound;

/// <summary>A way from the mix to the player's ears. Only the thread that feeds it may touch it, and nothing here waits for long.</summary>
abstract class SoundLine : IDisposable
{
    /// <summary>It leads nowhere any more: another one must be found.</summary>
    public abstract bool IsLost { get; }

    /// <summary>Blocks that are not played yet.</summary>
    public abstract int InStore { get; }

    public abstract void Put(float[] block);
    public abstract void Dispose();
}
