/*
 * Passes enters and exits from HologramEntryHandler on to the zone's own callbacks, and offers the
 * gifts and traps of the active map layout. It keeps no record of visits, so pairing each enter
 * with an exit is up to the caller.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Zones;

/// <summary>Every visit of a zone passes here. Without it no zone of the world opens.</summary>
[OnlyOne]
public sealed class HologramManager : Component
{
    public bool verboseLogging;

    public static HologramManager? Instance => Only<HologramManager>.Living;

    public IReadOnlyList<GiftObject> Gifts => Of(static layout => layout.Gifts);
    public IReadOnlyList<SpeedTrapObject> SpeedTraps => Of(static layout => layout.SpeedTraps);
    public IReadOnlyList<JumpTrapObject> JumpTraps => Of(static layout => layout.JumpTraps);

    /// <summary>
    /// Looks up the active layout on every call, so the lists follow a change of map, and are empty
    /// while there is no layout.
    /// </summary>
    static List<T> Of<T>(Func<MapLayoutData, List<T>> list) => MapRegistry.ActiveLayout is var layout && layout != null ? list(layout) : [];

    public void NotifyEnter(HologramObject? zone, CharacterManager? character, VehicleManager? vehicle)
    {
        if (zone == null) return;
        // The callback runs before the log line, so an exception in it leaves no entry here.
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
