using System.Net.NetworkInformation;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The player's account, on this device and on the server. It loads the saves before anything else uses them, and lives as long as the game. It logs in at the
/// start; without a server, or when the login fails, the player continues with the local saves, and nothing waits for the server.
/// </summary>
[ExecutionOrder(-60)] // before the progression managers (-50), which need the saves
[OnlyOne]
public sealed partial class APIManager : Component
{
    const int BootstrapTimeoutSeconds = 50;
    const int LongestGoodbye = 2000; // milliseconds; what could not be sent by then is sent at the next start
    const string InvalidAllZeroDeviceId = "00000000000000000000000000000000";

    public enum AuthLifecycleState { Unauthenticated, Bootstrapping, AuthReady, ProfileReady, OfflineFallback }

    AuthLifecycleState authState;
    bool _isShuttingDown;
    readonly StartupTimes startupTimes = new();

    public static APIManager? Instance => Only<APIManager>.Living;

    /// <summary>The player is logged in; the profile is still loading.</summary>
    public static event Action? OnAuthReady;
    /// <summary>The profile is ready, so everything online can begin. Raised after each login.</summary>
    public static event Action? OnProfileReady;
    /// <summary>The login has failed, and the player continues offline.</summary>
    public static event Action? OnLoginFailure;

    public static AuthLifecycleState CurrentAuthState => Instance != null ? Instance.authState : AuthLifecycleState.Unauthenticated;
    public static bool IsProfileReady => CurrentAuthState == AuthLifecycleState.ProfileReady;
    public static bool ShouldRunBackgroundOnlineTasks => IsProfileReady && IsRealtimeReconnectAllowed;

    /// <summary>False for the very first start on this device.</summary>
    public bool HadSavedUserDetailsFileAtBoot { get; private set; }
    public string DeviceId => UserDetails.Instance?.Account.DeviceId ?? "";

    bool IsRunning => !_isShuttingDown && !GameLoop.IsQuitting && this != null;

    protected override void Created()
    {
        SceneLoader.KeepAlive(Object);
        LocalSaveMaintenance.RunBootKeyLossSweepIfNeeded();
        LoadLocalUserDetails();
        IsTimeAwaited = !HasNetworkTime && IsServerInReach();
        CurrencyManager.InitializeBalances(UserDetails.Instance);
        CarPurchase.Settle();
        Ledger.Begin();
        RaceStake.SettleAll();
        CarJsonHandler.CarWritten += NoteChangedCar;
        CarJsonHandler.CarReleased += TellReleasedCars;
    }

    protected override void Started() => RunApiBackgroundTask(BootstrapWithGuardAsync(), "Bootstrap");

    /// <summary>Sends the latest money and cars before the game ends, since the player may continue on another device at once.</summary>
    protected override void Quitting()
    {
        bool isReplaced = NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect; // the server can be reached, but notifies the other device
        if (IsRealtimeReady || isReplaced)
            GameLoop.KeepAliveFor(Task.WhenAny(Task.WhenAll(Ledger.Settle(), SendChangedCarsAsync()), WaitAsync(LongestGoodbye)));
        ShutDown();
    }

    protected override void Destroyed() => ShutDown();

    void ShutDown()
    {
        CarJsonHandler.CarWritten -= NoteChangedCar;
        CarJsonHandler.CarReleased -= TellReleasedCars;
        _isShuttingDown = true;
        GameLoop.KeepAliveFor(DisconnectWebSocket());
    }

    // ---- the start

    async Task BootstrapWithGuardAsync()
    {
        try
        {
            await BootstrapAsync();
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[APIManager] Bootstrap failed: {fault}");
            await ClearSessionAsync();
            HandleLoginFailure();
        }
    }

