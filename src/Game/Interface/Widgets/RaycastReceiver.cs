/*
 * Takes part in touch handling through CatchesTouches alone, since its Draw paints nothing.
 */
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Catches touches without being visible.</summary>
public sealed class RaycastReceiver : Graphic
{
    public RaycastReceiver() => CatchesTouches = true;

    protected override void Draw(Pen pen) { }
}
