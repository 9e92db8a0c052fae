using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Zones;

/// <summary>Every visit of a zone passes here. Without it no zone of the world opens.</summary>
public sealed class HologramManager : Component
{
    public bool verboseLogging;

    public static HologramManager? Instance { get; private set; }

    static HologramManager() => Statics.ResetWith(static () => Instance = null);

    public IReadOnlyList<GiftObject> Gifts => Of(static layout => layout.Gifts);
    public IReadOnlyList<SpeedTrapObject> SpeedTraps => Of(static layout => layout.SpeedTraps);
    public IReadOnlyList<JumpTrapObject> JumpTraps => Of(static layout => layout.JumpTraps);

    static List<T> Of<T>(Func<MapLayoutData, List<T>> list) => MapRegistry.ActiveLayout is var layout && layout != null ? list(layout) : [];

    protected override void Created()
    {
        if (Instance != null && Instance != this) Object.Destroy();
        else Instance = this;
    }

    protected override void Destroyed()
    {
        if (Instance == this) Instance = null;
    }

    public void NotifyEnter(HologramObject? zone, CharacterManager? character, VehicleManager? vehicle)
    {
        if (zone == null) return;
        zone.OnHologramEnter(character, vehicle);
        if (verboseLogging) GameLog.Info($"[HologramManager] Enter zone='{zone.Name}', type={zone.GetType().Name}");
    }

    public void NotifyExit(HologramObject? zone, CharacterManager? character, VehicleManager? vehicle)
    {
        if (zone == null) return;
        zone.OnHologramExit(character, vehicle);
        if (verboseLogging) GameLog.Info($"[HologramManager] Exit zone='{zone.Name}', type={zone.GetType().Name}");
    }
}
