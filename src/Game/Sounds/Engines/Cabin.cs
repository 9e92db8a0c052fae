using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The same engine from the seat: the shell keeps the treble out and booms at the room's own notes.</summary>
public sealed class Cabin
{
    readonly Body room = new((48, 0.5f, 0.8f), (86, 0.35f, 0.9f), (142, 0.3f, 0.6f), (230, 0.4f, 0.4f));
    Filter wall = new(420, 1.2f);
    OnePole firewall = new(2200);

    public float Next(float exhaust, float breath, float metal) =>
        0.6f * room.Ring(exhaust) + 0.5f * wall.Low(exhaust + 0.6f * breath)
        + 0.5f * firewall.Low(breath + metal) + 0.04f * (exhaust + metal);
}
