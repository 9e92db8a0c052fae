/*
 * Builds the side panel with its four tabs and keeps the friend and request lists in step with
 * FriendManager. Build creates the pages and fills the component's fields, Created connects the
 * tabs, and Enabled subscribes to friend and clan events and opens the Friends tab; Disabled
 * unsubscribes. Selecting Friends or Requests first draws what is in memory and then asks for
 * newer data, which comes back through OnFriendDataChanged. That handler redraws the visible list
 * at the end of a batch, while the badges are counted on whichever tab is open.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Social.Clans;

namespace Kestrava.Game.Social.Friends;

/// <summary>
/// Friends and where they are, requests in both directions, player search, and the clan. Friends and requests come from the <see cref="FriendManager"/>.
/// </summary>
[OnlyOne]
public sealed partial class FriendPanelManager : Component
{
    /// <summary>
    /// These are positions in the tab bar and in the badges, so they have to match the order of the
    /// names given to CountedTabs in Build.
    /// </summary>
    const int FriendsTab = 0, RequestsTab = 1, SearchTab = 2, ClanTab = 3;

    [Needed] public Choice tabs = null!, requestDirection = null!;
    [Needed] public TabBadges badges = null!;
    [Needed] public Area friendsTabContent = null!, requestsTabContent = null!, searchTabContent = null!, clanTabContent = null!;
    [Needed] public Area friendListContainer = null!, friendRequestListContainer = null!;
    [Needed] public SceneObject friendPanel = null!, noFriendPanel = null!, friendRequestPanel = null!, noFriendRequestPanel = null!;

    readonly KeptRows<FriendPanelItem> friendRows = new(FriendPanelItem.New);
    bool _isShowingIncomingRequests = true;
    object[] shownRequests = []; // the data the rows were built from

    public static FriendPanelManager? Instance => Only<FriendPanelManager>.Living;

    // ---- building the panel

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 88);
        // The callback fills the fields that Created and Enabled read, so a widget left out here
        // would be null there.
        screen.Object.Add<FriendPanelManager>(panel =>
        {
            var head = sheet.Row();
            panel.tabs = head.CountedTabs(FriendsTab, ("Friends", 0), ("Requests", 0), ("Search", 0), ("Clan", 0));
            panel.badges = panel.tabs.Object.FindInChildren<TabBadges>()!;
            panel.AddFriends(panel.friendsTabContent = Page(sheet, "Friends"));
            panel.AddRequests(panel.requestsTabContent = Page(sheet, "Requests"));
            panel.AddSearch(panel.searchTabContent = Page(sheet, "Search"));
            ClanPage.Build(panel.clanTabContent = Page(sheet, "Clan"));
        });
    }

    static Area Page(Area sheet, string name)
    {
        var page = sheet.Column(16, name);
        page.Grow = 1;
        return page;
    }

    /// <summary>
    /// Returns the list's outer object, which is switched on and off as a whole, and its content
    /// area, into which the rows go.
    /// </summary>
    static (SceneObject Panel, Area List) AddList(Area page)
    {
        var list = page.List(8);
        Area.Of(list).Grow = 1;
        return (list.Object, list.Content);
    }

    static Area Empty(Area page)
    {
        var middle = page.Column(name: "Empty");
        middle.Grow = 1;
        middle.Object.Get<Column>()!.Align = 0.45f;
        return middle;
    }

    void AddFriends(Area page)
    {
        (friendPanel, friendListContainer) = AddList(page);
        var nobody = Empty(page);
        var help = nobody.Row(align: 0.5f);
        // An empty list can mean no friends or no answer yet. hasCome tells the two apart by
        // asking whether a load has succeeded.
        nobody.NothingFromServer(Icons.Players, "Nobody here yet. Find the people you like to drive with.", help,
            hasCome: static () => FriendManager.Instance is { } friends && friends.HasLoaded);
        var search = help.MainButton("Find players", Icons.Search);
        search.Area.SizeDelta = new(228, 52);
        search.Clicked += () =>
        {
            // The tab is switched first, because the search field lies on a page that is inactive
            // until then.
            SelectTab(SearchTab);
            searchInputField.BeginWriting();
        };
        noFriendPanel = nobody.Object;
    }

    void AddRequests(Area page)
    {
        requestDirection = page.Segments(0, "Incoming", "Outgoing");
        (friendRequestPanel, friendRequestListContainer) = AddList(page);
        var nothing = Empty(page);
        nothing.NothingFromServer(Icons.FriendAdd, "No requests here.");
        noFriendRequestPanel = nothing.Object;
    }

    // ---- life: the menu and the road switch the panel on and off

    protected override void Created()
    {
        tabs.Changed += SelectTab;
        requestDirection.Changed += static direction => Instance!.SelectRequestSubTab(direction == 0);
    }

    protected override void Enabled()
    {
        // Subscribed only while enabled. Changes missed in the meantime are made up for by
        // SelectTab below, which counts and draws from the current data.
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
        ClanManager.OnClanInvitesChanged += CountRequests;
        ClanManager.OnClanInfoChanged += CountRequests;
        SelectTab(FriendsTab);
    }

    protected override void Disabled()
    {
        FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;
        ClanManager.OnClanInvitesChanged -= CountRequests;
        ClanManager.OnClanInfoChanged -= CountRequests;
    }

    public bool IsOpen => Object.IsActive;

    // ---- tabs

    public void SwitchToRequestsTab() => SelectTab(RequestsTab);

    public void SelectTab(int tabIndex)
    {
        // Set without notifying, since tabs.Changed leads back to this method. It is needed
        // because callers such as SwitchToRequestsTab change the tab without a click on the bar.
        tabs.SetWithoutNotifying(tabIndex);
        friendsTabContent.Object.SetActive(tabIndex == FriendsTab);
        requestsTabContent.Object.SetActive(tabIndex == RequestsTab);
        searchTabContent.Object.SetActive(tabIndex == SearchTab);
        clanTabContent.Object.SetActive(tabIndex == ClanTab);
        CountRequests();
        if (tabIndex == FriendsTab)
        {
            // Draws the friends already known, so the list does not wait for the server. The
            // refresh after it may be skipped if the last load is fresh.
            PopulateFriendsList();
            FriendManager.Instance?.RefreshFriends();
        }
        else if (tabIndex == RequestsTab)
        {
            // Opening the tab goes back to the incoming requests, whichever direction was shown
            // before.
            SelectRequestSubTab(true);
            _ = FriendManager.Instance?.RefreshRequestsAsync(); // requests sent just now have no name yet
        }
        else if (tabIndex == SearchTab) OnSearchButtonClicked(); // repeats the search that is still in the field
    }

    public void SelectRequestSubTab(bool incoming)
    {
        _isShowingIncomingRequests = incoming;
        requestDirection.SetWithoutNotifying(incoming ? 0 : 1);
        PopulateFriendRequests();
    }

    void HandleFriendDataChanged(string userId)
    {
        if (FriendManager.MoreFollow) return;
        CountRequests();
        // Hidden lists are left alone, because SelectTab draws them when their tab is opened.
        if (friendsTabContent.Object.IsActive) PopulateFriendsList();
        else if (requestsTabContent.Object.IsActive) PopulateFriendRequests();
    }

    void CountRequests()
    {
        // If a manager is missing, its badge keeps the earlier number instead of falling to zero.
        if (FriendManager.Instance != null) badges.New[RequestsTab] = FriendManager.Instance.GetReceivedRequests().Count;
        if (ClanManager.Instance != null) badges.New[ClanTab] = ClanManager.Instance.OpenInvites.Count();
    }

    // ---- friends

    void PopulateFriendsList()
    {
        var friends = FriendManager.Instance?.GetAllFriends() ?? [];
        friendPanel.SetActive(friends.Count > 0);
        noFriendPanel.SetActive(friends.Count == 0);
        // Rows are matched to friends by user id. Setup has to run again for known friends too,
        // because presence changes inside the same FriendData object.
        friendRows.Show(friendListContainer, friends, static friend => friend.UserId, static (row, friend) => row.Setup(friend));
    }

    // ---- requests

    /// <summary>Rebuilds the rows only if the requests themselves have changed.</summary>
    void PopulateFriendRequests()
    {
        var friends = FriendManager.Instance;
        var requests = friends == null ? [] : _isShowingIncomingRequests ? friends.GetReceivedRequests() : friends.GetSentRequests();
        friendRequestPanel.SetActive(requests.Count > 0);
        noFriendRequestPanel.SetActive(requests.Count == 0);
        // The direction comes first, so that switching between two empty lists, [true] and
        // [false], still counts as a change. The tuples compare by value, so requests reloaded
        // with the same four values count as unchanged even though they are new objects.
        object[] now = [_isShowingIncomingRequests,
            .. requests.Select(static request => (request.RequestId, request.OtherUserId, request.OtherUsername, request.SelectedProfilePictureId))];
        // Announcements also come for mere presence changes. Rebuilding on each of them would
        // replace the buttons while the player is using them.
        if (now.SequenceEqual(shownRequests)) return;
        shownRequests = now;
        friendRequestListContainer.Clear();
        foreach (var request in requests) FriendRequestItem.New(friendRequestListContainer, _isShowingIncomingRequests).Setup(request);
    }
}
