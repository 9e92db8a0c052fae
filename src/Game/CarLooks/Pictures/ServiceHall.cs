/*
 * Builds the hall from code as a set of scene objects around a car that stands at the origin.
 * Build sets a dim sky first, then adds the room, the tools and the tubes, and last the soft lamps
 * with their reflections. Each Add method gathers its boxes in a Blocks of its own and turns them
 * into an object at the end. They share the measures of the room, so a change to one of these
 * moves walls, tools and lamps together.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Where cars are looked after: a hall with tubes of light, tools along the wall and a gate to the street.</summary>
public static class ServiceHall
{
    const float Half = 7, Back = -6, Front = 12, Ceiling = 5.6f; // metres

    static readonly Vector4 wall = new(0.115f, 0.130f, 0.210f, 1), band = new(0.020f, 0.030f, 0.085f, 1),
        steel = new(0.16f, 0.18f, 0.24f, 1), white = new(0.62f, 0.64f, 0.68f, 1), black = new(0.02f, 0.02f, 0.03f, 1),
            floor = new(0.85f, 0, 0, 1);

    public static void Build()
    {
        // Without sun and glow, the sky gives only a faint even light; the tubes and soft lamps
        // must do the rest.
        var light = Daylight.At(height: 40, compass: 180) with
        {
            Sun = Vector3.Zero, Zenith = new(0.055f, 0.065f, 0.090f), Horizon = new(0.060f, 0.070f, 0.095f), Glow = Vector3.Zero,
            Ground = new(0.035f, 0.038f, 0.048f), Clouds = 0, Fog = 0, Exposure = 1.15f, Night = 0.4f, Bloom = 0.06f,
        };
        new SceneObject("Light").Add<Sky>(sky => (sky.OwnLight, sky.SeaLevel) = (light, -100));
        AddRoom();
        AddTools();
        AddTubes();
        SoftLamps.Build().Get<ReflectionProbe>()!.Intensity = 0.7f;
    }

    static void AddRoom()
    {
        var room = new Blocks();
        float length = Front - Back, middle = (Front + Back) / 2;
        // Boxes are placed by their centre: 0.1 thick at −0.05 puts the top of the floor at
        // exactly 0.
        room.Add(new(2 * Half, 0.1f, length), new(0, -0.05f, middle), floor, Surface.Asphalt);
        room.Add(new(2 * Half, Ceiling, 0.2f), new(0, Ceiling / 2, Back), wall, Surface.Plaster);
        // The wall is 0.2 thick, so its inner face is at Back + 0.1. A strip 0.04 thick, centred
        // at 0.12, lies right on that face instead of inside the wall.
        room.Add(new(2 * Half, 1.15f, 0.04f), new(0, 0.575f, Back + 0.12f), band, Surface.Painted);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            room.Add(new(0.2f, Ceiling, length), new(side * Half, Ceiling / 2, middle), wall, Surface.Plaster);
            room.Add(new(0.04f, 1.15f, length), new(side * (Half - 0.12f), 0.575f, middle), band, Surface.Painted);
        }
        room.Add(new(2 * Half, 0.2f, length), new(0, Ceiling + 0.1f, middle), black, Surface.Painted);
        // From −6.3 in steps of 1.5 this gives nine dashes of 0.9 with gaps of 0.6.
        for (float x = -Half + 0.7f; x < Half; x += 1.5f) // a lane line along the wall
            room.Add(new(0.9f, 0.08f, 0.02f), new(x, 1.32f, Back + 0.12f), white, Surface.Painted);
        for (float z = Back; z < Front; z += 3.2f) // beams
            room.Add(new(2 * Half, 0.26f, 0.14f), new(0, Ceiling - 0.13f, z), steel, Surface.Steel);
        room.Add(new(0.06f, 2.5f, 4.4f), new(Half - 0.14f, 1.25f, -1.6f), steel * 1.3f, Surface.Sheet); // the gate
        // The lines reach from 0.001 to 0.005 above the floor, since faces at the same height
        // would flicker.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) // where a car stops
            room.Add(new(0.09f, 0.004f, 5.6f), new(side * 1.75f, 0.003f, 0), white, Surface.Line);
        room.Build(null, "Room");
    }

    static void AddTools()
    {
        var tools = new Blocks();
        for (int i = 0; i < 3; i++)
        {
            // Three cabinets of 1.22 stand 1.28 apart, which leaves gaps of 0.06. The middle one
            // is at 2.18, where the bench top and the board are centred too.
            float x = 0.9f + i * 1.28f;
            tools.Add(new(1.22f, 0.95f, 0.62f), new(x, 0.53f, Back + 0.5f), band * 2.2f, Surface.Painted);
            for (int drawer = 0; drawer < 4; drawer++)
            {
                // The cabinet's front is at Back + 0.81, so the dark gap and the handle stand just
                // proud of it.
                tools.Add(new(1.14f, 0.012f, 0.012f), new(x, 0.26f + drawer * 0.21f, Back + 0.815f), black, Surface.Painted);
                tools.Add(new(0.5f, 0.022f, 0.03f), new(x, 0.34f + drawer * 0.21f, Back + 0.83f), white, Surface.Chrome);
            }
        }
        tools.Add(new(3.9f, 0.06f, 0.7f), new(2.18f, 1.04f, Back + 0.5f), steel * 1.6f, Surface.Steel);
        tools.Add(new(3.7f, 0.78f, 0.04f), new(2.18f, 1.95f, Back + 0.13f), steel * 0.7f, Surface.Painted); // the board behind the bench
        // The remainder runs 0, 2, 4, 1, 3 and repeats, so lengths go 0.26, 0.38, 0.50, 0.32,
        // 0.44: uneven, yet the same on each visit.
        for (int i = 0; i < 11; i++) // what hangs there
            tools.Add(new(0.05f, 0.26f + i * 37 % 5 * 0.06f, 0.03f), new(0.55f + i * 0.33f, 1.97f, Back + 0.17f), white, Surface.Painted);
        tools.Build(null, "Tools");

        var wheels = new List<(Mesh, Matrix4x4)>();
        var car = CarContent.Car("coupe");
        for (int stack = 0; stack < 2; stack++)
            for (int i = 0; i < 4 - stack; i++)
            {
                // Brings the wheel to the origin, lays it flat by turning its axle upright, and
                // then lifts it to its place. The stacks hold four and three wheels.
                var place = Matrix4x4.CreateTranslation(-car.WheelAnchors[0]) * Matrix4x4.CreateRotationZ(MathF.PI / 2)
                    * Matrix4x4.CreateTranslation(5.0f + stack * 0.78f, 0.15f + i * 0.29f, Back + 0.75f);
                wheels.AddRange(ShowCar.Turning(car, 0, 1).Select(piece => (piece.Item1, piece.Item2 * place)));
            }
        var materials = ShowCar.Materials(car);
        new SceneObject("Wheels").Add<MeshRenderer>(looks =>
        {
            looks.Mesh = MeshJoin.Join("Wheels", wheels);
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
        });
    }

    static void AddTubes()
    {
        var tubes = new Blocks();
        foreach (float x in (ReadOnlySpan<float>)[-3.6f, 0, 3.6f])
            foreach (float z in (ReadOnlySpan<float>)[-3.8f, 0.4f, 4.6f])
            {
                // The glowing box is what one sees of a tube; the Lamp below it lights the hall.
                tubes.Add(new(0.14f, 0.05f, 3.2f), new(x, Ceiling - 0.42f, z), new(0.42f, 0.46f, 0.52f, 1), Surface.HeadGlow);
                var lamp = new SceneObject("Tube");
                // Tilted a hair from straight down, because a view parallel to the up axis leaves
                // the roll undefined.
                lamp.Transform.SetPose(new(x, 3.7f, z), Maths.LookRotation(new Vector3(0, -1, 0.01f)));
                lamp.Add<Lamp>(beam =>
                    (beam.Color, beam.Strength, beam.Range, beam.Angle, beam.Falloff) = (new(0.92f, 0.96f, 1), 1.9f, 12, 170, 0.1f));
            }
        Vector4 line = new(0.10f, 0.16f, 0.42f, 1); // runs round the room at the height of the gate
        // At 2.62 it clears the top of the gate, which is 2.5 high.
        tubes.Add(new(2 * Half, 0.035f, 0.03f), new(0, 2.62f, Back + 0.13f), line, Surface.HeadGlow);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            tubes.Add(new(0.03f, 0.035f, Front - Back), new(side * (Half - 0.13f), 2.62f, (Front + Back) / 2), line, Surface.HeadGlow);
        tubes.Build(null, "Tubes");
    }
}
