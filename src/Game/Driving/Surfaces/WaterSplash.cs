using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>The water that a car throws up: a burst where it drives in, then a bow wave as long as it moves.</summary>
public sealed class WaterSplash : Component, IWorldShiftListener
{
    const float Draught = 0.12f, Drowned = 1.5f; // m; there is no splash in shallower or deeper water
    const float SlowestSplash = 2;   // m/s
    const float BurstPerSpeed = 5, MostInBurst = 90; // drops on each side, for each m/s
    const float RatePerSpeed = 9;    // drops a second for each m/s
    const float Pitch = -40, Yaw = 62; // degrees: up, and ahead to both sides

    static readonly Material water = Spray();

    /// <summary>A handful of drops: a few large ones among many small ones, fewer towards the edge.</summary>
    static Material Spray()
    {
        const int side = 64, drops = 70;
        float[] cover = new float[side * side];
        var chance = new Random(7);
        for (int i = 0; i < drops; i++)
        {
            var (sin, cos) = MathF.SinCos(chance.NextSingle() * MathF.Tau);
            float away = chance.NextSingle() * 0.42f * side, radius = 1 + 3.5f * MathF.Pow(chance.NextSingle(), 4);
            var middle = new Vector2(side / 2f) + new Vector2(sin, cos) * away;
            for (int at = 0; at < cover.Length; at++)
                cover[at] = MathF.Max(cover[at], Maths.Clamp01(radius + 0.5f - Vector2.Distance(middle, new(at % side, at / side))));
        }
        byte[] pixels = new byte[cover.Length * 4];
        for (int at = 0; at < cover.Length; at++) pixels.AsSpan(at * 4, 4).Fill((byte)(255 * cover[at]));
        var material = new Material(Shader.Smoke, "Splash");
        material.SetTexture("_BaseMap", new Texture(side, side, pixels, "drops") { Repeats = false });
        return material;
    }

    CarManager car = null!;
    ContactShadow ground = null!;
    ParticleSystem[] sides = [];
    bool isIn;

    public static void Add(SceneObject body, CarManager car, ContactShadow ground) => body.Add<WaterSplash>(splash =>
        (splash.car, splash.ground, splash.sides) = (car, ground, [AddDrops(body, ground, -1), AddDrops(body, ground, 1)]));

    static ParticleSystem AddDrops(SceneObject body, ContactShadow ground, int side)
    {
        var wheel = new SceneObject("splash", body);
        wheel.Transform.SetLocalPose(new(side * ground.HalfWidth, 0.2f, ground.HalfLength * 0.65f), Maths.Euler(Pitch, side * Yaw, 0));
        return wheel.Add<ParticleSystem>(drops =>
        {
            (drops.Material, drops.PlaysWhenEnabled, drops.Most) = (water, false, 260);
            (drops.ParticleLifetime, drops.Size, drops.Growth, drops.Spin) = (new(0.5f, 1.1f), new(0.3f, 0.7f), 1.9f, 0);
            drops.Stretch = 0.05f;
            (drops.Spread, drops.Radius, drops.VerticalForce, drops.Drag) = (30, 0.25f, -9, 0.4f);
            drops.ColorOverLifetime = new()
            {
                Colors = [new(new(0.85f, 0.93f, 0.95f), 0), new(new(0.9f, 0.95f, 0.96f), 1)],
                Alphas = [new(0.85f, 0), new(0, 1)],
            };
        });
    }

    /// <summary>Depth in metres of the water in which a car drives; 0 where it is too shallow to matter, or so deep that the car has sunk.</summary>
    public static float DepthAt(Vector3 ground)
    {
        var sky = Sky.Active;
        float depth = sky == null ? 0 : sky.SeaLevel - ground.Y;
        return depth is <= Draught or > Drowned ? 0 : depth;
    }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta)
    {
        foreach (var drops in sides) drops.Shift(delta);
    }

    protected override void Frame()
    {
        if (DepthAt(Transform.Position) == 0)
        {
            if (isIn)
                foreach (var drops in sides) drops.Stop();
            (isIn, ground.Speed) = (false, 0);
            return;
        }
        var velocity = car.carRigidbody.Velocity;
        float speed = velocity.Length();
        ground.Speed = Vector3.Dot(velocity, Transform.Forward);
        foreach (var drops in sides)
        {
            drops.Speed = new(0.35f * speed, 0.95f * speed);
            drops.Rate = speed < SlowestSplash ? 0 : speed * RatePerSpeed;
            if (isIn) continue;
            drops.Play();
            drops.Emit((int)MathF.Min(speed * BurstPerSpeed, MostInBurst));
        }
        isIn = true;
    }
}
