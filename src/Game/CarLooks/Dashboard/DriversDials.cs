using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>Puts what moves and changes on the two dials of a dashboard; their faces belong to the cabin.</summary>
public static class DriversDials
{
    public const string SpeedPlace = "dial_speed", EnginePlace = "dial_engine"; // z away from the driver
    public const int FastestSpeed = 320, FastestEngine = 9; // the last figures on their faces; the engine's in thousands
    public const float Reach = 140;                         // degrees from the top to the first figure, and to the last

    internal const float Near = 4; // metres, from which one can read them
    const float Needle = 0.030f;

    public static void Add(SceneObject cabin, CarManager hub, CarModel model)
    {
        if (model.FindPart(PartName.Interior) is not { } interior || interior.FindSocket(SpeedPlace) is not { } speed || interior.FindSocket(EnginePlace) is not { } engine) return;
        var panel = new SceneObject("dials", cabin);
        SceneObject left = Place(panel, speed), right = Place(panel, engine);
        var dials = panel.Add<CarDashboardUpdater>(dials =>
        {
            dials.carManager = hub;
            (dials.speedGauge, dials.speedText) = (AddNeedle(left, FastestSpeed), AddDigits(left));
            (dials.rpmGauge, dials.gearText) = (AddNeedle(right, FastestEngine * 1000), AddDigits(right));
            (dials.dashboardLeftSignalLight, dials.dashboardRightSignalLight) = (AddSignal(left, -1), AddSignal(right, 1));
        });
        panel.SetActive(false); // only who sits inside, or owns the car, reads them
        hub.carContentLoader!.OnInteriorLoaded += _ => dials.Object.SetActive(true);
        hub.carContentLoader.OnInteriorUnloaded += _ => dials.Object.SetActive(false);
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
            Position = new(side * x, 0.0165f + y, -0.0008f), Normal = -Vector3.UnitZ, Tint = Vertex.Pack(new(0.01f, 0.30f, 0.04f, 1)), Surface = (int)Surface.Neon,
        };
        ShowNearby(lamp, new() { Name = "signal", Vertices = [Corner(-0.004f, -0.0035f), Corner(-0.004f, 0.0035f), Corner(0.005f, 0)], Indices = side > 0 ? [0, 1, 2] : [0, 2, 1] });
        return lamp;
    }

    static void ShowNearby(SceneObject on, Mesh mesh)
    {
        var looks = on.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials, looks.CastsShadows) = (mesh, [CarPaintManager.Unpainted(CarMaterial.Fixed)], false));
        on.Add<LevelsOfDetail>(all => all.Levels = [new(Near, looks)]);
    }
}
