using Kestrava.Engine.Interface;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>The interface on foot: the button for getting into a car.</summary>
public static class OnFootHud
{
    /// <summary>Shown while there is a car nearby that the player can get into.</summary>
    public static (Button Button, Text Car) AddGetIn(Area screen)
    {
        var button = screen.Pressable("Get in", padding: 12).AsRow(14);
        button.Area.Hang(At.Bottom, 0, 60, y: Surfaces.Margin);
        button.Area.Icon(Icons.Door, 28, Ink.Success);
        var words = button.Area.Column(0);
        words.Text("Get in", Letters.BodyBold);
        var car = words.Text("", Letters.Label, Ink.Soft);
        car.IsLiteral = true; // may contain a player's name
        button.Area.Cap(RoadKeys.InAndOut);
        button.Clicked += InputManager.InOutVehicle;
        button.Object.SetActive(false);
        return (button, car);
    }
}
