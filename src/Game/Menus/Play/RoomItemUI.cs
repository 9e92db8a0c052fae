using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Play;

/// <summary>A room of the list.</summary>
public sealed record RoomInfo(string roomName, string displayName, int playerCount, int maxPlayers);

/// <summary>One line of the list of rooms: its name, how full it is, and the way in.</summary>
public sealed class RoomItemUI : Component
{
    const float NearlyFull = 0.8f;

    [Needed] public Text roomNameText = null!, playerCountText = null!;
    [Needed] public Image statusIndicator = null!;
    [Needed] public Button joinButton = null!;

    public static RoomItemUI New(Area list, RoomInfo room, Action<RoomInfo> onJoinClicked)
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
        bool isFull = room.playerCount >= room.maxPlayers;
        var button = inside.Button(isFull ? "Full" : "Join");
        button.Area.SizeDelta = new(72, 40);
        var item = row.Object.Add<RoomItemUI>(item =>
            (item.roomNameText, item.playerCountText, item.statusIndicator, item.joinButton) = (name, count, dot, button));
        item.Setup(room, onJoinClicked);
        return item;
    }

    public void Setup(RoomInfo room, Action<RoomInfo> onJoinClicked)
    {
        bool isFull = room.playerCount >= room.maxPlayers;
        roomNameText.Content = room.displayName;
        if (isFull) roomNameText.Color = Ink.Faint;
        playerCountText.Content = $"{room.playerCount}/{room.maxPlayers}";
        statusIndicator.Color = isFull ? Ink.Error : room.playerCount >= NearlyFull * room.maxPlayers ? Ink.Warning : Ink.Success;
        joinButton.IsInteractable = !isFull;
        joinButton.Clicked += () => onJoinClicked(room);
    }
}
