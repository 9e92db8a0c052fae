using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>Air drawn in: one gulp a cylinder, ringing in runners and air box, let out by an open throttle.</summary>
public sealed class Intake(EngineCharacter character)
{
    const float GulpHertz = 260;

    readonly Body box = new(character.IntakeModes);
    OnePole first = new(GulpHertz), second = new(GulpHertz), rush = new(2500);
    Noise noise = new(77);
    float gulp;

    public void Draw(float strength) => gulp += 40 * strength;

    public float Next(float throttle)
    {
        float flow = second.Low(first.Low(gulp));
        gulp = 0;
        float open = 0.06f + 0.94f * throttle * throttle;
        float air = flow * (1 + 0.8f * rush.Low(noise.Next()));
        return character.Intake * open * box.Ring(air);
    }
}
