using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks.Dashboard;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>
/// The dashboard: one section drawn from the windscreen over the edge down to the knees, and swept from door to door. It rises over the
/// dials and comes round towards the doors.
/// </summary>
sealed class Dashboard
{
    const float Tolerance = 0.0012f;
    const int Columns = 41, StepsPerPoint = 5;

    // The cross-section: distance ahead of the edge, height above the top. BandFrom and BandTo are indices into it; the
    // first two points rise to the windscreen.
    static readonly Vector2[] section =
    [
        new(0.54f, 0), new(0.28f, 0), new(0.010f, 0), new(-0.030f, -0.022f), new(-0.022f, -0.058f), new(0.006f, -0.078f),
        new(0.010f, -0.138f), new(-0.018f, -0.165f), new(-0.006f, -0.235f), new(0.080f, -0.320f), new(0.230f, -0.350f),
    ];
    const int BandFrom = 5, BandTo = 6;

    readonly CarDesign design;
    readonly CabinPlan plan;
    readonly DashDesign style;
    readonly CarBody body;
    readonly MeshBuilder mesh;
    readonly float halfWidth, top;
    readonly Spline ahead, above;

    readonly List<CarSocket> places;

    public static void Add(CarDesign design, CabinPlan plan, CarBody body, PartMeshes parts, float halfWidth) =>
        new Dashboard(design, plan, body, parts, halfWidth).Add();

    Dashboard(CarDesign design, CabinPlan plan, CarBody body, PartMeshes parts, float halfWidth)
    {
        (this.design, this.plan, this.body, this.halfWidth) = (design, plan, body, halfWidth);
        (mesh, places) = (parts.Whole(PartName.Interior), parts.PlacesInside);
        style = DashDesign.Of(design.Maker);
        top = MathF.Min(design.BeltFront - 0.012f, plan.DriverEyes.Y - 0.20f);
        float toGlass = MathF.Max(0, design.CowlHeight - 0.016f - top);
        ahead = new([.. section.Select((point, i) => ((float)i, point.X))]);
        above = new([.. section.Select((point, i) => ((float)i, i switch { 0 => toGlass, 1 => toGlass * 0.5f, _ => point.Y }))]);
    }

    void Add()
    {
        AddSheet(0, BandFrom, Surface.Dash, Tint.White);
        AddSheet(BandFrom, BandTo, style.Band, Tint.Grey(style.BandTone));
        AddSheet(BandTo, section.Length - 1, Surface.Seat, Tint.Grey(0.75f));
        AddVents();
        AddDials();
        AddCentralScreen();
        AddSwitches();
    }

    /// <summary>A point of the surface; <paramref name="along"/> counts the points of the section.</summary>
    Vector3 At(float x, float along)
    {
        float side = x / halfWidth, bow = 0.05f * side * side * side * side, z = plan.Dash + ahead[along] - bow, y = top + above[along];
        if (along < 2)
        {
            // it ends at the metal, which is narrower at the windscreen's corners, and just before the gap of the bonnet
            float far = 1 - along / 2;
            x *= 1 - 0.08f * far;
            z += far * (bow + ahead[along] * ((body.BonnetEnd(x) - 0.012f - plan.Dash) / ahead[0] - 1));
            float metal = body.On(Sheet.Top, new(MathF.Abs(x), z)).Position.Y;
            y = along == 0 ? metal - 0.006f : MathF.Min(y, metal - 0.022f);
        }
        // the roof over the dials stands up and leans towards the driver
        float near = (x + plan.SeatAcross) / 0.21f,
            over = MathF.Exp(-near * near * near * near) * MathF.Exp(-(along - 2.3f) * (along - 2.3f) / 1.6f);
        return new(x, y + style.Hood * over, z - style.Hood * 1.1f * over);
    }

    void AddSheet(int from, int to, Surface surface, uint tint)
    {
        int rows = (to - from) * StepsPerPoint + 1;
        var sheet = Skin.Grid(Columns, rows, (column, row) =>
            At((column / (Columns - 1f) * 2 - 1) * halfWidth, from + row / (float)StepsPerPoint), Tolerance);
        sheet.To(mesh, surface, 0, tint, uv: p => new(p.X, p.Y - p.Z));
    }

    /// <summary>A frame that stands on the dashboard and turns with it: x to the right, y up, z away from the driver.</summary>
    Matrix4x4 Frame(float x, float along, float lift, float lean = 0)
    {
        var right = Vector3.Normalize((At(x + 0.03f, along) - At(x - 0.03f, along)) with { Y = 0 });
        var away = Vector3.Normalize(new(-right.Z, -lean, right.X));
        var up = Vector3.Normalize(Vector3.UnitY - away * away.Y);
        var place = At(x, along) - away * lift;
        return new(right.X, 0, right.Z, 0, up.X, up.Y, up.Z, 0, away.X, away.Y, away.Z, 0, place.X, place.Y, place.Z, 1);
    }

