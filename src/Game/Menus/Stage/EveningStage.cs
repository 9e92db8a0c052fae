using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Menus.Stage;

/// <summary>The scene in which cars are shown: a road at dusk between hills, with a town at their foot and lamps on the car in the middle.</summary>
public static class EveningStage
{
    const float HillsFrom = 480, HillHeight = 120, MiddleOfRoad = -2, RoadHalf = 5.2f, RoadLength = 900; // metres

    public static void Build()
    {
        var sun = Vector3.Normalize(new(0.50f, -0.045f, -0.86f));
        var light = Daylight.At(height: 1, compass: 0) with
        {
            Direction = sun, TowardsSun = sun, Sun = new(0.18f, 0.10f, 0.07f),
            Zenith = new(0.018f, 0.046f, 0.170f), Horizon = new(0.085f, 0.095f, 0.270f), Glow = new(0.78f, 0.33f, 0.13f),
            Ground = new(0.022f, 0.024f, 0.042f), Clouds = 0.30f, Fog = 0.0044f, Exposure = 0.78f, Night = 0.5f, Bloom = 0.09f,
        };
        new SceneObject("Light").Add<Sky>(sky => (sky.OwnLight, sky.SeaLevel) = (light, -100));
        AddRoad();
        AddLand();
        SoftLamps.Build().Get<ReflectionProbe>()!.Intensity = 0.62f;
        AddLamp(new(-4.5f, 3.2f, 6), new(1, 0.93f, 0.86f), 7);
        AddLamp(new(5, 2.4f, 3.5f), new(0.42f, 0.58f, 1), 7);
        AddLamp(new(3, 3.6f, -6), new(1, 0.60f, 0.34f), 11);
        new SceneObject("Workshop").Add<WorkshopLight>(workshop => workshop.Lamps = WorkLights.Build());
        AddLaneLines();
        AddTownLights();
    }

    /// <summary>Adds bright light on the screens where cars, paint, rims and other parts are chosen.</summary>
    sealed class WorkshopLight : Component
    {
        [Needed] public SceneObject Lamps = null!;

        protected override void Frame() => Lamps.SetActive(MenuTransitionManager.Instance is { } menu
            && menu.CurrentState is MenuState.Garage or MenuState.Tuning or MenuState.Customize or MenuState.Upgrade or MenuState.Suspension);
    }

    static void AddRoad()
    {
        var size = new Vector3(2 * RoadHalf, 0.1f, RoadLength);
        var road = new SceneObject("Road");
        road.Transform.Position = new(MiddleOfRoad, -size.Y / 2, 0); // the line between the two lanes
        var asphalt = Solids.Box(size, Surface.Asphalt);
        // dusty and old: new asphalt is black at dusk
        foreach (ref var vertex in asphalt.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(0.25f, 0.4f, 1, 1));
        road.Add<MeshRenderer>().Mesh = asphalt;
        road.Add<BoxCollider>(ground => ground.Size = size with { X = RoadLength });
    }

    /// <summary>Meadows up to the hills.</summary>
    static void AddLand()
    {
        var meadow = Solids.Terrain(1100, 160, MeadowAt, Surface.Grass);
        foreach (ref var vertex in meadow.Vertices.AsSpan())
        {
            // where no lamp shines, pale grass still shows the last light
            float away = Maths.Clamp01((MathF.Abs(vertex.Position.X - MiddleOfRoad) - 15) / 35);
            vertex.Tint = Vertex.Pack(Vector4.Lerp(new(0.40f, 0.44f, 0.23f, 1), new(1, 0.96f, 0.84f, 1), away));
        }
        new SceneObject("Meadow").Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (meadow, false));
        var hills = Solids.Terrain(5000, 110, HillAt, Surface.Grass);
        new SceneObject("Hills").Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (hills, false));
    }

    /// <summary>Draws the lane markings. The car stands in the right lane of a road that leads to the hills.</summary>
    static void AddLaneLines()
    {
        const float Thickness = 0.004f, Width = 0.13f, Dash = 4, Gap = 6; // metres
        AddLine(2.6f, 0, 420);
        AddLine(-6.6f, 0, 420);
        for (int i = -12; i <= 12; i++) AddLine(MiddleOfRoad, 1.4f + i * (Dash + Gap), Dash);

        static void AddLine(float x, float z, float length)
        {
            var line = new SceneObject("Lane line");
            line.Transform.Position = new(x, Thickness / 2, z);
            line.Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (Solids.Box(new(Width, Thickness, length), Surface.Line), false));
        }
    }

    /// <summary>Adds the lights of a town at the foot of the hills.</summary>
    static void AddTownLights()
    {
        var lamp = Solids.Box(new(0.9f, 0.9f, 0.9f), Surface.HeadGlow);
        foreach (ref var vertex in lamp.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(0.7f, 0.42f, 0.2f, 1));
        var random = new Random(7);
        for (int i = 0; i < 240; i++)
        {
            var (sin, cos) = MathF.SinCos(1.9f + 1.5f * random.NextSingle());
            float away = HillsFrom + 30 + 500 * random.NextSingle() * random.NextSingle();
            var light = new SceneObject("Town light");
            light.Transform.Position = new(sin * away, HillAt(sin * away, cos * away) + 3 + 5 * random.NextSingle(), cos * away);
            light.Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (lamp, false));
        }
    }

    /// <summary>The ground is flat beside the road, then rolling, but never so high that it hides the town.</summary>
    static float MeadowAt(float x, float z)
    {
        const float Lowest = -0.08f, Verge = 7, Slope = 60, Rolls = 2.2f, Humps = 0.8f; // metres
        float aside = MathF.Abs(x - MiddleOfRoad) - RoadHalf - Verge;
        float height = Rolls * Maths.Noise(x * 0.011f + 3, z * 0.009f) + Humps * Maths.Noise(z * 0.037f, x * 0.041f);
        return Lowest + Maths.Clamp01(aside / Slope) * height;
    }

    static float HillAt(float x, float z)
    {
        const float Lowest = -14;
        float away = MathF.Sqrt(x * x + z * z) - HillsFrom;
        if (away < 0) return Lowest;
        float shape = 0.15f + Maths.Noise(x * 0.0021f + z * 0.0013f, 7) + 0.5f * Maths.Noise(z * 0.0047f - x * 0.003f, 8);
        return Lowest + MathF.Min(1, away / 900) * HillHeight * shape;
    }

    static void AddLamp(Vector3 place, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp");
        lamp.Transform.SetPose(place, Maths.LookRotation(new Vector3(0, 0.6f, 0) - place));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 26, 64));
    }
}
