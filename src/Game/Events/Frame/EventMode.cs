namespace Kestrava.Game.Events.Frame;

/// <summary>Values up to 99 are offline events, higher ones are races against others in the room.</summary>
public enum EventMode : byte { Unknown = 0, TimeTrial = 1, DriftChallenge = 2, OnlineDragRace = 100, OnlineSpeedRace = 101, OnlineDriftRace = 102 }

/// <summary>Finished normally, cancelled by the player, or ended for another reason.</summary>
public enum EventEndReason : byte { Completed, Cancelled, Aborted }

public static class EventModeExtensions
{
    const byte LastOffline = 99;

    public static bool IsOnline(this EventMode mode) => (byte)mode > LastOffline;
    public static bool IsOffline(this EventMode mode) => (byte)mode is >= 1 and <= LastOffline;
}
