using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;

namespace Kestrava.Game.Vehicles.Intangibility;

/// <summary>Whoever is inside is a ghost: where everybody arrives or stops, nobody is in the way.</summary>
public sealed class IntangibilityAreaTrigger : Component, ITriggerListener
{
    public bool makeVehiclesIntangible = true, makeCharactersIntangible = true;

    readonly Dictionary<NetworkedComponent, int> insideCounts = []; // of his colliders

    /// <summary>Of a size in metres, on the ground at a place.</summary>
    public static void AddTo(SceneObject place, Vector3 size) => new SceneObject("ghosts", place).Add<IntangibilityAreaTrigger>(area =>
        area.Object.Add<BoxCollider>(box => (box.IsTrigger, box.Size, box.Centre) = (true, size, new(0, size.Y / 2, 0))));

    public void TriggerEntered(Collider own, Collider other)
    {
        var owner = FindOwner(other);
        if (owner == null || owner is CharacterManager { IsInVehicle: true }) return;
        int count = insideCounts[owner] = insideCounts.GetValueOrDefault(owner) + 1;
        if (count == 1) IntangibilityUtility.AddIntangibilitySource(owner, this);
    }

    public void TriggerExited(Collider own, Collider other)
    {
        var owner = FindOwner(other);
        if (owner == null || !insideCounts.TryGetValue(owner, out int count)) return;
        if (count > 1) insideCounts[owner] = count - 1;
        else
        {
            insideCounts.Remove(owner);
            IntangibilityUtility.RemoveIntangibilitySource(owner, this);
        }
    }

    NetworkedComponent? FindOwner(Collider other)
    {
        if (other.IsTrigger) return null;
        if (makeVehiclesIntangible && other.Object.FindInParents<VehicleManager>() is var car && car != null) return car;
        return makeCharactersIntangible && other.Object.FindInParents<CharacterManager>() is var walker && walker != null ? walker : null;
    }

    protected override void Disabled()
    {
        foreach (var owner in insideCounts.Keys) IntangibilityUtility.RemoveIntangibilitySource(owner, this);
        insideCounts.Clear();
    }
}
