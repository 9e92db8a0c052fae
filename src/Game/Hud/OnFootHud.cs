using Kestrava.Engine.Interface;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Social.Emoji;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>What somebody who walks has on the screen: the car to get into, and pictures to show others.</summary>
public static class OnFootHud
{
    /// <summary>There while a car is within reach whose door is open.</summary>
    public static (Button Button, Text Car) AddGetIn(Area screen)
    {
        var button = screen.Pressable("Get in", padding: 12).AsRow(14);
        button.Area.Hang(At.Bottom, 0, 60, y: Surfaces.Margin);
        button.Area.Icon(Icons.Door, 28, Ink.Success);
        var words = button.Area.Column(0);
        words.Text("Get in", Letters.BodyBold);
        var car = words.Text("", Letters.Label, Ink.Soft);
        button.Area.Cap("G");
        button.Clicked += InputManager.InOutVehicle;
        button.Object.SetActive(false);
        return (button, car);
    }

    /// <summary>Six in a row; the rest is pulled up.</summary>
    public static void AddPicker(Area screen, Action<int> send)
    {
        const float Cell = 54;
        var panel = screen.Panel("Emoji", padding: 10).Hang(At.BottomRight, 6 * Cell + 20, 5 * Cell + 20, Surfaces.Margin, 104);
        if (DrivingWidgets.ForFingers) panel.Hang(At.TopRight, 6 * Cell + 20, 5 * Cell + 20, Surfaces.Margin, 138);
        var list = panel.List(0);
        Area.Of(list).Grow = 1;
        var grid = list.Content.Child("Grid");
        grid.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight) = (6, Cell));
        for (int i = 0; i < EmojiSign.Count; i++)
        {
            int index = i;
            var cell = grid.Pressable("Emoji", PressGround.None, 0);
            cell.Get<Column>()!.Align = 0.5f;
            cell.Area.Child<EmojiSign>("Picture", picture => (picture.Index, picture.Size) = (index, 36));
            cell.Clicked += () => send(index);
        }
    }
}
