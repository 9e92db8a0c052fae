/*
 * Fills the inside of one car with geometry, from the layout of its cabin and the dashboard style
 * of its maker. The static Add goes by the level of the body: level 0 runs through the detailed
 * steps, while other levels get plain boxes from AddSimple. The constructor sets once what the
 * steps share, and the steps written here add to the one interior mesh. Coordinates are in metres,
 * with x across the car, y up and z growing towards the front.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>The interior, as seen through the windows and from the seats.</summary>
sealed class Interior
{
    readonly CarDesign design;
    readonly CabinPlan plan;
    readonly DashDesign style;
    readonly CarBody body;
    readonly MeshBuilder mesh;
    readonly PartMeshes parts;
    readonly float halfWidth;

    public static void Add(CarDesign design, CarBody body, PartMeshes parts)
    {
        var interior = new Interior(design, body, parts);
        if (body.Level == 0) interior.Add();
        else interior.AddSimple();
    }

    Interior(CarDesign design, CarBody body, PartMeshes parts)
    {
        (this.design, this.body, this.parts) = (design, body, parts);
        plan = new(design);
        style = DashDesign.Of(design.Maker);
        mesh = parts.Whole(PartName.Interior);
        // Leaves 13 cm on each side for flanks and door cards: a car 1.80 m wide gives 0.77.
        // Floor, walls and shelf span it, and the dashboard receives it too.
        halfWidth = design.Width / 2 - 0.13f;
    }

    /// <summary>A few plain shapes for cars across the street.</summary>
    void AddSimple()
    {
        float wide = design.Width * 0.36f;
        // One block from the floor to just under the belt stands for floor, dashboard and panels
        // together.
        mesh.Box(new(-wide, plan.Floor, design.RoofEnd), new(wide, design.BeltFront - 0.10f, design.Cowl), Surface.Dash);
        // Only the back of each seat is drawn, 12 cm thick and beginning 24 cm behind the hips.
        foreach (var seat in plan.Seats())
            mesh.Box(seat.Hips + new Vector3(-0.20f, 0, -0.36f), seat.Hips + new Vector3(0.20f, 0.62f, -0.24f), Surface.Seat);
    }

    void Add()
    {
        AddFloor();
        Dashboard.Add(design, plan, body, parts, halfWidth);
        // The interior mesh goes along as well, because the column must stay still when the wheel
        // turns.
        SteeringWheel.Add(plan, style, parts.Whole(PartName.SteeringWheel), mesh);
        // Seats more than 10 cm ahead of the rear hips count as front seats; the others get the
        // flat bolsters of a bench.
        foreach (var seat in plan.Seats())
            Seats.Add(mesh, seat.Hips, 0.235f, seat.Recline, seat.Hips.Z > plan.RearHips.Z + 0.1f ? BolsterOfFrontSeats : 0.35f);
        AddConsole();
        AddPedals();
        DoorCards.Add(design, plan, style, body, parts);
        AddShelf();
        AddMirror();
        if (!design.OpenTop && design.Height > 1.2f) AddVisors(); // in lower cars they would block the view
    }

    /// <summary>
    /// Scales how far the sides of a seat stand out: of the 7 cm at their highest, 1.15 makes about
    /// 8 cm, 0.8 makes 5.6 cm and the bench's 0.35 about 2.5 cm.
    /// </summary>
    float BolsterOfFrontSeats => design.Tier is "S" or "A" or "B" ? 1.15f : 0.8f;

    void AddFloor()
    {
        // With a bed the floor stops at the cab's rear wall, whose front face from AddShelf lies
        // at this same z; otherwise it runs back to the front edge of the rear wheels.
        float back = design.Bed ? design.BackBase + 0.10f : design.RearAxle + design.WheelRadius;
        mesh.Box(new(-halfWidth, plan.Floor - 0.02f, back), new(halfWidth, plan.Floor, design.Cowl - 0.05f), Surface.Cloth,
            Tint.Grey(0.08f, 0.5f));
        // The upright wall in front of the feet; its front face is flush with the end of the
        // floor, so no gap opens between them.
        mesh.Box(new(-halfWidth, plan.Floor, design.Cowl - 0.08f), new(halfWidth, design.BeltFront - 0.08f, design.Cowl - 0.05f),
            Surface.Dash, Tint.Grey(0.5f, 0.3f));
        mesh.Box(new(-halfWidth, plan.Floor, back - 0.02f), new(halfWidth, design.BeltRear - 0.08f, back), Surface.Cloth,
            Tint.Grey(0.08f, 0.4f));
    }

    /// <summary>Between the seats: a lever or a switch for the gears, cups, and a soft rest for the elbows.</summary>
    void AddConsole()
    {
        float cushion = plan.DriverHips.Y - 0.08f, height = cushion + style.ConsoleHeight - 0.05f, front = plan.Dash + 0.05f,
            back = plan.DriverHips.Z - 0.18f;
        // RoundBox takes a middle and half sizes, hence the halves: floor 0.20 and height 0.60
        // give a rise of 0.20 and a middle at 0.40, so the top comes out at 0.60 again.
        float middle = (front + back) / 2, length = (front - back) / 2, rise = (height - plan.Floor) / 2;
        mesh.RoundBox(new(0, plan.Floor + rise, middle), new(0.092f, rise, length), 0.030f, Surface.Dash, steps: 2);
        mesh.RoundBox(new(0, height, front - 0.30f), new(0.068f, 0.004f, 0.20f), 0.004f, style.Band, steps: 1,
            tint: Tint.Grey(style.BandTone));
        mesh.RoundBox(new(0, height + 0.018f, back + 0.15f), new(0.086f, 0.028f, 0.15f), 0.025f, Surface.Seat, steps: 2);
        // Two cups, one behind the other. Each profile pair is a place along the axis and a
        // radius: a lip just above the console, a wall going down 2 cm, and a bottom closed at
        // radius 0.
        foreach (float z in (ReadOnlySpan<float>)[front - 0.40f, front - 0.475f])
            mesh.Lathe([new(0.006f, 0.036f), new(0.007f, 0.031f), new(-0.020f, 0.030f), new(-0.020f, 0)], 16, Surface.Gap,
                new Matrix4x4(0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, height, z, 1));
        var foot = new Vector3(0, height, front - 0.24f);
        // The switch replaces gaiter, rod and knob, so the method ends here for electric cars;
        // anything meant for both kinds must come before this.
        if (design.Electric)
        {
            mesh.RoundBox(foot + new Vector3(0, 0.012f, 0), new(0.020f, 0.010f, 0.032f), 0.008f, Surface.Chrome, steps: 1);
            return;
        }
        var knob = foot + new Vector3(0, 0.125f, -0.022f);
        mesh.Lathe([new(0, 0.036f), new(0.020f, 0.026f), new(0.045f, 0.012f)], 12, Surface.Seat, Upright(foot), tint: Tint.Grey(0.5f));
        // Both ends are hidden, the lower in the gaiter and the upper in the knob, so the rod
        // needs no caps.
        mesh.Tube(foot + new Vector3(0, 0.03f, -0.004f), knob, 0.006f, Surface.Chrome, 8, caps: false);
        mesh.RoundBox(knob, new(0.021f, 0.026f, 0.023f), 0.020f, Surface.Dash, steps: 2);
    }

    /// <summary>Turned bodies have their axis along x; here it points up.</summary>
    static Matrix4x4 Upright(Vector3 foot) => new(0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, foot.X, foot.Y, foot.Z, 1);

    void AddPedals()
    {
        float z = plan.DriverHips.Z + 0.86f;
        void Pedal(float x, float y, Vector2 half)
        {
            // Rotation comes first, so that each pedal tilts about its own middle and not about
            // the car's origin. The x passed in counts from the middle of the driver's seat.
            var pose = Matrix4x4.CreateRotationX(-0.5f) * Matrix4x4.CreateTranslation(-plan.SeatAcross + x, plan.Floor + y, z);
            mesh.RoundBox(Vector3.Zero, new(half.X, half.Y, 0.006f), 0.005f, Surface.Steel, pose, 1, Tint.Grey(0.6f, 0.4f));
        }
        Pedal(0.11f, 0.09f, new(0.024f, 0.065f));
        Pedal(0.01f, 0.13f, new(0.040f, 0.028f));
        if (!design.Electric) Pedal(-0.09f, 0.13f, new(0.032f, 0.028f));
    }

    /// <summary>Behind the last seats: a shelf under the rear window, or the wall of a cab.</summary>
    void AddShelf()
    {
        float last = (plan.HasRearSeats ? plan.RearHips.Z : plan.DriverHips.Z) - 0.42f;
        if (design.Bed || design.OpenTop)
        {
            // Half the height from floor to belt. The wall is lowered by 2 cm, so it starts at the
            // underside of the floor and ends 2 cm below the belt.
            float half = (design.BeltRear - plan.Floor) / 2;
            mesh.RoundBox(new(0, plan.Floor + half - 0.02f, design.BackBase + 0.07f), new(halfWidth, half, 0.03f), 0.025f, Surface.Dash,
                steps: 1);
            return;
        }
        float back = design.BackBase + 0.02f;
        // With less than 8 cm between the seats and the back there is neither shelf nor wall: a
        // back at -1.50 and a last of -1.44 leave only 6 cm.
        if (last - back < 0.08f) return;
        mesh.RoundBox(new(0, design.BeltRear - 0.07f, (back + last) / 2), new(halfWidth * 0.86f, 0.018f, (last - back) / 2), 0.015f,
            Surface.Dash, steps: 1);
        // and the wall that carries it
        float rise = (design.BeltRear - 0.08f - plan.Floor) / 2;
        // The top ends 8 cm below the belt, inside the shelf, whose underside is at 8.8 cm, so no
        // slit shows between them.
        mesh.Box(new(-halfWidth * 0.86f, plan.Floor, last - 0.02f), new(halfWidth * 0.86f, plan.Floor + 2 * rise, last), Surface.Cloth,
            Tint.Grey(0.08f, 0.4f));
    }

    /// <summary>The rear-view mirror on the windscreen, turned halfway between the driver's eyes and the road behind.</summary>
    void AddMirror()
    {
        const float farthest = 0.57f; // metres behind the foot of a long windscreen: further back it would hang beside the driver's view
        // The larger z wins, which keeps the mirror at least 16 cm ahead of the header: a header
        // at 0.10 and a cowl at 0.90 give 0.26 and 0.33, so 0.33 is used.
        var glass = body.On(Sheet.Top, new(0, MathF.Max(design.Header + 0.16f, design.Cowl - farthest))).Position;
        var middle = glass + new Vector3(0, -0.075f, -0.06f);
        // A mirror faces the bisector of the two directions it links. Both are brought to length 1
        // before adding, or the nearer or farther one would pull the result to its side. The minus
        // makes local z point away from the driver, so the reflecting face is at negative z.
        var away = -Vector3.Normalize(Vector3.Normalize(plan.DriverEyes - middle) + Vector3.Normalize(new(0, -0.03f, -1)));
        var right = Vector3.Normalize(Vector3.Cross(Vector3.UnitY, away));
        var up = Vector3.Cross(away, right);
        // The rows are the local axes and then the position, as System.Numerics multiplies row
        // vectors from the left.
        var pose = new Matrix4x4(right.X, right.Y, right.Z, 0, up.X, up.Y, up.Z, 0, away.X, away.Y, away.Z, 0, middle.X, middle.Y, middle.Z, 1);
        mesh.RoundBox(Vector3.Zero, new(0.115f, 0.034f, 0.018f), 0.016f, Surface.Gap, pose, 2);
        // The reflecting sheet starts half a millimetre in front of the housing's face, so the two
        // surfaces do not coincide.
        mesh.Box(new(-0.102f, -0.026f, -0.0195f), new(0.102f, 0.026f, -0.0185f), Surface.Mirror, pose: pose);
        mesh.Tube(middle + new Vector3(0, 0.01f, 0.012f), glass + new Vector3(0, -0.012f, 0), 0.008f, Surface.Gap, 6);
    }

    /// <summary>Sun visors, folded up under the roof.</summary>
    void AddVisors()
    {
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            Vector3 Under(float x, float z) => body.On(Sheet.Top, new(side * x, z)).Position - new Vector3(0, 0.035f, 0);
            float front = design.Header + 0.03f, back = design.Header - 0.10f;
            Vector3 a = Under(0.20f, front), b = Under(0.20f, back), c = Under(0.50f, back), d = Under(0.50f, front),
                thick = new(0, 0.012f, 0);
            uint tint = Tint.Of(0.42f, 0.39f, 0.35f);
            // Mirroring x turns the winding round; reversing the corners restores it. The edge
            // from b to c is still the rear one, which the second quad relies on.
            if (side < 0) (a, b, c, d) = (d, c, b, a);
            mesh.Quad(a, b, c, d, Surface.Cloth, tint);
            // Only the rear edge, the one towards the seats, gets a visible thickness.
            mesh.Quad(b, b + thick, c + thick, c, Surface.Cloth, tint);
        }
    }
}
