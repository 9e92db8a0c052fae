using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The device and the server can disagree on who the player is. A name or picture that the server has not heard of yet goes up; otherwise the server is
/// right, for the player may have chosen on another device. Money has its own book, see <see cref="Ledger"/>.
/// </summary>
public sealed partial class APIManager
{
    bool _profileInitializationInProgress;
    bool _startupSeedProfileRegistered, _startupProfileCommittedThisSession;
    (string? Username, int? PictureId)? waitingServerProfile; // for the screen that asks for a name
    List<UserNotification>? _startupNotificationHandoff;
    int onlinePlayerCount;

    /// <summary>A name and picture that the server knows already, for the screen that asks a new player for his.</summary>
    public static event Action<string, int>? OnStartupProfilePrefillAvailable;
    public static event Action<int>? OnOnlinePlayerCountChanged;
    /// <summary>Somebody else has the name that the player chose without the server. He keeps the second one.</summary>
    public static event Action<string, string>? OnNameRefused;

    /// <summary>What the server said last, while somebody is logged in.</summary>
    public static UserProfile? CurrentUserProfile { get; private set; }
    public static int OnlinePlayerCount => Instance?.onlinePlayerCount ?? 0;

    // ---- after each login

    /// <param name="startup">when it came with the login; otherwise it is fetched</param>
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

    /// <summary>First money and whose the cars are, then their documents.</summary>
    async Task CatchUpAsync()
    {
        await CarDeals.SettleAll();
        if (IsGuest) return;
        await Ledger.Settle();
        await SyncGarageAsync();
    }

    /// <summary>An answer may have been lost on the way, and a machine that slept knows nothing of what its player did on another one.</summary>
    async Task CatchUpAfterSilenceAsync()
    {
        if (await HearOtherDevicesAsync()) await CatchUpAsync();
    }

    /// <summary>Also while the account plays on another device, which then tells nothing by itself.</summary>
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

    /// <summary>After a channel that came back while the profile was still missing.</summary>
    public async Task EnsureProfileReadyAfterRealtimeReconnectAsync()
    {
        if (!IsProfileReady && IsLoggedIn) await InitializeProfileStateAsync();
    }

    /// <summary>
    /// What the wallet of a device without a book is made of: what the server says, without the money that comes with news which that device has not booked.
    /// </summary>
    static Balances WithoutUnbookedMoney(StartupResponse startup) => FindUnbooked(startup.Notifications ?? []).Aggregate(
        new Balances(startup.Cash, startup.Gold, startup.Gem, startup.Xp), static (sum, news) => sum - (news.Payload switch
        {
            CarSoldPayload sale => Balances.Of(CurrencyType.Cash, sale.Price),
            MoneyReceivedPayload gift => Balances.Of(gift.Currency, gift.Amount),
            _ => default,
        }));

    /// <summary>A guest who has played here before needs nothing of it.</summary>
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

    /// <summary>What happened while the player was away, as it came with the login. Handed out once.</summary>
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

    /// <summary>The screen stands there with a name made up for the player.</summary>
    public void RegisterStartupSeededProfile()
    {
        _startupSeedProfileRegistered = true;
        TryApplyPendingStartupServerProfileCandidate();
    }

    /// <summary>The player has chosen: later offers are void.</summary>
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

    // ---- the device knows better: name and picture go up

    /// <summary>A short silence loses a request and breaks no channel. Whoever has just chosen his first name sends it with his looks.</summary>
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
            return; // it is tried again
        }
        if (account.Username != wished) return; // he has chosen another one meanwhile, which goes up next
        account.HasUnsentProfile = false;
        KeepProfile(details, kept.Username, kept.SelectedProfilePictureId);
        if (refusal is not null) OnNameRefused?.Invoke(wished, kept.Username ?? "");
    }
}
