using Kestrava.Engine.Rooms;

namespace Kestrava.Game.World.Daytime;

/// <summary>The time of day: it runs with the room's clock, so everybody sees the same one, however long the evening.</summary>
public sealed partial class NetworkTimeController : NetworkedComponent
{
    public const string SceneKey = "time of day";

    public float startTimeOfDay = 12;     // hours
    public float hoursPerSecond = 0.025f; // a day lasts 16 minutes

    /// <summary>As it was at a tick of the room.</summary>
    [Replicated] public partial float NetworkedTimeOfDay { get; private set; }
    [Replicated] public partial int NetworkedTick { get; private set; }

    public static NetworkTimeController? Instance { get; private set; }
    public float HoursPerSecond => hoursPerSecond;
    public bool HasAuthority => HasStateAuthority;
    public bool IsReady => HasSpawned;

    public float CurrentTimeOfDay =>
        IsReady ? NormalizeTime((float)(NetworkedTimeOfDay
            + (RoomRunner.CurrentTick - NetworkedTick) * (double)RoomRunner.TickLength * hoursPerSecond % 24)) : 0;

    public static bool IsNight => Instance is var live && live != null && live.CurrentTimeOfDay is >= 20.5f or < 5.5f;

    public static float NormalizeTime(float timeOfDay) => Math.Clamp(timeOfDay - MathF.Floor(timeOfDay / 24) * 24, 0, 24);

    protected override void Spawned()
    {
        if (Instance is var live && live != null && live != this) return; // one clock is enough
        Instance = this;
        SetTimeOfDay(startTimeOfDay);
    }

    protected override void Despawned()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>For the whole room; only its holder can.</summary>
    public void SetTimeOfDay(float timeOfDay)
    {
        if (HasStateAuthority) (NetworkedTimeOfDay, NetworkedTick) = (NormalizeTime(timeOfDay), RoomRunner.CurrentTick);
    }
}
