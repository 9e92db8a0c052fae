using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Social.Friends;

// A friend has come into the player's room: told once he stands in the world, so one can go to him.
public sealed partial class FriendManager
{
    const float TeleportOfferSeconds = 8;
    const float CountsAsHereFor = 60; // s after he left: whose game or line was gone for a moment has made no journey

    readonly Dictionary<string, double> hereUntil = []; // by user; real time

    void WatchRoom()
    {
        CharacterManager.UserIdRegistered += HandleArrival;
        RoomRunner.PlayerJoined += HandleNewRoom;
        RoomRunner.PlayerLeft += HandleLeaver;
    }

    void StopWatchingRoom()
    {
        CharacterManager.UserIdRegistered -= HandleArrival;
        RoomRunner.PlayerJoined -= HandleNewRoom;
        RoomRunner.PlayerLeft -= HandleLeaver;
    }

    void HandleNewRoom(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer) hereUntil.Clear();
    }

    void HandleLeaver(PlayerRef player) => hereUntil[RoomRunner.UserIdOf(player)] = Clock.UnscaledTime + CountsAsHereFor;

    void HandleArrival(PlayerRef player, string userId)
    {
        bool wasHere = player.Number <= RoomRunner.LocalPlayer.Number // numbers go up: it is I who joined his room
            || hereUntil.GetValueOrDefault(userId) > Clock.UnscaledTime;
        hereUntil[userId] = double.MaxValue;
        if (!_friends.TryGetValue(userId, out var friend)) return;
        Announce(userId); // the server's word that he is in this room came before himself
        if (!wasHere) StartRoutine(TellOnRoad(friend));
    }

    /// <summary>Whoever still loads has no car yet in which he could go to his friend.</summary>
    static IEnumerator<Wait> TellOnRoad(FriendData friend)
    {
        yield return Wait.Until(static () => !(LoadingScreenSingleton.Instance is { isVisible: true }));
        if (CharacterManager.FindByUserId(friend.UserId) != null) ShowFriendJoinedRoomNotification(friend);
    }

    /// <summary>Nor from a result that he reads, nor from a workshop, where he may not have paid for all that is on his car.</summary>
    static bool MayGo => TeleportManager.MayGo && !EventUIController.ShowsResult && GameBuildingEnterManager.Instance?.IsInsideBuilding != true;

    /// <summary>Whoever walks is told without the offer, and so is whoever races or waits for it: one key would throw him out.</summary>
    static void ShowFriendJoinedRoomNotification(FriendData friend)
    {
        if (NotificationPanel.Instance == null) return;
        string userId = friend.UserId, news = $"{PlayerText.HarmlessName(friend.Username)} joined your room";
        if (!MayGo)
            NotificationPanel.Instance.Show(NotificationType.NotificationTime1, news, "", NotificationIcon.Player, TeleportOfferSeconds,
                isOpen: () => CharacterManager.FindByUserId(userId) != null);
        else
            NotificationPanel.Instance.Show(NotificationType.NotificationYesTime1, news, "Teleport to them?", NotificationIcon.Player, TeleportOfferSeconds,
                onAccept: () => TeleportToFriend(userId), isOpen: () => MayGo && CharacterManager.FindByUserId(userId) != null);
    }

    static void TeleportToFriend(string userId)
    {
        var friend = CharacterManager.FindByUserId(userId);
        if (friend == null) InfoToast.Show("Friend is not available to teleport.");
        else FriendRooms.GoTo(friend);
    }
}
