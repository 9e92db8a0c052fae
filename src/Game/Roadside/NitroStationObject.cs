using Kestrava.Game.Characters;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Roadside;

/// <summary>Refills the nitro of the player's car whenever it drives through.</summary>
public sealed class NitroStationObject : HologramObject
{
    public bool completeFill = true;
    public float fillAmount = 50; // of a bottle that usually holds 100

    public NitroStationObject() => responder = Responder.Vehicle;

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (vehicle == null || vehicle.carManager == null) return;
        var values = vehicle.carManager.carValuesManager;
        values.NitroCurrent = completeFill ? values.NitroCapacity : MathF.Min(values.NitroCapacity, values.NitroCurrent + MathF.Max(fillAmount, 0));
        StatisticsTracker.OnVisitNitroStation();
    }
}
