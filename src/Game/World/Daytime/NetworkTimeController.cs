using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Daytime;

/// <summary>
/// The time of day, the same for everybody in the room. Each peer counts on by itself; whoever holds the time tells it anew when somebody
/// joins.
/// </summary>
public sealed partial class NetworkTimeController : NetworkedComponent
{
    public const string SceneKey = "time of day";

    public float startTimeOfDay = 12;     // hours
    public float hoursPerSecond = 0.025f; // a day lasts 16 minutes

    [Replicated(OnChanged = nameof(HearTime))] public partial float NetworkedTimeOfDay { get; private set; }

    float _localTimeOfDay;

    public static NetworkTimeController? Instance { get; private set; }
    public float CurrentTimeOfDay => NormalizeTime(_localTimeOfDay);
    public float HoursPerSecond => hoursPerSecond;
    public bool HasAuthority => HasStateAuthority;
    public bool IsReady { get; private set; }

    public static bool IsNight => Instance is var live && live != null && live.CurrentTimeOfDay is >= 20.5f or < 5.5f;

    public static float NormalizeTime(float timeOfDay) => Math.Clamp(timeOfDay - MathF.Floor(timeOfDay / 24) * 24, 0, 24);

    protected override void Spawned()
    {
        if (Instance is var live && live != null && live != this) return; // one clock is enough
        Instance = this;
        RoomRunner.PlayerJoined += TellNewcomer;
        if (HasStateAuthority) SetTimeOfDay(startTimeOfDay);
        else SetLocalTime(NetworkedTimeOfDay);
    }

    protected override void Despawned()
    {
        RoomRunner.PlayerJoined -= TellNewcomer;
        if (Instance == this) Instance = null;
        IsReady = false;
    }

    protected override void Frame()
    {
        if (IsReady) _localTimeOfDay = NormalizeTime(_localTimeOfDay + hoursPerSecond * Clock.FrameTime);
    }

    void HearTime()
    {
        if (!HasStateAuthority && Instance == this) SetLocalTime(NetworkedTimeOfDay);
    }

    void TellNewcomer(PlayerRef player)
    {
        if (HasStateAuthority) PushCurrentTimeToNetwork();
    }

    /// <summary>For the whole room; only its holder can.</summary>
    public void SetTimeOfDay(float timeOfDay)
    {
        if (!HasStateAuthority) return;
        SetLocalTime(timeOfDay);
        PushCurrentTimeToNetwork();
    }

    public void SetLocalTime(float timeOfDay) => (_localTimeOfDay, IsReady) = (NormalizeTime(timeOfDay), true);

    public void PushCurrentTimeToNetwork() => NetworkedTimeOfDay = CurrentTimeOfDay;
}
