using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>Keeps the cars that the player's document lists and their files in step.</summary>
public static partial class CarJsonHandler
{
    static bool warnedOwnershipBypass;

    /// <summary>Without a user document nobody can tell, so it allows.</summary>
    public static bool IsOwnedByCurrentUser(string ownedCarKey)
    {
        if (UserDetails.Instance is { } details) return details.OwnedCarKeys?.Contains(ownedCarKey) ?? true;
        if (!warnedOwnershipBypass)
            GameLog.Warn("[CarJsonHandler] Ownership check bypassed because UserDetails.Instance is null. This should only happen during early startup.");
        warnedOwnershipBypass = true;
        return true;
    }

    public static void RegisterOwnedCarKey(string ownedCarKey, bool setSelected)
    {
        if (string.IsNullOrEmpty(ownedCarKey) || UserDetailsJsonHandler.GetUserDetails() is not { } details) return;
        bool isNew = (details.OwnedCarKeys ??= new(StringComparer.Ordinal)).Add(ownedCarKey);
        details.ReleasedCarKeys.Remove(ownedCarKey);
        foreach (var book in details.Books.Values) book.ReleasedCarKeys.Remove(ownedCarKey);
        if (!isNew && !setSelected) return;
        if (setSelected) details.SelectedOwnedCarKey = ownedCarKey;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>After a car was sold, given away or scrapped.</summary>
    public static event Action? CarReleased;

    public static void UnregisterOwnedCarKey(string ownedCarKey)
    {
        if (UserDetails.Instance is not { } details || details.OwnedCarKeys?.Remove(ownedCarKey) != true) return;
        details.OwnedCarKeys = [.. details.OwnedCarKeys]; // else the next car would take the free place and not the last
        if (details.SelectedOwnedCarKey == ownedCarKey) details.SelectedOwnedCarKey = "";
        details.ReleasedCarKeys.Add(ownedCarKey);
        ReleaseElsewhere(details, ownedCarKey);
        UserDetailsJsonHandler.SaveUserDetails(details);
        CarReleased?.Invoke();
    }

    /// <summary>The player's accounts on other servers would bring the car back.</summary>
    internal static void ReleaseElsewhere(UserDetails details, string ownedCarKey)
    {
        foreach (var (user, book) in details.Books)
        {
            book.Looks.Remove(ownedCarKey);
            if (user != details.Account.UserId) book.ReleasedCarKeys.Add(ownedCarKey);
        }
    }

    public static void UnregisterOwnedCarKeyAndClearSelectionIfNeeded(string ownedCarKey)
    {
        if (!string.IsNullOrEmpty(ownedCarKey)) UnregisterOwnedCarKey(ownedCarKey);
    }

    /// <summary>
    /// The player logs in at another server than before. Each must hear for itself which cars are gone, or it brings them back, and none has the pictures
    /// of liveries that another one keeps.
    /// </summary>
    public static void ChangeServer(UserDetails details, string? before, string? now)
    {
        var released = details.ReleasedCarKeys;
        if (details.Books.TryGetValue(now ?? "", out var known)) (details.ReleasedCarKeys, known.ReleasedCarKeys) = (known.ReleasedCarKeys, []);
        else details.ReleasedCarKeys = [.. released];
        if (details.Books.TryGetValue(before ?? "", out var left)) left.ReleasedCarKeys = released;
        foreach (string key in details.OwnedCarKeys)
            if (LoadCarValues(GetFilePath(key))?.visual is
                { vinylTextureId.Length: > 0 } or { licensePlateVinylTextureId.Length: > 0 } or { windowVinylTextureId.Length: > 0 })
                TryPatchDocument(key, static document => ForgetSentPictures(document.carValues.visual!), createIfMissing: false);
    }

    /// <summary>What could not be painted again stays.</summary>
    static void ForgetSentPictures(VisualData looks)
    {
        if (looks.vinyls is { Length: > 0 }) looks.vinylTextureId = "";
        if (looks.licensePlateVinyls is { Length: > 0 }) looks.licensePlateVinylTextureId = "";
        if (looks.windowVinyls is { Length: > 0 }) looks.windowVinylTextureId = "";
    }

    /// <summary>The cars for the server: all, or those that are wanted.</summary>
    public static List<APIManager.UserCarData> LoadAllLocalCarsForSync(IReadOnlySet<string>? wanted = null)
    {
        var cars = new List<APIManager.UserCarData>();
        foreach (string key in UserDetails.Instance?.OwnedCarKeys ?? [])
        {
            if (wanted?.Contains(key) == false || !IsUsable(key) || LoadAll(GetFilePath(key)) is not { } document) continue;
            document.carValues.upgrades = document.upgrades;
            cars.Add(new() { CarName = key, CarData = document.carValues });
        }
        return cars;
    }

    /// <summary>Makes the files like the server's list. For a guest it only adds: the server does not know all cars of a guest.</summary>
    public static void SaveAllCarsFromServer(IEnumerable<APIManager.UserCarResponse?>? serverCars)
    {
        if (serverCars is null) return;
        var kept = new HashSet<string>(StringComparer.Ordinal);
        foreach (var car in serverCars)
            if (car?.CarName is { } key && IsUsable(key) && TryParseOwnedCarKey(key, out _, out _) && KeepServerCar(key, car.CarData)) kept.Add(key);

        if (UserDetails.Instance is not { } details || details.Account is { IsGuest: true }) return;
        details.OwnedCarKeys = kept;
        if (!kept.Contains(details.SelectedOwnedCarKey ?? "")) details.SelectedOwnedCarKey = "";
        DeleteOrphanCarFiles(details);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    static bool KeepServerCar(string key, CarValuesData? values)
    {
        bool hasFile = CarSaveFileExists(key);
        if (values is null) return hasFile;
        if (CarDriveReady.Evaluate(values) is var fail and not CarDriveReadyFail.None)
        {
            GameLog.Error($"SaveAllCarsFromServer skipped {fail} for {key}");
            return hasFile;
        }
        if (TryReplaceCarValuesFromServer(key, values)) return true;
        GameLog.Error($"SaveAllCarsFromServer failed to write {key}");
        return hasFile;
    }

    /// <summary>A damaged user document lists no cars, so what goes here leaves a copy.</summary>
    public static void DeleteOrphanCarFiles(UserDetails details)
    {
        if (details.OwnedCarKeys is not { } owned) return;
        foreach (string path in GetAllCarFiles())
            if (!owned.Contains(Path.GetFileNameWithoutExtension(path))) LocalSaveMaintenance.TryDeleteFile(path);
    }
}
