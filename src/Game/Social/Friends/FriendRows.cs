/*
 * Provides the rows for friends, open requests and search results, each a component on top of a
 * PersonRow. New builds the widgets and fills the fields, Created connects the buttons, and Setup
 * hands over the data that the click handlers read, so it has to run before a click. The handlers
 * pass the work on to FriendManager, FriendRooms or AskToRemove and change no friend data
 * themselves. Search rows follow OnFriendDataChanged on their own, whereas friend and request rows
 * are refreshed by the panel that holds them.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Social.Friends;

/// <summary>A friend's row: where they are, and buttons to join or remove them.</summary>
public sealed class FriendPanelItem : Component
{
    [Needed] public PersonRow row = null!;
    [Needed] public Button statusButton = null!, removeButton = null!;

    FriendData _friendData = null!;

    public static FriendPanelItem New(Area list)
    {
        var row = PersonRow.New(list);
        var join = row.Buttons.RowButton("Join", ButtonKind.Paper);
        var remove = row.Buttons.IconButton(SocialWidgets.FriendRemove, 36);
        return row.Object.Add<FriendPanelItem>(item => (item.row, item.statusButton, item.removeButton) = (row, join, remove));
    }

    protected override void Created()
    {
        statusButton.Clicked += OnStatusClick;
        removeButton.Clicked += OnRemoveClick;
    }

    /// <summary>
    /// Can run repeatedly on the same row, so it sets the visibility and label of the button each
    /// time instead of relying on their earlier state.
    /// </summary>
    public void Setup(FriendData friend)
    {
        _friendData = friend;
        var presence = FriendRooms.PresenceOf(friend);
        row.Show(friend.Username, friend.UserId, friend.SelectedProfilePictureId, FriendRooms.Describe(friend), presence);
        statusButton.Object.SetActive(presence == Presence.Joinable);
        // "Visit" stands for a friend whose character is in the player's own room, where
        // FriendRooms.Join teleports instead of changing rooms.
        statusButton.Get<ButtonLook>()!.Label = FriendRooms.IsHere(friend) ? "Visit" : "Join";
    }

    void OnStatusClick()
    {
        // The room is read at the click and not in Setup, because presence updates change the same
        // FriendData object. If the friend has left the room meanwhile, nothing happens.
        if (FriendRooms.RoomOf(_friendData) is { Length: > 0 } room) FriendRooms.Join(_friendData.UserId, room, _friendData.Region);
    }

    void OnRemoveClick() => Object.Parent!.AskToRemove(_friendData.UserId, _friendData.Username);
}

/// <summary>The row of an open request, incoming or outgoing.</summary>
public sealed class FriendRequestItem : Component
{
    [Needed] public PersonRow row = null!;
    /// <summary>
    /// Holds accept and reject for an incoming request, in this order, and only cancel for an
    /// outgoing one.
    /// </summary>
    public Button[] buttons = [];
    /// <summary>
    /// Has to be set together with buttons before Created, which connects the accept handler only
    /// for incoming requests.
    /// </summary>
    public bool isIncoming;

    APIManager.FriendRequestInfo _requestInfo = null!;

    public static FriendRequestItem New(Area list, bool isIncoming)
    {
        var row = PersonRow.New(list);
        return row.Object.Add<FriendRequestItem>(item =>
        {
            (item.row, item.isIncoming) = (row, isIncoming);
            item.buttons = isIncoming
                ? [row.Buttons.IconButton(Icons.Check, 40, ButtonKind.Paper), row.Buttons.IconButton(Icons.Close, 40)]
                : [row.Buttons.RowButton("Cancel")];
        });
    }

    protected override void Created()
    {
        if (isIncoming) buttons[0].Clicked += HandleAccept;
        // The last button turns the request down in both directions: index 1 of two when incoming,
        // index 0 when outgoing.
        buttons[^1].Clicked += HandleRejectOrCancel;
    }

    public void Setup(APIManager.FriendRequestInfo requestInfo)
    {
        _requestInfo = requestInfo;
        row.Show(requestInfo.OtherUsername, requestInfo.OtherUserId, requestInfo.SelectedProfilePictureId,
            isIncoming ? "wants to be your friend" : "has not answered yet");
    }

    void HandleAccept() => _ = Answer(static (friends, request) => friends.AcceptFriendRequest(request));
    /// <summary>
    /// Cancelling one's own request and rejecting another's use the same call, since both name the
    /// request by its id.
    /// </summary>
    void HandleRejectOrCancel() => _ = Answer(static (friends, request) => friends.RejectFriendRequest(request));

    async Task Answer(Func<FriendManager, string, Task> answer)
    {
        if (FriendManager.Instance == null) return;
        // Disables the whole set, so that a request being accepted cannot be rejected before the
        // answer is there.
        foreach (var button in buttons) button.IsInteractable = false;
        await Object.Parent!.ShieldWhile(answer(FriendManager.Instance, _requestInfo.RequestId ?? ""));
        // A successful answer can change the request list, and the panel then clears its rows, so
        // this one may be gone after the wait.
        if (this == null) return;
        // Matters when the row has stayed, for example because the request is still open.
        foreach (var button in buttons) button.IsInteractable = true;
    }
}

/// <summary>A search result, with the buttons that fit the player's friendship status.</summary>
public sealed class UserSearchItem : Component
{
    [Needed] public PersonRow row = null!;
    [Needed] public Button addButton = null!, cancelOutgoingButton = null!, acceptButton = null!, cancelIncomingButton = null!, removeFriendButton = null!;
    [Needed] public SceneObject friendsPanel = null!;

    APIManager.PlayerSearchResult _playerData = null!;

    /// <summary>
    /// Empty for a result without an id; GetFriendStatus then gives None, and
    /// HandleFriendDataChanged ignores it.
    /// </summary>
    string UserId => _playerData.UserId ?? "";

    /// <summary>
    /// Creates the buttons for every status at once. UpdateVisuals later only switches them on and
    /// off, so a change of status needs no new row.
    /// </summary>
    public static UserSearchItem New(Area list)
    {
        var row = PersonRow.New(list);
        return row.Object.Add<UserSearchItem>(item =>
        {
            item.row = row;
            item.addButton = row.Buttons.RowButton("Add", icon: Icons.FriendAdd);
            item.cancelOutgoingButton = row.Buttons.RowButton("Cancel");
            item.acceptButton = row.Buttons.IconButton(Icons.Check, 36, ButtonKind.Paper);
            item.cancelIncomingButton = row.Buttons.IconButton(Icons.Close, 36);
            item.friendsPanel = row.Buttons.Icon(Icons.Check, 16, Ink.Rising).Object;
            item.removeFriendButton = row.Buttons.IconButton(SocialWidgets.FriendRemove, 36);
            item.cancelOutgoingButton.IsFinal = item.cancelIncomingButton.IsFinal = true; // they may appear where "Add" was
        });
    }

    protected override void Created()
    {
        On(addButton, HandleSendFriendRequest);
        On(acceptButton, HandleAcceptRequest);
        On(cancelOutgoingButton, HandleCancelOrRejectRequest);
        On(cancelIncomingButton, HandleCancelOrRejectRequest);
        removeFriendButton.Clicked += HandleRemoveFriend;
        // Subscribed for the row's whole life and removed in Destroyed; otherwise the static event
        // would hold on to rows of earlier searches.
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
    }

    protected override void Destroyed() => FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;

    Task HandleSendFriendRequest(FriendManager friends) => friends.ToggleFriendRequest(UserId);
    /// <summary>
    /// Accepting makes the same call as sending, with nothing but the user id; the row does not
    /// tell the two apart.
    /// </summary>
    Task HandleAcceptRequest(FriendManager friends) => friends.ToggleFriendRequest(UserId);
    void HandleRemoveFriend() => Object.Parent!.AskToRemove(UserId, _playerData.Username);

    /// <summary>
    /// A received request with a known id is rejected by that id. In other cases, such as the
    /// player's own sent request, the toggle gets the user id.
    /// </summary>
    Task HandleCancelOrRejectRequest(FriendManager friends) => friends.GetReceivedRequestInfo(UserId)?.RequestId is { } request
        ? friends.RejectFriendRequest(request) : friends.ToggleFriendRequest(UserId);

    void On(Button button, Func<FriendManager, Task> deed) => button.Clicked += () => _ = Do(button, deed);

    /// <summary>
    /// Only the clicked button is disabled during the call. The list may be cleared by a new search
    /// meanwhile, so the row is checked before the button is enabled again.
    /// </summary>
    async Task Do(Button button, Func<FriendManager, Task> deed)
    {
        if (FriendManager.Instance == null) return;
        button.IsInteractable = false;
        await Object.Parent!.ShieldWhile(deed(FriendManager.Instance));
        if (this != null) button.IsInteractable = true;
    }

    public void Setup(APIManager.PlayerSearchResult playerData)
    {
        _playerData = playerData;
        row.Show(playerData.Username, playerData.UserId, playerData.SelectedProfilePictureId, $"{playerData.Xp:N0} XP");
        UpdateVisuals();
    }

    void HandleFriendDataChanged(string userId)
    {
        // Does not wait for the end of a batch, because only the row with the announced id
        // changes. The length check keeps an announced empty id from matching a result that has
        // none.
        if (userId.Length > 0 && userId == UserId) UpdateVisuals();
    }

    /// <summary>Uses the status known to the FriendManager, which is newer than the search result's.</summary>
    void UpdateVisuals()
    {
        // The status sent with the search result serves only while there is no FriendManager;
        // values not listed count as None.
        var status = FriendManager.Instance != null ? FriendManager.Instance.GetFriendStatus(UserId) : _playerData.FriendshipStatus switch
        {
            APIManager.FriendshipStatus.friends => FriendStatus.Friend,
            APIManager.FriendshipStatus.request_sent => FriendStatus.Pending,
            APIManager.FriendshipStatus.request_received => FriendStatus.Incoming,
            _ => FriendStatus.None,
        };
        // Each status shows its own set: None gives Add, Pending gives Cancel, Incoming gives
        // accept and reject, and Friend gives the tick and the remove button. A new status would
        // show no button until it is added here.
        addButton.Object.SetActive(status == FriendStatus.None);
        cancelOutgoingButton.Object.SetActive(status == FriendStatus.Pending);
        acceptButton.Object.SetActive(status == FriendStatus.Incoming);
        cancelIncomingButton.Object.SetActive(status == FriendStatus.Incoming);
        friendsPanel.SetActive(status == FriendStatus.Friend);
        removeFriendButton.Object.SetActive(status == FriendStatus.Friend);
    }
}
