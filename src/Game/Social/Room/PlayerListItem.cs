/*
 * Builds and runs one row of the room's player list: avatar, name, signs and a friend button
 * inside a row that is itself a button. New creates the widgets and hands them to the component,
 * Created connects the events, and Setup binds the row to a player and fills it through
 * UpdateInfo. After that, a change in friend data refreshes the buttons and signs by itself, while
 * a new nickname or picture shows only when UpdateInfo runs again.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Social.Room;

/// <summary>A player in the room list. A press opens the player's details, and one button sends a friend request.</summary>
public sealed class PlayerListItem : Component
{
    [Needed] public Text playerNameText = null!;
    [Needed] public Avatar playerAvatarImage = null!;
    [Needed] public Button addFriendButton = null!, showProfileButton = null!;
    [Needed] public IconSign friendSign = null!, mutedSign = null!, moreSign = null!;

    PlayerRef _player;
    /// <summary>
    /// Empty until a character has been found for the player. While it is empty, the row cannot be
    /// pressed and the friend button stays hidden, because friend status and mute are looked up by
    /// this id.
    /// </summary>
    string _userId = "";

    public event Action<PlayerRef>? OnShowProfileRequested;

    public static PlayerListItem New(Area list)
    {
        var row = list.Pressable("Player", PressGround.None, 6).AsRow(12);
        row.Area.SizeDelta = new(0, 50);
        var avatar = row.Area.Avatar("", size: 36);
        var name = row.Area.Text("", Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
        var muted = row.Area.Icon(SocialWidgets.Mute, 18, Ink.Falling);
        var friend = row.Area.Pressable("Friend", PressGround.Card, 0);
        (friend.Area.SizeDelta, friend.Get<Column>()!.Align, friend.Get<PressLook>()!.Radius) = (new(38), 0.5f, Surfaces.Button);
        friend.IsFinal = true; // it may reject a request
        var sign = friend.Area.Icon(Icons.FriendAdd, 19);
        var more = row.Area.Icon(Icons.Next, 14, Ink.Faint);
        return row.Object.Add<PlayerListItem>(item =>
        {
            (item.playerNameText, item.playerAvatarImage, item.showProfileButton, item.addFriendButton) = (name, avatar, row, friend);
            (item.friendSign, item.mutedSign, item.moreSign) = (sign, muted, more);
        });
    }

    protected override void Created()
    {
        addFriendButton.Clicked += OnAddFriend;
        showProfileButton.Clicked += OnShowProfile;
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
    }

    /// <summary>
    /// The event is static and outlives the row, so without this it would go on calling a destroyed
    /// one. The button events need no such step, as the buttons belong to the row.
    /// </summary>
    protected override void Destroyed() => FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;

    public void Setup(PlayerRef player)
    {
        _player = player;
        UpdateInfo();
    }

    public void UpdateInfo()
    {
        var character = CharacterManager.FindByPlayerRef(_player);
        bool isKnown = character != null;
        if (isKnown) _userId = character!.UserId;
        playerNameText.Content = playerAvatarImage.PlayerName = isKnown ? character!.Nickname : RoomRunner.NameOf(_player, $"Player {_player.Number}");
        playerAvatarImage.IsYou = _player == RoomRunner.LocalPlayer;
        ApplyAvatar(isKnown ? character!.ProfilePictureId : 0);
        UpdateFriendButton();
    }

    void ApplyAvatar(int profilePictureId)
    {
        // Without a database or a sprite, the picture shown so far stays.
        if (References.ProfilePictureDatabase?.GetSpriteOrDefault(profilePictureId) is { } picture) playerAvatarImage.Picture = picture;
    }

    void UpdateFriendButton()
    {
        // False for the local player, for a player without a known id and while there is no
        // FriendManager, so the status lookup below can use Instance without another check.
        bool isOther = _player != RoomRunner.LocalPlayer && _userId.Length > 0 && FriendManager.Instance != null;
        showProfileButton.IsInteractable = isOther;
        moreSign.Object.SetActive(isOther);
        mutedSign.Object.SetActive(isOther && ChatService.Instance?.IsMuted(_userId) == true);
        // Friend is also used when there is nobody to befriend: in the local player's own row it
        // hides the button, just as it does for an existing friend.
        var status = isOther ? FriendManager.Instance!.GetFriendStatus(_userId) : FriendStatus.Friend;
        addFriendButton.Object.SetActive(status != FriendStatus.Friend);
        (friendSign.Icon, friendSign.Color) = status switch
        {
            FriendStatus.Pending => (Icons.Close, Ink.Error), FriendStatus.Incoming => (Icons.Check, Ink.Warning), _ => (Icons.FriendAdd, Ink.Success),
        };
    }

    void HandleFriendDataChanged(string userId)
    {
        if (userId != _userId) return;
        UpdateFriendButton();
        addFriendButton.Renew(); // the player may be about to press what the button showed before
    }

    void OnAddFriend()
    {
        if (_userId.Length > 0 && FriendManager.Instance != null) _ = Object.Parent!.ShieldWhile(FriendManager.Instance.ToggleFriendRequest(_userId));
    }

    void OnShowProfile() => OnShowProfileRequested?.Invoke(_player);
}
