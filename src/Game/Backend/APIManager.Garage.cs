using System.Net;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The server keeps a copy of the garage for the market and for the player's other devices. The latest choices for a car count, on whichever device they were
/// made, see <see cref="CarSaveFileData.Follow"/>; otherwise only missing cars are downloaded.
/// </summary>
public sealed partial class APIManager
{
    const int CarsAtOnce = 7; // with thousands of decals each may have a megabyte
    const int CarUploadPause = 20_000; // milliseconds: a car is saved often, and one upload carries all that happened meanwhile

    readonly HashSet<string> changedCars = new(StringComparer.Ordinal);
    readonly Dictionary<string, long> choicesThere = new(StringComparer.Ordinal); // the sum of each car's choices, as last seen on the server
    readonly SemaphoreSlim garageTurn = new(1);
    int carsWhenFull; // number of cars at the last warning; the next one comes when it has changed

    /// <summary>The server accepts no more cars, so some are saved on this device only.</summary>
    public static event Action? OnGarageFull;

    /// <summary>Runs transfers of cars one after the other: an outdated list must not bring back a car that has just been sold.</summary>
    async Task InTurn(Func<Task> work)
    {
        await garageTurn.WaitAsync();
        try
        {
            await work();
        }
        finally
        {
            garageTurn.Release();
        }
    }

    /// <summary>Grows with every choice, so that a car's versions can be compared.</summary>
    static long SumOfChoices(CarValuesData car) => car.looksChosen + car.buildChosen;

    /// <summary>
    /// Loads all cars, or the wanted ones, each with the version it is based on, so that the server can refuse to overwrite newer choices made on another
    /// device.
    /// </summary>
    List<UserCarData> LoadCars(IReadOnlySet<string>? wanted = null)
    {
        var cars = CarJsonHandler.LoadAllLocalCarsForSync(wanted);
        foreach (var car in cars) car.Known = choicesThere.GetValueOrDefault(car.CarName); // 0 if the server has not told it
        return cars;
    }

    async Task SyncAllLocalCarsToServerAsync()
    {
        var cars = LoadCars();
        GameLog.Info($"[APIManager] Syncing {cars.Count} local cars to the server...");
        await SendCarsAsync(cars);
    }

    /// <summary>Uploads cars in small groups. One that is refused does not stop the others.</summary>
    async Task SendCarsAsync(List<UserCarData> cars)
    {
        bool isFull = false;
        foreach (var some in cars.Chunk(CarsAtOnce))
            isFull |= (await SaveCarsAsync([.. some])).StatusCode is (long)HttpStatusCode.Conflict or (long)HttpStatusCode.RequestEntityTooLarge;
        int owned = UserDetails.Instance!.OwnedCarKeys.Count;
        if (!isFull || owned == carsWhenFull) return;
        carsWhenFull = owned;
        OnGarageFull?.Invoke();
    }

    /// <summary>Uploads one car now, for callers that cannot wait for the next regular upload.</summary>
    public async Task<ApiResponse<SuccessResponse>> SendCarAsync(string ownedCarKey)
    {
        var answer = new ApiResponse<SuccessResponse>();
        await InTurn(async () => answer = await SaveCarsAsync(LoadCars(new HashSet<string> { ownedCarKey })));
        return answer;
    }

    /// <summary>Downloads cars that are missing on this device, and changes made to the others on other devices.</summary>
    public Task SyncCarsFromServerToLocalAsync() => InTurn(FetchCarsAsync);

    /// <summary>
    /// Called when the player looks at their cars. While the account is in use on another device, this game is not notified of changes made there, so it asks
    /// for them.
    /// </summary>
    public void AskForCarsElsewhere()
    {
        if (NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect)
            RunApiBackgroundTask(SyncCarsFromServerToLocalAsync(), nameof(SyncCarsFromServerToLocalAsync));
    }

