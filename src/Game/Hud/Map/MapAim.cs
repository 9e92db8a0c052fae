using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud.Map;

/// <summary>
/// A crosshair on the large map, for keyboard and pad: arrows and stick move the land beneath it or, at the edge of the land, the cross itself.
/// </summary>
public sealed class MapAim : Grip
{
    const float Speed = 0.9f; // share of half the visible height, per second

    [Needed] public MinimapRuntime Map = null!;

    public event Action<Vector2>? Chosen;
    public event Action? GivenUp;

    protected override void Frame() => Area.AnchoredPosition = (Map.Wanted - Map.expandedRenderer.Centre) * Map.expandedRenderer.Zoom;

    protected override void Pull(Vector2 way) => Map.LookAt(Map.Wanted + way * Map.FieldOfView * Speed * Clock.UnscaledFrameTime);

    protected override void Released(bool isMeant)
    {
        if (isMeant) Chosen?.Invoke(Map.Wanted);
        else GivenUp?.Invoke();
    }
}

/// <summary>The crosshair's look. It is visible while in use, and while it has the focus of keyboard or pad.</summary>
public sealed class MapCross : Graphic
{
    [Needed] public MapAim Aim = null!;

    protected override void Draw(Pen pen)
    {
        if (!Aim.IsHeld && !Aim.ShowsFocus) return;
        float x = pen.Width / 2, y = pen.Height / 2;
        pen.Arc(x, y, 17, 0, 360, Ink.Night.WithAlpha(150), 6);
        pen.Arc(x, y, 17, 0, 360, Ink.Light, 3);
        if (Aim.IsHeld) pen.Disc(x, y, 3.5f, Ink.Ember);
    }
}
