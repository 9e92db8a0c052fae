using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Sounds;

/// <summary>The fire of one tail pipe: a short one when unburnt fuel pops, a long blue one from nitro.</summary>
public static class ExhaustFlames
{
    // bright enough to glow
    static readonly Vector3 Yellow = new(1.1f, 0.38f, 0.05f), Red = new(0.8f, 0.12f, 0.01f), Blue = new(0.25f, 0.6f, 3), White = new(1.6f, 2.2f, 3.4f);

    static readonly Material fire = MakeFire();

    /// <summary>A soft glow with a few tongues, which adds its light to what is behind it.</summary>
    static Material MakeFire()
    {
        const int side = 32;
        byte[] pixels = new byte[side * side * 4];
        for (int i = 0; i < side * side; i++)
        {
            var fromMiddle = new Vector2(i % side + 0.5f, i / side + 0.5f) / (side / 2) - Vector2.One;
            float angle = MathF.Atan2(fromMiddle.Y, fromMiddle.X), reach = 0.8f + 0.12f * MathF.Sin(3 * angle) + 0.08f * MathF.Sin(5 * angle + 1);
            float glow = MathF.Max(0, 1 - fromMiddle.Length() / reach);
            pixels.AsSpan(i * 4, 4).Fill((byte)(255 * Maths.SmoothStep(glow)));
        }
        var material = new Material(Shader.Unlit, "fire");
        material.SetTexture("_BaseMap", new Texture(side, side, pixels, "fire") { Repeats = false });
        material.SetFloat("_Additive", 1);
        return material;
    }

    /// <param name="tail">the end of the pipe, pointing backwards</param>
    public static void Add(SceneObject tail, CarManager hub)
    {
        var pipe = new SceneObject("exhaust", tail);
        var exhaust = pipe.Add<ExhaustScript>();
        exhaust.popParticles = [AddFire(pipe, Yellow, Red, flames =>
        {
            (flames.InLocalSpace, flames.PlaysWhenEnabled, flames.IsLooping) = (true, false, false);
            (flames.Duration, flames.Burst, flames.Rate, flames.Spread) = (0.08f, 5, 60, 35); // side by side, as on top of each other they would be a lamp
            (flames.ParticleLifetime, flames.Speed, flames.Size, flames.Growth) = (new(0.05f, 0.13f), new(2, 6), new(0.05f, 0.15f), 1.8f);
        })];

        var nitro = new SceneObject("nitro flame", pipe);
        AddFire(nitro, White, Blue, flames =>
        {
            (flames.InLocalSpace, flames.Rate, flames.Spread, flames.Stretch) = (true, 160, 4, 0.05f);
            (flames.ParticleLifetime, flames.Speed, flames.Size, flames.Growth) = (new(0.03f, 0.06f), new(5, 9), new(0.12f, 0.18f), 0.5f);
        });
        nitro.Add<Lamp>(glow => (glow.Color, glow.Strength, glow.Range, glow.Falloff) = (Blue, 0.7f, 7, 0.5f));
        exhaust.nosObjects = [nitro];
        exhaust.Initialize(hub);
    }

    static ParticleSystem AddFire(SceneObject place, Vector3 young, Vector3 old, Action<ParticleSystem> shape) =>
        place.Add<ParticleSystem>(flames =>
        {
            flames.Material = fire;
            flames.Spread = 14;
            flames.Spin = new(-200, 200);
            flames.ColorOverLifetime = new() { Colors = [new(young, 0), new(old, 1)], Alphas = [new(0.9f, 0), new(0, 1)] };
            shape(flames);
        });
}
