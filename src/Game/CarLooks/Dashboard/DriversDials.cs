using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>The highest number on a dial, and its position in the dashboards' texture, which has rows of three.</summary>
public readonly record struct DialFace(int Last, int Place);

/// <summary>Adds needles, digits and signals to the two dials of a dashboard. The faces of the dials belong to the cabin.</summary>
public static class DriversDials
{
    /// <summary>Prefixes of socket names; their z points away from the driver. The dial's highest number follows, or half the map's width in mm.</summary>
    public const string SpeedPlace = "speed ", EnginePlace = "revs ", PowerPlace = "power ", MapPlace = "map ";
    public const float MapShape = 1.775f; // width by height
    public const float Reach = 140;       // degrees from the top to the first number, and to the last

    public static readonly DialFace[] Speeds = [new(200, 3), new(260, 4), new(320, 5), new(400, 6)]; // km/h or mph
    public static readonly DialFace[] Engines = [new(8, 7), new(10, 8)];                             // thousand revolutions a minute
    public const float RedShare = 0.93f; // of an engine's highest rpm
    public static readonly DialFace Power = new(100, 2);                                             // per cent

    /// <summary>The first face that has room for a value.</summary>
    public static DialFace For(DialFace[] faces, float most)
    {
        foreach (var face in faces)
            if (face.Last >= most) return face;
        return faces[^1];
    }

    internal const float Near = 4; // metres from which they can be read
    const float Needle = 0.030f;

    public static void Add(SceneObject cabin, CarManager hub, CarModel model)
    {
        if (model.FindPart(PartName.Interior) is not { } interior || !TryFind(interior, SpeedPlace, out var speed, out int fastest)) return;
        bool isElectric = TryFind(interior, PowerPlace, out var engine, out int most);
        if (!isElectric && !TryFind(interior, EnginePlace, out engine, out most)) return;
        var panel = new SceneObject("dials", cabin);
        SceneObject left = Place(panel, speed), right = Place(panel, engine);
        var dials = panel.Add<CarDashboardUpdater>(dials =>
        {
            dials.carManager = hub;
            (dials.speedGauge, dials.speedText, dials.gearText) = (AddNeedle(left, fastest), AddDigits(left), AddDigits(right));
            if (isElectric) dials.powerGauge = AddNeedle(right, most);
            else
            {
                dials.rpmGauge = AddNeedle(right, most * 1000);
                new SceneObject("red", right).Add<RedMarks>(red => (red.Hub, red.Last) = (hub, most * 1000));
            }
            (dials.dashboardLeftSignalLight, dials.dashboardRightSignalLight) = (AddSignal(left, -1), AddSignal(right, 1));
        });
        if (TryFind(interior, MapPlace, out var map, out int halfWidth))
            Place(panel, map).Add<NavigationScreen>(screen => screen.Width = halfWidth * 0.002f);
        panel.SetActive(false); // shown only with the full interior
        hub.carContentLoader!.OnInteriorLoaded += _ => dials.Object.SetActive(true);
        hub.carContentLoader.OnInteriorUnloaded += _ => dials.Object.SetActive(false);
    }

    static bool TryFind(CarPart interior, string name, out CarSocket socket, out int last)
    {
        (socket, last) = (default, 0);
        foreach (var place in interior.Sockets)
            if (place.Name.StartsWith(name, StringComparison.Ordinal)) (socket, last) = (place, int.Parse(place.Name.AsSpan(name.Length)));
        return last > 0;
    }

    static SceneObject Place(SceneObject panel, CarSocket socket)
    {
        var place = new SceneObject(socket.Name, panel);
        place.Transform.SetLocalPose(socket.Position, socket.Rotation);
        return place;
    }

    static CarGauge AddNeedle(SceneObject dial, float last)
    {
        var needle = new SceneObject("needle", dial);
        var mesh = Solids.Box(new(0.0018f, Needle, 0.0008f), Surface.Neon);
        foreach (ref var vertex in mesh.Vertices.AsSpan())
        {
            vertex.Position += new Vector3(0, Needle * 0.42f, -0.0015f);
            vertex.Tint = Vertex.Pack(new(0.30f, 0.02f, 0.005f, 1));
        }
        ShowNearby(needle, mesh);
        return needle.Add<CarGauge>(gauge => (gauge.maxValue, gauge.minAngle, gauge.maxAngle) = (last, Reach, -Reach));
    }

    static DashDigits AddDigits(SceneObject dial)
    {
        var digits = new SceneObject("digits", dial);
        digits.Transform.LocalPosition = new(0, -0.0215f, -0.0008f);
        return digits.Add<DashDigits>();
    }

    /// <summary>A green arrow beside the figures.</summary>
    static SceneObject AddSignal(SceneObject dial, int side)
    {
        var lamp = new SceneObject("signal", dial);
        Vertex Corner(float x, float y) => new()
        {
            Position = new(side * x, 0.0165f + y, -0.0008f), Normal = -Vector3.UnitZ,
            Tint = Vertex.Pack(new(0.01f, 0.30f, 0.04f, 1)), Surface = (int)Surface.Neon,
        };
        ShowNearby(lamp, new()
        {
            Name = "signal",
            Vertices = [Corner(-0.004f, -0.0035f), Corner(-0.004f, 0.0035f), Corner(0.005f, 0)],
            Indices = side > 0 ? [0, 1, 2] : [0, 2, 1],
        });
        return lamp;
    }

    /// <summary>The red range of the rev counter. It depends on the car's engine, so an upgrade moves it.</summary>
    sealed class RedMarks : Component
    {
        const float Inner = 0.0375f, Outer = 0.0405f; // metres from the dial's middle

        [Needed] public CarManager Hub = null!;
        public float Last;
        float begins;
        SceneObject? marks;

        protected override void Frame()
        {
            if (!Alive.IsAlive(Hub.engineCalculator) || Hub.engineCalculator.maxRPM * RedShare is var from && (from == begins || from >= Last)) return;
            begins = from;
            const int steps = 12;
            var (vertices, indices) = (new Vertex[2 * steps + 2], new uint[6 * steps]);
            for (uint i = 0; i <= steps; i++)
            {
                var (sin, cos) = MathF.SinCos((float.Lerp(from, Last, i / (float)steps) / Last * 2 - 1) * Reach * MathF.PI / 180); // clockwise from the top
                (vertices[2 * i], vertices[2 * i + 1]) = (Corner(sin * Inner, cos * Inner), Corner(sin * Outer, cos * Outer));
                if (i < steps) ((uint[])[2 * i, 2 * i + 1, 2 * i + 3, 2 * i, 2 * i + 3, 2 * i + 2]).CopyTo(indices, 6 * i);
            }
            if (marks != null) marks.Destroy();
            ShowNearby(marks = new("marks", Object), new() { Name = "red", Vertices = vertices, Indices = indices });
        }

        static Vertex Corner(float x, float y) => new()
        {
            Position = new(x, y, -0.0006f), Normal = -Vector3.UnitZ, Tint = Vertex.Pack(new(0.30f, 0.02f, 0.005f, 1)), Surface = (int)Surface.Neon,
        };
    }

    static void ShowNearby(SceneObject on, Mesh mesh)
    {
        var looks = on.Add<MeshRenderer>(looks =>
            (looks.Mesh, looks.Materials, looks.CastsShadows) = (mesh, [CarPaintManager.Unpainted(CarMaterial.Fixed)], false));
        on.Add<LevelsOfDetail>(all => all.Levels = [new(Near, looks)]);
    }
}
