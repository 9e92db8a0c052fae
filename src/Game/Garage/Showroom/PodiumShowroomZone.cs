using Kestrava.Game.Characters;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Showroom;

/// <summary>Shows the cars on their podiums while the player is near them, on foot or in any seat.</summary>
public sealed class PodiumShowroomZone : HologramObject
{
    public PodiumSlot[] slots = [];

    int visitors; // the player and their car enter and leave separately

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        if (visitors++ > 0) return;
        foreach (var slot in slots) slot.Present();
    }

    public override void OnHologramExit(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramExit(character, vehicle);
        if (--visitors > 0 || !IsActiveAndEnabled) return;
        StartRoutine(CloseUnlessSomebodyComesBack());
    }

    /// <summary>Waits a moment, because getting in or out of a car ends one visit and begins another.</summary>
    IEnumerator<Engine.Time.Wait> CloseUnlessSomebodyComesBack()
    {
        yield return Engine.Time.Wait.Seconds(1);
        if (visitors > 0) yield break;
        foreach (var slot in slots) slot.Release();
    }

    protected override void Disabled()
    {
        base.Disabled();
        visitors = 0;
        foreach (var slot in slots)
            if (slot != null) slot.Release();
    }
}
