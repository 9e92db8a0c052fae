using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Menus.Loading;
using Kestrava.Realtime;

namespace Kestrava.Game.Sessions;

/// <summary>Finds the room to drive in: any public one, one from the list, a friend's, a private one, or a new one.</summary>
public sealed partial class NetworkConnectionManager
{
    internal const string CannotReachRoom = "Unable to connect to multiplayer to join the room. Please try again.";
    internal const string CannotJoin = "Failed to join. Please try again.";
    const string RoomIsFull = "This room is full. Please pick another room.";
    const string RoomIsGone = "This room is no longer available. Please pick another room.";
    const string OtherVersion = "Game and server have different versions. Please update both."; // either side may be the outdated one
    const string BadRoomCode = "Private room code is invalid. Use format code or region:code.";
    const string NoSuchCode = "No room in this region has this code.";
    const string NameIsTaken = "This name is taken.";
    const string NotLoggedIn = "Online play isn't available (not logged in).";
    const string JoinNeedsLogin = "Authentication required to join a room.";

    const double PatienceForRooms = 2; // s
    const double FirstTakeoverPause = 0.3, LongestTakeoverPause = 1.2; // s
    const int GeneratedNameLetters = 6;
    const string NameLetters = "abcdefghijklmnopqrstuvwxyz0123456789";

    string? lastCode; // code of the private room last created or entered; a friend may bring the player back there

    /// <summary>The code that lets friends join the current private room. Null in a public room, or if the player did not enter this one by code.</summary>
    public string? CodeForFriends => Runner != null && lastCode is not null && Spelling.Plain(Runner.SessionName) == Spelling.Plain(lastCode) ? lastCode : null;

    static string? Language => LanguageRegionManager.Instance?.CurrentMatchmakingLanguage?.Code;

    // ---- any public room

    /// <summary>Joins the fullest room in the player's language, else any other room, else creates one. Each room is tried once.</summary>
    async Task<bool> FindCompanyAsync(CancellationToken stop)
    {
        if (lobby.Rooms.Joinable.Count == 0) // friends who press Play together should find each other's new room
        {
            var look = lobby.LookAgainAsync();
            await Until.So(() => look.IsCompleted, PatienceForRooms, stop); // the server itself also looks for public rooms when it assigns the seat
        }
        var attempted = new HashSet<string>(StringComparer.OrdinalIgnoreCase);
        while (lobby.Rooms.FindAvailableRoom(Language, attempted) is { } room)
        {
            stop.ThrowIfCancellationRequested();
            if (!string.IsNullOrEmpty(Language) && !RoomList.Speaks(room, Language))
                Say("No room in your language. Joining a room with a different language.");
            attempted.Add(room.Name);
            var result = await JoinAsync(room.Name, stop);
            if (result.Ok) return true;
            if (!IsUnavailable(result)) return await RefuseOrDriveAloneAsync(result, CannotJoin, stop);
        }
        return await CreateAsync(GenerateRandomRoomName(), passCode: null, stop, seeksCompany: true);
    }

    static bool IsUnavailable(StartGameResult result) => result.ShutdownReason is ShutdownReason.GameNotFound or ShutdownReason.GameIsFull;

    /// <summary>
    /// When Play cannot use the room server, the player drives alone instead: some networks block rooms but not the login, and a version mismatch lasts until
    /// the next update.
    /// </summary>
    async Task<bool> RefuseOrDriveAloneAsync(StartGameResult result, string advice, CancellationToken stop)
    {
        if (result.ShutdownReason != ShutdownReason.ServerGone) Refuse(result, advice);
        return result.ShutdownReason is ShutdownReason.ServerGone or ShutdownReason.OtherVersion && await DriveAloneAsync(stop);
    }

    bool Refuse(StartGameResult result, string advice)
    {
        if (result.ShutdownReason == ShutdownReason.OtherVersion) ReportConnectionError(OtherVersion); // also true on the road
        else if (result.ShutdownReason != ShutdownReason.TooManyTries) Refuse(advice);
        else Refuse("Too many attempts. Please wait a minute."); // e.g. when the player keeps retrying until a friend has opened the room
        return false;
    }

    // ---- a certain room

