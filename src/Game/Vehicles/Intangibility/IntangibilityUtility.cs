using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Intangibility;

/// <summary>Makes somebody who has just arrived a ghost: he drives on the ground, but through cars and people.</summary>
public static class IntangibilityUtility
{
    static readonly Dictionary<NetworkedComponent, int> phases = [];
    static readonly List<Collider> solids = new(16);

    public static int IntangibleMask { get; } = Layers.Mask("Car", "Character", "Paint", "LicensePlate", "Window", "Ignore Raycast");

    public static void RequestPhaseFor(VehicleManager vehicle, float minDuration, float graceSeconds) => Begin(vehicle, minDuration + graceSeconds);
    public static void RequestPhaseFor(CharacterManager character, float minDuration, float graceSeconds) => Begin(character, minDuration + graceSeconds);

    static void Begin(NetworkedComponent owner, float seconds)
    {
        if (owner.HasStateAuthority) owner.StartRoutine(HauntFor(owner, seconds));
    }

    static IEnumerator<Wait> HauntFor(NetworkedComponent owner, float seconds)
    {
        int phase = phases[owner] = phases.GetValueOrDefault(owner) + 1;
        ApplyLocal(owner, true);
        yield return Wait.Seconds(seconds);
        if (phases.GetValueOrDefault(owner) != phase) yield break;
        phases.Remove(owner);
        ApplyLocal(owner, false);
    }

    public static void ApplyLocal(NetworkedComponent owner, bool on)
    {
        GroundedPlacementUtility.TryGetColliderBounds(owner.Object, solids, out _);
        foreach (var solid in solids) solid.ExcludedLayers = on ? IntangibleMask : 0;
    }
}
