using System.Globalization;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The player's account on this device. It is the first to touch the saves and lives as long as the game. Without a server the player is a
/// guest with a provisional user id, and everything that needs no server works.
/// </summary>
public sealed partial class APIManager : Component
{
    const string InvalidAllZeroDeviceId = "00000000000000000000000000000000";

    public static APIManager? Instance { get; private set; }

    /// <summary>The profile from the server, while somebody is logged in.</summary>
    public static UserProfile? CurrentUserProfile { get; private set; }
    public static bool IsProfileReady => CurrentUserProfile is not null;
    public static event Action? OnProfileReady;

    /// <summary>The time that daily rewards and cooldowns go by.</summary>
    public static DateTime NetworkUtcNow => Clock.UtcNow;

    public static bool HasCountryIso2 => !string.IsNullOrWhiteSpace(UserDetails.Instance?.CountryIso2);

    /// <summary>False for the very first start on this device.</summary>
    public bool HadSavedUserDetailsFileAtBoot { get; private set; }
    public string DeviceId => UserDetails.Instance?.Account.DeviceId ?? "";

    protected override void Created()
    {
        if (Instance != null && Instance != this)
        {
            Object.Destroy();
            return;
        }
        Instance = this;
        SceneLoader.KeepAlive(Object);
        LocalSaveMaintenance.RunBootKeyLossSweepIfNeeded();
        LoadLocalUserDetails();
    }

    void LoadLocalUserDetails()
    {
        if (UserDetails.Instance is not null) return;
        HadSavedUserDetailsFileAtBoot = UserDetailsJsonHandler.HasSavedUserDetailsFile;
        var details = UserDetails.Instance = UserDetailsJsonHandler.LoadUserDetails() ?? CreateUserDetails();
        bool changed = RefreshCountry(details);
        if (IsInvalidDeviceId(details.Account.DeviceId))
        {
            details.Account.DeviceId = BuildDeviceId();
            changed = true;
        }
        if (string.IsNullOrWhiteSpace(details.Account.UserId)) // or nobody would own the player's car
        {
            details.Account.UserId = AccountInfo.ProvisionalUserId;
            changed = true;
        }
        if (changed) UserDetailsJsonHandler.SaveUserDetails(details);
    }

    static UserDetails CreateUserDetails()
    {
        string id = BuildDeviceId();
        var details = new UserDetails
        {
            Account = new() { DeviceId = id, Username = RandomNameGenerator.GenerateFromSeed(id), IsGuest = true },
            SelectedProfilePictureId = RandomNameGenerator.GenerateSeededProfilePictureId(id),
        };
        FirstRunService.PerformFirstRun(details);
        return details;
    }

    static string BuildDeviceId() => Guid.NewGuid().ToString();
    static bool IsInvalidDeviceId(string? deviceId) => string.IsNullOrWhiteSpace(deviceId) || deviceId == InvalidAllZeroDeviceId;

    /// <summary>From the settings of the machine. True when something changed.</summary>
    static bool RefreshCountry(UserDetails details)
    {
        string country = RegionInfo.CurrentRegion.TwoLetterISORegionName;
        bool isCountry = country.Length == 2 && country != "IV"; // which stands for a machine that names none
        if (!isCountry || country == details.CurrentCountryIso2) return false;
        details.CurrentCountryIso2 = country;
        if (string.IsNullOrEmpty(details.CountryIso2)) details.CountryIso2 = country;
        return true;
    }

    /// <summary>The end of a login: the profile has arrived.</summary>
    internal static void AcceptProfile(UserProfile profile)
    {
        CurrentUserProfile = profile;
        OnProfileReady?.Invoke();
    }

    internal static void ResetStatics()
    {
        CurrentUserProfile = null;
        OnProfileReady = null;
    }
}
