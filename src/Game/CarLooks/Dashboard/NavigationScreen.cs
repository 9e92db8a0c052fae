using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>The screen in a dashboard that shows the map. Its z axis points away from the driver.</summary>
public sealed class NavigationScreen : Component
{
    public float Width; // metres
}