    async Task<bool> FetchCarsAsync()
    {
        var response = await GetUserCarsAsync();
        if (!response.IsSuccess)
        {
            GameLog.Warn($"[APIManager] Could not fetch user cars from server: {response.Error}");
            return false;
        }
        foreach (var car in response.Data!)
            try
            {
                if (car is { CarName: { } key, CarData: { } values }) HearCar(key, values);
            }
            catch (Exception fault) // one car with damaged data, perhaps bought from another player, must not stop the others
            {
                GameLog.Fault(fault, $"[APIManager] Could not take '{car!.CarName}' from the server: {fault}");
            }
        return true;
    }

    void HearCar(string key, CarValuesData values)
    {
        choicesThere[key] = SumOfChoices(values);
        var player = UserDetails.Instance!;
        if (player.ReleasedCarKeys.Contains(key) || CarDeals.IsOpen(key) || !CarJsonHandler.TryParseOwnedCarKey(key, out _, out _)) return;
        CarLooksBook.Hear(key, values);
        if (player.OwnedCarKeys.Contains(key) && CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key)) is not null)
            ShowAnew(key, CarJsonHandler.Follow(key, values));
        else if (CarJsonHandler.TryReplaceCarValuesFromServer(key, values))
            CarJsonHandler.RegisterOwnedCarKey(key, setSelected: !CarJsonHandler.HasSelectedCar());
    }

    static void ShowAnew(string ownedCarKey, CarNews news)
    {
        var car = References.OwnedVehicle.CarValuesManager;
        if (car != null && car.ownedCarKey == ownedCarKey) car.TakeNews(news);
    }

    Task SyncGarageAsync() => InTurn(async () =>
    {
        await ReleaseCarsAsync();
        await FetchCarsAsync();
        await SyncAllLocalCarsToServerAsync();
    });

    /// <summary>Deletes cars from the server that were scrapped or given away, including those from before the login.</summary>
    async Task ReleaseCarsAsync()
    {
        var details = UserDetails.Instance!;
        foreach (string key in details.ReleasedCarKeys.ToArray())
        {
            var response = await DeleteCarAsync(key);
            if (!response.IsSuccess && response.StatusCode != (long)HttpStatusCode.NotFound) continue;
            details.ReleasedCarKeys.Remove(key);
            _ = UserDetailsJsonHandler.SaveUserDetails(details);
        }
    }

    /// <summary>Deletes them at once, since another device of this player could bring back a car that belongs to somebody else by now.</summary>
    void TellReleasedCars()
    {
        if (Instance == this && IsProfileReady && !IsGuest) RunApiBackgroundTask(InTurn(ReleaseCarsAsync), nameof(ReleaseCarsAsync));
    }

    void NoteChangedCar(string ownedCarKey)
    {
        if (Instance == this && IsProfileReady && !IsGuest && changedCars.Add(ownedCarKey) && changedCars.Count == 1)
            RunApiBackgroundTask(UploadChangedCarsAsync(), nameof(UploadChangedCarsAsync));
    }

    async Task UploadChangedCarsAsync()
    {
        await WaitAsync(CarUploadPause, Lifetime);
        await Ledger.Settle(); // parts on the car must no longer be in the backpack on other devices
        await SendChangedCarsAsync();
    }

    Task SendChangedCarsAsync() => InTurn(async () =>
    {
        await ReleaseCarsAsync();
        // the server may have newer data while the account is in use on another device, and of a car that was rebuilt after its file was lost
        bool mayBeOutdone = NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect || LoadCars(changedCars).Exists(static car =>
            car.CarData is { looksChosen: CarValuesData.NeverChosen } or { buildChosen: CarValuesData.NeverChosen });
        bool isUpToDate = !mayBeOutdone || await FetchCarsAsync();
        var cars = LoadCars(changedCars);
        changedCars.Clear();
        if (isUpToDate) await SendCarsAsync(cars); // failed ones are uploaded at the next login
    });
}
