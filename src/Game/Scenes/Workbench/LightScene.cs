/*
 * Builds one fixed landscape for three registered scenes that differ only in hour and rain. Build
 * passes these to the sky, derives from the hour whether the cars are lit, and then calls one
 * helper for each group of objects. The helpers share no objects, but they do share coordinates:
 * the road's surface is at height 0, z runs along it, and cars, balls, lamps and smoke are placed
 * by hand to suit. Moving one group can therefore mean moving others.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>
/// A road through a meadow with everything that the renderer draws, at three hours of the day, for looking at light. The player's quality settings do
/// not count here, so that its pictures can be compared.
/// </summary>
public static class LightScene
{
    const float RoadHalf = 3.9f, LaneLine = 0.06f; // metres
    static readonly Vector4 meadow = new(0.25f, 0.40f, 0.12f, 1);

    public static void Register()
    {
        SceneLoader.Register("Light", () => Build(hour: 16.5f, rain: 0));
        SceneLoader.Register("Golden Light", () => Build(hour: 19.1f, rain: 0));
        SceneLoader.Register("Rainy Night", () => Build(hour: 23, rain: 1));
    }

    static void Build(float hour, float rain)
    {
        // The sea is set at -20, far below the lowest ground of -0.04, so that it stays out of the
        // meadow.
        new SceneObject("sky").Add<Sky>(sky => (sky.TimeOfDay, sky.Rain, sky.SeaLevel) = (hour, rain, -20));
        AddGround();
        AddRoad();
        AddPaintedBalls();
        // Of the three registered hours only 23 passes this limit; at 16.5 and 19.1 the cars are
        // built unlit.
        AddCars(isDark: hour > 20);
        AddStreet();
        AddAir();
        AddCamera();
    }

    /// <summary>
    /// Within 12 metres of the middle the ground is flat at -0.04, just under the road. Beyond that
    /// it climbs by 3 percent on average, and the sine varies this between 1.5 and 4.5 percent. At
    /// x = 112 the height thus lies between 1.46 and 4.46.
    /// </summary>
    static float Height(float x, float z) => -0.04f + MathF.Max(0, MathF.Abs(x) - 12) * 0.03f
        * (1 + 0.5f * MathF.Sin(z * 0.04f + x * 0.02f));

    static void AddGround()
    {
        var mesh = Solids.Terrain(600, 100, Height, Surface.Grass);
        uint tint = Vertex.Pack(meadow);
        // The loop takes each vertex by reference, so the tint is written into the mesh's own
        // array and not into a copy.
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex.Tint = tint;
        new SceneObject("ground").Add<MeshRenderer>().Mesh = mesh;
    }

    /// <summary>Asphalt is mapped in metres across and along the road; its tint tells how worn by braking, how dusty and how old it is.</summary>
    static void AddRoad()
    {
        var road = new Ribbon();
        // The asphalt lies at 0 and the lines at 0.006. At equal height the two surfaces would
        // flicker through each other.
        road.Add(-RoadHalf, RoadHalf, 0, -300, 300, Surface.Asphalt);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            road.Add(side * 3.6f - LaneLine, side * 3.6f + LaneLine, 0.006f, -300, 300, Surface.Line);
        // Dashes of 3 metres with gaps of 6. The last one runs from 294 to 297 and stays within
        // the road.
        for (float z = -300; z < 300; z += 9) road.Add(-LaneLine, LaneLine, 0.006f, z, z + 3, Surface.Line);
        new SceneObject("road").Add<MeshRenderer>().Mesh = road.ToMesh();
    }

    /// <summary>
    /// Gathers flat strips of several surfaces in one pair of lists and turns them into a single
    /// mesh at the end. The indices count from the start of the shared list, so vertices may only
    /// be appended.
    /// </summary>
    sealed class Ribbon
    {
        static readonly uint wear = Vertex.Pack(new(0.35f, 0.10f, 0.6f, 1));
        readonly List<Vertex> vertices = [];
        readonly List<uint> indices = [];

        /// <summary>
        /// Cuts the strip into pieces of at most 20 metres, with four vertices and two triangles
        /// each. From -300 to 300 that makes 30 pieces, a dash of 3 metres makes one, and a strip
        /// whose end is not beyond its start adds nothing.
        /// </summary>
        public void Add(float left, float right, float height, float from, float to, Surface surface)
        {
            for (float z = from; z < to; z += 20)
            {
                // Must be read before the corners are added, as it is the index of the first of
                // them.
                uint first = (uint)vertices.Count;
                float far = MathF.Min(z + 20, to);
                // The corners go round from near left over far left and far right to near right.
                // The triangles below rely on this order; reversing it would turn the faces
                // downwards.
                foreach (var (x, end) in ((float, float)[])[(left, z), (left, far), (right, far), (right, z)])
                    vertices.Add(new()
                    {
                        Position = new(x, height, end), Normal = Vector3.UnitY, Uv = new(x, end), Tint = wear, Surface = (int)surface,
                    });
                indices.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
            }
        }

        /// <summary>
        /// Copies the lists, so strips added afterwards do not reach a mesh that was already made.
        /// </summary>
        public Mesh ToMesh() => new Mesh { Name = "road", Vertices = [.. vertices], Indices = [.. indices] }.SplitBySurface();
    }

    /// <summary>Gloss, satin, matt, pearl, frozen and chrome: each must be told apart at a glance.</summary>
    static void AddPaintedBalls()
    {
        (string Name, Vector3 Color, float Metal, float Smoothness, float Coat, float Flakes)[] paints =
        [
            ("gloss", new(0.75f, 0.05f, 0.06f), 0.08f, 0.99f, 1, 0.14f), ("satin", new(0.10f, 0.35f, 0.70f), 0.04f, 0.65f, 0.7f, 0.06f),
            ("matt", new(0.20f, 0.45f, 0.22f), 0, 0.2f, 0.15f, 0.15f), ("silver", new(0.62f, 0.64f, 0.67f), 0.15f, 0.98f, 1, 0.25f),
            ("frozen", new(0.35f, 0.45f, 0.55f), 0.6f, 0.5f, 0.6f, 0.08f), ("chrome", new(0.85f, 0.85f, 0.87f), 1, 1, 0, 0),
        ];
        // The six balls share this mesh and differ only in their materials.
        var mesh = Solids.Ball(0.45f, 48, Surface.Paint);
        for (int i = 0; i < paints.Length; i++)
        {
            var paint = paints[i];
            var material = new Material(Shader.CarPaint, paint.Name);
            material.SetColor("_BaseColor", new(paint.Color, 1));
            material.SetFloat("_Metallic", paint.Metal);
            material.SetFloat("_Smoothness", paint.Smoothness);
            material.SetFloat("_ClearCoatStrength", paint.Coat);
            material.SetFloat("_MicroflakeStrength", paint.Flakes);
            var ball = new SceneObject(paint.Name);
            // The centre is one radius above the road, so the ball rests on it. The row runs
            // slightly inwards: the first ball is at x = -3.5, z = -1.6, the sixth at x = -2.9, z
            // = 5.9.
            ball.Transform.Position = new(-3.5f + i * 0.12f, 0.45f, -1.6f + i * 1.5f);
            ball.Add<MeshRenderer>(looks => (looks.Mesh, looks.Material) = (mesh, material));
            var ground = new SceneObject("shadow", ball);
            // The shadow is a child of the ball, so lowering it by the radius of 0.45 brings it to
            // the road's surface.
            ground.Transform.LocalPosition = new(0, -0.45f, 0);
            ground.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (0.25f, 0.25f));
        }
    }

    static void AddCars(bool isDark)
    {
        (string Id, float X, float Z, float Heading)[] cars =
        [
            ("coupe", 0.8f, 0.4f, 205), ("hatch", 1.95f, 17, 0), ("suv", -1.95f, 32, 180), ("saloon", 1.95f, 44, 0),
            ("muscle", -1.95f, 58, 180),
            ("pickup", 1.95f, 70, 0), ("roadster", -1.95f, 84, 180), ("estate", 1.95f, 96, 0),
        ];
        // Cars at x = 1.95, the middle of the right lane, head along z with heading 0, and those
        // at -1.95 come the other way with 180. The coupe alone stands askew, as the showpiece
        // close to the camera.
        foreach (var (id, x, z, heading) in cars)
        {
            var car = ShowCar.Build(id, lit: isDark);
            car.Transform.SetPose(new(x, 0, z), Maths.Euler(0, heading, 0));
            // Only this car gets a probe. The id must match the table above, or no probe is added.
            if (id == "coupe") car.Add<ReflectionProbe>();
        }
    }

    static void AddStreet()
    {
        var post = Solids.Box(new(0.12f, 5.6f, 0.12f), Surface.Steel);
        var head = Solids.Box(new(0.7f, 0.08f, 0.2f), Surface.LampGlow);
        for (int i = 0; i < 12; i++)
        {
            // Turns even and odd numbers into -1 and 1, so the lamps alternate between the sides.
            // They stand 14 metres apart, from z = -60 to 94.
            int side = i % 2 * 2 - 1;
            var lamp = new SceneObject("lamp");
            lamp.Transform.Position = new(side * 5, 2.8f, -60 + i * 14);
            lamp.Add<MeshRenderer>().Mesh = post;
            var light = new SceneObject("light", lamp);
            // The post is 5.6 high and its centre is at 2.8, so another 2.8 reaches its top. The
            // negative side moves the light half a metre towards the road.
            light.Transform.LocalPosition = new(-side * 0.5f, 2.8f, 0);
            // A quarter turn about x points the beam straight down.
            light.Transform.LocalRotation = Maths.Euler(90, 0, 0);
            light.Add<MeshRenderer>().Mesh = head;
            light.Add<Lamp>(beam => (beam.OnlyAtNight, beam.Angle) = (true, 160));
        }

        var wall = Solids.Box(new(9, 7, 12), Surface.Plaster);
        Vector4[] colors = [new(0.95f, 0.80f, 0.60f, 1), new(0.75f, 0.85f, 0.80f, 1), new(1, 0.62f, 0.45f, 1)];
        for (int i = 0; i < 6; i++)
        {
            var house = new SceneObject("house");
            // Integer division puts the houses in facing pairs: x is -15 or 15, and z is 20, 36 or
            // 52. At a height of 7 and a centre of 3.4 their base is at -0.1, below the lowest
            // ground, so no gap shows.
            house.Transform.Position = new(i % 2 * 30 - 15, 3.4f, 20 + i / 2 * 16);
            house.Add<MeshRenderer>(looks => (looks.Mesh, looks.Tint) = (wall, colors[i % 3]));
        }
    }

    static void AddAir()
    {
        var smoke = new SceneObject("smoke");
        smoke.Transform.Position = new(2.6f, 0.3f, 14.6f);
        // Turned the opposite way to the lamps, this points the smoke almost straight up, 10
        // degrees off the vertical.
        smoke.Transform.Rotation = Maths.Euler(-80, 0, 0);
        smoke.Add<ParticleSystem>(puffs =>
        {
            puffs.Material = new(Shader.Smoke);
            (puffs.Rate, puffs.ParticleLifetime, puffs.Speed) = (24, new(1.6f, 2.4f), 1.2f);
            (puffs.Size, puffs.Growth) = (new(0.5f, 0.8f), 3.2f);
            puffs.ColorOverLifetime.Alphas = [new(0.45f, 0), new(0, 1)];
        });

        var comet = new SceneObject("comet");
        // Circling moves this object in each frame, and the trail is what makes the movement
        // visible.
        comet.Add<Circling>();
        comet.Add<TrailRenderer>(trail =>
        {
            trail.Material = new(Shader.Unlit);
            (trail.StartWidth, trail.StartColor, trail.EndColor) = (0.12f, new(1, 0.45f, 0.1f, 1), new(1, 0.2f, 0.05f, 0));
        });

        new SceneObject("course").Add<LineRenderer>(line =>
        {
            line.Material = new(Shader.Unlit);
            (line.LiesFlat, line.StartWidth, line.EndWidth) = (true, 0.3f, 0.3f);
            (line.StartColor, line.EndColor) = (new(0.2f, 0.7f, 1, 0.8f), new(0.2f, 0.7f, 1, 0));
            // Sets 31 points a metre apart, from z = 3 to 33, swaying 0.4 to either side of the
            // left lane's middle. The height of 0.02 keeps the line above the painted lines at
            // 0.006.
            for (int i = 0; i <= 30; i++) line.Points.Add(new(-1.9f + MathF.Sin(i * 0.3f) * 0.4f, 0.02f, 3 + i));
        });
    }

    static void AddCamera()
    {
        var camera = new SceneObject("camera");
        camera.Transform.Position = new(-1.9f, 1.35f, -6.6f);
        camera.Transform.Rotation = Maths.Euler(5, 12, 0);
        camera.Add<Camera>().FieldOfView = 42;
    }

    /// <summary>Flies round the first car, once in four seconds.</summary>
    sealed class Circling : Component
    {
        /// <summary>
        /// The position is computed from the clock and not added up, so the frame rate does not
        /// change the path. It is an ellipse round the coupe at (0.8, 0.4): at time 0 the comet is
        /// at z = 2.8, and after one second, a quarter turn, at x = 4.
        /// </summary>
        protected override void Frame()
        {
            var (sin, cos) = MathF.SinCos((float)(Clock.Time * MathF.Tau / 4));
            Transform.Position = new(0.8f + sin * 3.2f, 1.7f, 0.4f + cos * 2.4f);
        }
    }
}
