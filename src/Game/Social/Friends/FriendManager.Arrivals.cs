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

    readonly Dictionary<string, int> numbers = []; // of those who have been here, by user; a broken line gives the same one back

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
        bool wasHere = player.Number <= RoomRunner.LocalPlayer.Number // numbers go up: it is I who joined his room
            || numbers.GetValueOrDefault(userId, -1) == player.Number;
        numbers[userId] = player.Number;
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
