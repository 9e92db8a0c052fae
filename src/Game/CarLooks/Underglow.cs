using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Neon under a car. Its glow lies on the ground, lamps throw its colour on what stands beside it, and thin tubes at the sills show where it comes from.
/// </summary>
public sealed class Underglow : Component
{
    /// <summary>How the neon shines: on both sides, all around, at the wheels, slowly pulsing, or as a light that runs around the car.</summary>
    enum Pattern { Sides, Round, Wheels, Breath, Chase }

    const float Strength = 0.9f, Range = 1.35f; // metres
    const float Beside = 0.34f;                                 // metres outside the tubes; lamps there imitate the light that the ground reflects
    const float ByDay = 0.28f;                                  // share of its strength by day
    const float BreathTime = 3.2f, RoundTime = 1.6f;            // s

    readonly List<(Lamp Lamp, Material Tube, float Turn)> lamps = []; // Turn is the position around the car, 0 to 1
    CarProjector pool = null!;
    Pattern pattern;
    Vector3 color; // sRGB
    float shownNight = -1;

    public static Underglow Add(SceneObject car, CarModel model, int kind, NetworkColor color)
    {
        var glow = car.Add<Underglow>(glow => (glow.pattern, glow.color) = ((Pattern)kind, color.ToColor().AsVector3()));
        foreach (var place in Places(model, glow.pattern)) glow.AddLamp(car, model, place);
        glow.pool = CarProjector.Add(car, model);
        glow.Shine();
        return glow;
    }

    static IEnumerable<Vector2> Places(CarModel model, Pattern pattern)
    {
        float side = model.WheelAnchors[1].X + 0.03f, front = model.High.Z - 0.35f, back = model.Low.Z + 0.35f, axle = model.WheelAnchors[0].Z;
        foreach (int left in (int[])[-1, 1])
        {
            if (pattern == Pattern.Wheels)
            {
                yield return new(left * side, axle);
                yield return new(left * side, -axle);
                continue;
            }
            yield return new(left * side, axle * 0.36f);
            yield return new(left * side, -axle * 0.36f);
        }
        if (pattern is Pattern.Sides or Pattern.Wheels) yield break;
        yield return new(0, front);
        yield return new(0, back);
    }

    void AddLamp(SceneObject car, CarModel model, Vector2 place)
    {
        bool isEnd = place.X == 0;
        var stand = new SceneObject("neon", car);
        stand.Transform.LocalPosition = new(place.X, model.GroundClearance + (isEnd ? 0.06f : 0.002f), place.Y);
        var eye = new SceneObject("neon's light", stand);
        eye.Transform.LocalPosition = (isEnd ? new Vector3(0, 0, MathF.Sign(place.Y)) : new(MathF.Sign(place.X), 0, 0)) * Beside + new Vector3(0, 0.06f, 0);
        var linear = color * color;
        var lamp = eye.Add<Lamp>(lamp => (lamp.Color, lamp.Range, lamp.Falloff, lamp.IsDiffuse) = (linear, Range, 1.5f, true)); // too weak to reach the cabin
        var tube = pattern < Pattern.Breath && lamps.Count > 0 ? lamps[0].Tube : new(Shader.Lit, "neon");
        tube.SetKeyword("_EMISSION", true);
        if (pattern != Pattern.Wheels && !isEnd) AddTube(stand, MathF.Sign(place.X), model.WheelAnchors[0].Z * 0.7f, tube);
        lamps.Add((lamp, tube, MathF.Atan2(place.X, place.Y) / MathF.Tau + 0.5f));
    }

    /// <summary>Only the outer side of the tube: the rest would be visible inside the car, where the floor ends before the doors.</summary>
    static void AddTube(SceneObject stand, int side, float length, Material material)
    {
        const float Thickness = 0.014f; // metres
        var mesh = Solids.Terrain(1, 1, static (_, _) => 0, Surface.Plastic);
        mesh.IsClosed = true;
        var tube = new SceneObject("neon's tube", stand);
        tube.Transform.SetLocalPose(new(side * Thickness / 2, 0, 0), Maths.Euler(0, 0, side * -90));
        tube.Transform.LocalScale = new(Thickness, 1, length);
        var looks = tube.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (mesh, [material]));
        tube.Add<LevelsOfDetail>(all => all.Levels = [new(ShowCar.Reaches[0], looks)]);
    }

    protected override void Frame()
    {
        var sky = Sky.Active;
        float night = sky != null ? sky.Light.Night : 1;
        if (pattern < Pattern.Breath && MathF.Abs(night - shownNight) < 0.02f) return;
        shownNight = night;
        Shine();
    }

    void Shine()
    {
        float byLight = Maths.Lerp(ByDay, 1, Maths.Clamp01(shownNight)), all = 0;
        foreach (var (lamp, tube, turn) in lamps)
        {
            float share = pattern switch
            {
                Pattern.Breath => 0.55f + 0.45f * MathF.Sin((float)(Clock.Time / BreathTime % 1) * MathF.Tau),
                Pattern.Chase => 0.15f + 0.85f * MathF.Pow(0.5f + 0.5f * MathF.Cos(((float)(Clock.Time / RoundTime % 1) - turn) * MathF.Tau), 3),
                _ => 1,
            };
            lamp.Strength = Strength * share * byLight;
            all += share / lamps.Count;
            tube.SetColor("_EmissionColor", new(color * 6 * share, 1));
        }
        pool.ApplyColor(color, all * byLight * byLight); // in sunlight almost nothing of it is visible
    }
}
