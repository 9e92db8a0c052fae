/*
 * Builds the friends menu from sample data: the friend list, requests in both directions, the
 * player search and a small panel for the main menu. The full-screen Build methods first call
 * Begin, which lays out background, heading and tabs and returns the sheet, and then pass that
 * sheet to one of the Add methods. The public Add methods take their people as parameters, so they
 * can be filled with other data than the static arrays here. Clicks leave through the callbacks
 * given to them; nothing in this class changes a friendship itself.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Social;

/// <summary>
/// AddFound chooses the buttons of a search result by this value: None offers Add, Asked offers
/// Cancel, AsksYou offers yes and no, and Friends shows a check mark beside the remove button.
/// </summary>
public enum Friendship { None, Asked, AsksYou, Friends }

/// <summary>Somebody that a search has found.</summary>
public readonly record struct FoundPlayer(string Name, string Id, string Experience, Friendship Friendship);

/// <summary>Friends and where they drive, requests both ways, and a search for everybody else.</summary>
public static class FriendsScreen
{
    /// <summary>
    /// Rows appear in the order of the array, because AddFriends does not sort. Joinable people
    /// therefore have to be listed first, then those online, then those offline.
    /// </summary>
    static readonly Person[] friends =
    [
        new("Jonas", "7KD20M", Presence.Joinable, "Driving in Europe"), new("tvora_k", "1XQ8PA", Presence.Joinable, "Driving in Europe"),
        new("山田 花子", "H4N4K0", Presence.Joinable, "Driving in Asia"), new("Ada Lind", "ADA001", Presence.Online, "Online"),
        new("Łukasz Żółkiewski-Brzęczyszczykiewicz", "9PLZ3W", Presence.Online, "Online"),
        new("<size=900%>BIG", "666XXX", Presence.Offline, "Offline"),
        new("Ольга Петрова", "0LG4PT", Presence.Offline, "Offline"), new("مريم الحسن", "MRYM77", Presence.Offline, "Offline"),
        new("Bo", "B0", Presence.Offline, "Offline"),
    ];

    /// <summary>
    /// Its length is also the number on the Requests tab and on the badge of the menu panel, here
    /// 3. Adding a person changes all of them together.
    /// </summary>
    static readonly Person[] asking = [new("Νίκος Παππάς", "N1K0S7"), new("xX_Nightdrifter_Xx", "DR1FT3R"), new("דניאל כהן", "MJ0815")];
    static readonly Person[] asked = [new("Corvin", "C0RV1N"), new("Émilie d'Aubigné", "EM1L13")];

    static readonly FoundPlayer[] found =
    [
        new("Mirek", "M1R3K0", "48210", Friendship.None), new("mira.drives", "M1R4DR", "9115", Friendship.AsksYou),
        new("Miriam", "M1R14M", "226749", Friendship.Friends),
        new("MIRAGE", "M1R4G3", "77", Friendship.Asked), new("Миряна", "MRN055", "12080", Friendship.None),
        new("miro miro miro miro miro", "M1R0M1", "931", Friendship.None),
        new("Mirabelle", "M1R4B3", "3402", Friendship.None),
    ];

    public static void Build(Area screen) => AddFriends(Begin(screen, 0), friends);

    /// <summary>The same over the road.</summary>
    public static void BuildInPlay(Area screen) => AddFriends(Begin(screen, 0, "BACK", hasWallet: false), friends);

    public static void BuildNone(Area screen) => AddNobody(Begin(screen, 0), () => { });
    public static void BuildRequests(Area screen) => AddRequests(Begin(screen, 1), asking, areIncoming: true, _ => { });
    public static void BuildSent(Area screen) => AddRequests(Begin(screen, 1), asked, areIncoming: false, _ => { });
    /// <summary>
    /// Page 1 of 3 leaves the back button disabled and the next button enabled.
    /// </summary>
    public static void BuildSearch(Area screen) => AddSearch(Begin(screen, 2), "mir", "Found 45 players during the search.", found, 1, 3);
    /// <summary>
    /// The empty list takes the early exit in AddSearch, so the two page numbers are not drawn.
    /// </summary>
    public static void BuildSearchShort(Area screen) => AddSearch(Begin(screen, 2), "mi", "Search must be at least 3 characters.", [], 1, 1);

    /// <summary>
    /// Has to run before an Add method, since those append their content to the returned sheet,
    /// below the row of tabs that is placed here. The index in tab follows the order of the tabs: 0
    /// friends, 1 requests, 2 search.
    /// </summary>
    static Area Begin(Area screen, int tab, string back = "Menu", bool hasWallet = true)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 88);
        screen.Head("Friends", back);
        if (hasWallet) screen.Wallet(1_284_500, 320, 85);
        var tabs = sheet.Row();
        tabs.CountedTabs(tab, ("Friends", 0), ("Requests", asking.Length), ("Search", 0));
        return sheet;
    }

    // ---- friends

    public static ScrollView AddFriends(Area sheet, IReadOnlyList<Person> friends, Action<Person>? join = null, Action<Person>? remove = null)
    {
        // The list takes the height that the tabs leave over (Grow = 1). It is returned so that
        // the caller can keep hold of it.
        var list = sheet.List(8);
        Area.Of(list).Grow = 1;
        foreach (var friend in friends)
        {
            // A joinable friend gets 118 and two buttons, Join and remove; everybody else gets 184
            // and the remove button alone. Change the number together with the buttons of the row.
            var row = list.Content.PersonRow(friend, friend.Presence == Presence.Joinable ? 118 : 184);
            if (friend.Presence == Presence.Joinable) row.RowButton("Join", ButtonKind.Paper).Clicked += () => join?.Invoke(friend);
            var away = row.IconButton(SocialWidgets.FriendRemove, 36);
            // The loop variable is new in each pass, so every handler keeps its own friend.
            // Without a callback the click does nothing.
            away.Clicked += () => remove?.Invoke(friend);
        }
        return list;
    }

    /// <summary>
    /// Takes the place of AddFriends when there is nobody to list. The springs above and below hold
    /// message and button between them, so both are needed to keep the block off the edges.
    /// </summary>
    public static void AddNobody(Area sheet, Action search)
    {
        sheet.Spring();
        sheet.Nothing(Icons.Players, "Nobody here yet. Find the people you like to drive with.");
        var button = sheet.Row(align: 0.5f).MainButton("Find players", Icons.Search);
        button.Area.SizeDelta = new(228, 52);
        button.Clicked += search;
        sheet.Spring();
    }

    // ---- requests

    public static void AddRequests(Area sheet, IReadOnlyList<Person> people, bool areIncoming, Action<int> turn)
    {
        // Segment 0 is incoming and 1 outgoing. Turning the switch only reports the new index
        // through turn; the rows stay as they are until the caller builds the other list.
        var direction = sheet.Segments(areIncoming ? 0 : 1, "Incoming", "Outgoing");
        direction.Changed += turn;
        var list = sheet.List(8);
        Area.Of(list).Grow = 1;
        foreach (var person in people)
        {
            // The with expression makes a changed copy, so the caller's person keeps its own Where
            // text.
            var row = list.Content.PersonRow(person with { Where = areIncoming ? "wants to be your friend" : "has not answered yet" });
            if (areIncoming)
            {
                row.IconButton(Icons.Check, 40, ButtonKind.Paper);
                row.IconButton(Icons.Close, 40);
            }
            else row.RowButton("Cancel");
        }
    }

    // ---- search

    public static void AddSearch(Area sheet, string query, string result, IReadOnlyList<FoundPlayer> players, int page, int pages)
    {
        var line = sheet.Row(8);
        var field = line.Field("Name or #id", query, 32);
        field.Area.Grow = 1;
        line.IconButton(Icons.Close, 44);
        line.IconButton(Icons.Search, 44, ButtonKind.Paper);
        // An empty result is written in the colour Falling, and the text comes from the caller, so
        // a query that is too short and one without matches can each say why.
        sheet.Text(result, Letters.Label, players.Count == 0 ? Ink.Falling : Ink.Soft).Wraps = true;
        // Leaves before the list and the page buttons are made, because with no players there is
        // nothing to turn through.
        if (players.Count == 0)
        {
            sheet.Spring();
            sheet.Nothing(Icons.Search, "Search by name, or by the number behind it.");
            sheet.Spring();
            return;
        }
        var list = sheet.List(8);
        Area.Of(list).Grow = 1;
        foreach (var player in players) AddFound(list.Content, player);
        var foot = sheet.Row(16, 0.5f);
        // Pages count from 1. On 1 / 3 only next works, on 3 / 3 only back, and on 1 / 1 neither.
        foot.IconButton(Icons.Back, 40).IsInteractable = page > 1;
        foot.Text($"{page} / {pages}", Letters.BodyBold);
        foot.IconButton(Icons.Next, 40).IsInteractable = page < pages;
    }

    static void AddFound(Area list, FoundPlayer player)
    {
        // Experience is already text and is shown unchanged, so "48210" becomes "48210 XP" without
        // a thousands separator.
        var row = list.PersonRow(new(player.Name, player.Id, Where: $"{player.Experience} XP"), 112);
        switch (player.Friendship)
        {
            case Friendship.None:
                row.RowButton("Add", icon: Icons.FriendAdd);
                break;
            case Friendship.Asked:
                row.RowButton("Cancel");
                break;
            case Friendship.AsksYou:
                row.IconButton(Icons.Check, 36, ButtonKind.Paper);
                row.IconButton(Icons.Close, 36);
                break;
            // Catches Friends. A value added to the enum later would also land here and be shown
            // as a friend until it gets a case of its own.
            default:
                row.Icon(Icons.Check, 16, Ink.Rising);
                row.IconButton(SocialWidgets.FriendRemove, 36);
                break;
        }
    }

    // ---- in the main menu

    /// <summary>Who is there now, below the tasks of the day, and how many want to be friends.</summary>
    public static void BuildInMenu(Area screen)
    {
        AddMenuList(screen, friends, asking.Length, _ => { }, () => { });
    }

    /// <summary>
    /// Adds the compact list straight to the menu screen, without Begin and its tabs. Unlike in
    /// AddFriends the callbacks are required: join gets the friend of the clicked row, open belongs
    /// to the arrow in the heading.
    /// </summary>
    public static Area AddMenuList(Area screen, IReadOnlyList<Person> friends, int requests, Action<Person> join, Action open)
    {
        var panel = screen.Panel("Friends", padding: 14, gap: 4).Hang(At.TopRight, 276, 274, Surfaces.Margin, 290);
        var head = panel.Row(8);
        head.SizeDelta = new(0, 30);
        head.Text("Friends", Letters.BodyBold);
        // With 0 requests the badge reports a width of 0 and draws nothing, so it can stay in the
        // row without a condition here.
        head.Child<CountBadge>("Requests", badge => badge.Count = requests);
        head.Spring();
        var more = head.IconButton(Icons.Next, 28);
        more.Clicked += open;
        var list = panel.List(2);
        Area.Of(list).Grow = 1;
        foreach (var friend in friends)
        {
            var row = list.Content.Row(10);
            row.SizeDelta = new(0, 40);
            row.Child<PresenceLight>("Light", light => light.Presence = friend.Presence).Area.SizeDelta = new(15);
            // Offline names are drawn softer. A name is free text, and one of the samples contains
            // a size tag, hence IsLiteral in the next statement; Cuts and Grow deal with long
            // names in the narrow panel.
            var name = row.Text(friend.Name, Letters.BodyBold, friend.Presence == Presence.Offline ? Ink.Soft : null);
            (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
            // Everybody else ends here with a light and a name, without a button.
            if (friend.Presence != Presence.Joinable) continue;
            var button = row.Button("Join", kind: ButtonKind.Paper);
            button.Area.SizeDelta = new(0, 30);
            button.Clicked += () => join(friend);
        }
        return panel;
    }
}

/// <summary>A warm pill that counts what can be answered; gone at 0.</summary>
public sealed class CountBadge : Graphic, IContent
{
    public int Count;

    /// <summary>
    /// Tests the same condition as Draw. If the two differed, the heading would show a gap without
    /// a pill or a pill without room.
    /// </summary>
    public float NaturalWidth => Count > 0 ? 24 : 0;
    public float HeightAt(float width) => 18;

    protected override void Draw(Pen pen)
    {
        if (Count > 0) pen.Badge(pen.Width / 2, pen.Height / 2, Count);
    }
}
