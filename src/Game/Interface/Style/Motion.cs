using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Style;

/// <summary>How long things take, in seconds.</summary>
public static class Motion
{
    public const float Press = 0.08f, Release = 0.12f, Hover = 0.12f;
    public const float PanelIn = 0.22f, PanelOut = 0.14f, PanelWay = 16; // units that a panel slides in from the side
    public const float DialogIn = 0.18f, DialogFrom = 0.96f;             // scale at the start
    public const float ToastIn = 0.18f, ToastOut = 0.14f;
    public const float PopUpIn = 0.25f;
    public const float Star = 0.35f, BetweenStars = 0.18f;
    public const float Count = 0.35f, CountPunch = 0.12f;
}

/// <summary>A value between 0 and 1 that follows a switch smoothly, in real time.</summary>
public struct Glide
{
    float way;

    /// <summary>Advances by one frame, and returns the eased value.</summary>
    public float Towards(bool on, float seconds)
    {
        way = Maths.MoveTowards(way, on ? 1 : 0, Clock.UnscaledFrameTime / seconds);
        return 1 - (1 - way) * (1 - way);
    }
}
