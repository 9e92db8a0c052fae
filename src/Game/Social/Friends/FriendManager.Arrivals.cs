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

// Tells the player when a friend has joined the room, as soon as the friend's character has spawned and can be visited.
public sealed partial class FriendManager
{
    const float TeleportOfferSeconds = 8;

    readonly Dictionary<string, int> numbers = []; // player numbers seen in this room, by user id; a player who reconnects gets the same one

    void WatchRoom()
    {
        CharacterManager.UserIdRegistered += HandleArrival;
        RoomRunner.PlayerJoined += HandleNewRoom;
    }

    void StopWatchingRoom()
    {
        CharacterManager.UserIdRegistered -= HandleArrival;
        RoomRunner.PlayerJoined -= HandleNewRoom;
    }

    void HandleNewRoom(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer) numbers.Clear();
    }

    void HandleArrival(PlayerRef player, string userId)
    {
        bool wasHere = player.Number <= RoomRunner.LocalPlayer.Number // numbers increase, so this friend was in the room first
            || numbers.GetValueOrDefault(userId, -1) == player.Number;
        numbers[userId] = player.Number;
        if (!_friends.TryGetValue(userId, out var friend)) return;
        Announce(userId); // the server may have reported the friend's room before their character spawned
        if (!wasHere) StartRoutine(TellOnRoad(friend));
    }

    /// <summary>Waits for the loading screen to end: before that, the player has no car to teleport.</summary>
    static IEnumerator<Wait> TellOnRoad(FriendData friend)
    {
        yield return Wait.Until(static () => !(LoadingScreenSingleton.Instance is { isVisible: true }));
        if (CharacterManager.FindByUserId(friend.UserId) != null) ShowFriendJoinedRoomNotification(friend);
    }

    /// <summary>No teleport while the player reads an event's result, or in a workshop, where the car may carry parts that are not paid for.</summary>
    static bool MayGo => TeleportManager.MayGo && !EventUIController.ShowsResult && GameBuildingEnterManager.Instance?.IsInsideBuilding != true;

    /// <summary>
    /// Offers a teleport only where it is possible. Players on foot just get the news, as do players in a race or its lobby, who would lose their place by one
    /// key press.
    /// </summary>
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
