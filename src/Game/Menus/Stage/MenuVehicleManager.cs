using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Menus.Stage;

public enum SpawnCarResult { Spawning, AlreadyActive, Failed }

/// <summary>
/// The car on the menu's stage: one of the player's own as it was saved, or a new model in its original condition. Of several requests the newest wins.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed class MenuVehicleManager : Component
{
    const float LongestDressing = 20; // s

    /// <summary>Raised once after <see cref="ArmInitialPresentationReady"/>, when the first car is visible or it is clear that there is none.</summary>
    public event Action? InitialPresentationReady;

    public string vehicleAddress = "";
    public int vehicleIndex = -1;
    public SceneObject? menuLoadingPlaceholder;
    [Needed] public Transform spawnTransform = null!;

    AssetHandle<SceneObject>? spawnHandle;
    SceneObject? spawnedVehicle;
    string _pendingOwnedCarKey = "", _currentOwnedCarKey = "";
    bool _awaitingInitialPresentation, _initialPresentationReported;
    bool isLoading, isHidden;

    public static MenuVehicleManager? Instance => Only<MenuVehicleManager>.Living;

    public VehicleManager? vehicleManager { get; private set; }
    public CarManager? carManager { get; private set; }

    /// <summary>Raised when there is another car on the stage, or when the new model there has become the player's own car.</summary>
    public event Action? CarChanged;

    protected override void Created()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged += ReplaceSoldCar;
    }

    protected override void Destroyed()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged -= ReplaceSoldCar;
        Assets.Release(spawnHandle);
    }

    // ---- requests

    /// <summary>The key of the player's car that is on the stage or still loading; empty for a new model.</summary>
    string ExpectedKey => _pendingOwnedCarKey.Length > 0 ? _pendingOwnedCarKey : _currentOwnedCarKey;

    public SpawnCarResult SpawnCarByOwnedKey(string? ownedCarKey)
    {
        if (!string.IsNullOrEmpty(ownedCarKey) && ownedCarKey == _currentOwnedCarKey && spawnedVehicle != null) return SpawnCarResult.AlreadyActive;
        if (!CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string modelCarId, out _))
        {
            Warn($"Invalid ownedCarKey: '{ownedCarKey}'");
            return SpawnCarResult.Failed;
        }
        int index = CarRegistryHolder.FindCarIndexById(modelCarId);
        if (index < 0)
        {
            Warn($"No car model found for modelCarId: '{modelCarId}' (ownedCarKey: '{ownedCarKey}')");
            return SpawnCarResult.Failed;
        }
        if (spawnedVehicle != null && vehicleIndex == index && _currentOwnedCarKey.Length == 0)
        {
            Tell($"Preview->owned same model, re-identitying in place: '{ownedCarKey}'");
            _pendingOwnedCarKey = "";
            Identify(ownedCarKey);
            References.SetOwnedVehicle(vehicleManager);
            References.SetCurrentVehicle(vehicleManager);
            CarChanged?.Invoke();
            return SpawnCarResult.Spawning;
        }
        _pendingOwnedCarKey = ownedCarKey!;
        return SpawnCarByIndex(index) ? SpawnCarResult.Spawning : SpawnCarResult.Failed;
    }

    /// <summary>Shows a new car, as it is sold.</summary>
    public bool SpawnPreviewCarByIndex(int index)
    {
        _pendingOwnedCarKey = "";
        bool isSameModel = index == vehicleIndex && spawnedVehicle != null;
        if (isSameModel && _currentOwnedCarKey.Length == 0) return false;
        _currentOwnedCarKey = "";
        return SpawnCarByIndex(index, forceRespawn: isSameModel);
    }

    public bool SpawnCarByIndex(int index, bool forceRespawn = false)
    {
        Tell($"SpawnCarByIndex called with index {index}. Current vehicleIndex: {vehicleIndex}");
        bool isSameModel = index == vehicleIndex && spawnedVehicle != null;
        bool isOtherCar = _pendingOwnedCarKey.Length > 0 && _pendingOwnedCarKey != _currentOwnedCarKey;
        if (isSameModel && !forceRespawn && !isOtherCar)
        {
            Tell("Requested car index is the same as current. No spawn needed.");
            _pendingOwnedCarKey = "";
            return false;
        }
        if (isSameModel && forceRespawn) Tell("Forcing respawn of same model index.");
        else if (isSameModel) Tell($"Same model index but different owned car selected. Forcing respawn: {_currentOwnedCarKey} -> {_pendingOwnedCarKey}");
        if (index < 0 || index >= CarRegistryHolder.GetCarCount())
        {
            Warn($"Invalid car index {index}. Valid range: 0 - {CarRegistryHolder.GetCarCount() - 1}.");
            return false;
        }
        (vehicleAddress, vehicleIndex) = (CarRegistryHolder.GetCarData(index)!.carId, index);
        Tell($"Updating vehicleAddress to '{vehicleAddress}' for index {index}.");
        Spawn();
        return true;
    }

    /// <summary>Shows the selected car again, instead of one that the player only looked at, or one that was selected before they won another.</summary>
    public void ReturnToOwnCar()
    {
        if (vehicleIndex >= 0 && (ExpectedKey.Length == 0 || ExpectedKey != UserDetails.Instance?.SelectedOwnedCarKey)) SpawnSelectedOrFirstOwnedCar();
    }

    /// <summary>Another player has bought the car while its owner was away. At startup, this may become known before the car is on the stage.</summary>
    void ReplaceSoldCar()
    {
        if (ExpectedKey.Length == 0 || UserDetails.Instance?.OwnedCarKeys is not { } owned || owned.Contains(ExpectedKey)) return;
        (_currentOwnedCarKey, _pendingOwnedCarKey, spawnedVehicle) = ("", "", null); // forces a new car, even if it is the same model
        SpawnSelectedOrFirstOwnedCar();
    }

    /// <summary>The car that the player last drove, or else the first one they own.</summary>
    public void SpawnSelectedOrFirstOwnedCar()
    {
        var details = UserDetailsJsonHandler.GetUserDetails();
        string selected = details?.SelectedOwnedCarKey ?? "";
        if (selected.Length > 0)
        {
            Tell($"Spawning last selected owned car '{selected}'.");
            if (SpawnCarByOwnedKey(selected) != SpawnCarResult.Failed)
            {
                TryReportPresentation();
                return;
            }
            Warn($"Failed to spawn selected owned car '{selected}'. Falling back to first owned car (if any).");
        }
        if (TryGetFirstOwnedCarKey(out string first)) Tell($"Auto-selecting first owned car '{first}'.");
        if (first.Length == 0) Tell("No owned cars found.");
        else if (SpawnCarByOwnedKey(first) == SpawnCarResult.Failed) Warn($"Failed to spawn first owned car '{first}'.");
        else if (details is not null)
        {
            details.SelectedOwnedCarKey = first;
            UserDetailsJsonHandler.SaveUserDetails(details);
        }
        TryReportPresentation();
    }

    public static bool TryGetFirstOwnedCarKey(out string ownedCarKey)
    {
        ownedCarKey = GarageCarDataUtility.GetOwnedCarsData().FirstOrDefault()?.OwnedCarKey ?? "";
        return ownedCarKey.Length > 0;
    }

    public (CarScriptableData? Car, int Index) GetSpawnedCarScriptableData() => (CarRegistryHolder.GetCarData(vehicleIndex), vehicleIndex);

    /// <summary>Hides the car, even one that is still loading, because the player's character stands in its place.</summary>
    public void SetHidden(bool hidden)
    {
        isHidden = hidden;
        if (spawnedVehicle != null) spawnedVehicle.SetActive(!hidden);
        ShowPlaceholder(isLoading);
    }

    public void ArmInitialPresentationReady() => (_awaitingInitialPresentation, _initialPresentationReported) = (true, false);

    // ---- spawning

    void Spawn()
    {
        Assets.Release(spawnHandle); // the car on the stage, or one that is still loading
        (spawnedVehicle, vehicleManager, carManager) = (null, null, null);
        Tell($"SpawnCar called. VehicleAddress: '{vehicleAddress}', SpawnPosition: {spawnTransform.Position}, "
            + $"SpawnRotation: {Maths.ToEuler(spawnTransform.Rotation)}");
        ShowPlaceholder(true);
        spawnHandle = Assets.Instantiate(vehicleAddress, prepare: car => car.Transform.SetPose(StandingPlace(null), spawnTransform.Rotation));
        spawnHandle.Completed += Arrive;
    }

    void Arrive(AssetHandle<SceneObject> handle)
    {
        if (handle.Result is not SceneObject car || car == null)
        {
            Log.Error($"[MenuVehicleManager] Failed to spawn vehicle with address '{vehicleAddress}'");
            ShowPlaceholder(false);
            TryReportPresentation();
            return;
        }
        (spawnedVehicle, vehicleManager, carManager) = (car, car.Get<VehicleManager>(), car.Get<CarManager>());
        Tell($"OnCarSpawned succeeded. Spawned vehicle: {car.Name}, VehicleManager found: {vehicleManager != null}, CarManager found: {carManager != null}");
        string owned = _pendingOwnedCarKey;
        _pendingOwnedCarKey = "";
        Identify(owned);
        if (carManager != null) car.Transform.SetPose(StandingPlace(carManager.carValuesManager), spawnTransform.Rotation);
        if (owned.Length > 0) References.SetOwnedVehicle(vehicleManager);
        References.SetCurrentVehicle(vehicleManager);
        car.SetActive(!isHidden);
        CarChanged?.Invoke();
        StartRoutine(WaitUntilDressed(carManager));
    }

    /// <summary>Shows the placeholder until the car is complete, wheels included.</summary>
    IEnumerator<Wait> WaitUntilDressed(CarManager? car)
    {
        var looks = car != null ? car.carContentLoader : null;
        for (float waited = 0; waited < LongestDressing; waited += Clock.UnscaledFrameTime)
        {
            if (looks == null || looks.IsContentLoaded && !looks.IsVisualSuppressed) break;
            yield return Wait.NextFrame;
        }
        if (car != carManager) yield break; // another one has been chosen meanwhile
        ShowPlaceholder(false);
        TryReportPresentation();
    }

    /// <summary>Sets which of the player's cars it is, and with it the car's looks. An empty key makes it a new car.</summary>
    void Identify(string? ownedCarKey)
    {
        _currentOwnedCarKey = ownedCarKey ?? "";
        if (carManager == null || carManager.carValuesManager is not CarValuesManager values || values == null) return;
        values.ownedCarKey = _currentOwnedCarKey;
        values.InitializeCar();
    }

    /// <summary>The position at which the wheels touch the ground, for any wheels and springs.</summary>
    Vector3 StandingPlace(CarValuesManager? values)
    {
        var model = CarRegistryHolder.GetCarData(vehicleIndex);
        var (place, turn) = (spawnTransform.Position, spawnTransform.Rotation);
        if (values == null) return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, place, turn);
        float front = CarDriveReady.GetDriveReadyRadiusOrDefault(values.FrontWheel, values.WheelRadius);
        float rear = CarDriveReady.GetDriveReadyRadiusOrDefault(values.RearWheel, values.WheelRadius);
        return VehicleSpawnHeightUtility.ComputeSpawnPosition(model, values.SuspensionSettings, front, rear, place, turn);
    }

    void ShowPlaceholder(bool isCarLoading)
    {
        isLoading = isCarLoading;
        bool isWanted = isLoading && !isHidden && GameState.IsInMenu;
        if (menuLoadingPlaceholder != null && menuLoadingPlaceholder.IsActiveSelf != isWanted) menuLoadingPlaceholder.SetActive(isWanted);
    }

    void TryReportPresentation()
    {
        if (!_awaitingInitialPresentation || _initialPresentationReported || spawnHandle is { IsValid: true, IsDone: false }) return;
        _initialPresentationReported = true;
        InitialPresentationReady?.Invoke();
    }

    static void Tell(string line) => GameLog.Info($"[MenuVehicleManager] {line}");
    static void Warn(string line) => Log.Warn($"[MenuVehicleManager] {line}");
}
