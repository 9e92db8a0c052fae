using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Menus.Main;

/// <summary>The main menu: the player, the places to go, the car on its stage, and the button to start driving.</summary>
public static class MainMenuPanel
{
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    public static void Build(Area screen)
    {
        AddShades(screen);
        AddPlayer(screen);
        PlacesBoard.Build(screen);
        var keys = screen.Hints((Hint.Confirm, "Select"));
        StageCarCard.Build(screen, keys.KeyHint(new("R", "RT"), "Rev"), keys.KeyHint(new("TAB", "Y"), "Next car"));
        MainMenuDailyTasksWidget.Build(screen);
        AddAside(screen);
        AddDrive(screen);
    }

    static void AddShades(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.8f); // strong, because a white road marking is behind the text
        left.Area.Pillar(0, 430);
        var below = screen.Child<Shade>();
        below.From = At.Bottom;
        below.Area.Band(0, 200);
    }

    /// <summary>The player's name and picture, and the progress to the next level. Leads to the profile.</summary>
    static void AddPlayer(Area screen)
    {
        var player = screen.Pressable("Player", PressGround.None, 8).AsRow(14);
        player.Clicked += () => Menu.GoToProfile();
        player.Area.Hang(At.TopLeft, 280, 60, Surfaces.Margin - 8, 18);
        var picture = player.Area.Avatar("", isYou: true);
        var words = player.Area.Column(3);
        words.Grow = 1;
        var line = words.Row(6);
        line.SizeDelta = new(0, 20);
        var rank = line.Child<RankBadge>("Rank");
        var name = line.Text("", Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
        var progress = words.Row();
        var level = progress.Text("", Letters.Label, Ink.Soft);
        (level.SmallestSize, level.Area.Grow) = (10, 1);
        var experience = progress.Text("", Letters.Label, Ink.Soft);
        var bar = words.Lane(0, Ink.Ember);
        (bar.Dash, bar.Gap) = (12, 3);
        screen.Object.Add<MainMenuUI>(status =>
        {
            (status.profilePictureImage, status.nicknameText, status.levelText) = (picture, name, level);
            (status.xpText, status.xpBarImage, status.rankImage) = (experience, bar, rank);
        });
    }

    /// <summary>Below the tasks: the pages to follow, as long as there are any, and the friends.</summary>
    static void AddAside(Area screen)
    {
        var aside = screen.Column(8, "Aside").Hang(At.TopRight, FriendListManager.Width, FriendListManager.Height, Surfaces.Margin, 290);
        SocialFollowRewardButtons.Build(aside);
        FriendListManager.Build(aside);
    }

    /// <summary>One button to start driving at once, and one for the list of rooms.</summary>
    static void AddDrive(Area screen)
    {
        var corner = screen.Column(12, "Drive").Hang(At.BottomRight, 276, x: Surfaces.Margin, y: Surfaces.Margin);
        RoomSign.Build(corner);
        var buttons = corner.Row(8);
        var go = buttons.MainButton("Drive", Icons.Play);
        go.Get<ButtonLook>()!.Style = Letters.Title;
        (go.Area.SizeDelta, go.Area.Grow) = (new(0, 68), 1);
        go.Clicked += static () => NetworkConnectionManager.Instance!.StartPlayNow();
        var rooms = buttons.Pressable("Rooms", padding: 10);
        rooms.Area.SizeDelta = new(68);
        rooms.Area.Icon(Icons.Players, 26);
        rooms.Area.Text("Rooms", Letters.LabelBold, align: 0.5f).SmallestSize = 11;
        rooms.Clicked += () => Menu.GoPlay();
    }
}
