/*
 * Turns the trigger contacts of one body into visits, which HologramManager passes on to the
 * zones. Enter and stay contacts both run through Visit, which starts a visit, leaves it as it is,
 * or ends it when the body no longer qualifies. Exit contacts, disabled zones, teleports and
 * changes of the current vehicle end visits through ForceExit. The set _activeZones holds the
 * visits under way, and since ForceExit removes the zone from it first, several such causes
 * together still give one exit.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Roadside.Zones;

/// <summary>
/// Belongs to every car and character, and turns the contacts of their colliders into visits of zones: one enter and one exit each, and only for the local
/// player.
/// </summary>
public sealed class HologramEntryHandler : Component, ITriggerListener
{
    readonly HashSet<HologramObject> _activeZones = [];
    readonly List<HologramObject> _exitScratch = [];
    Collider? sensor; // one of the body's many, so that a car is inside or outside, never both

    public CharacterManager? character; // one of the two is set
    public VehicleManager? vehicle;

    public bool HasCharacter => character != null;
    public bool HasVehicle => vehicle != null;

    protected override void Enabled()
    {
        sensor = Get<Collider>();
        References.OnCurrentVehicleChanged += HandleCurrentVehicleChanged;
        TeleportManager.VehicleTeleported += HandleVehicleTeleported;
        TeleportManager.CharacterTeleported += HandleCharacterTeleported;
    }

    protected override void Disabled()
    {
        References.OnCurrentVehicleChanged -= HandleCurrentVehicleChanged;
        TeleportManager.VehicleTeleported -= HandleVehicleTeleported;
        TeleportManager.CharacterTeleported -= HandleCharacterTeleported;
        ForceExitAll();
    }

    // ---- contacts

    void ITriggerListener.TriggerEntered(Collider own, Collider other)
    {
        if (own == sensor) HandleTriggerEnter(other);
    }

    void ITriggerListener.TriggerStayed(Collider own, Collider other)
    {
        if (own == sensor) HandleTriggerStay(other);
    }

    void ITriggerListener.TriggerExited(Collider own, Collider other)
    {
        if (own == sensor) HandleTriggerExit(other);
    }

    public void HandleTriggerEnter(Collider trigger) => Visit(trigger);
    public void HandleTriggerStay(Collider trigger) => Visit(trigger);

    public void HandleTriggerExit(Collider trigger)
    {
        // If a zone counts both of two overlapping triggers, leaving one ends the visit, and the
        // next stay contact with the other can start a new one.
        if (ZoneOf(trigger) is var zone && zone != null && zone.CountsAsExit(trigger)) ForceExit(zone);
    }

    static HologramObject? ZoneOf(Collider trigger) => trigger.IsTrigger ? trigger.Object.FindInParents<HologramObject>() : null;

    /// <summary>
    /// Stay contacts come here too, so a body already inside can still enter later, for instance
    /// once it qualifies or the manager exists.
    /// </summary>
    void Visit(Collider trigger)
    {
        var (zone, manager) = (ZoneOf(trigger), HologramManager.Instance);
        if (!IsActiveAndEnabled || zone == null) return;
        if (_activeZones.Contains(zone))
        {
            if (!IsQualifiedFor(zone)) ForceExit(zone);
            return;
        }
        if (!zone.IsActiveAndEnabled || !zone.CountsAsEnter(trigger) || !IsQualifiedFor(zone) || manager == null) return;
        // Recorded before the zone is told, so that a ForceExit during its enter callback finds
        // the visit and can end it.
        _activeZones.Add(zone);
        zone.ZoneDisabled += ForceExit;
        manager.NotifyEnter(zone, character, vehicle);
    }

    // ---- who counts

    public bool IsQualifiedFor(HologramObject zone)
    {
        var local = CharacterManager.LocalInstance;
        // Both asks for the character on a character's handler and for the car on a car's. A
        // Player zone never accepts a car's handler, because character is null there.
        bool asksCar = zone.responder == HologramObject.Responder.Vehicle || zone.responder == HologramObject.Responder.Both && !HasCharacter;
        return asksCar ? IsLocalVehicle(local, zone.requireDriver) : IsLocalCharacter(local);
    }

    public bool IsLocalCharacter(CharacterManager? localCharacter) =>
        character != null && !character.IsInVehicle && (localCharacter == null || character == localCharacter || character.HasStateAuthority);

    public bool IsLocalVehicle(CharacterManager? localCharacter, bool requireDriver)
    {
        if (vehicle == null) return false;
        if (vehicle.isUsedByLocalPlayer) return true;
        // while joining a room, other players' cars appear before the player's own character
        if (localCharacter == null) return !RoomRunner.IsRunning || vehicle.HasRuntimeStateAuthority;
        // A passenger counts only where no driver is required: the car is then their
        // currentVehicle without being used by them.
        return !requireDriver && localCharacter.currentVehicle == vehicle;
    }

    // ---- the end of a visit

    public void ForceExit(HologramObject zone)
    {
        // The visit ends here even without a manager, but then the zone is not told.
        if (!_activeZones.Remove(zone)) return;
        zone.ZoneDisabled -= ForceExit;
        HologramManager.Instance?.NotifyExit(zone, character, vehicle);
    }

    public void ForceExitAll()
    {
        if (_activeZones.Count == 0) return;
        _exitScratch.Clear();
        // ForceExit removes from _activeZones, which must not change while it is enumerated, so
        // the loop runs over a copy.
        _exitScratch.AddRange(_activeZones);
        foreach (var zone in _exitScratch) ForceExit(zone);
        _exitScratch.Clear();
    }

    void HandleCurrentVehicleChanged(VehicleManager? current)
    {
        // A car's visits end when the current vehicle is another one or null, a character's when
        // there is a current vehicle.
        if (HasVehicle ? current != vehicle : current != null) ForceExitAll();
    }

    void HandleVehicleTeleported(VehicleManager car, VehicleTeleportContext context)
    {
        if (car != null && (car == vehicle || character != null && character.currentVehicle == car)) ForceExitAll();
    }

    void HandleCharacterTeleported(CharacterManager person)
    {
        if (HasCharacter && person == character) ForceExitAll();
    }
}
