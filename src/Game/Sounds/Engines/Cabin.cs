using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The engine as heard from a seat: the body keeps out the treble and resonates at the cabin's own frequencies.</summary>
/// <param name="size">1 is a saloon's; larger rooms boom lower</param>
/// <param name="wool">sound insulation: 0 is bare metal, 0.5 a saloon, 1 a luxury car</param>
public sealed class Cabin(float size = 1, float wool = 0.5f)
{
    readonly Body room = new((48 / size, 0.5f, 0.8f), (86 / size, 0.35f, 0.8f), (142 / size, 0.4f, 0.3f), (230 / size, 0.6f, 0.2f));
    readonly float leak = 0.45f * MathF.Pow(2, 0.5f - wool); // what comes round the doors
    Filter wall = new(640 * MathF.Pow(2, 1 - 2 * wool), 1.3f);
    OnePole firewall = new(2200 * MathF.Pow(2, 1 - 2 * wool));

    public float Next(float exhaust, float breath, float metal) =>
        0.6f * room.Ring(exhaust) + 0.3f * wall.Low(exhaust + 0.6f * breath)
        + firewall.Low(0.35f * breath + metal) + leak * (exhaust + metal);
}
