/*
 * Keeps the current and owned car, the camera and the catalogues in static state that other code
 * reads directly. The setters for the current car and the camera store the new object first, then
 * raise events, and do nothing more when it has not changed. The catalogues are views of Content
 * and appear and vanish with it. ResetStatics returns the state of the whole partial class, the
 * world's included, to its empty start.
 */
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters.OnFoot;
using Kestrava.Game.Driving;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Liveries;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Foundation;

/// <summary>Gives access to the objects of which the game has only one. A destroyed object reads as null.</summary>
public static partial class References
{
    // ---- cars

    /// <summary>The car that the player drives or, in the menu, is looking at.</summary>
    public static VehicleRefs CurrentVehicle { get; } = new();

    /// <summary>The player's own car.</summary>
    public static VehicleRefs OwnedVehicle { get; } = new();

    /// <summary>
    /// Raised before OnCurrentVehicleChanged, and with null if the new vehicle is null or has no
    /// CarManager.
    /// </summary>
    public static event Action<CarManager?>? OnCarManagerInitialized;
    public static event Action<VehicleManager?>? OnCurrentVehicleChanged;

    public static void SetCurrentVehicle(VehicleManager? vehicleManager)
    {
        // Setting the same vehicle again raises no events and does not look up its components
        // anew.
        if (CurrentVehicle.VehicleManager == vehicleManager) return;
        // Has to precede the events, so that handlers reading CurrentVehicle get the new car and
        // not the previous one.
        CurrentVehicle.Set(vehicleManager);
        GameLog.Info(CurrentVehicle.CarManager != null ? "[References] CURRENT VEHICLE SET" : "[References] CURRENT VEHICLE NON SET");
        OnCarManagerInitialized?.Invoke(CurrentVehicle.CarManager);
        OnCurrentVehicleChanged?.Invoke(vehicleManager);
    }

    /// <summary>
    /// Raises no event, so code that needs the owned car has to read it when it is wanted.
    /// </summary>
    public static void SetOwnedVehicle(VehicleManager? vehicleManager) => OwnedVehicle.Set(vehicleManager);

    /// <summary>A car, and its most used components.</summary>
    public sealed class VehicleRefs
    {
        public VehicleManager? VehicleManager { get; private set; }
        public CarManager? CarManager { get; private set; }
        public CarValuesManager? CarValuesManager { get; private set; }
        public Rigidbody? CarRigidbody { get; private set; }

        /// <summary>
        /// Looks the components up once and keeps them, so one that is replaced on the car later is
        /// not seen until the next Set. The values manager and rigidbody are taken from the
        /// CarManager; without one, both are null even though VehicleManager is set. The
        /// VehicleRefs object itself stays the same when the car changes, so callers may hold on to
        /// it.
        /// </summary>
        public void Set(VehicleManager? vehicleManager)
        {
            VehicleManager = vehicleManager;
            CarManager = vehicleManager != null ? vehicleManager.Get<CarManager>() : null;
            CarValuesManager = CarManager != null ? CarManager.carValuesManager : null;
            CarRigidbody = CarManager != null ? CarManager.carRigidbody : null;
        }
    }

    // ---- the view

    public static Transform? cameraTransform { get; private set; }
    public static Camera? camera { get; private set; }
    public static event Action<Camera?>? OnCameraChanged;

    /// <summary>Orbits the car in menus and workshops.</summary>
    public static VehicleOrbitMode? vehicleOrbitMode { get; set; }

    /// <summary>Follows the local player on foot.</summary>
    public static CharacterCameraMode? characterCameraMode { get; set; }

    public static void SetCameraTransform(Transform? transform)
    {
        cameraTransform = transform;
        var found = transform != null ? transform.Object.Get<Camera>() : null;
        // The transform has been replaced by now even if the camera is the same. The event
        // concerns the camera alone: moving from a transform with a camera to one without raises
        // it with null.
        if (found == camera) return;
        camera = found;
        OnCameraChanged?.Invoke(found);
    }

    // ---- catalogues

    /// <summary>All of them together.</summary>
    public static GameContent? Content { get; set; }

    /// <summary>
    /// This and the catalogues below are read from Content at each access, so they are null until
    /// it is set, and replacing Content replaces them together.
    /// </summary>
    public static UpgradeDatabase? UpgradeDatabase => Content?.Upgrades;
    public static StoreItemDatabase? StoreItemDatabase => Content?.StoreItems;
    public static RewardConfig? RewardConfig => Content?.Rewards;
    public static CrateDatabase? CrateDatabase => Content?.Crates;
    public static CarPartsDatabase? CarPartsDatabase => Content?.CarParts;
    public static FlagsDatabase? FlagsDatabase => Content?.Flags;
    public static BrakeDatabase? BrakeDatabase => Content?.Brakes;
    public static RimDatabase? RimDatabase => Content?.Rims;
    public static CarLightsDatabase? CarLightsDatabase => Content?.CarLights;
    public static SpoilerDatabase? SpoilerDatabase => Content?.Spoilers;
    public static PaintTextureDatabase? PaintTextureDatabase => Content?.PaintTextures;
    public static PaintFinishDatabase? PaintFinishDatabase => Content?.PaintFinishes;
    public static ProfilePictureDatabase? ProfilePictureDatabase => Content?.ProfilePictures;
    public static VinylDatabase? VinylDatabase => Content?.Vinyls;
    public static PlateTemplateDatabase? PlateTemplateDatabase => Content?.PlateTemplates;

    /// <summary>
    /// These two are not part of Content. They are set separately, and the reset has to clear them
    /// separately.
    /// </summary>
    public static CarPhotoDatabase? CarPhotoDatabase { get; set; }
    public static BodyKitIconDatabase? BodyKitIconDatabase { get; set; }

    /// <summary>
    /// Runs before the first use of the class, so the reset is registered before any of this state
    /// can be changed.
    /// </summary>
    static References() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        // The events are emptied first, because SetCameraTransform below would otherwise tell old
        // handlers about the loss of the camera. OnNavNetworkChanged is likewise emptied before
        // the world is cleared. State added to any part of this class needs a line here too.
        OnCarManagerInitialized = null;
        OnCurrentVehicleChanged = null;
        OnCameraChanged = null;
        // Calls Set directly, without the log line and events of SetCurrentVehicle.
        CurrentVehicle.Set(null);
        OwnedVehicle.Set(null);
        SetCameraTransform(null);
        vehicleOrbitMode = null;
        characterCameraMode = null;
        OnNavNetworkChanged = null;
        ClearWorldBakeRuntimeReferences();
        Content = null;
        CarPhotoDatabase = null;
        BodyKitIconDatabase = null;
        PaintTextureCache.Clear();
    }
}
