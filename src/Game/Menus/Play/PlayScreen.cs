/*
 * Builds the play screen's layout and connects it to the components that run it. New makes a side
 * sheet with two sibling pages, the content and the connecting message, and puts the profile and
 * the three views inside the content. The Add methods create the widgets and hand them to their
 * manager's fields. Texts left empty here are filled by those managers, and PlayPanelManager,
 * which New returns, decides which view is visible.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Menus.Play;

/// <summary>The screen for driving with others: start at once, join a room from the list, or create one. The car stays visible beside it.</summary>
public static class PlayScreen
{
    /// <summary>
    /// The join field allows 5 + 24 = 29 characters, because a code from a friend may start with
    /// its region.
    /// </summary>
    const int LongestName = 24, LongestCode = 24, LongestRegion = 5; // with its colon

    public static void Build(Area screen) => New(screen);

    public static PlayPanelManager New(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 96);
        // The profile and the views all belong to this page, so PlayPanelController hides them
        // together by switching off one object.
        var content = Page(sheet, "Content");
        var profile = AddProfile(content);
        content.Line();
        // All three are built at once and share one place; PlayPanelManager keeps one of them
        // active.
        Area main = Page(content, "Main"), join = Page(content, "Join"), create = Page(content, "Create");
        var connecting = AddConnecting(sheet);
        return screen.Object.Add<PlayPanelManager>(play =>
        {
            (play.mainPlayPanel, play.joinPanel, play.createPanel, play.profile) = (main.Object, join.Object, create.Object, profile);
            // The main and the join view need play for its rooms and its changes of view. The
            // create view talks to the sessions directly and does without it.
            AddMain(main, play);
            AddJoin(join, play);
            AddCreate(create);
            screen.Object.Add<PlayPanelController>(panels => (panels.contentPanel, panels.connectingPanel) = (content.Object, connecting.Object));
        });
    }

    static Area Page(Area sheet, string name)
    {
        var page = sheet.Column(16, name);
        page.Grow = 1;
        return page;
    }

    static Area AddConnecting(Area sheet)
    {
        var page = Page(sheet, "Connecting");
        var middle = page.Column(24);
        (middle.Grow, middle.Object.Get<Column>()!.Align) = (1, 0.4f);
        middle.Text("Connecting", Letters.Lead, align: 0.5f);
        middle.Running();
        middle.Text("This takes a few seconds.", Letters.Label, Ink.Soft, 0.5f);
        return page;
    }

    /// <summary>The player, the region and the language of the rooms.</summary>
    static ProfilePanel AddProfile(Area content)
    {
        var player = content.Row(14);
        var picture = player.Avatar("", isYou: true, 40);
        var name = player.Text("", Letters.Lead);
        // Other texts here take color tags as markup. A name is chosen by a player, so it is
        // marked as literal to appear as written.
        name.IsLiteral = true;
        var choices = content.Row();
        // The calls add their columns to the same row, so their order is the order on the screen.
        Choice region = AddChoice("Region"), language = AddChoice("Language");
        return content.Object.Add<ProfilePanel>(profile =>
            (profile.profileImage, profile.nameText, profile.regionDropdown, profile.languageDropdown) = (picture, name, region, language));

        Choice AddChoice(string label)
        {
            var column = choices.Column(6);
            column.Grow = 1;
            column.SizeDelta = new(1, 0); // both are equally wide, whatever they contain
            column.Text(label, Letters.Label, Ink.Soft);
            var choice = column.DropDown(0, "");
            (choice.FollowsArrows, choice.LeadsAway) = (false, true); // every step would reconnect
            return choice;
        }
    }

    // ---- the three views

    static void AddMain(Area view, PlayPanelManager play) => view.Object.Add<MainPlayPanelManager>(main =>
    {
        main.playPanelManager = play;
        // Empty until MainPlayPanelManager writes the count, and hidden while that is 0 or the
        // lobby is not connected.
        main.onlinePlayerCountText = view.Text("", Letters.BodyBold, Ink.Success);
        main.playNowButton = view.MainButton("Play now", Icons.Play);
        main.playNowButton.Get<ButtonLook>()!.Style = Letters.Title;
        main.playNowButton.Area.SizeDelta = new(0, 72);
        (main.joinRoomButton, main.RoomsText) = AddWay(view, Icons.Players, "Join a room", "");
        (main.createRoomButton, _) = AddWay(view, Icons.Host, "Create a room", "Open to all, or with a code for friends");
        // MainPlayPanelManager.ShowAccess decides whether this one is visible.
        main.retryButton = view.Button("Reconnect");
    });

    /// <summary>
    /// Returns the second line along with the button, because the one for joining is rewritten with
    /// the number of rooms. The one for creating is fixed, so its caller discards it.
    /// </summary>
    static (Button, Text) AddWay(Area view, Icon icon, string name, string says)
    {
        var way = view.Pressable(name, PressGround.Card, 16).AsRow(16);
        way.Area.Icon(icon, 24);
        var words = way.Area.Column(3);
        // The words take the width between the two icons, which keeps the arrow at the far end.
        words.Grow = 1;
        words.Text(name, Letters.Lead);
        var text = words.Text(says, Letters.Label, Ink.Soft);
        text.Cuts = true;
        way.Area.Icon(Icons.Next, 16, Ink.Faint);
        return (way, text);
    }

    static void AddJoin(Area view, PlayPanelManager play) => view.Object.Add<JoinPanelManager>(join =>
    {
        join.playPanelManager = play;
        var list = view.List(6);
        Area.Of(list).Grow = 1;
        join.roomListParent = list.Content;
        join.roomList = list.Object;

        // Grows like the list above. As one of the two is active at a time, they take the same
        // space and the row for the code stays in its place.
        var empty = view.Column(22);
        (empty.Grow, empty.Object.Get<Column>()!.Align) = (1, 0.5f);
        // Nothing builds its own text, so it is searched for here. JoinPanelManager writes into
        // it, depending on the connection.
        join.noRoomText = empty.Nothing(Icons.Players, "").Object.FindInChildren<Text>()!;
        join.noRoomCreateButton = empty.MainButton("Create a room", Icons.Plus);
        join.noRoomCreateButton.Area.SizeDelta = new(0, 52);
        join.noRoomToJoinPanel = empty.Object;

        view.Line();
        var row = view.Row(8);
        join.passInput = row.Field("Private room code", longest: LongestRegion + LongestCode);
        join.passInput.Area.Grow = 1;
        join.joinByPassButton = row.Button("Join", Icons.Unlock);
        join.joinByPassButton.Area.SizeDelta = new(104, 44);
    });

    static void AddCreate(Area view) => view.Object.Add<CreatePanelManager>(create =>
    {
        (create.roomNameInput, _) = AddField("Room name", "", LongestName);
        // Starts switched off; CreatePanelManager reads this when created and hides the part with
        // the code to match.
        create.privateRoomToggle = view.Setting("Private room").Toggle(false);
        (create.passCodeInput, create.CodePart) = AddField("Code", "Any word works", LongestCode);
        // Added to the code's column and not to the view, so that it appears and disappears with
        // the field.
        create.CodePart.Text("Friends of anybody inside can join. Everyone else needs the code.", Letters.Label, Ink.Soft).Wraps = true;
        // Takes the free height, so that the button below sits at the bottom whether the code is
        // shown or not.
        view.Spring();
        create.playNowButton = view.MainButton("Create", Icons.Plus);
        create.playNowButton.Area.SizeDelta = new(0, 60);

        (InputField, Area) AddField(string label, string placeholder, int longest)
        {
            var column = view.Column(6);
            column.Text(label, Letters.Label, Ink.Soft);
            // The column is returned too, so that a caller can hide the label and the field as
            // one.
            return (column.Field(placeholder, longest: longest), column);
        }
    });
}