    public void JoinRoomByPass(string? shareCode)
    {
        if (!TryParsePrivateRoomShareCode(shareCode, out string region, out string room) || !IsRegion(region))
            Refuse(NormalizeInput(shareCode) == "" ? "Pass code is required" : BadRoomCode);
        else JoinSpecificRoom(lastCode = room, region, "private", NoSuchCode);
    }

    /// <summary>Rejects unknown regions: a typo would otherwise move the player to a region without any players.</summary>
    bool IsRegion(string code) => code == "" || IsSame(code, ConnectedRegionCode)
        || LanguageRegionManager.Instance is var regions && (regions == null || regions.regionData.Exists(region => IsSame(region.Code, code)));

    public void JoinSpecificRoom(string sessionName, string? region) => JoinSpecificRoom(sessionName, region, "selected_lobby", RoomIsGone);

    /// <summary>The room the player left in order to change to another one.</summary>
    sealed record LeftRoom(string Name, string? PassCode);

    /// <summary>Changes rooms behind a single loading screen. Returns to the old room if the new one has closed or filled up meanwhile.</summary>
    public async Task ChangeRoomsAsync(string sessionName, string? region)
    {
        string? name = Runner == null ? null : Runner.IsAlone ? GenerateRandomRoomName() : Runner.SessionName; // all singleplayer rooms share one name
        var left = name is null ? null : new LeftRoom(name, CodeForFriends);
        IsChangingRooms = true;
        await LeaveGameAndReturnToMenuAsync();
        if (this == null) return;
        IsChangingRooms = false;
        if (line.IsTakenOver) LoadingScreenSingleton.Instance?.Complete(); // the account is now in use on another device
        else JoinSpecificRoom(sessionName, region, "selected_lobby", RoomIsGone, left);
    }

    void JoinSpecificRoom(string sessionName, string? region, string playMode, string ifGone, LeftRoom? left = null) => _ = SetOutAsync(playMode, async stop =>
    {
        if (!await IsOnlineAsync("join", JoinNeedsLogin, CannotReachRoom, stop)) return false;
        string? home = ConnectedRegionCode;
        bool isThere = await GoToRegionAsync(region);
        stop.ThrowIfCancellationRequested();
        if (!isThere)
        {
            Refuse($"Failed to switch to region '{region}'.");
            return false;
        }
        var result = await JoinAsync(NormalizeInput(sessionName), stop);
        if (result.Ok)
        {
            if (IsSame(home, ConnectedRegionCode)) return true;
            lobby.Stay();
            LanguageRegionManager.Instance?.Follow(ConnectedRegionCode!);
            return true;
        }
        Refuse(result, result.ShutdownReason switch
        {
            ShutdownReason.GameIsFull => RoomIsFull,
            ShutdownReason.GameNotFound => ifGone,
            ShutdownReason.NotAuthenticated => JoinNeedsLogin,
            _ => CannotJoin,
        });
        if (result.ShutdownReason != ShutdownReason.ServerGone) await GoToRegionAsync(home); // otherwise the player would stay in the refused room's region
        if (left is null || !IsUnavailable(result)) return false;
        if (left.PassCode is null && (await JoinAsync(left.Name, stop)).Ok) return true; // may be a private room that the player entered through a friend
        return await CreateAsync(left.Name, left.PassCode, stop, ifTaken: RoomIsFull); // recreates the room if it closed when the player left
    });

    async Task<bool> GoToRegionAsync(string? region) =>
        NormalizeInput(region) == "" || IsSame(region, ConnectedRegionCode) || await lobby.SwitchAsync(region, isForGood: false);

    /// <summary>For a room the player has chosen: if it cannot be reached, they are told why and nothing else happens.</summary>
    async Task<bool> IsOnlineAsync(string wish, string ifLoggedOut, string ifUnreachable, CancellationToken stop)
    {
        var online = await line.EnsureOnlineStartupReadyAsync(isPatient: false);
        stop.ThrowIfCancellationRequested();
        if (online == OnlineStartupResult.Ready) return true;
        Refuse(online switch
        {
            OnlineStartupResult.SessionUnavailable => ifLoggedOut,
            OnlineStartupResult.SessionReclaimFailed => $"Unable to reclaim the active session to {wish} a room.",
            _ => ifUnreachable,
        });
        return false;
    }