    /// <summary>Turned bodies have their axis along x; here it points at the driver.</summary>
    static readonly Matrix4x4 towardsDriver = new(0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1);

    void AddVents()
    {
        const float band = (BandFrom + BandTo) / 2f;
        ReadOnlySpan<float> places = [-halfWidth + 0.115f, -0.135f, 0.135f, halfWidth - 0.115f];
        foreach (float x in places)
        {
            var pose = Frame(x, band, 0.002f);
            switch (style.Vents)
            {
                case Vents.Round:
                    const float radius = 0.036f;
                    var axis = towardsDriver * pose;
                    mesh.Lathe([new(-0.01f, radius), new(0.006f, radius), new(0.008f, radius * 0.92f), new(0.002f, radius * 0.80f)], 20,
                        Surface.Chrome, axis);
                    mesh.Lathe([new(0.002f, radius * 0.80f), new(-0.004f, 0)], 20, Surface.Gap, axis);
                    for (int i = -1; i <= 1; i++)
                        mesh.Box(new(-radius * 0.74f, i * 0.014f - 0.0025f, -0.003f), new(radius * 0.74f, i * 0.014f + 0.0025f, 0.002f),
                            Surface.Plastic, pose: pose);
                    break;
                default:
                    var half = style.Vents == Vents.Slots ? new Vector2(0.062f, 0.026f) : new(0.075f, 0.013f);
                    mesh.RoundBox(Vector3.Zero, new(half.X, half.Y, 0.004f), 0.003f, Surface.Gap, pose, 1);
                    int bars = style.Vents == Vents.Slots ? 4 : 2;
                    for (int i = 0; i < bars; i++)
                    {
                        float y = ((i + 0.5f) / bars * 2 - 1) * half.Y * 0.85f;
                        mesh.Box(new(-half.X * 0.94f, y - 0.0018f, -0.007f), new(half.X * 0.94f, y + 0.0018f, -0.003f), Surface.Steel,
                            Tint.Grey(0.5f, 0.6f), pose);
                    }
                    break;
            }
        }
    }

