using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Sessions;
using Kestrava.Game.World.Teleports;
using static Kestrava.Game.Sessions.NetworkConnectionManager;

namespace Kestrava.Game.Social.Friends;

/// <summary>Tells where friends are driving, and takes the player to them.</summary>
public static class FriendRooms
{
    const string OnTheWay = "Your friend is on the way to you.";
    const double Unnoticed = 1; // s a player waits before wondering whether the click worked

    /// <summary>Null for a friend who is in no room.</summary>
    public static string? RoomOf(FriendData friend) => friend.InRoom && !string.IsNullOrEmpty(friend.GameId) ? friend.GameId : null;

    /// <summary>Unknown for all friends while the server cannot be reached.</summary>
    public static Presence PresenceOf(FriendData friend) =>
        NetworkConnectionManager.Instance is { IsMultiplayer: false, State: ConnectionState.Offline or ConnectionState.Disconnected } ? Presence.Unknown
        : !string.IsNullOrEmpty(RoomOf(friend)) ? Presence.Joinable : friend.AppOnline ? Presence.Online : Presence.Offline;

    public static string Describe(FriendData friend)
    {
        if (PresenceOf(friend) is var presence and not Presence.Joinable)
            return presence switch { Presence.Online => "Online", Presence.Offline => "Offline", _ => NetworkCoordinationBus.WhySilent };
        if (IsHere(friend)) return "In your room";
        var regions = LanguageRegionManager.Instance;
        return regions == null || string.IsNullOrEmpty(friend.Region) ? "On the road" : $"On the road in {regions.GetRegionOrAuto(friend.Region).Name}";
    }

    public static bool IsHere(FriendData friend) => CharacterManager.FindByUserId(friend.UserId) != null;

    public static void GoTo(CharacterManager friend)
    {
        if (!NetworkConnectionManager.IsHeard()) return; // the friend's shown position is outdated
        if (TeleportManager.MayGo) CanvasElementsManager.Instance?.ClearRoad(); // otherwise open panels would hide the arrival
        TeleportManager.Instance?.TeleportToPlayerNow(friend);
    }

    /// <summary>Joins the friend's room, or teleports to them if both are in the same one.</summary>
    public static void Join(string userId, string room, string? region)
    {
        var sessions = NetworkConnectionManager.Instance;
        var friend = CharacterManager.FindByUserId(userId);
        if (friend != null && TeleportManager.Instance != null) GoTo(friend);
        else if (!GameState.IsInMenu && EventStateController.WhyBusy is { } reason) InfoToast.Show(reason);
        else if (sessions == null) return;
        else if (GameState.IsInMenu) sessions.JoinSpecificRoom(room, region);
        else if (NetworkConnectionManager.IsHeard()) _ = ChangeRooms(sessions, userId, room, region);
    }

    static async Task ChangeRooms(NetworkConnectionManager sessions, string userId, string room, string? region)
    {
        var session = sessions.Runner;
        bool isStillLoading = session != null && session.SessionName == room
            && (string.IsNullOrEmpty(region) || NetworkConnectionManager.IsSame(region, sessions.ConnectedRegionCode)); // names are only unique per region
        var answer = isStillLoading ? Task.FromResult<string?>(OnTheWay) : WhyStay(userId, room);
        if (!await Until.So(() => answer.IsCompleted, Unnoticed)) InfoToast.Show("Connecting to server, please wait...");
        string? reason = await answer;
        if (sessions == null || sessions.Runner != session) return; // the player has changed sessions meanwhile
        if (CharacterManager.FindByUserId(userId) != null) Join(userId, room, region); // the friend has arrived here meanwhile
        else if (reason is not null) sessions.Refuse(reason);
        else await sessions.ChangeRoomsAsync(room, region);
    }

    /// <summary>
    /// Checks the friend's room before the player gives up their own. Returns null when the player may go, and the server then stops the friend from setting
    /// out to the player at the same time. Private rooms give no details (404).
    /// </summary>
    internal static async Task<string?> WhyStay(string userId, string room)
    {
        if (APIManager.Instance is not { } api) return NetworkConnectionManager.CannotReachRoom;
        var friend = await api.GetPlayerRoomStatusAsync(userId);
        if (!friend.IsSuccess) return NetworkConnectionManager.CannotReachRoom;
        if (friend.Data?.GameId != room) return "Your friend has left this room.";
        var answer = await api.GetRoomDetailsAsync(room);
        if (!answer.IsSuccess && answer.StatusCode != 404) return NetworkConnectionManager.CannotReachRoom;
        if (answer.Data is { Players: { } guests } there && guests.Count >= there.MaxPlayers) return "Your friend's room is full.";
        var departure = await api.SetOutToFriendAsync(userId);
        return departure.IsSuccess ? null : departure.StatusCode == 409 ? departure.Error : NetworkConnectionManager.CannotReachRoom;
    }
}
