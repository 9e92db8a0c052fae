/*
 * Logs the counters of each body in `live`, which `Spawned` adds to and `Despawned` removes from,
 * then starts them afresh.
 */
using Kestrava.Engine;

namespace Kestrava.Game.Vehicles.Sync;

// Output of the console command "logmotion".
public sealed partial class MotionSync
{
    static readonly List<MotionSync> live = [];

    /// <summary>For every body in the room. The next report counts from here.</summary>
    public static void LogAllMetrics()
    {
        foreach (var motion in live)
        {
            motion.LogMetrics();
            motion.ResetMetrics();
        }
    }

    /// <summary>
    /// A new object also restarts the time behind the rates per second; the delay and jitter
    /// estimates in `motion` carry on.
    /// </summary>
    public void ResetMetrics() => motion.Metrics = new();

    public void LogMetrics() => Log.Info(FormattableString.Invariant($"""
        [MotionSync:{Name} {(HasStateAuthority ? "Owner" : "Proxy")}] Metrics
          Speed: {body.Velocity.Length():F2} m/s, AtRest pos={IsAtRest(RestFlags.FLAG_AT_POS_REST)} rot={IsAtRest(RestFlags.FLAG_AT_ROT_REST)}
        {motion.Metrics}
        {motion.DescribeDelay()}
          TeleportSeq={Net.TeleportSeq} OwnerTick={Net.OwnerTick} Authority={NetworkedObject.StateAuthority}
        """));

    /// <summary>
    /// Reads the replicated flags, as the rest detectors are updated only on the peer with
    /// authority.
    /// </summary>
    bool IsAtRest(RestFlags kind) => ((RestFlags)Net.Flags & kind) != 0;
}
