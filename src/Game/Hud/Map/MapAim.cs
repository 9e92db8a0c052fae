using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud.Map;

/// <summary>
/// A cross on the large map, for who has neither mouse nor fingers: arrows and stick move the land under it, and the cross itself where the land ends.
/// </summary>
public sealed class MapAim : Grip
{
    const float Speed = 0.9f; // of half of what is seen, a second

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

/// <summary>Seen while it is aimed, and while keys or pad could take it.</summary>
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
