using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Adverts;

/// <summary>A place in the world that shows adverts.</summary>
public sealed class AdvertSurface : Component
{
    internal static readonly List<AdvertSurface> All = [];

    public string Placement = "";
    internal int Looks; // consecutive checks in which it was visible

    protected override void Enabled() => All.Add(this);

    protected override void Disabled()
    {
        All.Remove(this);
        Looks = 0;
    }
}

/// <param name="NetRevenue">in hundredths of the currency's unit</param>
public readonly record struct AdvertImpression(string Placement, string? Currency, double NetRevenue, string? Format);

/// <summary>
/// Counts views of the posters on the island's billboards. A poster counts as seen after a second in view, and again after it has been out of view.
/// </summary>
public sealed class BillboardService : Component
{
    const float BetweenLooks = 0.5f, Sight = 90; // seconds, metres
    const int LooksForImpression = 3;
    const float Slant = 0.3f; // cosine of the steepest angle at which a poster can still be read

    double next;

    public event Action<AdvertImpression>? Impression;

    protected override void Frame()
    {
        if (Clock.Time < next || Camera.Main is not Camera eye || eye == null) return;
        next = Clock.Time + BetweenLooks;
        foreach (var surface in AdvertSurface.All)
        {
            surface.Looks = IsSeen(surface.Transform, eye) ? surface.Looks + 1 : 0;
            if (surface.Looks == LooksForImpression) Impression?.Invoke(new(surface.Placement, "", 0, "poster"));
        }
    }

    static bool IsSeen(Transform surface, Camera eye)
    {
        var towards = surface.Position - eye.Transform.Position;
        float away = towards.Length();
        if (away > Sight || MathF.Abs(Vector3.Dot(towards, surface.Forward)) < Slant * away) return false;
        var spot = eye.WorldToViewport(surface.Position);
        return spot is { Z: > 0, X: > 0 and < 1, Y: > 0 and < 1 };
    }
}
