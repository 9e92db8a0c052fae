using Kestrava.Engine.Objects;

namespace Kestrava.Game.Menus;

/// <summary>Name, picture and character: at the first start, and whenever the player wants to change them.</summary>
public sealed class IntroPanelManager : Component
{
    public void BeginEditProfileFlow(Action? onCompleted, Action? onCancelled) { }
    public void Cancel() { }
}
