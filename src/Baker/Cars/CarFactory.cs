/*
 * Turns a checked design into a finished car model. Build makes a body and a set of meshes for
 * each level of detail in parallel, and Furnish adds the fittings that level deserves. Join then
 * gathers the levels by part name, so that index 0 of a part's levels is the finest, and passes
 * the meshes through one shared PaintSpace. Hinges, sockets, bounds, wheels and cameras follow,
 * since they need the joined parts or the finest body. Kits come last, because BuildKit derives
 * its bodies from the standard ones.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Cabin;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Baker.Cars;

/// <summary>Builds a car from its design, in all levels of detail.</summary>
static class CarFactory
{
    /// <summary>
    /// WheelAnchors and Wings both use this share, so the place of a front wheel and the room above
    /// it stay in step. A 235 mm tyre is drawn 0.188 m wide in front.
    /// </summary>
    const float FrontTyreWidth = 0.8f; // drawn width as a share of the rear tyre's
    /// <summary>
    /// Wings tries these angles on front tyres wider than the design's own and keeps the lowest
    /// clearance, so the list must reach as far to one side as to the other.
    /// </summary>
    static readonly float[] steered = [-30, -20, -10, 0, 10, 20, 30]; // degrees

    /// <summary>The car with all its standard parts, and the parts of its kits, each a list of variants that begins with 1.</summary>
    public static (CarModel Car, CarPart[][] Kits) Build(CarDesign design)
    {
        // Runs before any geometry, since a number out of range throws here with the name of the
        // field.
        design.Check();
        var bodies = new CarBody[CarPart.LevelCount];
        var meshes = new PartMeshes[CarPart.LevelCount];
        // An iteration writes only the slots of its own level, so the arrays need no lock. The
        // PaintSpace stays out of the loop and is used by one thread at a time.
        Parallel.For(0, CarPart.LevelCount, level =>
        {
            // The mesh set must exist before the body, which receives it in its constructor.
            meshes[level] = new();
            bodies[level] = new(design, level, meshes[level]);
            Furnish(design, bodies[level], meshes[level]);
        });

        var plan = new CabinPlan(design);
        var space = new PaintSpace(design);
        var parts = Join(meshes, space);
        // Hinges and sockets work on the joined array, whose length is fixed by now, so a part
        // must already have come out of Join to receive any.
        Hinges.Add(design, plan, parts);
        Sockets.Add(design, bodies[0], parts);
        parts.First(part => part.Name == PartName.Body).Sockets = Sockets.OnBody(design, bodies[0]);
        parts.First(part => part.Name == PartName.Interior).Sockets = [.. meshes[0].PlacesInside];
        // The bounds come from the finest level of the standard parts; kit parts and the separate
        // light meshes do not count. With no vertices at all, the Aggregate calls below would
        // throw.
        var places = parts.SelectMany(part => part.Levels[0].Vertices).Select(vertex => vertex.Position).ToArray();
        var car = new CarModel
        {
            Id = design.Id,
            Maker = design.Maker,
            Name = design.Model,
            Tier = design.Tier,
            Low = places.Aggregate(Vector3.Min),
            High = places.Aggregate(Vector3.Max),
            GroundClearance = design.Clearance,
            FrontWheels = new(design.Rim, design.Tyre.Width, design.Tyre.Aspect, design.Tyre.Diameter),
            RearWheels = new(design.Rim, design.Tyre.Width, design.Tyre.Aspect, design.Tyre.Diameter),
            BrakeDiscDiameter = MathF.Round(design.Tyre.Diameter * 25.4f * 0.78f),
            WheelAnchors = WheelAnchors(design),
            Wings = Wings(design, bodies[0].Whole),
            Hulls = Hulls.Of(design, bodies[^1]),
            SteeringWheel = new(plan.SteeringWheel, CabinPlan.Column, CabinPlan.WheelRadius),
            Seats = plan.Seats(),
            Cameras = Cameras(design, plan),
            Colors = new(new(design.Paint), MaterialType.Gloss, new(design.RimColor), new(design.Calipers), new(design.Leather),
                new("#4E4F52")),
            PaintWays = space.Ways(),
            Parts = parts,
        };
        return (car, [.. Kits.Of(design).Select(kit => BuildKit(kit, bodies, space))]);
    }

    /// <summary>
    /// A kit's body starts from the standard body of the same level, so both arrays must be indexed
    /// alike. Furnish is not called; badges are the only fitting added, and only at the finest
    /// level.
    /// </summary>
    static CarPart[] BuildKit(CarDesign design, CarBody[] standard, PaintSpace space)
    {
        var meshes = new PartMeshes[CarPart.LevelCount];
        var bodies = new CarBody[CarPart.LevelCount];
        // Arguments are evaluated from left to right and the assignment yields the new set, so the
        // slot in meshes is filled before the constructor runs.
        Parallel.For(0, CarPart.LevelCount, level => bodies[level] = new(standard[level], design, meshes[level] = new()));
        Badges.Add(design, bodies[0], meshes[0]);
        var parts = Join(meshes, space);
        Sockets.Add(design, bodies[0], parts);
        // Join makes a part for every slot name, so a kit returns them all, with empty meshes for
        // slots it does not fill. Parts outside the slots are dropped.
        return [.. parts.Where(part => PartName.Slots.Contains(part.Name))];
    }

    static void Furnish(CarDesign design, CarBody body, PartMeshes parts)
    {
        // Detail falls with rising level: level 0 gets everything below, level 1 only spoiler and
        // interior, and level 2 stays as the body's constructor left it.
        if (body.Level == 2) return;
        Spoilers.Add(design.Spoiler, design, body, parts.Whole(PartName.Spoiler));
        Interior.Add(design, body, parts);
        if (body.Level > 0) return;
        Badges.Add(design, body, parts);
        Details.Add(design, body, parts);
        EngineBay.Add(design, parts.Whole(PartName.Underbody));
    }

    static CarPart[] Join(PartMeshes[] levels, PaintSpace space)
    {
        var joined = levels.Select(level => level.Join()).ToArray();
        var glows = levels.Select(level => level.JoinGlows().ToArray()).ToArray();
        // A part missing at some level becomes an empty mesh that still bears its name. Levels
        // therefore keeps one entry per level and its index remains the level number.
        Mesh Finish(MeshBuilder? mesh, string name) =>
            mesh is null ? new Mesh { Name = name } : space.Unroll(mesh).ToMesh(name, CarMaterial.Of);
        var parts = new List<CarPart>();
        // Names are taken from all levels, not just the finest, and Union drops duplicates. The
        // ordinal sort makes the order of parts independent of culture and of the order of the
        // keys.
        foreach (string name in joined.SelectMany(level => level.Keys).Union(PartName.Slots).Order(StringComparer.Ordinal))
        {
            // Level 0 decides which lights exist; coarser levels are matched by part, role and
            // side. The sign of Z of the first vertex tells front from rear: front beams point
            // ahead and about 3 degrees down, rear ones back and about 22 degrees down. The query
            // runs only when it is spread into Lights below.
            var lights = from glow in glows[0]
                         where glow.Part == name
                         select new CarLight
                         {
                             Role = glow.Role,
                             Position = Middle(glow.Mesh),
                             Direction = Vector3.Normalize(glow.Mesh.Vertices[0].Position.Z > 0 ? new(glow.Side * 0.03f, -0.05f, 1)
                                 : new(0, -0.4f, -1)),
                             Levels = [.. glows.Select(level => Finish(level.FirstOrDefault(other =>
                                 (other.Part, other.Role, other.Side) == (name, glow.Role, glow.Side)).Mesh, name))],
                         };
            parts.Add(new() { Name = name, Levels = [.. joined.Select(level => Finish(level.GetValueOrDefault(name), name))],
                Lights = [.. lights] });
        }
        return [.. parts];
    }

    /// <summary>
    /// The plain mean of the vertices, so densely meshed areas pull it towards them. It needs at
    /// least one vertex.
    /// </summary>
    static Vector3 Middle(MeshBuilder mesh) =>
        mesh.Vertices.Aggregate(Vector3.Zero, (sum, vertex) => sum + vertex.Position) / mesh.Vertices.Count;

    /// <summary>Tyres end a little inside the flare of their arch. Those in front are drawn narrower.</summary>
    static Vector3[] WheelAnchors(CarDesign design)
    {
        const float inside = 0.028f;
        float flank = design.Width / 2 + design.Flare - inside;
        // Half the tyre's width is taken off so that the outer edges, not the centres, line up
        // with the flank. With the default design the flank lies at 0.915 m, the front centre at
        // 0.821 and the rear one at 0.7975; wide hips push only the rear wheels further out.
        float front = flank - design.TyreWidth * FrontTyreWidth / 2, rear = flank + design.Hip * 0.6f - design.TyreWidth / 2,
            y = design.WheelRadius;
        // Left before right and front before rear. Wings keeps the wheels with positive X, and so
        // gets the front axle first.
        return [new(-front, y, design.FrontAxle), new(front, y, design.FrontAxle), new(-rear, y, design.RearAxle),
            new(rear, y, design.RearAxle)];
    }

    /// <summary>For each axle and each width of tyre, the height that the top of the tyre may reach before it touches the sheet.</summary>
    static float[] Wings(CarDesign design, Skin body) => [.. WheelAnchors(design).Where(static wheel => wheel.X > 0).SelectMany(wheel =>
    {
        const float Larger = 0.03f; // metres by which a wide tyre may be higher
        bool isFront = wheel.Z > 0;
        float own = design.TyreWidth * (isFront ? FrontTyreWidth : 1);
        // Widths up to the design's own all get the clearance of its own tyre, unsteered. Wider
        // ones are tested one step wider and 3 cm larger in radius, in front at the worst steering
        // angle. The result holds all widths for the front axle, then all for the rear.
        return Enumerable.Range(0, Wheel.TyreWidths).Select(i => Wheel.NarrowestTyre + i * Wheel.TyreStep).Select(width => width <= own
            ? WingOver(design, body, wheel, own, design.WheelRadius)
            : (isFront ? steered : [0]).Min(angle => WingOver(design, body, wheel, width + Wheel.TyreStep, design.WheelRadius + Larger, angle)));
    })];

    /// <summary>
    /// Finds the sheet point that a tyre would touch first and returns how high the tyre's top
    /// stands then. A tyre is lower away from its middle: at radius 0.35 and 0.21 ahead, its
    /// surface is 0.07 below its top. A point 0.36 above a hub at 0.35 therefore allows a top at
    /// 0.35 + 0.36 + 0.07 = 0.78. If no point lies over the tyre, Min throws.
    /// </summary>
    static float WingOver(CarDesign design, Skin body, Vector3 wheel, float width, float radius, float angle = 0)
    {
        const float shoulder = 0.015f; // metres: a tyre is round at its edges
        var turn = Quaternion.CreateFromAxisAngle(Vector3.UnitY, angle * Maths.Radians);
        // The arch is tested before the turn, in the car's own axes, and the tyre's width and
        // length after it, in the axes of the steered wheel. Keeping Z below the radius also keeps
        // the square root real.
        return body.Points.Select(point => point - wheel).Where(p => p.Y > 0 && new Vector2(p.Y, p.Z).Length() > design.ArchRadius)
            .Select(p => Vector3.Transform(p, turn)).Where(p => MathF.Abs(p.X) < width / 2 - shoulder && MathF.Abs(p.Z) < radius)
            .Min(p => wheel.Y + p.Y + radius - MathF.Sqrt(radius * radius - p.Z * p.Z));
    }

    static CarCameraAnchor[] Cameras(CarDesign design, CabinPlan plan)
    {
        var eyes = plan.DriverEyes;
        var cameras = new List<CarCameraAnchor>
        {
            new("Hood", new(0, design.CowlHeight + 0.16f, design.Cowl + 0.18f), 4, 68, false),
            new("Cockpit", eyes, 6, 66, true),
            new("Passenger", eyes with { X = -eyes.X }, 6, 66, true),
        };
        // The rear eye keeps the driver's height, sits on the passenger's side and moves back by
        // the distance between the two rows of hips.
        if (plan.HasRearSeats)
            cameras.Add(new("Back Seat", eyes with { X = -eyes.X, Z = plan.RearHips.Z - plan.DriverHips.Z + eyes.Z }, 4, 70, true));
        return [.. cameras];
    }
}
