using Kestrava.Game.Characters;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Courses;

/// <summary>Something on a course that can be claimed once in a run, if the event's manager agrees.</summary>
public sealed class EventTriggerObject : HologramObject
{
    /// <summary>Called with the car that passes; the answer of the last handler counts.</summary>
    public event Func<EventTriggerObject, VehicleManager, bool>? Triggered;

    /// <summary>Raised when it is claimed, and when it is reset.</summary>
    public event Action<bool>? Claimed;

    public bool IsClaimed { get; private set; }

    public EventTriggerObject() => (responder, requireDriver) = (Responder.Vehicle, true);

    public void Register(Func<EventTriggerObject, VehicleManager, bool> handler) => Triggered += handler;
    public void Unregister(Func<EventTriggerObject, VehicleManager, bool> handler) => Triggered -= handler;

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (vehicle != null && !IsClaimed && Triggered?.Invoke(this, vehicle) == true) MarkClaimed();
    }

    public void MarkClaimed() => Set(true);
    public void ResetForSession() => Set(false);

    void Set(bool isClaimed)
    {
        IsClaimed = isClaimed;
        Claimed?.Invoke(isClaimed);
    }
}
