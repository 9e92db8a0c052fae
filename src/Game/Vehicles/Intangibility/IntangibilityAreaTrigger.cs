using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;

namespace Kestrava.Game.Vehicles.Intangibility;

/// <summary>Makes everything inside it intangible, so that nobody is in the way where many players arrive or stop.</summary>
public sealed class IntangibilityAreaTrigger : Component, ITriggerListener
{
    public bool makeVehiclesIntangible = true, makeCharactersIntangible = true;

    readonly Dictionary<Collider, NetworkedComponent> inside = []; // the owner at the time of entering: a character who gets into a car leaves as a part of it

    /// <summary>Adds an area with a size in metres, which stands on the ground at a place.</summary>
    public static void AddTo(SceneObject place, Vector3 size) => new SceneObject("ghosts", place).Add<IntangibilityAreaTrigger>(area =>
        area.Object.Add<BoxCollider>(box => (box.IsTrigger, box.Size, box.Centre) = (true, size, new(0, size.Y / 2, 0))));

    public void TriggerEntered(Collider own, Collider other)
    {
        var owner = FindOwner(other);
        if (owner == null || owner is CharacterManager { IsInVehicle: true }) return;
        ForgetSwitchedOff();
        inside[other] = owner;
        IntangibilityUtility.AddIntangibilitySource(owner, this);
    }

    public void TriggerExited(Collider own, Collider other)
    {
        if (inside.Remove(other, out var owner) && !inside.ContainsValue(owner)) IntangibilityUtility.RemoveIntangibilitySource(owner, this);
    }

    /// <summary>A collider that is disabled in here causes no exit event: when a character gets into a car, or when a car is removed.</summary>
    void ForgetSwitchedOff()
    {
        foreach (var collider in inside.Keys)
            if (collider == null || !collider.IsActiveAndEnabled) inside.Remove(collider!);
    }

    NetworkedComponent? FindOwner(Collider other)
    {
        if (other.IsTrigger) return null;
        if (makeVehiclesIntangible && other.Object.FindInParents<VehicleManager>() is var car && car != null) return car;
        return makeCharactersIntangible && other.Object.FindInParents<CharacterManager>() is var walker && walker != null ? walker : null;
    }

    protected override void Disabled()
    {
        foreach (var owner in inside.Values.Distinct()) IntangibilityUtility.RemoveIntangibilitySource(owner, this);
        inside.Clear();
    }
}
