/*
 * Turns the room choices of the menu and friends list into guarded background flows. The public
 * calls start a task and return at once; a typed share code is parsed and its region checked
 * before that. Joining and creating both pass through RunRoomFlow, which takes the start gate,
 * brings the online services up by a plan, runs the entering step and gives the gate back. The
 * share code helpers are static and touch no state.
 */
using Kestrava.Game.Analytics;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>What the play menu and the list of friends ask for: a room of the list, a friend's, a private one, a new one.</summary>
public sealed partial class NetworkConnectionManager
{
    internal const string CannotReachRoom = "Unable to connect to multiplayer to join the room. Please try again.";

    /// <summary>
    /// Builds a new plan at each read. Its Context also names the flow at the start gate, so it
    /// must not be null here.
    /// </summary>
    static OnlineStartupPlan PlanToJoin => OnlineStartupPlan.ForInteractiveMultiplayer(
        "JoinSpecificRoom", "Authentication required to join a room.", "Unable to reclaim the active session to join a room.");

    static OnlineStartupPlan PlanToCreate => OnlineStartupPlan.ForInteractiveMultiplayer(
        "CreateCustomRoom", "Online play isn't available (not logged in).", "Unable to reclaim the active session to create a room.");

    /// <summary>Tells the player something that he must know.</summary>
    void Say(string message) => OnConnectionError?.Invoke(message);

    /// <summary>
    /// Goes both to the log and to the player, while Say alone reaches only the player. An empty
    /// message is dropped.
    /// </summary>
    public void ReportConnectionError(string message)
    {
        if (string.IsNullOrEmpty(message)) return;
        Warn(message);
        Say(message);
    }

    public void JoinRoomByPass(string? shareCode)
    {
        string code = NormalizeInput(shareCode);
        if (code == "")
        {
            Say("Pass code is required");
            return;
        }
        // A code without a colon gives region "", which IsRegion accepts. While there is no
        // LanguageRegionManager, any region passes, since there is no list to check it against.
        if (!TryParsePrivateRoomShareCode(code, out string region, out string room) || !IsRegion(region))
        {
            ReportConnectionError(BadRoomCode);
            return;
        }
        Info($"Joining private room with share code '{RoomList.Masked(code)}'. TargetRegion='{region}', RoomCode='{RoomList.Masked(room)}'");
        RunBackgroundTask(JoinSpecificRoomFlowAsync(room, region, "private", "Nobody has a room with this code now."), "JoinSpecificRoom");
    }

    /// <summary>With a slip of the pen, the player would leave his region for one in which nobody ever drives.</summary>
    bool IsRegion(string code) => code == "" || IsSame(code, ConnectedRegionCode)
        || LanguageRegionManager.Instance is var regions && (regions == null || regions.regionData.Exists(region => IsSame(region.Code, code)));

    public void JoinSpecificRoom(string sessionName, string? region) =>
        RunBackgroundTask(JoinSpecificRoomFlowAsync(sessionName, region, "selected_lobby",
            "This room is no longer available. Please pick another room."), "JoinSpecificRoom");

    public void CreateCustomRoom(string roomName, bool isPrivate, string passCode) =>
        RunBackgroundTask(CreateCustomRoomFlowAsync(roomName, isPrivate, passCode), "CreateCustomRoom");

    Task JoinSpecificRoomFlowAsync(string sessionName, string? region, string playMode, string ifGone) =>
        RunRoomFlow(PlanToJoin, playMode, CannotReachRoom, () => ExecuteJoinSpecificRoomAsync(sessionName, region, ifGone));

    Task CreateCustomRoomFlowAsync(string roomName, bool isPrivate, string passCode) => RunRoomFlow(PlanToCreate, isPrivate ? "private" : "selected_lobby",
        "Unable to connect to multiplayer to create a room. Please try again.", () => ExecuteCreateCustomRoomAsync(roomName, isPrivate, passCode));

    async Task RunRoomFlow(OnlineStartupPlan plan, string playMode, string lobbyUnavailable, Func<Task> enter)
    {
        GameAnalytics.LogPlayPressed(playMode);
        // A refused start returns before the try, so it does not end a flow that it never began.
        if (!TryBeginStartFlow(ActiveOperation.StartingSession, plan.Context!, out string blocked))
        {
            Say(blocked);
            return;
        }
        try
        {
            // The preparation tells the player itself why it failed, so a false answer needs no
            // message here.
            if (await TryPrepareInteractiveOnlineStartupAsync(plan, lobbyUnavailable)) await enter();
        }
        finally
        {
            EndStartFlow(ActiveOperation.StartingSession, plan.Context!);
        }
    }

    // ---- codes that friends pass on: "code", or "region:code"

    public static string NormalizeInput(string? input) => string.IsNullOrWhiteSpace(input) ? "" : input.Trim();

    /// <summary>
    /// Splits at the first colon: "EU: Ab12" gives region "eu" and room "Ab12", and "Ab12" gives
    /// region "" and the same room. "eu:" returns false, yet the out values are filled even then,
    /// so look at the result first.
    /// </summary>
    public static bool TryParsePrivateRoomShareCode(string? shareCode, out string region, out string room)
    {
        (region, room) = ("", NormalizeInput(shareCode));
        int colon = room.IndexOf(':');
        if (colon <= 0) return room != "";
        (region, room) = (room[..colon].Trim().ToLowerInvariant(), room[(colon + 1)..].Trim());
        return region != "" && room != "";
    }

    /// <summary>
    /// The reverse of the parsing: "EU" and "Ab12" become "eu:Ab12", and without a region the room
    /// stands alone. The case of the room is kept.
    /// </summary>
    public static string BuildPrivateRoomShareCode(string? region, string room) =>
        string.IsNullOrEmpty(region) ? room : $"{region.ToLowerInvariant()}:{room}";
}
