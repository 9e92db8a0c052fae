using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Intangibility;

/// <summary>Makes somebody who has just arrived a ghost: he drives on the ground, but through cars and people.</summary>
public static class IntangibilityUtility
{
    static readonly Dictionary<VehicleManager, int> phases = [];
    static readonly List<Collider> solids = new(16);

    public static int IntangibleMask { get; } = Layers.Mask("Car", "Character", "Paint", "LicensePlate", "Window", "Ignore Raycast");

    public static void RequestPhaseFor(VehicleManager vehicle, float minDuration, float graceSeconds)
    {
        if (vehicle.HasRuntimeStateAuthority) vehicle.StartRoutine(HauntFor(vehicle, minDuration + graceSeconds));
    }

    static IEnumerator<Wait> HauntFor(VehicleManager vehicle, float seconds)
    {
        int phase = phases[vehicle] = phases.GetValueOrDefault(vehicle) + 1;
        ApplyLocal(vehicle, true);
        yield return Wait.Seconds(seconds);
        if (phases.GetValueOrDefault(vehicle) != phase) yield break;
        phases.Remove(vehicle);
        ApplyLocal(vehicle, false);
    }

    public static void ApplyLocal(VehicleManager vehicle, bool on)
    {
        GroundedPlacementUtility.TryGetColliderBounds(vehicle.Object, solids, out _);
        foreach (var solid in solids) solid.ExcludedLayers = on ? IntangibleMask : 0;
    }
}
