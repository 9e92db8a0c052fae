using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.World.Daytime;

/// <summary>
/// The time of day, derived from the room's clock alone: all players see the same time, and no player can change it for the others.
/// </summary>
[OnlyOne]
public sealed class NetworkTimeController : Component
{
    public float startTimeOfDay = 12;     // hours; when the room opens
    public float hoursPerSecond = 0.025f; // a day lasts 16 minutes

    public static NetworkTimeController? Instance => Only<NetworkTimeController>.Living;
    public float HoursPerSecond => hoursPerSecond;
    public bool IsReady => RoomRunner.IsRunning;
    public float CurrentTimeOfDay => NormalizeTime((float)(startTimeOfDay + RoomRunner.SimulationTime * hoursPerSecond % 24));

    public static bool IsNight => Instance?.CurrentTimeOfDay is >= 20.5f or < 5.5f;

    public static float NormalizeTime(float timeOfDay) => Math.Clamp(timeOfDay - MathF.Floor(timeOfDay / 24) * 24, 0, 24);
}
