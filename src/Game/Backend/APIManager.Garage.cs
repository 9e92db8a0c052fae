using System.Net;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The server keeps a copy of the garage: for the market, and for the player's other devices. What was chosen last for a car is right, wherever that was,
/// see <see cref="CarSaveFileData.Follow"/>; otherwise only what is missing here comes down.
/// </summary>
public sealed partial class APIManager
{
    const int CarsAtOnce = 7; // with thousands of decals each may have a megabyte
    const int CarUploadPause = 20_000; // milliseconds: a car is saved often, and one upload carries all that happened meanwhile

    readonly HashSet<string> changedCars = new(StringComparer.Ordinal);
    readonly Dictionary<string, long> choicesThere = new(StringComparer.Ordinal); // of each car, as the server had them last
    readonly SemaphoreSlim garageTurn = new(1);
    int carsWhenFull; // the player hears of it again with the next car

    /// <summary>The server keeps no more cars: some are on this device alone.</summary>
    public static event Action? OnGarageFull;

    /// <summary>Lists of cars travel one after the other: an old one must not bring back what has just been sold.</summary>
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

    /// <summary>Each choice makes it larger.</summary>
    static long SumOfChoices(CarValuesData car) => car.looksChosen + car.buildChosen;

    /// <summary>All, or those that are wanted, each with what it goes on from: what another device has chosen since must not be written over unheard.</summary>
    List<UserCarData> LoadCars(IReadOnlySet<string>? wanted = null)
    {
        var cars = CarJsonHandler.LoadAllLocalCarsForSync(wanted);
        foreach (var car in cars) car.Known = choicesThere.GetValueOrDefault(car.CarName); // nothing, when the server could not tell
        return cars;
    }

    async Task SyncAllLocalCarsToServerAsync()
    {
        var cars = LoadCars();
        GameLog.Info($"[APIManager] Syncing {cars.Count} local cars to the server...");
        await SendCarsAsync(cars);
    }

    /// <summary>A car that is refused keeps no other back.</summary>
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

    /// <summary>One car as it is now, for whoever cannot wait until it goes up by itself.</summary>
    public async Task<ApiResponse<SuccessResponse>> SendCarAsync(string ownedCarKey)
    {
        var answer = new ApiResponse<SuccessResponse>();
        await InTurn(async () => answer = await SaveCarsAsync(LoadCars(new HashSet<string> { ownedCarKey })));
        return answer;
    }

    /// <summary>Brings back the cars that the server knows and this device does not, and what was bought and chosen for the others elsewhere.</summary>
    public Task SyncCarsFromServerToLocalAsync() => InTurn(FetchCarsAsync);

    /// <summary>The player comes to his cars. What he did to them on another device since he went there, nobody has told this game.</summary>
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
            catch (Exception fault) // somebody may have sold it with papers that nobody can read, and the others wait behind it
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

    /// <summary>Cars that were scrapped or given away, also while nobody was logged in.</summary>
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

    /// <summary>At once: another device of this player would bring back what somebody else drives by now.</summary>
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
        await Ledger.Settle(); // what the car wears must not lie in the backpack of another device
        await SendChangedCarsAsync();
    }

    Task SendChangedCarsAsync() => InTurn(async () =>
    {
        await ReleaseCarsAsync();
        // the server may know better while the account plays on another device, and of a car that was built anew since its file was lost
        bool mayBeOutdone = NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect || LoadCars(changedCars).Exists(static car =>
            car.CarData is { looksChosen: CarValuesData.NeverChosen } or { buildChosen: CarValuesData.NeverChosen });
        bool isUpToDate = !mayBeOutdone || await FetchCarsAsync();
        var cars = LoadCars(changedCars);
        changedCars.Clear();
        if (isUpToDate) await SendCarsAsync(cars); // what fails goes up with the next login
    });
}
