using Kestrava.Engine.Interface;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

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
        car.IsLiteral = true; // a player's name may stand in it
        button.Area.Cap(RoadKeys.InAndOut);
        button.Clicked += InputManager.InOutVehicle;
        button.Object.SetActive(false);
        return (button, car);
    }
}