    async Task BootstrapAsync()
    {
        startupTimes.Begin("bootstrap");
        authState = AuthLifecycleState.Bootstrapping;
        HttpLogInfo("bootstrap_start");
        await LiveConfigService.WaitForStartupLoadAsync();
        if (!IsServerInReach())
        {
            HttpLogWarning("bootstrap_done | status=offline_no_internet");
            HandleLoginFailure();
            return;
        }
        TryStartNetworkTimeSync();
        GameLog.Info($"[APIManager] Bootstrap login starting. timeout={BootstrapTimeoutSeconds}s");

        using var patience = CancellationTokenSource.CreateLinkedTokenSource(Lifetime);
        var login = AttemptAutomaticLoginWithRetryAsync(patience.Token);
        if (await Task.WhenAny(login, WaitAsync(BootstrapTimeoutSeconds * 1000, patience.Token)) != login)
        {
            patience.Cancel(); // a late response is ignored
            HttpLogWarning($"bootstrap_done | status=timeout timeout_ms={BootstrapTimeoutSeconds * 1000}");
            GameLog.Warn($"[APIManager] Bootstrap timeout ({BootstrapTimeoutSeconds}s) - no successful login in time. Entering offline mode.");
            HandleLoginFailure();
            return;
        }
        var response = await login;
        patience.Cancel();
        if (response is { IsSuccess: true, Data: { } answer })
        {
            startupTimes.Mark("login");
            HttpLogInfo("bootstrap_done | status=ok");
            await FinalizeSuccessfulLoginAsync(answer, invokeLifecycleEvents: true, "bootstrap login");
            return;
        }
        HttpLogWarning($"bootstrap_done | status=failed result={DescribeApiFailure(response)}");
        GameLog.Warn($"[APIManager] Automatic login failed. {DescribeApiFailure(response)}");
        HandleLoginFailure();
    }

    /// <summary>Whether a connection is possible at all. A server on this machine needs no network.</summary>
    static bool IsServerInReach() => ServerAddress is not null && (new Uri(BaseAddress).IsLoopback || NetworkInterface.GetIsNetworkAvailable());

    void HandleLoginFailure()
    {
        authState = AuthLifecycleState.OfflineFallback;
        IsTimeAwaited = false;
        startupTimes.End("offline_fallback");
        OnLoginFailure?.Invoke();
    }

    // ---- local saves

    void LoadLocalUserDetails()
    {
        if (UserDetails.Instance is not null) return;
        HadSavedUserDetailsFileAtBoot = UserDetailsJsonHandler.HasSavedUserDetailsFile;
        var details = UserDetails.Instance = UserDetailsJsonHandler.LoadUserDetails() ?? CreateUserDetails();
        bool changed = TryRefreshCountryIso2(details) | UpdateLanguageFromPhone(details);
        if (IsInvalidDeviceId(details.Account.DeviceId))
        {
            details.Account.DeviceId = BuildDeviceId();
            changed = true;
        }
        if (string.IsNullOrWhiteSpace(details.Account.UserId)) // otherwise the player's car would have no owner
        {
            details.Account.UserId = AccountInfo.ProvisionalUserId;
            changed = true;
        }
        CurrencyManager.InitializeBalances(details);
        if (changed) UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>The game speaks the device's language until the player picks another. True when something changed.</summary>
    internal static bool UpdateLanguageFromPhone(UserDetails details)
    {
        string device = LanguageManager.GetPhoneLanguageCode(), kept = LanguageManager.NormalizeIso6391(details.LanguageCode, "en");
        bool isOwnChoice = details.IsLanguageDifferentFromPhone && kept != device;
        string language = isOwnChoice ? kept : device;
        if (language == details.LanguageCode && isOwnChoice == details.IsLanguageDifferentFromPhone) return false;
        (details.LanguageCode, details.IsLanguageDifferentFromPhone) = (language, isOwnChoice);
        return true;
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

    /// <summary>Random, since this id alone gives access to the account; a hardware id could be read by every program on the machine.</summary>
    static string BuildDeviceId() => Guid.NewGuid().ToString();
    static bool IsInvalidDeviceId(string? deviceId) => string.IsNullOrWhiteSpace(deviceId) || deviceId == InvalidAllZeroDeviceId;

    // ---- helpers for background tasks

    /// <summary>Logs the failure of a task that nobody awaits.</summary>
    async void RunApiBackgroundTask(Task task, string context)
    {
        try
        {
            await task;
        }
        catch (OperationCanceledException) { }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[APIManager] {context} failed: {fault}");
        }
    }

    internal static Task WaitAsync(int milliseconds, CancellationToken cancellation = default) =>
        Task.Delay(TimeSpan.FromMilliseconds(milliseconds), Clock.Source, cancellation);

    static void HttpLogInfo(NetworkLine line) => NetworkDiagnostics.LogInfo(HttpNetworkArea, ScriptName, line);
    static void HttpLogWarning(NetworkLine line) => NetworkDiagnostics.LogWarning(HttpNetworkArea, ScriptName, line);

    static APIManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        OnAuthReady = OnProfileReady = OnLoginFailure = null;
        OnStartupProfilePrefillAvailable = null;
        OnNameRefused = null;
        OnGarageFull = null;
        OnOnlinePlayerCountChanged = null;
        OnNotificationReceived = null;
        OnFriendPresenceReceived = null;
        OnRealtimeReconnected = null;
        neighbours = [];
        ResetClock();
    }
}
