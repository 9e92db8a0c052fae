using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>Keeps the list of owned cars in the player's document and the files of these cars in step.</summary>
public static partial class CarJsonHandler
{
    static bool warnedOwnershipBypass;

    /// <summary>True without a user document, because ownership cannot be checked then.</summary>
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
        details.OwnedCarKeys = [.. details.OwnedCarKeys]; // a new set, as the next car would otherwise fill the gap instead of going to the end
        if (details.SelectedOwnedCarKey == ownedCarKey) details.SelectedOwnedCarKey = "";
        details.ReleasedCarKeys.Add(ownedCarKey);
        ReleaseElsewhere(details, ownedCarKey);
        UserDetailsJsonHandler.SaveUserDetails(details);
        CarReleased?.Invoke();
    }

    /// <summary>The player's accounts on other servers must release the car too, or they would bring it back.</summary>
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
    /// Called when the player logs in to another server than before. Each server must be told separately which cars are gone, or it would bring them back.
    /// Pictures of liveries must be uploaded again, because each server has only its own.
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

    /// <summary>Keeps the ids of pictures that could not be rendered again.</summary>
    static void ForgetSentPictures(VisualData looks)
    {
        if (looks.vinyls is { Length: > 0 }) looks.vinylTextureId = "";
        if (looks.licensePlateVinyls is { Length: > 0 }) looks.licensePlateVinylTextureId = "";
        if (looks.windowVinyls is { Length: > 0 }) looks.windowVinylTextureId = "";
    }

    /// <summary>The cars to send to the server: all of them, or those in <paramref name="wanted"/>.</summary>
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

    /// <summary>Replaces the local cars with those of the server. For a guest cars are only added, because the server does not know all of them.</summary>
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

    /// <summary>Moves the files aside instead of deleting them: a damaged user document lists no cars at all.</summary>
    public static void DeleteOrphanCarFiles(UserDetails details)
    {
        if (details.OwnedCarKeys is not { } owned) return;
        foreach (string path in GetAllCarFiles())
            if (!owned.Contains(Path.GetFileNameWithoutExtension(path))) LocalSaveMaintenance.TryDeleteFile(path);
    }
}