    /// <summary>The instruments, visible just above the rim of the steering wheel: two round dials, separate or behind one pane.</summary>
    void AddDials()
    {
        const float lean = 0.20f, apart = 0.062f;
        float x = -plan.SeatAcross;
        if (style.RoundDials)
        {
            const float radius = 0.050f;
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                var pose = AboveTheWheel(x + side * apart, radius, lean);
                var axis = towardsDriver * pose;
                mesh.Lathe([new(-0.055f, 0), new(-0.050f, radius * 0.55f), new(-0.012f, radius * 1.02f), new(0.010f, radius * 1.02f)], 24,
                    Surface.Plastic, axis);
                mesh.Lathe([new(0.010f, radius * 1.02f), new(0.014f, radius), new(0.014f, radius * 0.94f), new(0.004f, radius * 0.90f)], 24,
                    Surface.Chrome, axis);
                AddFace(pose, radius * 0.91f, 0.005f, side);
            }
            return;
        }
        // the widest is one thin pane from the driver to the middle of the car
        float right = style.WideScreen ? 0.14f : x + 0.122f, left = x - 0.122f, middle = (left + right) / 2;
        var half = new Vector2((right - left) / 2, 0.046f);
        var screen = AboveTheWheel(middle, half.Y, lean);
        mesh.RoundBox(Vector3.Zero, new(half.X + 0.007f, half.Y + 0.007f, 0.008f), 0.007f, Surface.Gap, screen, 2);
        AddPicture(screen, half, 0.0085f, dark, dark);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) AddFace(Matrix4x4.CreateTranslation(x - middle + side * apart, 0, 0) * screen, 0.043f, 0.009f, side);
        // the map lies halfway between the dials and the end, where the mirror of a low car does not hide it
        if (style.WideScreen) AddMap(Matrix4x4.CreateTranslation((x + apart + 0.043f + right) / 2 - middle, 0, 0) * screen, 0.076f, 0.009f);
        mesh.RoundBox(new(0, -half.Y - 0.014f, 0.016f), new(half.X * 0.6f, 0.030f, 0.010f), 0.009f, Surface.Dash, screen, 1); // its foot
    }

    /// <summary>A dial's face, and the place for its needle.</summary>
    void AddFace(Matrix4x4 pose, float radius, float lift, int side)
    {
        bool isSpeed = side < 0;
        var face = isSpeed ? DriversDials.For(DriversDials.Speeds, design.TopSpeed) : design.Electric ? DriversDials.Power
            : DriversDials.For(DriversDials.Engines, design.TopRevs / 1000);
        AddRoundPicture(pose, radius, lift, new Vector2(face.Place % 3 + 0.5f, face.Place / 3 + 0.5f) / 3, new(0.157f));
        AddPlace(isSpeed ? DriversDials.SpeedPlace : design.Electric ? DriversDials.PowerPlace : DriversDials.EnginePlace, face.Last, pose, lift);
    }

    void AddPlace(string name, int number, Matrix4x4 pose, float lift)
    {
        var middle = Matrix4x4.CreateTranslation(0, 0, -lift) * pose;
        places.Add(new($"{name}{number}", middle.Translation, Quaternion.CreateFromRotationMatrix(middle)));
    }

    void AddMap(Matrix4x4 pose, float halfWidth, float lift)
    {
        AddPicture(pose, new(halfWidth, halfWidth / DriversDials.MapShape), lift, Vector2.Zero, new(2 / 3f, 1 / 3f));
        AddPlace(DriversDials.MapPlace, (int)(halfWidth * 1000), pose, lift + 0.0006f);
    }

    /// <summary>A pose on the edge of the dashboard, high enough that the rim of the steering wheel does not hide it from the driver.</summary>
    Matrix4x4 AboveTheWheel(float x, float halfHeight, float lean)
    {
        Vector3 eyes = plan.DriverEyes, column = CabinPlan.Column;
        var rim = plan.SteeringWheel + new Vector3(0, column.Z, -column.Y) * (CabinPlan.WheelRadius + 0.02f);
        float z = plan.Dash - 0.01f, hidden = eyes.Y + (rim.Y - eyes.Y) * (z - eyes.Z) / (rim.Z - eyes.Z);
        float y = MathF.Max(hidden, top + style.Hood + (style.RoundDials ? -0.006f : 0.002f)) + halfHeight;
        var away = Vector3.Normalize(new(0, -lean, 1));
        var up = Vector3.Normalize(Vector3.UnitY - away * away.Y);
        return new(1, 0, 0, 0, 0, up.Y, up.Z, 0, 0, away.Y, away.Z, 0, x, y, z, 1);
    }

    /// <summary>A tablet that stands on the band, in the middle of the car and turned to the driver.</summary>
    void AddCentralScreen()
    {
        if (style.WideScreen) return;
        var turned = Matrix4x4.CreateRotationY(0.10f) * Frame(0.02f, 3.0f, 0.034f, 0.14f);
        var half = new Vector2(0.118f, 0.118f / DriversDials.MapShape);
        mesh.RoundBox(Vector3.Zero, new(half.X + 0.007f, half.Y + 0.007f, 0.008f), 0.007f, Surface.Gap, turned, 2);
        AddMap(turned, half.X, 0.0085f);
    }

    static readonly uint shaded = Tint.Grey(1, 0.25f); // screens face the cabin and reflect little of the sky
    static readonly Vector2 dark = new(1 / 3f, 2 / 3f); // a dark place on the screens' texture, between the dials

    void AddPicture(Matrix4x4 pose, Vector2 half, float lift, Vector2 uvFrom, Vector2 uvTo)
    {
        var normal = Vector3.TransformNormal(-Vector3.UnitZ, pose);
        uint first = (uint)mesh.Vertices.Count;
        foreach (var (x, y) in (ReadOnlySpan<(int, int)>)[(-1, -1), (-1, 1), (1, 1), (1, -1)])
            mesh.Add(Vector3.Transform(new(x * half.X, y * half.Y, -lift), pose), normal,
                new(float.Lerp(uvFrom.X, uvTo.X, (x + 1) / 2f), float.Lerp(uvTo.Y, uvFrom.Y, (y + 1) / 2f)), Surface.Screen,
                shaded);
        mesh.Triangle(first, first + 1, first + 2);
        mesh.Triangle(first, first + 2, first + 3);
    }

    /// <summary>A disc cut out of the same texture.</summary>
    void AddRoundPicture(Matrix4x4 pose, float radius, float lift, Vector2 uvMiddle, Vector2 uvHalf)
    {
        const int around = 24;
        var normal = Vector3.TransformNormal(-Vector3.UnitZ, pose);
        uint middle = mesh.Add(Vector3.Transform(new(0, 0, -lift), pose), normal, uvMiddle, Surface.Screen, shaded);
        for (uint i = 0; i <= around; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / around); // clockwise from the top
            mesh.Add(Vector3.Transform(new(sin * radius, cos * radius, -lift), pose), normal, uvMiddle + new Vector2(sin, -cos) * uvHalf,
                Surface.Screen, shaded);
            if (i > 0) mesh.Triangle(middle, middle + i, middle + i + 1);
        }
    }

    /// <summary>Keys and knobs below the band.</summary>
    void AddSwitches()
    {
        const float row = BandTo + 1.15f;
        for (int i = -3; i <= 3; i++)
            mesh.RoundBox(Vector3.Zero, new(0.011f, 0.007f, 0.004f), 0.003f, Surface.Plastic, Frame(i * 0.028f, row, 0.002f), 1);
        if (design.Electric) return;
        foreach (float x in (ReadOnlySpan<float>)[-0.115f, 0.115f])
        {
            var axis = towardsDriver * Frame(x, row, 0);
            mesh.Lathe([new(0, 0.017f), new(0.016f, 0.015f), new(0.017f, 0.012f), new(0.017f, 0)], 14, Surface.Chrome, axis);
        }
    }
}
