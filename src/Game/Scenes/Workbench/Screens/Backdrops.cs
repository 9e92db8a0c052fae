using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Social;
using Kestrava.Game.World;
using SkiaSharp;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The living pictures behind the screens, and the scenes that show one screen alone: <c>./play --scene "Screen Main menu"</c>.</summary>
public static class Backdrops
{
    const float HillsFrom = 480, HillHeight = 120; // metres

    /// <summary>Registers a screen over the evening stage.</summary>
    /// <param name="car">none for an empty stage</param>
    /// <param name="carAt">where the car stands between the left edge (0) and the right one (1)</param>
    public static void OnStage(string name, Action<Area> build, string? car = "electric", float carAt = 0.5f, float distance = 8.6f) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            AddStage(car, carAt, distance);
            build(Canvas.New(name).Area);
        });

    /// <summary>Registers a screen over the island: a car on one of its courses, seen from behind.</summary>
    /// <param name="part">of the course that it has driven, 0 to 1</param>
    /// <param name="carAt">where the car stands between the left edge (0) and the right one (1)</param>
    /// <param name="side">degrees that the camera stands aside; 180 looks the car in the face</param>
    public static void OnRoad(string name, Action<Area> build, string car = "trackcoupe", string course = "Grand Tour", float part = 0.9f,
        float hour = 18.4f, float carAt = 0.5f, float side = 0) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            IslandScene.Hour = hour;
            IslandScene.AddWorld();
            new SceneObject("Eye").Add<RoadView>(view =>
                (view.Car, view.Course, view.Part, view.CarAt, view.Side) = (car, course, part, carAt, side));
            build(Canvas.New(name).Area);
        }, BakedWorld.Load);

    /// <summary>Puts a car on its course, with a camera behind it; the world streams around the two.</summary>
    sealed class RoadView : Component, IWorldWalker
    {
        const float Ahead = 6, Distance = 8.5f, EyeHeight = 2.3f, Aim = 0.9f; // metres

        public string Car = "", Course = "";
        public float Part, CarAt, Side;

        public Vector3 Position => Transform.Position;
        public Vector3 Velocity => Vector3.Zero;

        protected override void Enabled() => WorldTrackedTargetResolver.LocalWalker = this;

        protected override void Disabled()
        {
            if (ReferenceEquals(WorldTrackedTargetResolver.LocalWalker, this)) WorldTrackedTargetResolver.LocalWalker = null;
        }

        protected override void Started()
        {
            var line = BakedWorld.Placements.Courses.First(drive => drive.Name == Course).Line;
            int at = Math.Clamp((int)(line.Length * Part), 0, line.Length - 2), next = at + 1;
            while (next < line.Length - 1 && Vector3.Distance(line[at], line[next]) < Ahead) next++;
            var origin = WorldOriginManager.Instance;
            if (origin != null) origin.InitializeOrigin(line[at]);
            var place = WorldOriginManager.LocalFromWorld(line[at]);
            var facing = Maths.LookRotation(line[next] - line[at]);
            ShowCar.Build(Car).Transform.SetPose(place, facing);

            var camera = Object.Add<Camera>();
            var behind = Vector3.Transform(new Vector3(0, 0, -Distance), Maths.Euler(0, Side, 0));
            var from = place + Vector3.Transform(behind, facing) + new Vector3(0, EyeHeight, 0);
            LookPast(camera, 46, from, place + new Vector3(0, Aim, 0), CarAt);
        }
    }

    /// <summary>Asphalt under the last light, hills around it, and lamps on the car.</summary>
    public static void AddStage(string? car, float carAt = 0.5f, float distance = 8.6f, float angle = -40)
    {
        var light = Daylight.At(height: 1, compass: 0) with
        {
            Direction = Vector3.Normalize(new(0.50f, -0.045f, -0.86f)), Sun = new(0.18f, 0.10f, 0.07f),
            Zenith = new(0.011f, 0.036f, 0.150f), Horizon = new(0.064f, 0.083f, 0.250f), Glow = new(0.78f, 0.33f, 0.13f),
            Ground = new(0.016f, 0.019f, 0.035f), Clouds = 0.30f, Fog = 0.0006f, Exposure = 0.78f, Night = 0.5f, Bloom = 0.09f,
        };
        new SceneObject("Light").Add<Sky>(sky => (sky.OwnLight, sky.SeaLevel) = (light, -100));
        var floor = new SceneObject("Floor");
        floor.Transform.Position = new(0, -0.05f, 0);
        var asphalt = Solids.Box(new(900, 0.1f, 900), Surface.Asphalt);
        foreach (ref var vertex in asphalt.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(0.85f, 0, 0, 1)); // black with rubber, and new
        floor.Add<MeshRenderer>().Mesh = asphalt;
        var hills = Solids.Terrain(5000, 110, HillAt, Surface.Grass);
        new SceneObject("Hills").Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (hills, false));
        SoftLamps.Build().Get<ReflectionProbe>()!.Intensity = 0.62f;
        AddLamp(new(-4.5f, 3.2f, 6), new(1, 0.93f, 0.86f), 6.5f);
        AddLamp(new(5, 2.4f, 3.5f), new(0.42f, 0.58f, 1), 6);
        AddLamp(new(3, 3.6f, -6), new(1, 0.60f, 0.34f), 9);
        AddLaneLines();
        AddTownLights();
        if (car is not null) ShowCar.Build(car);

        var eye = new SceneObject("Eye").Add<Camera>();
        var place = Vector3.Transform(new Vector3(0, 1.25f, distance), Maths.Euler(0, angle, 0));
        LookPast(eye, 30, place, new(0, 0.72f, 0), carAt);
    }

    /// <summary>
    /// Looks beside a thing so that it stands in the free part of the screen. On a narrow screen the camera sees more above and below
    /// instead of less at the sides.
    /// </summary>
    /// <param name="fieldOfView">degrees, on a screen of 16:9</param>
    /// <param name="at">where the thing stands between the left edge (0) and the right one (1)</param>
    public static void LookPast(Camera eye, float fieldOfView, Vector3 from, Vector3 thing, float at)
    {
        float halfWidth = MathF.Tan(fieldOfView * Maths.Radians / 2) * MathF.Max(16 / 9f, eye.Aspect);
        eye.FieldOfView = 2 * MathF.Atan(halfWidth / eye.Aspect) * Maths.Degrees;
        float aside = MathF.Atan((at * 2 - 1) * halfWidth) * Maths.Degrees;
        eye.Transform.SetPose(from, Maths.Euler(0, -aside, 0) * Maths.LookRotation(thing - from));
    }

    /// <summary>Somebody on the stage, until people live in the game: "person.png" from the data folder, facing the camera.</summary>
    public static void AddPerson(Vector3 at, float height = 1.72f)
    {
        const float UnitsPerMetre = 100;
        string file = Path.Combine(Storage.DataFolder, "person.png");
        if (!File.Exists(file)) return;
        var picture = SKImage.FromEncodedData(file);
        var person = new SceneObject("Person");
        person.Transform.Position = at + new Vector3(0, height / 2, 0);
        var size = new Vector2(height * picture.Width / picture.Height, height) * UnitsPerMetre;
        var canvas = person.Add<WorldCanvas>(canvas =>
            (canvas.Size, canvas.UnitsPerMetre, canvas.PixelsPerUnit, canvas.FacesCamera) = (size, UnitsPerMetre, 6, true));
        var image = canvas.Area.Child<Image>("Picture");
        (image.Picture, image.Color) = (picture, new(0xFFF4EAF2));
        image.Area.Fill();
        var shadow = new SceneObject("Shadow");
        shadow.Transform.Position = at;
        shadow.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (0.34f, 0.26f));
    }

    /// <summary>The car waits in the right lane of a road that leads to the hills.</summary>
    static void AddLaneLines()
    {
        const float Thickness = 0.004f, Width = 0.13f, Dash = 4, Gap = 6; // metres
        AddLine(2.6f, 0, 420);
        AddLine(-6.6f, 0, 420);
        for (int i = -12; i <= 12; i++) AddLine(-2, 1.4f + i * (Dash + Gap), Dash);

        static void AddLine(float x, float z, float length)
        {
            var line = new SceneObject("Lane line");
            line.Transform.Position = new(x, Thickness / 2, z);
            line.Add<MeshRenderer>(looks => (looks.Mesh, looks.CastsShadows) = (Solids.Box(new(Width, Thickness, length), Surface.Line), false));
        }
    }

    /// <summary>Somebody lives at the foot of the hills.</summary>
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
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 18, 52));
    }
}