    /// <summary>Retries for a moment while the account's previous seat in the room is still taken.</summary>
    async Task<StartGameResult> JoinAsync(string room, CancellationToken stop)
    {
        var wish = new StartGameArgs(GameMode.Shared, room) { Settings = lobby.Settings, MayCreate = false };
        var result = await TakeSeatAsync(wish, stop);
        for (double pause = FirstTakeoverPause; IsSameAccountJoinConflict(result) && pause <= LongestTakeoverPause; pause *= 2)
        {
            if (pause == FirstTakeoverPause) Say("Taking over previous session...");
            await Until.Passed(pause, stop);
            result = await TakeSeatAsync(wish, stop);
        }
        return result;
    }

    internal static bool IsSameAccountJoinConflict(StartGameResult result) => result.ShutdownReason == ShutdownReason.Error
        && result.ErrorMessage?.Contains("already joined the specified game", StringComparison.OrdinalIgnoreCase) == true;

    // ---- a new room

    public void CreateCustomRoom(string roomName, bool isPrivate, string passCode) => _ = SetOutAsync(isPrivate ? "private" : "selected_lobby", async stop =>
    {
        if (!await IsOnlineAsync("create", NotLoggedIn, "Unable to connect to multiplayer to create a room. Please try again.", stop)) return false;
        string name = NormalizeInput(roomName), code = NormalizeInput(passCode);
        if (!isPrivate || code == "") return await CreateAsync(name == "" ? GenerateRandomRoomName() : name, passCode: null, stop);
        if (!TryParsePrivateRoomShareCode(code, out string region, out code))
        {
            Refuse(BadRoomCode);
            return false;
        }
        if (region == "" || ConnectedRegionCode is not { } here || IsSame(region, here)) return await CreateAsync(code, code, stop);
        Refuse($"Private room code region '{region}' does not match your current region '{here}'. "
            + $"Share '{BuildPrivateRoomShareCode(here, code)}' instead.");
        return false;
    });

    /// <param name="passCode">creates a private room, which is not listed; null for a public one</param>
    async Task<bool> CreateAsync(string name, string? passCode, CancellationToken stop, bool seeksCompany = false, string? ifTaken = null)
    {
        const string Advice = "Failed to create room. Please try again.";
        lastCode = passCode ?? lastCode;
        var result = await TakeSeatAsync(new(GameMode.Shared, name)
        {
            Settings = lobby.Settings, PlayerCount = maxPlayersPerSession, IsVisible = passCode is null, SeeksCompany = seeksCompany,
            Properties = new(Language, passCode is null ? 0 : 1, passCode),
        }, stop);
        if (result.Ok || seeksCompany) return result.Ok || await RefuseOrDriveAloneAsync(result, Advice, stop);
        return Refuse(result, result.ShutdownReason switch
        {
            ShutdownReason.GameIsFull => ifTaken ?? (passCode is null ? NameIsTaken : "This code is taken. Please choose another."),
            ShutdownReason.NotAuthenticated => "Authentication required to create a room.",
            _ => Advice,
        });
    }

    public static string GenerateRandomRoomName() => new(Random.Shared.GetItems<char>(NameLetters, GeneratedNameLetters));

    // ---- codes that friends pass on: "code", or "region:code"

    public static string NormalizeInput(string? input) => string.IsNullOrWhiteSpace(input) ? "" : input.Trim();

    public static bool TryParsePrivateRoomShareCode(string? shareCode, out string region, out string room)
    {
        (region, room) = ("", Wording.Narrow(NormalizeInput(shareCode)));
        int colon = room.IndexOf(':');
        if (colon <= 0) return room != "";
        (region, room) = (Spelling.Plain(room[..colon].Trim()), room[(colon + 1)..].Trim());
        return region != "" && room != "";
    }

    public static string BuildPrivateRoomShareCode(string? region, string room) =>
        string.IsNullOrEmpty(region) ? room : $"{region.ToLowerInvariant()}:{room}";

    internal static bool IsSame(string? one, string? other) => string.Equals(one, other, StringComparison.OrdinalIgnoreCase);
}
