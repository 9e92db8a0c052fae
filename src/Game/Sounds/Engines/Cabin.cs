using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The same engine from the seat: the shell keeps the treble out and booms at the room's own notes.</summary>
/// <param name="size">1 is a saloon's; larger rooms boom lower</param>
/// <param name="wool">0 is bare sheet, 1 a parlour, 0.5 a saloon</param>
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
