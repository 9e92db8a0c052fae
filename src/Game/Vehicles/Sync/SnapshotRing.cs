using System.Numerics;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>The newest snapshots of one body, in the order of its owner's time.</summary>
public sealed class SnapshotRing
{
    const double SameMoment = 1e-6; // s

    readonly Snapshot[] buffer;
    int next;

    public SnapshotRing(int capacity) => buffer = new Snapshot[BitOperations.RoundUpToPowerOf2((uint)Math.Max(capacity, 2))];

    public int Count { get; private set; }
    public int Capacity => buffer.Length;

    public void Clear() => next = Count = 0;

    /// <summary>False for one that is not newer than the newest.</summary>
    public bool TryAppend(in Snapshot snapshot)
    {
        if (Count > 0 && snapshot.OwnerTick <= this[0].OwnerTick) return false;
        buffer[next] = snapshot;
        next = next + 1 & buffer.Length - 1;
        Count = Math.Min(Count + 1, buffer.Length);
        return true;
    }

    /// <summary>0 is the newest, <see cref="Count"/> - 1 the oldest.</summary>
    public ref readonly Snapshot this[int age] => ref buffer[next - 1 - age & buffer.Length - 1];

    /// <summary>The two snapshots around a moment, and how far it lies between them.</summary>
    public bool TryFindBracket(double ownerTime, out Snapshot from, out Snapshot to, out float t)
    {
        (from, to, t) = (default, default, 0);
        for (int newer = 0; newer < Count - 1 && ownerTime <= this[newer].OwnerTimeSec; newer++)
        {
            if (ownerTime < this[newer + 1].OwnerTimeSec) continue;
            (from, to) = (this[newer + 1], this[newer]);
            double span = to.OwnerTimeSec - from.OwnerTimeSec;
            if (span > SameMoment) t = (float)((ownerTime - from.OwnerTimeSec) / span);
            return true;
        }
        return false;
    }

    /// <summary>The world's origin moved.</summary>
    public void RebaseLocalPositions(Vector3 delta)
    {
        for (int age = 0; age < Count; age++) buffer[next - 1 - age & buffer.Length - 1].Position -= delta;
    }
}
