using Kestrava.Engine;
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Saves;

/// <summary>How far a new player has come in the introduction.</summary>
public enum IntroFlowStep { Nickname, Character, FirstCar, Complete }

/// <summary>
/// Everything that the device stores about the player, apart from cars, settings and progression. <see cref="Instance"/> is the authoritative copy: change it,
/// then call <see cref="UserDetailsJsonHandler.SaveUserDetails"/>. Property names are the keys of the file.
/// </summary>
public sealed class UserDetails
{
    public static UserDetails? Instance { get; set; }

    static UserDetails() => Statics.ResetWith(static () => Instance = null);

    public AccountInfo Account { get; set; } = new();
    public PlayerProgress Progress { get; set; } = new();
    public PlayerData Data { get; set; } = new();

    public string? SelectedOwnedCarKey { get; set; } = ""; // the car that the player drives; empty for none
    public HashSet<string> OwnedCarKeys { get; set; } = new(StringComparer.Ordinal);
    public HashSet<string> ReleasedCarKeys { get; set; } = new(StringComparer.Ordinal); // no longer the player's, but the server does not know yet
    public Dictionary<string, AccountBook> Books { get; set; } = new(StringComparer.Ordinal); // of each account that has played here, by its user id
    public List<CarDeal> OpenDeals { get; set; } = []; // car deals with other players whose outcome this device does not know yet
    public HashSet<string> KnownSales { get; set; } = new(StringComparer.Ordinal); // car sales to other players, from any device of the account
    public List<OpenStake> OpenStakes { get; set; } = []; // in the pots of races
    public List<UnseenEnd> UnseenEnds { get; set; } = []; // races for a pot whose winner the player has not seen
    public List<OpenPrize> OpenPrizes { get; set; } = []; // for events whose result screen is still open
    public OpenPurchase? OpenPurchase { get; set; } // for a car, while its own file is written
    public int? SeenLevel { get; set; } // when the player was last in the main menu
    public int SelectedCharacterModelId { get; set; }
    public int SelectedProfilePictureId { get; set; }
    public IntroFlowStep IntroFlowStep { get; set; }
    public List<string> SelectedCharacterRegionColors { get; set; } = []; // "#RRGGBBAA" by region

    public List<string> BookedNotificationIds { get; set; } = []; // server notifications that have been applied, the latest last
    public long KeptTicks { get; set; } // UTC, the game's time when it was last saved, see OfflineClock
    public long KeptDeviceTicks { get; set; } // UTC, the time of the device's clock at that moment
    public double TrustedDays { get; set; } = OfflineClock.MostTrustedDays; // how many more days of that clock are believed while the game is closed
    public List<string> PaidClaims { get; set; } = []; // claimed rewards whose money is in this document, the latest last

    public string? LanguageCode { get; set; } = "en";
    public bool IsLanguageDifferentFromPhone { get; set; }
    public string? CountryIso2 { get; set; } = ""; // where the game was installed
    public string? CurrentCountryIso2 { get; set; } = "";
    public string? LastConnectedRegionCode { get; set; } = "";
    public string? LastConnectedRegionUtc { get; set; } = "";
    public string? LastConnectedRegionCountryIso2 { get; set; } = "";

    public InventoryData Inventory { get; set; } = new();
    public CrateInventoryData CrateInventory { get; set; } = new();
    public HashSet<string> FulfilledOrders { get; set; } = new(StringComparer.Ordinal); // paid orders that were granted, but that the store may still repeat
}

/// <summary>Reward for a new star in an event, paid when the player leaves the result screen, or at the next start if the game died before.</summary>
public sealed record OpenPrize(string EventKey, int Stars, int Cash, int Gold, int Gem, int Xp);

public sealed class AccountInfo
{
    /// <summary>The user id until the first login provides a real one. Because it is made of zeros, <see cref="IsRealUserId"/> is false for it.</summary>
    public const string ProvisionalUserId = "00000000";

    public string? DeviceId { get; set; }
    public string? UserId { get; set; }
    public string? Username { get; set; }
    public bool IsGuest { get; set; }
    public bool HasUnsentProfile { get; set; } // a name or picture that the server does not know yet

    public static bool IsRealUserId(string? userId) => !string.IsNullOrWhiteSpace(userId) && userId.Any(static character => character != '0');
}

public sealed class PlayerProgress
{
    public int Rank { get; set; } = 1;
    public int Xp { get; set; }
    public int Cash { get; set; }
    public int Gold { get; set; }
    public int Gem { get; set; }
    public int FirstRunGrantVersion { get; set; }
}

/// <summary>What the player has found and achieved in the world.</summary>
public sealed class PlayerData
{
    public HashSet<string> CollectedGiftIds { get; set; } = new(StringComparer.Ordinal);
    public HashSet<string> CollectedCollectibleIds { get; set; } = new(StringComparer.Ordinal); // "set/collectible"
    public HashSet<string> CompletedCollectibleSetIds { get; set; } = new(StringComparer.Ordinal);
    public Dictionary<string, int> BestSpeedTrapKph { get; set; } = [];
    public Dictionary<string, int> BestJumpTrapDm { get; set; } = []; // decimetres
    public HashSet<string> PaidTrapStars { get; set; } = new(StringComparer.Ordinal); // "trap/star"
    public HashSet<string> OfflineEventsWon { get; set; } = new(StringComparer.Ordinal);
    public Dictionary<string, int> OfflineEventBestStars { get; set; } = []; // 0 to 3
    public List<string> SavedColors { get; set; } = [];
    public HashSet<string> ClaimedSocialFollows { get; set; } = new(StringComparer.Ordinal);
    public bool SuppressConsumeWarning { get; set; }
}

/// <summary>Counts and times for each crate, by its id.</summary>
public sealed class CrateInventoryData
{
    public Dictionary<string, int> OwnedCrates { get; set; } = [];
    public Dictionary<string, string> NextFreeClaimUtc { get; set; } = [];
    public Dictionary<string, int> AdOpensUsed { get; set; } = [];
    public Dictionary<string, int> PityCountByCrateId { get; set; } = []; // openings since the last top result
    public Dictionary<string, int> CashBuysInCycle { get; set; } = [];
    public Dictionary<string, string> FocusCarModelIdByCrateId { get; set; } = [];
}
