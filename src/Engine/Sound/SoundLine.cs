namespace Kestrava.Engine.Sound;

/// <summary>An output for the mix. Only the thread that feeds it may use it, and no call blocks for long.</summary>
abstract class SoundLine : IDisposable
{
    /// <summary>The output no longer works, so another one must be opened.</summary>
    public abstract bool IsLost { get; }

    /// <summary>Number of queued blocks that are not played yet.</summary>
    public abstract int InStore { get; }

    public abstract void Put(float[] block);
    public abstract void Dispose();
}
