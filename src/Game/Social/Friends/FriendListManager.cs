/*
 * Shows the friends panel of the menu and keeps it in step with FriendManager. Build lays out the
 * panel and adds the component, which listens for a ready profile and for changed friend data
 * while it is enabled. Both lead to PopulateFriendList, which reads the friends and requests
 * afresh, sorts them, sizes the panel and hands the friends to the rows. A row takes its presence
 * and room from FriendRooms in Setup and holds on to the room until Join is pressed.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Social.Friends;

/// <summary>The friend list in the main menu: who is online, who can be joined, and how many requests are open. Hidden when there are none of them.</summary>
public sealed class FriendListManager : Component
{
    public const float Width = 276, Height = 274;
    /// <summary>
    /// RowHeight is the row's own 40 plus the 2 passed to the list. Five friends fill the panel
    /// exactly: 64 + 5 * 42 = 274, which is Height.
    /// </summary>
    const float HeadHeight = 64, RowHeight = 42;

    [Needed] public Area friendListContainer = null!, panel = null!;
    [Needed] public CountBadge friendRequestCount = null!;

    readonly KeptRows<FriendListItemUI> rows = new(FriendListItemUI.New);

    public static void Build(Area column)
    {
        var panel = column.Panel("Friends", padding: 14, gap: 4);
        panel.GivesWay = true; // to what is above it
        var head = panel.Row(8);
        head.SizeDelta = new(0, 30);
        head.Text("Friends", Letters.BodyBold);
        var requests = head.Child<CountBadge>("Requests");
        head.Spring();
        head.IconButton(Icons.Next, 28).Clicked += static () => MenuTransitionManager.Instance!.GoToFriends();
        var list = panel.List(2);
        Area.Of(list).Grow = 1;
        // The component goes on the column because PopulateFriendList may deactivate the panel. On
        // the panel it would be switched off too, and miss the events that bring the panel back.
        column.Object.Add<FriendListManager>(friends =>
            (friends.friendListContainer, friends.panel, friends.friendRequestCount) = (list.Content, panel, requests));
    }

    protected override void Enabled()
    {
        APIManager.OnProfileReady += PopulateFriendList;
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
        // Catches up with what changed while the component was disabled and not listening.
        PopulateFriendList();
    }

    protected override void Disabled()
    {
        APIManager.OnProfileReady -= PopulateFriendList;
        FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;
    }

    void HandleFriendDataChanged(string userId)
    {
        // While MoreFollow is set the rebuild is skipped, so a series of changes costs one
        // rebuild, made at the change that clears it.
        if (!FriendManager.MoreFollow) PopulateFriendList();
    }

    void PopulateFriendList()
    {
        var service = FriendManager.Instance;
        // Higher Presence values come first, and equal ones are sorted by name regardless of case.
        // Without a FriendManager the list is empty and the count 0, which hides the panel.
        FriendData[] friends = service == null ? [] : [.. service.GetAllFriends()
            .OrderByDescending(FriendRooms.PresenceOf).ThenBy(static friend => friend.Username, StringComparer.InvariantCultureIgnoreCase)];
        friendRequestCount.Count = service == null ? 0 : service.GetReceivedRequests().Count;
        panel.Object.SetActive(friends.Length > 0 || friendRequestCount.Count > 0);
        // Two friends give 64 + 84 = 148. Six would need 316 and are held at 274.
        panel.SizeDelta = new(Width, MathF.Min(HeadHeight + friends.Length * RowHeight, Height));
        rows.Show(friendListContainer, friends, static friend => friend.UserId, static (row, friend) => row.Setup(friend), inOrder: true);
    }
}

/// <summary>One friend: presence light, name, and a button that joins their room.</summary>
public sealed class FriendListItemUI : Component
{
    [Needed] public Text friendNameText = null!;
    [Needed] public Button joinButton = null!;
    [Needed] public PresenceLight onlineIndicator = null!;

    string? _roomNameToJoin, _regionToJoin;

    public string UserId { get; private set; } = "";

    public static FriendListItemUI New(Area list)
    {
        var row = list.Row(10, name: "Friend");
        row.SizeDelta = new(0, 40);
        var light = row.Child<PresenceLight>("Light");
        light.Area.SizeDelta = new(15);
        var name = row.Text("", Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.SmallestSize, name.Area.Grow) = (true, true, 11, 1);
        var join = row.Button("Join", kind: ButtonKind.Paper);
        join.Area.SizeDelta = new(0, 30);
        return row.Object.Add<FriendListItemUI>(item => (item.friendNameText, item.joinButton, item.onlineIndicator) = (name, join, light));
    }

    /// <summary>
    /// Hooked here and not in Setup, which runs again on refreshes and would add the handler each
    /// time.
    /// </summary>
    protected override void Created() => joinButton.Clicked += OnJoinClicked;

    public void Setup(FriendData friend)
    {
        var presence = FriendRooms.PresenceOf(friend);
        UserId = friend.UserId;
        friendNameText.Content = friend.Username;
        friendNameText.Color = presence <= Presence.Offline ? Ink.Soft : Ink.Text;
        onlineIndicator.Presence = presence;
        joinButton.Object.SetActive(presence == Presence.Joinable);
        (_roomNameToJoin, _regionToJoin) = presence == Presence.Joinable ? (FriendRooms.RoomOf(friend), friend.Region) : (null, null);
    }

    void OnJoinClicked()
    {
        if (_roomNameToJoin is not null) FriendRooms.Join(UserId, _roomNameToJoin, _regionToJoin);
    }
}
