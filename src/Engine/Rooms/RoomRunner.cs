namespace Kestrava.Engine.Rooms;

/// <summary>The room's share of a frame.</summary>
public static class RoomRunner
{
    internal static void ReceiveMessages() { }
    internal static void Tick() { }
    internal static void ReportChanges() { }
    internal static void Reset() { }
}
