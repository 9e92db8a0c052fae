using Kestrava.Engine.Interface;

namespace Kestrava.Game.Menus.Widgets;

/// <summary>Catches touches and is never seen.</summary>
public sealed class RaycastReceiver : Graphic
{
    public RaycastReceiver() => CatchesTouches = true;

    protected override void Draw(Pen pen) { }
}
