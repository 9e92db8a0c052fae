using Kestrava.Engine.Objects;

namespace Kestrava.Game.Garage;

/// <summary>The screen on which a car gets better parts.</summary>
public sealed class UpgradePanelManager : Component
{
    public void ShowCategoriesPanel() { }
}
