using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.CarValues;

/// <summary>
/// The one document that contains all values of a car. Simulation, sounds, looks and workshop read them here and listen to its events. In a room the values are
/// replicated. In menus the same members use separate local values; a change in one place is not visible in the other.
/// </summary>
public sealed partial class CarValuesManager : NetworkedComponent
{
    public string carId = ""; // the model
    public string carName = "DefaultCar";
    public string ownedCarKey = ""; // names the save file; empty for a car that does not belong to the local player
    [Needed] public VehicleManager vehicleManager = null!;

    // ---- where this document is used, and who may change it

    public bool IsNetworkedMode => HasSpawned && !GameState.IsInMenu;
    public bool HasNetworkStateAuthority => HasStateAuthority;
    public bool IsOwner => vehicleManager.IsOwnedByLocalPlayer;
    public bool CanEdit => !IsNetworkedMode || IsOwner;

    /// <summary>In a room, only an owner who also has state authority may load values into the car.</summary>
    public bool CanPublishToWire => !IsNetworkedMode || IsOwner && HasNetworkStateAuthority;

    /// <summary>Stays false for a car that could not be driven.</summary>
    public bool IsInitialized
    {
        get => NetworkedIsInitialized == 1;
        set
        {
            if (!value || IsLiveDriveReady) NetworkedIsInitialized = value ? (byte)1 : (byte)0;
        }
    }

    public bool IsLiveDriveReady => EvaluateLiveDriveReady() == CarDriveReadyFail.None;

    /// <summary>Must be true before any of the values are used.</summary>
    public bool IsReadyForConsumers => IsInitialized && IsLiveDriveReady;

    public CarDriveReadyFail EvaluateLiveDriveReady()
    {
        var fail = CarDriveReady.EvaluateLive(VehicleType, LeadingDriveGear, EvDriveRatio, FrontWheel, RearWheel, Weight, WheelRadius, SuspensionSettings);
        return fail != CarDriveReadyFail.None || CarLimits.Allows(this) ? fail : CarDriveReadyFail.Numbers;
    }

    // ---- other components of the car

    CarManager Hub => vehicleManager.carManager;

    /// <summary>The car's telemetry, once it is in the room.</summary>
    public bool TryGetInternalState(out CarInternalState telemetry)
    {
        telemetry = Hub.carInternalState;
        return telemetry.HasSpawned;
    }

    public void TryGetVisualManagers(out CarVinylManager vinylManager, out CarLicensePlateManager licensePlateManager) =>
        (vinylManager, licensePlateManager) = (Hub.carVinylManager, Hub.carLicensePlateManager);

    // ---- log

    public bool logging = true, verboseLogging;
    public bool changeFlagsLogging; // logs which changes are queued, published and received

    public static bool LogsEnabled => BuildLoggingRuntime.LogsEnabled;

    void Log(string message)
    {
        if (LogsEnabled && logging) Engine.Log.Info($"[CarValuesManager] {message}");
    }

    void LogVerbose(string message)
    {
        if (LogsEnabled && verboseLogging) Engine.Log.Info($"[CarValuesManager] {message}");
    }

    void LogWarning(string message)
    {
        if (LogsEnabled) Engine.Log.Warn($"[CarValuesManager] {message}");
    }

    void LogError(string message)
    {
        if (LogsEnabled) Engine.Log.Error($"[CarValuesManager] {message}");
    }

    /// <summary>Builds the text only if it is logged, because changes also happen while driving.</summary>
    void LogChangeFlags(string what, ushort flags)
    {
        if (LogsEnabled && changeFlagsLogging)
            Engine.Log.Info($"[CarValuesManager] ChangeFlags {string.Format(null, what, GetChangeFlagsContext(), flags, NetworkedChangeSerial)}");
    }

    string GetChangeFlagsContext()
    {
        string key = ownedCarKey.Length > 0 ? ownedCarKey : "-", netId = NetworkedObject != null ? NetworkedObject.NetworkId.ToString() : "n/a";
        return $"carId={carId} ownedCarKey={key} go='{Name}' netId={netId} stateAuth={HasNetworkStateAuthority} isOwner={IsOwner}";
    }
}
