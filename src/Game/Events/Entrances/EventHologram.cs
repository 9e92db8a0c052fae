/*
 * Connects a zone on the road with the event card of the matching online or offline controller.
 * Entering stores the visitors and hands the card to this entrance. Leaving starts a routine that
 * closes the card once the car is far away, or closes it at once if there is no car to follow.
 * TryStartEvent passes the stored visitors to the event manager when the player confirms.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Entrances;

/// <summary>The entrance of an event. Key and mode are derived from the object's name unless they are set.</summary>
public sealed class EventHologram : HologramObject
{
    const float ReadingDistance = 40; // m in which the card of an event stays open

    /// <summary>
    /// The first match counts, so longer endings must precede the shorter ones they contain: "Dock
    /// Run Event Hologram" gives "Dock Run", while " Hologram" tried first would leave "Dock Run
    /// Event".
    /// </summary>
    static readonly string[] kKeySuffixes = ["_Hologram", "_EventHologram", " Event Hologram", " Hologram", "Hologram"];

    EventUIController? _uiController;
    Routine? closing;

    public string eventKey = "";
    public EventMode eventMode;

    public event Action<EventHologram>? Entered, Exited;

    public CharacterManager? CurrentCharacter { get; private set; }
    public VehicleManager? CurrentVehicle { get; private set; }

    /// <summary>
    /// A blank key falls back to the object's name, read anew on each call.
    /// </summary>
    public string EventKey { get => string.IsNullOrWhiteSpace(eventKey) ? DeriveKeyFromName(Name) : eventKey.Trim(); set => eventKey = value; }
    public EventMode Mode { get => eventMode != EventMode.Unknown ? eventMode : DeriveModeFromName(Name); set => eventMode = value; }

    public EventHologram() => (responder, requireDriver) = (Responder.Vehicle, true);

    // ---- visits

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        // A close still waiting from the last visit would otherwise shut the card during this one.
        StopRoutine(closing);
        closing = null;
        (CurrentCharacter, CurrentVehicle) = (character, vehicle);
        // The second argument is the controller of the other kind: offline for an online event,
        // and online for the rest.
        if (FindController()) _uiController!.TakeOver(this, Mode.IsOnline() ? OfflineEventUIController.Instance : OnlineEventUIController.Instance);
        Entered?.Invoke(this);
    }

    public override void OnHologramExit(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramExit(character, vehicle);
        if (IsActiveAndEnabled && vehicle != null) closing = StartRoutine(CloseWhenFar(vehicle));
        else Close();
        // Raised before the visitors are cleared, so handlers can still read them.
        Exited?.Invoke(this);
        (CurrentCharacter, CurrentVehicle) = (null, null);
    }

    /// <summary>Keeps the card open while the car rolls to a stop, unless it rolls into a workshop, where Enter does something else.</summary>
    IEnumerator<Wait> CloseWhenFar(VehicleManager car)
    {
        while (car != null && car.isUsedByLocalPlayer && Vector3.Distance(car.Transform.Position, Transform.Position) < ReadingDistance
            && GameBuildingEnterManager.Instance?.IsInsideBuilding != true)
            yield return Wait.NextFrame;
        Close();
    }

    /// <summary>
    /// Reached from the routine, from an exit without a car and from Disabled; clearing the field
    /// marks that no close is pending.
    /// </summary>
    void Close()
    {
        StopRoutine(closing);
        closing = null;
        if (FindController()) _uiController!.HandleHologramExit(this);
    }

    protected override void Disabled()
    {
        base.Disabled();
        // Only a pending close is carried out here; otherwise the controller is not told.
        if (closing is not null) Close();
    }

    /// <summary>Called when the player confirms on the card.</summary>
    public bool TryStartEvent()
    {
        // A missing controller does not prevent the start; it only means that there is no card to
        // notify, which happens after the start has succeeded.
        bool isKnown = FindController();
        if (!EventManagerBase.TryStartEvent(this, new(CurrentCharacter, CurrentVehicle, Object, UseUnlimitedNos: false))) return false;
        if (isKnown) _uiController!.HandleStartConfirmed(this);
        return true;
    }

    /// <summary>
    /// Keeps the first controller found and looks again on each call while there is none. Use the
    /// field only after this returns true.
    /// </summary>
    bool FindController()
    {
        if (_uiController == null) _uiController = ResolveControllerForMode(Mode);
        return _uiController != null;
    }

    public static EventUIController? ResolveControllerForMode(EventMode mode) =>
        mode.IsOnline() ? OnlineEventUIController.Instance : mode.IsOffline() ? OfflineEventUIController.Instance : null;

    // ---- derived from names

    public static string DeriveKeyFromName(string? objectName)
    {
        if (string.IsNullOrWhiteSpace(objectName)) return "";
        string name = objectName.Trim();
        string? ending = Array.Find(kKeySuffixes, suffix => name.EndsWith(suffix, StringComparison.OrdinalIgnoreCase));
        return ending is null ? name : name[..^ending.Length].Trim();
    }

    /// <summary>
    /// The checks run in order and the first match wins: "Drag_Speed 1" is squeezed to "dragspeed1"
    /// and becomes a drag race. The words must be lower case and without spaces to match.
    /// </summary>
    public static EventMode DeriveModeFromName(string? objectName)
    {
        string name = Squeeze(objectName);
        return name.Contains("timetrial") ? EventMode.TimeTrial
            : name.Contains("drift") ? EventMode.DriftChallenge
            : name.Contains("drag") ? EventMode.OnlineDragRace
            : name.Contains("speed") ? EventMode.OnlineSpeedRace
            : EventMode.Unknown;
    }

    /// <summary>Removes separators and capitals, so that names match however they are written.</summary>
    internal static string Squeeze(string? name) => (name ?? "").Replace("_", "").Replace(" ", "").ToLowerInvariant();
}
