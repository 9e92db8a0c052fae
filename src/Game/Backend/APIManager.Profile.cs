using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// Settles differences between the player's profile on the device and on the server. A name or picture that the server does not know yet is uploaded; otherwise
/// the server's are used, since the player may have changed them on another device. Money is handled by the <see cref="Ledger"/>.
/// </summary>
public sealed partial class APIManager
{
    bool _profileInitializationInProgress;
    bool _startupSeedProfileRegistered, _startupProfileCommittedThisSession;
    (string? Username, int? PictureId)? waitingServerProfile; // for the screen that asks for a name
    List<UserNotification>? _startupNotificationHandoff;
    int onlinePlayerCount;

    /// <summary>The server already knows a name and a picture, which the screen that asks new players for them can suggest.</summary>
    public static event Action<string, int>? OnStartupProfilePrefillAvailable;
    public static event Action<int>? OnOnlinePlayerCountChanged;
    /// <summary>The name that the player chose offline is taken. The arguments are the refused name and the one the player has instead.</summary>
    public static event Action<string, string>? OnNameRefused;

    /// <summary>The latest profile from the server; null while logged out.</summary>
    public static UserProfile? CurrentUserProfile { get; private set; }
    public static int OnlinePlayerCount => Instance?.onlinePlayerCount ?? 0;

    // ---- after each login

    /// <param name="startup">null if it did not come with the login and must be fetched</param>
    async Task InitializeProfileStateAsync(StartupResponse? startup = null)
    {
        if (_profileInitializationInProgress)
        {
            GameLog.Error("[APIManager] Re-entrant call to InitializeProfileStateAsync - profile will NOT load. Audit OnAuthReady subscribers.");
            return;
        }
        _profileInitializationInProgress = true;
        try
        {
            _startupNotificationHandoff = null;
            if (startup is null && ShouldFetchProfileOnStartup)
            {
                var response = await GetStartupAsync();
                startup = response.IsSuccess ? response.Data : null;
                if (startup is null) GameLog.Warn($"[APIManager] Could not fetch startup payload: {response.Error}. Continuing with local data.");
            }
            if (startup is not null)
            {
                if (ShouldFetchProfileOnStartup) ApplyServerProfile(startup);
                _startupNotificationHandoff = startup.Notifications ?? [];
                SetOnlinePlayerCount(startup.OnlinePlayerCount);
                ClaimReceipts.Hear(startup.Claims ?? []);
            }
            if (UserDetails.Instance is { Account.HasUnsentProfile: true }) await SyncAuthoritativeLocalProfileToServerIfNeededAsync();
            authState = AuthLifecycleState.ProfileReady;
            startupTimes.Mark("profile_ready");
            HttpLogInfo("profile_ready");
            OnProfileReady?.Invoke();
            RunApiBackgroundTask(CatchUpAsync(), nameof(CatchUpAsync));
        }
        finally
        {
            _profileInitializationInProgress = false;
        }
    }

    /// <summary>Settles money and the ownership of cars first, then syncs the cars themselves.</summary>
    async Task CatchUpAsync()
    {
        await CarDeals.SettleAll();
        if (IsGuest) return;
        await Ledger.Settle();
        await SyncGarageAsync();
    }

    /// <summary>Runs after an interruption: responses may have been lost, and the player may have used another device meanwhile.</summary>
    async Task CatchUpAfterSilenceAsync()
    {
        if (await HearOtherDevicesAsync()) await CatchUpAsync();
    }

    /// <summary>Fetches what was claimed on other devices. Also works while the account is in use there, when this game gets no notifications.</summary>
    public void HearOtherDevices()
    {
        if (IsProfileReady && !IsGuest) RunApiBackgroundTask(HearOtherDevicesAsync(), nameof(HearOtherDevicesAsync));
    }

    async Task<bool> HearOtherDevicesAsync()
    {
        if (await GetStartupAsync() is not { IsSuccess: true, Data: { } startup }) return false;
        ClaimReceipts.Hear(startup.Claims ?? []);
        return true;
    }

    /// <summary>Loads the profile if it is still missing when the channel is back.</summary>
    public async Task EnsureProfileReadyAfterRealtimeReconnectAsync()
    {
        if (!IsProfileReady && IsLoggedIn) await InitializeProfileStateAsync();
    }

    /// <summary>
    /// The first balance of a device without a ledger for this account: the server's balance, minus the money in notifications that the device has not applied
    /// yet.
    /// </summary>
    static Balances WithoutUnbookedMoney(StartupResponse startup) => FindUnbooked(startup.Notifications ?? []).Aggregate(
        new Balances(startup.Cash, startup.Gold, startup.Gem, startup.Xp), static (sum, news) => sum - (news.Payload switch
        {
            CarSoldPayload sale => Balances.Of(CurrencyType.Cash, sale.Price),
            MoneyReceivedPayload gift => Balances.Of(gift.Currency, gift.Amount),
            _ => default,
        }));

