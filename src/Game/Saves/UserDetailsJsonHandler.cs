using Kestrava.Engine;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>Loads the player's document at the start and saves it whole after each change.</summary>
public static class UserDetailsJsonHandler
{
    public const string FileName = "userDetails.json";
    const int MostStars = 3;

    static readonly SavedDocument<UserDetails> file = new(FileName, LocalSaveDtoDefaults.Apply,
        new("Failed to save user details: ", "[UserDetailsJsonHandler] Failed to save user details: ", "Failed to load user details: "));

    /// <summary>After every save.</summary>
    public static event Action? OnUserDetailsChanged
    {
        add => file.Saved += value;
        remove => file.Saved -= value;
    }

    /// <summary>Grows with every better result in an offline event, so that lists know when to refresh.</summary>
    public static int OfflineEventStarsRevision { get; set; }
    public static event Action? OfflineEventStarsChanged;

    public static string GetFilePath() => file.FilePath;
    public static bool HasSavedUserDetailsFile => file.Exists;

    public static UserDetails? GetUserDetails()
    {
        if (UserDetails.Instance is null) GameLog.Warn("UserDetails.Instance is null. APIManager may not have initialized yet.");
        return UserDetails.Instance;
    }

    /// <summary>Null when there is nothing to load.</summary>
    public static UserDetails? LoadUserDetails()
    {
        var details = file.Load();
        if (details is not null && SanitizeSelectedOwnedCarKeyIfNeeded(details)) file.SaveSync(details);
        return details;
    }

    /// <summary>The task completes when the document is on the disk; callers need not await it.</summary>
    public static Task SaveUserDetails(UserDetails? details) => file.Save(() => details);
    internal static Task FinishSaving() => file.Finish(static () => UserDetails.Instance);
    public static bool SaveUserDetailsSync(UserDetails details) => file.SaveSync(details);

    /// <summary>Deselects a car that cannot be driven. True when it did.</summary>
    public static bool SanitizeSelectedOwnedCarKeyIfNeeded(UserDetails details)
    {
        string? key = details.SelectedOwnedCarKey;
        if (string.IsNullOrEmpty(key) || FindSelectionFault(details, key) is not { } fault) return false;
        GameLog.Warn($"[UserDetails] Clearing {fault}: '{key}'");
        details.SelectedOwnedCarKey = "";
        return true;
    }

    static string? FindSelectionFault(UserDetails details, string key)
    {
        if (!CarJsonHandler.TryParseOwnedCarKey(key, out _, out _)) return "invalid SelectedOwnedCarKey";
        if (details.OwnedCarKeys?.Contains(key) != true) return "SelectedOwnedCarKey that is not owned";
        bool isFileMissing = !CarJsonHandler.CarSaveFileExists(key) && details.OwnedCarKeys.Any(CarJsonHandler.CarSaveFileExists);
        return isFileMissing ? "SelectedOwnedCarKey that points to missing file" : null; // if all files are gone, a login may restore them
    }

    // ---- offline events

    public static bool HasOfflineEventWin(string? eventKey) => DataFor(eventKey)?.OfflineEventsWon.Contains(eventKey!) == true;

    public static void MarkOfflineEventWin(string? eventKey)
    {
        if (DataFor(eventKey)?.OfflineEventsWon.Add(eventKey!) == true) SaveUserDetails(UserDetails.Instance);
    }

    public static int GetOfflineEventBestStars(string? eventKey) =>
        Math.Clamp(DataFor(eventKey)?.OfflineEventBestStars.GetValueOrDefault(eventKey!) ?? 0, 0, MostStars);

    /// <summary>False if the player already had as many stars.</summary>
    public static bool TrySetOfflineEventBestStars(string? eventKey, int stars)
    {
        if (DataFor(eventKey)?.OfflineEventBestStars is not { } best) return false;
        stars = Math.Clamp(stars, 0, MostStars);
        if (best.TryGetValue(eventKey!, out int before) && before >= stars) return false;
        best[eventKey!] = stars;
        SaveUserDetails(UserDetails.Instance);
        OfflineEventStarsRevision++;
        OfflineEventStarsChanged?.Invoke();
        return true;
    }

    static PlayerData? DataFor(string? eventKey)
    {
        if (string.IsNullOrWhiteSpace(eventKey) || GetUserDetails() is not { } details) return null;
        LocalSaveDtoDefaults.Apply(details);
        return details.Data;
    }

    static UserDetailsJsonHandler() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        file.Forget();
        OfflineEventStarsRevision = 0;
        OfflineEventStarsChanged = null;
    }
}
