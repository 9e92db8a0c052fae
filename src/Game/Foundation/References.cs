using Kestrava.Game.Economy;
using Kestrava.Game.Foundation.Catalogues;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Foundation;

/// <summary>Where everybody finds what there is once in the game.</summary>
public static partial class References
{
    /// <summary>The car that the player uses, shows or tunes.</summary>
    public static VehicleManager? CurrentVehicle { get; set; }

    // ---- catalogues
    public static UpgradeDatabase? UpgradeDatabase { get; set; }
    public static StoreItemDatabase? StoreItemDatabase { get; set; }
    public static CarPartsDatabase? CarPartsDatabase { get; set; }
    public static FlagsDatabase? FlagsDatabase { get; set; }
    public static BrakeDatabase? BrakeDatabase { get; set; }
    public static RimDatabase? RimDatabase { get; set; }
    public static CarLightsDatabase? CarLightsDatabase { get; set; }
    public static SpoilerDatabase? SpoilerDatabase { get; set; }
    public static CarPhotoDatabase? CarPhotoDatabase { get; set; }
    public static BodyKitIconDatabase? BodyKitIconDatabase { get; set; }
}
