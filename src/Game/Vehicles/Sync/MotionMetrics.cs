using Kestrava.Engine.Time;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>How well the motion of one body has arrived lately, for finding out why a car jumps.</summary>
public sealed class MotionMetrics
{
    // ---- snapshots
    public int SendCount, AppendCount;
    public int DiscardSameTickCount, DiscardGenuinelyOlderCount; // came twice, or after a newer one

    // ---- where the body was shown: between two snapshots, a little past the last one, or waiting for the next
    public int BracketHitCount, ExtrapolatedFrameCount, UnderrunNewerThanRingCount, UnderrunOlderThanRingCount, WarmupFrameCount;
    public int SnapEventCount; // leaps, because gliding would have looked worse

    double since = Clock.UnscaledTime;

    public int DiscardedOutOfOrderCount => DiscardSameTickCount + DiscardGenuinelyOlderCount;
    public int MissedSnapshotCount => UnderrunNewerThanRingCount + UnderrunOlderThanRingCount;
    public float SendsPerSecond => PerSecond(SendCount);
    public float ReceivesPerSecond => PerSecond(AppendCount);

    float PerSecond(int count) => (float)(count / Math.Max(Clock.UnscaledTime - since, 0.001));

    /// <summary>In percent.</summary>
    public float HitRatio => 100f * BracketHitCount / Math.Max(BracketHitCount + ExtrapolatedFrameCount + MissedSnapshotCount, 1);

    public override string ToString()
    {
        string discarded = FormattableString.Invariant(
            $"{DiscardedOutOfOrderCount} (sameTick={DiscardSameTickCount} older={DiscardGenuinelyOlderCount})");
        string missed = FormattableString.Invariant(
            $"{MissedSnapshotCount} (newer={UnderrunNewerThanRingCount} older={UnderrunOlderThanRingCount})");
        return FormattableString.Invariant($"""
              Sends: {SendCount} ({SendsPerSecond:F1}/s) Receives append={AppendCount} discardOOO={discarded} ({ReceivesPerSecond:F1}/s)
              Shown: bracketHits={BracketHitCount} extrap={ExtrapolatedFrameCount} missed={missed} warmup={WarmupFrameCount} snaps={SnapEventCount}
              HitRatio: {HitRatio:F1}%
            """);
    }
}
