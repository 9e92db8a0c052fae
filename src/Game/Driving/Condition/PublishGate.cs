using Kestrava.Engine.Rooms;

namespace Kestrava.Game.Driving.Condition;

/// <summary>Decides when to replicate a value that changes all the time: after a large enough change, or after some time.</summary>
struct PublishGate(float threshold, float smallest, double longestWait)
{
    double lastTime = -1;

    public float Last { get; private set; }

    public void Remember(float value) => (Last, lastTime) = (value, RoomRunner.SimulationTime);

    public readonly bool IsDue(float value, bool atEdge = false)
    {
        float change = MathF.Abs(value - Last);
        if (change >= threshold) return true;
        return change > smallest && (atEdge || lastTime < 0 || RoomRunner.SimulationTime - lastTime >= longestWait);
    }
}
