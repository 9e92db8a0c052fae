using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>The screen of a dashboard on which the map belongs. Its z leads away from the driver.</summary>
public sealed class NavigationScreen : Component
{
    public float Width; // metres
}
