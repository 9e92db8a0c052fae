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

    readonly Dictionary<Collider, NetworkedComponent> inside = []; // whose it was when it came: who gets into a car goes as a part of it

    /// <summary>Of a size in metres, on the ground at a place.</summary>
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

    /// <summary>Nobody tells when a collider ends in here: of somebody who sat down, or of a car that was called away.</summary>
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
