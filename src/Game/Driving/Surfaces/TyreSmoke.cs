using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>The smoke of one tyre: it curls up behind the wheel, spreads and stays in the air while the car drives on.</summary>
static class TyreSmoke
{
    const float Pitch = -130; // degrees: up and back
    const float Thickest = 0.12f; // of its life

    static readonly Material material = new(Shader.Smoke, "Tyre smoke");

    public static ParticleSystem Build(SceneObject wheel)
    {
        var puffs = new SceneObject("smoke", wheel);
        puffs.Transform.LocalRotation = Maths.Euler(Pitch, 0, 0);
        return puffs.Add<ParticleSystem>(smoke =>
        {
            smoke.Material = material;
            smoke.PlaysWhenEnabled = false;
            smoke.Most = 150;
            smoke.ParticleLifetime = new(1.1f, 1.9f);
            (smoke.Spread, smoke.Radius, smoke.Spin, smoke.Drag, smoke.Growth) = (35, 0.12f, new(-40, 40), 1.2f, 2.2f);
            smoke.ColorOverLifetime = new() { Alphas = [new(0, 0), new(1, Thickest), new(0, 1)] };
        });
    }
}
