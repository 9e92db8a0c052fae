using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Roadside.Zones;

/// <summary>
/// A zone that reacts to the local player. Triggers on its object and below mark the area; the <see cref="HologramEntryHandler"/> of the player's car and
/// of their character decides who counts as a visitor.
/// </summary>
public class HologramObject : Component
{
    public enum Responder { Player, Vehicle, Both }

    public Responder responder;
    public bool requireDriver = true;

    public event Action<HologramObject>? ZoneDisabled;

    public Responder ResponderType => responder;
    public bool RequireDriver => requireDriver;

    public virtual bool CountsAsEnter(Collider trigger) => true;
    public virtual bool CountsAsExit(Collider trigger) => true;

    /// <summary>Either the character or the car is given, never both.</summary>
    public virtual void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle) => Tell("entered", character);
    public virtual void OnHologramExit(CharacterManager? character, VehicleManager? vehicle) => Tell("exited", character);

    protected override void Disabled() => RaiseZoneDisabled();

    protected void RaiseZoneDisabled() => ZoneDisabled?.Invoke(this);

    void Tell(string did, CharacterManager? character)
    {
        if (HologramManager.Instance is { } manager && manager.verboseLogging)
            GameLog.Info($"[HologramObject] {Name} {did} by {(character != null ? "Character" : "Vehicle")}");
    }
}
