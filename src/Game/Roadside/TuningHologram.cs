using System.Numerics;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside;

/// <summary>A place where a car is served: filled up, washed, repaired, tuned.</summary>
public class TuningHologram : HologramObject
{
    /// <summary>On the present map, as the crow flies; null where there is none.</summary>
    public static TuningHologram? FindNearestFuelStation(Vector3 localPosition)
    {
        var layout = MapRegistry.ActiveLayout;
        if (layout == null) return null;
        TuningHologram? nearest = null;
        float shortest = float.PositiveInfinity;
        foreach (var station in layout.FuelStations)
        {
            if (station == null) continue;
            float distance = Vector3.DistanceSquared(station.Transform.Position, localPosition);
            if (distance >= shortest) continue;
            (nearest, shortest) = (station, distance);
        }
        return nearest;
    }
}
