/*
 * Draws the room's player list and the details of one player from plain RoomPlayer values. AddList
 * and AddDetails do the work and report presses through the callbacks they are given; the three
 * Build methods call them over the driving HUD with sample players and callbacks that do nothing.
 * No state is kept between calls: each row and button holds the player it was built with, so a
 * changed friendship or mute shows only after the panel is built again.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Social;

/// <summary>Somebody in the same room.</summary>
public readonly record struct RoomPlayer(string Name, string Id, Friendship Friendship = Friendship.None, bool IsYou = false, bool IsMuted = false);

/// <summary>
/// What a button in the details asks for. Friend and Mute each cover both directions, so the
/// handler must look at the player's state to know whether to add or remove, mute or unmute.
/// </summary>
public enum PlayerAction { Friend, Message, SendMoney, Teleport, Mute, SellCar }

/// <summary>Who drives here too, and what one can do with him.</summary>
public static class RoomPlayersScreen
{
    const float Width = 364, Top = 84, Height = 408; // the gauge begins below

    /// <summary>
    /// Covers the cases that the rows treat differently: the own entry, several friendships, a
    /// muted player, a long name, a name with markup and an empty Id. BuildDetails and
    /// BuildDetailsWaiting pick entries 5 and 1 by position, so the order matters.
    /// </summary>
    static readonly RoomPlayer[] players =
    [
        new("Mirela", "", IsYou: true), new("Jonas", "7KD20M", Friendship.Friends), new("山田 花子", "H4N4K0", Friendship.AsksYou),
        new("tvora_k", "1XQ8PA", Friendship.Asked),
        new("<size=900%>BIG", "666XXX", IsMuted: true), new("Bartholomäus von Hohenfels", "B4RTH0"), new("Player 14", ""),
    ];

    public static void Build(Area screen)
    {
        DrivingHud.AddDriver(screen, 0);
        AddList(screen, players, 8, _ => { }, _ => { });
    }

    public static void BuildDetails(Area screen)
    {
        DrivingHud.AddDriver(screen, 0);
        AddDetails(screen, players[5], "roadster", isTeleportPending: false, _ => { }, () => { });
    }

    public static void BuildDetailsWaiting(Area screen)
    {
        DrivingHud.AddDriver(screen, 0);
        // The with expression makes a muted copy; the shared sample stays unmuted for the list.
        AddDetails(screen, players[1] with { IsMuted = true }, "supercar", isTeleportPending: true, _ => { }, () => { });
    }

    /// <summary>
    /// The limit in most is only shown, not enforced: seven players and a limit of 8 give "7/8".
    /// </summary>
    public static Area AddList(Area screen, IReadOnlyList<RoomPlayer> players, int most, Action<RoomPlayer> open, Action<RoomPlayer> befriend)
    {
        screen.Object.Add<FocusPanel>();
        var panel = screen.Panel("Players", padding: 14, gap: 10).Hang(At.TopRight, Width, Height, Surfaces.Margin, Top);
        var head = panel.Row();
        head.Text("In this room", Letters.Lead).Area.Grow = 1;
        head.Text($"{players.Count}/{most}", Letters.Lead, Ink.Soft);
        head.IconButton(Icons.Close, 32);
        var list = panel.List(4);
        Area.Of(list).Grow = 1;
        foreach (var player in players) AddPlayer(list.Content, player, open, befriend);
        return panel;
    }

    static void AddPlayer(Area list, RoomPlayer player, Action<RoomPlayer> open, Action<RoomPlayer> befriend)
    {
        var row = list.Pressable(player.Name, PressGround.None, 6).AsRow(12);
        row.Area.SizeDelta = new(0, 50);
        // Without an Id the row cannot be pressed, and the return further down leaves out the
        // friend button and the arrow.
        row.IsInteractable = player.Id.Length > 0;
        row.Clicked += () => open(player);
        row.Area.Avatar(player.Name, player.IsYou, 36);
        var name = row.Area.Text(player.Name, Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
        if (player.IsMuted) row.Area.Icon(SocialWidgets.Mute, 18, Ink.Falling);
        if (player.Id.Length == 0) return;
        if (player.Friendship != Friendship.Friends)
        {
            // Friends do not get here, so the default serves a player with no request in either
            // direction.
            var (color, icon) = player.Friendship switch
            {
                Friendship.Asked => (Ink.Falling, Icons.Close), Friendship.AsksYou => (Ink.Warning, Icons.Check), _ => (Ink.Success, Icons.FriendAdd),
            };
            var button = row.Area.Pressable("Friend", PressGround.Card, 0);
            (button.Area.SizeDelta, button.Get<Column>()!.Align, button.Get<PressLook>()!.Radius) = (new(38), 0.5f, Surfaces.Button);
            button.Area.Icon(icon, 19, color);
            button.Clicked += () => befriend(player);
        }
        row.Area.Icon(Icons.Next, 14, Ink.Faint);
    }

    /// <param name="car">that he drives now; empty: none</param>
    public static Area AddDetails(Area screen, RoomPlayer player, string car, bool isTeleportPending, Action<PlayerAction> act, Action close)
    {
        screen.Object.Add<FocusPanel>();
        var panel = screen.Panel("Player", padding: 16, gap: 12).Hang(At.TopRight, Width, 0, Surfaces.Margin, Top);
        var head = panel.Row(12);
        head.Avatar(player.Name, size: 52);
        var words = head.Column(3);
        words.Grow = 1;
        var name = words.Text(player.Name, Letters.Lead);
        (name.IsLiteral, name.Cuts) = (true, true);
        words.Text($"(#{player.Id})", Letters.Label, Ink.Faint).IsLiteral = true;
        var away = head.IconButton(Icons.Close, 32);
        away.Clicked += close;
        if (car.Length > 0)
        {
            var stand = panel.Panel("Car", Ground.Card, 6);
            stand.Car(car, 300, 58).Area.SizeDelta = new(0, 132);
        }
        // The local player gets no actions, just the head and the car.
        if (player.IsYou) return panel;
        var (word, kind) = player.Friendship switch
        {
            Friendship.Asked => ("Cancel", ButtonKind.Danger), Friendship.AsksYou => ("Reject", ButtonKind.Danger),
            Friendship.Friends => ("Remove", ButtonKind.Danger), _ => ("Add", ButtonKind.Paper),
        };
        var grid = panel.Child("Actions");
        grid.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (2, 44, 8));
        // The icon is chosen by comparing the word, so renaming "Add" above without changing it
        // here would give that button the remove icon.
        Add(word, word == "Add" ? Icons.FriendAdd : SocialWidgets.FriendRemove, PlayerAction.Friend, kind);
        Add("Message", Icons.Chat, PlayerAction.Message);
        Add("Send money", Icons.Cash, PlayerAction.SendMoney);
        // A pending teleport changes the word, the icon and the tint; the button's handler still
        // reports Teleport.
        var teleport = Add(isTeleportPending ? "Waiting" : "Teleport", isTeleportPending ? Icons.Clock : Icons.Pin, PlayerAction.Teleport);
        if (isTeleportPending) teleport.Area.Child<Tint>("Pending", tint => tint.Color = Ink.Warning).Area.Fill();
        Add(player.IsMuted ? "Unmute" : "Mute", player.IsMuted ? Icons.Audio : SocialWidgets.Mute, PlayerAction.Mute);
        Add("Sell car", Icons.Garage, PlayerAction.SellCar);
        return panel;

        Button Add(string label, Icon icon, PlayerAction action, ButtonKind kind = ButtonKind.Quiet)
        {
            var button = grid.Button(label, icon, kind);
            button.Clicked += () => act(action);
            return button;
        }
    }
}

/// <summary>An edge in a colour, around something that waits.</summary>
public sealed class Tint : Graphic
{
    /// <summary>
    /// Draws a faint fill and a full-strength edge in the same Color. Both use the corner radius of
    /// a button, so that they follow the shape of the Teleport button they are laid over.
    /// </summary>
    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, Color.WithAlpha(40), Surfaces.Button);
        pen.Outline(pen.Bounds, Color, Surfaces.Button, 1.5f);
    }
}
