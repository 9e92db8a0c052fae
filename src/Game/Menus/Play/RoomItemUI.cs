/*
 * Builds and fills one row of the room list. New lays out the widgets and hands them to the
 * component; Setup then gives the row its room and callback, and can be called again to show
 * another room. A click on the button passes the room held at that moment to the callback.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Menus.Play;

/// <summary>A room in the list.</summary>
public sealed record RoomInfo(string roomName, string displayName, int playerCount, int maxPlayers);

/// <summary>One line in the list of rooms: its name, how full it is, and a button to join.</summary>
public sealed class RoomItemUI : Component
{
    const float NearlyFull = 0.8f;

    [Needed] public Text roomNameText = null!, playerCountText = null!;
    [Needed] public Image statusIndicator = null!;
    [Needed] public Button joinButton = null!;

    RoomInfo room = null!;
    Action<RoomInfo>? onJoinClicked;

    public static RoomItemUI New(Area list)
    {
        var row = list.Panel("Room", Ground.Card, 0);
        row.SizeDelta = new(0, 52);
        var inside = row.Row(12);
        inside.Grow = 1;
        inside.Object.Get<Row>()!.Padding = new(14, 0, 6, 0);
        var dot = inside.Child<Image>("Room left");
        (dot.Radius, dot.Area.SizeDelta) = (4, new(8));
        var name = inside.Text("", Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
        var count = inside.Text("", Letters.LabelBold, Ink.Soft);
        var button = inside.Button("Join");
        button.Area.SizeDelta = new(72, 40);
        return row.Object.Add<RoomItemUI>(item =>
            (item.roomNameText, item.playerCountText, item.statusIndicator, item.joinButton) = (name, count, dot, button));
    }

    /// <summary>
    /// The handler is attached once and reads the fields at the click, so a repeated Setup adds no
    /// second handler. Before the first Setup a click calls nothing.
    /// </summary>
    protected override void Created() => joinButton.Clicked += () => onJoinClicked?.Invoke(room);

    public void Setup(RoomInfo room, Action<RoomInfo> onJoinClicked)
    {
        (this.room, this.onJoinClicked) = (room, onJoinClicked);
        bool isFull = room.playerCount >= room.maxPlayers;
        (roomNameText.Content, roomNameText.Color) = (room.displayName, isFull ? Ink.Faint : Ink.Text);
        playerCountText.Content = $"{room.playerCount}/{room.maxPlayers}";
        // Full is tested first because a full room also passes the second test. With 8 places the
        // limit is 6.4, so 6 players give Success, 7 give Warning and 8 give Error.
        statusIndicator.Color = isFull ? Ink.Error : room.playerCount >= NearlyFull * room.maxPlayers ? Ink.Warning : Ink.Success;
        joinButton.IsInteractable = !isFull;
        joinButton.Get<ButtonLook>()!.Label = isFull ? "Full" : "Join";
    }
}