    /// <summary>False for guests who have played on this device before, as they need nothing from the server's profile.</summary>
    bool ShouldFetchProfileOnStartup =>
        UserDetails.Instance is not { Account.IsGuest: true } details || !HadSavedUserDetailsFileAtBoot
        || !details.Account.HasUnsentProfile && (details.IntroFlowStep == 0 || string.IsNullOrWhiteSpace(details.Account.Username));

    void ApplyServerProfile(UserProfile profile)
    {
        CurrentUserProfile = profile;
        GameLog.Info($"[APIManager] Profile sync successful. Server says we have {profile.Cash} Cash, {profile.Gold} Gold, {profile.Gem} Gem.");
        QueueStartupServerProfileCandidate(profile.Username, profile.SelectedProfilePictureId);
    }

    void SetOnlinePlayerCount(int count)
    {
        count = Math.Max(count, 0);
        if (count == onlinePlayerCount) return;
        onlinePlayerCount = count;
        OnOnlinePlayerCountChanged?.Invoke(count);
    }

    /// <summary>The notifications that came with the login. They are returned once.</summary>
    public bool TryConsumeStartupNotifications(out List<UserNotification> notifications)
    {
        bool isThere = _startupNotificationHandoff is not null;
        notifications = Book(_startupNotificationHandoff ?? []);
        _startupNotificationHandoff = null;
        return isThere;
    }

    // ---- a new device: the screen that asks for a name may offer the one on the server

    internal void QueueStartupServerProfileCandidate(string? username, int? pictureId)
    {
        if (HadSavedUserDetailsFileAtBoot) return;
        waitingServerProfile = (NullIfBlank(username)?.Trim() ?? waitingServerProfile?.Username, pictureId ?? waitingServerProfile?.PictureId);
        TryApplyPendingStartupServerProfileCandidate();
    }

    /// <summary>Called when the name screen is open and shows a generated name.</summary>
    public void RegisterStartupSeededProfile()
    {
        _startupSeedProfileRegistered = true;
        TryApplyPendingStartupServerProfileCandidate();
    }

    /// <summary>Called when the player has confirmed a name. Later suggestions are ignored.</summary>
    public void MarkStartupProfileCommitted() => _startupProfileCommittedThisSession = true;

    void TryApplyPendingStartupServerProfileCandidate()
    {
        if (!_startupSeedProfileRegistered || waitingServerProfile is not var (username, pictureId)) return;
        waitingServerProfile = null;
        if (!_startupProfileCommittedThisSession)
            OnStartupProfilePrefillAvailable?.Invoke(username ?? "", pictureId ?? UserDetails.Instance?.SelectedProfilePictureId ?? 0);
    }

    public void ConfirmStartupServerProfileApplied(string nickname, int profilePictureId)
    {
        if (UserDetails.Instance is { } details) KeepProfile(details, nickname, profilePictureId);
    }

    static void KeepProfile(UserDetails details, string? username, int pictureId)
    {
        details.Account.Username = username;
        details.SelectedProfilePictureId = pictureId;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    // ---- uploading a name and picture that were chosen on this device

    /// <summary>
    /// Whether a name or picture must still be uploaded. A request can get lost without the channel being closed. New players send their first name together
    /// with their character, so not before that step.
    /// </summary>
    static bool IsProfileWaiting =>
        IsProfileReady && !IsGuest && UserDetails.Instance is { Account.HasUnsentProfile: true, IntroFlowStep: > IntroFlowStep.Character };

    async Task SyncAuthoritativeLocalProfileToServerIfNeededAsync()
    {
        if (UserDetails.Instance is not { Account: { } account } details || details.IntroFlowStep == 0 || string.IsNullOrWhiteSpace(account.Username)) return;
        string wished = account.Username;
        var (response, refusal) = await SendProfileAsync(wished, details.SelectedProfilePictureId);
        if (response is not { IsSuccess: true, Data: { } kept })
        {
            GameLog.Warn($"[APIManager] Failed to sync authoritative local profile to server: {response.Error}");
            return; // the heartbeat loop tries again
        }
        if (account.Username != wished) return; // the player has chosen another name meanwhile, which is sent next
        account.HasUnsentProfile = false;
        KeepProfile(details, kept.Username, kept.SelectedProfilePictureId);
        if (refusal is not null) OnNameRefused?.Invoke(wished, kept.Username ?? "");
    }
}
