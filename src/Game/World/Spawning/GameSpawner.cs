/*
 * Runs the spawn as one chain of awaits: SpawnLocalPlayerIfNeeded hands out a shared task,
 * SpawnOnce checks the room, and SpawnPlayer chooses a placement, creates the character and seats
 * it in a car or leaves it on foot. The character comes first because the car is spawned for it
 * and entered by it. Without a placement or a loaded character the flow ends in AbortToMenu, while
 * a car that fails is undone by AbortOwnedVehicleSpawn and the same character goes on through
 * FinalizeOnFootSpawnAsync. Placements are in world coordinates and are converted to local ones
 * when a transform is set.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.OwnedCars;

namespace Kestrava.Game.World.Spawning;

/// <summary>
/// Spawns the local player, once per session: at a free spawn point, in the driver's seat of the selected car or on foot, and intangible for
/// the first seconds. If that fails, the game returns to the menu.
/// </summary>
[OnlyOne(Second.Rests, "[GameSpawner] Duplicate instance found. Keeping the first instance.")]
public sealed partial class GameSpawner : Component
{
    const float GhostGrace = 0.15f; // s

    /// <summary>The player to spawn and the key of the car they start in; with an empty key they start on foot.</summary>
    public readonly record struct SpawnRequest(UserDetails? UserDetails, int CharacterModelId, string SelectedOwnedCarKey)
    {
        public bool StartsInVehicle => SelectedOwnedCarKey.Length > 0;
    }

    /// <summary>
    /// Radius and height size the clear area demanded at a spawn point, also for a start on foot.
    /// The search radius only matters beside a blocked point.
    /// </summary>
    public float vehicleSpawnRadius = 2.5f, vehicleSpawnHeight = 2, spawnSearchRadius = 10; // m
    /// <summary>
    /// Shuffles the whole order, so points outside the main group are then no longer kept for last.
    /// </summary>
    public bool randomizeSpawnOrder;
    /// <summary>
    /// Limits each wait separately. The character is awaited first, then seat and visuals side by
    /// side, so with 60 a car start may wait about 60 + 60 = 120 seconds.
    /// </summary>
    public float spawnReadyTimeoutSeconds = 60;
    /// <summary>
    /// Zero or less switches off the intangible phase for cars and walkers alike.
    /// </summary>
    public float vehicleSpawnIntangibleSeconds = 3;

    bool _hasSpawnedLocalPlayer;
    Task? _spawnLocalPlayerTask;

    public static GameSpawner? Instance => Only<GameSpawner>.Living;

    /// <summary>Raised with the reason when the player cannot be spawned. The session then returns to the menu.</summary>
    public static event Action<string>? AbortedToMenu;

    /// <summary>
    /// Only logs and raises the event, so callers must leave the spawn flow themselves.
    /// </summary>
    public static void AbortToMenu(string reason)
    {
        Engine.Log.Error($"[GameSpawner] Aborting spawn and returning to menu. Reason: {reason}");
        AbortedToMenu?.Invoke(reason);
    }

    // ---- the flow

    /// <summary>While a spawn is running, further calls return the same task.</summary>
    public Task SpawnLocalPlayerIfNeeded()
    {
        // A disabled spawner also returns a completed task, so completion alone does not prove
        // that a player exists.
        if (!IsEnabled) return Task.CompletedTask;
        // A finished task is replaced, which allows another try after a call that found no running
        // room; after a spawn, SpawnOnce returns early by its flag.
        if (_spawnLocalPlayerTask is null or { IsCompleted: true }) _spawnLocalPlayerTask = SpawnOnce();
        return _spawnLocalPlayerTask;
    }

    async Task SpawnOnce()
    {
        if (!RoomRunner.IsRunning)
        {
            AbortToMenu("SpawnLocalPlayerIfNeeded found no running room.");
            return;
        }
        if (_hasSpawnedLocalPlayer) return;
        if (RoomRunner.GetPlayerObject(RoomRunner.LocalPlayer) != null)
        {
            GameLog.Error("[GameSpawner] Local player object already exists before GameSpawner ran. Spawn flow should only run once per local session.");
            return;
        }
        await SpawnPlayer();
        // Also reached when SpawnPlayer has aborted to the menu, so this instance does not try
        // again. An exception skips it.
        _hasSpawnedLocalPlayer = true;
    }

    async Task SpawnPlayer()
    {
        // This may set the world origin, so it comes before any conversion between world and local
        // positions.
        if (!TryPrepareSpawnPlacementAttempt(out var attempt))
        {
            AbortToMenu("Could not resolve any player spawn points from the active MapLayoutData.");
            return;
        }
        var request = BuildSpawnRequest();
        var reading = request.StartsInVehicle
            ? OwnedCarSpawnService.PreloadOwnedCarAsync(request.SelectedOwnedCarKey) // loads while a spawn point is being chosen
            : Task.FromResult(false);
        var placement = await ResolveSpawnPlacementAsync(attempt);
        // The result is ignored, since SpawnOwnedCarAsync decides whether there is a car. Awaiting
        // before the check below means that no preload is still running when the flow aborts.
        await reading;
        if (!placement.IsValid)
        {
            AbortToMenu("Could not resolve any grounded spawn placement near the selected spawn anchor.");
            return;
        }
        var character = SpawnCharacter(placement.PositionWorld, placement.Rotation, request);
        if (character == null)
        {
            AbortToMenu($"Failed to spawn local character for player {RoomRunner.LocalPlayer}.");
            return;
        }
        // True means that the flow is over, not that the player sits in the car.
        if (request.StartsInVehicle
            && await TrySpawnInVehicleAsync(character, placement.PositionWorld, placement.Rotation, request.SelectedOwnedCarKey)) return;
        await FinalizeOnFootSpawnAsync(character);
        // Still true here only if the car was wanted and failed.
        if (request.StartsInVehicle && NotificationPanel.Instance is { } panel)
            panel.Show(NotificationType.NotificationTime1, "NO CAR",
                "Your car cannot be driven now. Pick another one in the garage.", NotificationIcon.Warning, 12);
    }

    static SpawnRequest BuildSpawnRequest()
    {
        var details = UserDetails.Instance;
        // Without user details the model is 1, and Max also lifts a stored 0 or negative id to 1.
        // The key must not be null because StartsInVehicle reads its length.
        return new(details, Math.Max(details?.SelectedCharacterModelId ?? 1, 1), details?.SelectedOwnedCarKey ?? "");
    }

    /// <summary>The character stays invisible until the spawn is complete.</summary>
    static CharacterManager? SpawnCharacter(Vector3 positionWorld, Quaternion rotation, SpawnRequest request)
    {
        // A failure becomes null, which SpawnPlayer turns into a return to the menu.
        try
        {
            var character = CharacterTemplate.Spawn(request.CharacterModelId, request.UserDetails);
            character.Transform.SetPose(WorldOriginManager.LocalFromWorld(positionWorld), rotation);
            return character;
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[GameSpawner] Failed to spawn player for {RoomRunner.LocalPlayer}: {fault}");
            return null;
        }
    }

    /// <summary>Returns false if the player has to start on foot instead.</summary>
    async Task<bool> TrySpawnInVehicleAsync(CharacterManager character, Vector3 positionWorld, Quaternion rotation, string key)
    {
        var standing = OwnedCarSpawnService.ComputeSpawnPositionForWorld(key, positionWorld, rotation);
        var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, standing, rotation, character, registerOwnedCarKey: true, reserveDriverSeat: true);
        if (car == null)
        {
            Engine.Log.Warn($"[GameSpawner] Owned vehicle '{key}' failed to spawn for {character.Name}. Falling back to on-foot spawn.");
            return false;
        }
        // Set before the seat is taken; each failure below clears it again through
        // AbortOwnedVehicleSpawn.
        References.SetOwnedVehicle(car);
        if (!car.HasRuntimeStateAuthority || !character.EnterVehicle(car, VehicleManager.DriverSeatIndex))
        {
            GameLog.Warn($"[GameSpawner] EnterVehicle failed for {character.Name} into {car.Name}. Falling back to on-foot spawn.");
            AbortOwnedVehicleSpawn(character, car, key);
            return false;
        }
        // Begins before the waits because the car already stands in the world. StayGhostUntilAway
        // takes over once the player is shown.
        if (vehicleSpawnIntangibleSeconds > 0) IntangibilityUtility.RequestPhaseFor(car, vehicleSpawnIntangibleSeconds, GhostGrace);
        // Returning false would start the on-foot path, which would wait for the same character
        // and abort a second time.
        if (!await WaitForCharacter(character)) return true; // the game is already returning to the menu
        if (await WaitForSeatAndCar(character, car))
        {
            RevealSpawnedCharacter(character);
            if (vehicleSpawnIntangibleSeconds > 0) car.StartRoutine(StayGhostUntilAway(car));
            return true;
        }
        GameLog.Warn($"[GameSpawner] Vehicle entry did not complete for {character.Name}. Falling back to on-foot spawn.");
        // The character leaves the car before the car is despawned.
        character.ExitVehicle();
        AbortOwnedVehicleSpawn(character, car, key);
        return false;
    }

    /// <summary>Keeps the car intangible until it first moves; only then does the time to drive clear of other cars begin.</summary>
    IEnumerator<Wait> StayGhostUntilAway(VehicleManager car)
    {
        // Held until removed with the same car and owner. The loop ignores vertical speed, so a
        // car settling on its wheels does not count as moving. It compares squares: 0.6 and 0.7
        // give 0.85 and wait on, 0.8 and 0.7 give 1.13 and end it. It also ends when the local
        // player no longer uses the car.
        IntangibilityUtility.AddIntangibilitySource(car, this);
        while (car.isUsedByLocalPlayer && (car.vehicleRigidbody.Velocity with { Y = 0 }).LengthSquared() < 1) yield return Wait.NextFrame;
        // Requested before the source is removed, so that the car does not turn solid between the
        // two.
        IntangibilityUtility.RequestPhaseFor(car, vehicleSpawnIntangibleSeconds, GhostGrace);
        IntangibilityUtility.RemoveIntangibilitySource(car, this);
    }

    static void AbortOwnedVehicleSpawn(CharacterManager character, VehicleManager car, string key)
    {
        character.RemoveSpawnedOwnedCarKey(key);
        // Another car may have become the owned one by now, and it must keep its place.
        if (References.OwnedVehicle.VehicleManager == car) References.SetOwnedVehicle(null);
        car.DespawnWithOccupantCleanup();
    }

    async Task FinalizeOnFootSpawnAsync(CharacterManager character)
    {
        // Waiting first keeps loading time from using up the intangible seconds, which begin just
        // before the character is shown.
        if (!await WaitForCharacter(character)) return;
        if (vehicleSpawnIntangibleSeconds > 0) IntangibilityUtility.RequestPhaseFor(character, vehicleSpawnIntangibleSeconds, GhostGrace);
        RevealSpawnedCharacter(character);
        ActivateOnFootCamera(character);
    }

    static void RevealSpawnedCharacter(CharacterManager character)
    {
        character.SetCharacterVisibleState(true);
        // The state passed is already the current one, hence the force.
        character.playerVehicleStateManager.ApplyState(character.playerVehicleStateManager.CurrentState, force: true);
    }

    public static void ActivateOnFootCamera(CharacterManager character)
    {
        // Does nothing without a camera manager. BringToLand also calls this after moving a
        // walker.
        CameraManager.Instance?.SetCharacterMode(character.Transform, character.localCharacterController, 0);
    }

    // ---- waiting

    /// <summary>Without a loaded character there is nothing to play, so the game returns to the menu.</summary>
    async Task<bool> WaitForCharacter(CharacterManager character)
    {
        if (await WaitUntilAsync(() => character.characterVisualSwapper!.IsContentLoaded, spawnReadyTimeoutSeconds)) return true;
        AbortToMenu($"Local character {character.Name} did not finish loading in time.");
        return false;
    }

    /// <summary>Only the seat is required; if the car's visuals take too long, the player is shown anyway.</summary>
    async Task<bool> WaitForSeatAndCar(CharacterManager character, VehicleManager car)
    {
        // Both waits start before either is awaited, so they take as long as the longer one: 20
        // and 50 seconds make 50, not 70. A missing seat is therefore reported only after the
        // visuals have finished or timed out.
        var seated = WaitUntilAsync(() => character.HasAppliedVehicleSeatPresentation(car, VehicleManager.DriverSeatIndex), spawnReadyTimeoutSeconds);
        var dressed = WaitUntilAsync(() => IsDressed(car), spawnReadyTimeoutSeconds);
        await Task.WhenAll(seated, dressed);
        if (!seated.Result) GameLog.Warn($"[GameSpawner] Timed out waiting for seat assignment on {car.Name}.");
        if (!dressed.Result) GameLog.Warn($"[GameSpawner] Timed out waiting for vehicle visuals on {car.Name}. Revealing player anyway.");
        return seated.Result;
    }

    /// <summary>
    /// A car without a loader counts as ready, otherwise it would always run into the timeout.
    /// </summary>
    static bool IsDressed(VehicleManager car)
    {
        var loader = car.carManager!.carContentLoader;
        return loader == null || loader.IsContentLoaded && !loader.IsVisualSuppressed;
    }

    /// <summary>
    /// Ties the waits for character, seat and visuals to the component's Lifetime as well as to
    /// their timeout.
    /// </summary>
    Task<bool> WaitUntilAsync(Func<bool> predicate, float timeoutSeconds) => Until.So(predicate, timeoutSeconds, Lifetime);
}
