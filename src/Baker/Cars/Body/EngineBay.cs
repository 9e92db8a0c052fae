/*
 * Builds the contents of the space under the bonnet straight into the caller's mesh, either a bare
 * carpeted tub or an engine dressed with boxes and tubes, all placed from three measures of the
 * design.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

/// <summary>What lies under the bonnet: an engine with its cover, or the second boot of cars that have none there.</summary>
static class EngineBay
{
    public static void Add(CarDesign design, MeshBuilder mesh)
    {
        // Heights below count up from floor, and room is half the usable width: a car 1.8 m wide
        // gives 0.54 m to each side.
        float floor = design.NoseHeight - 0.23f, room = design.Width * 0.30f, middle = design.FrontAxle + 0.14f;
        if (design.Electric || design.MidEngine)
        {
            // a carpeted tub
            mesh.Box(new(-room, floor, design.FrontAxle - 0.10f), new(room, floor + 0.012f, design.Nose - 0.30f), Surface.Cloth,
                Tint.Grey(0.10f, 0.5f));
            return;
        }
        mesh.RoundBox(new(0, floor + 0.07f, middle), new(0.27f, 0.055f, 0.21f), 0.035f, Surface.Plastic, steps: 2);
        // Sizes are half extents: the cover's top is at 0.07 + 0.055 = 0.125 above floor, so this
        // plate sinks 3 mm into it and ends at 0.134, the height at which the letters lie.
        mesh.RoundBox(new(0, floor + 0.128f, middle), new(0.20f, 0.006f, 0.08f), 0.005f, Surface.Steel, steps: 1, tint: Tint.Grey(0.45f));
        // the maker's name, to be read from in front of the car
        mesh.Write(at => new(new(-at.X, floor + 0.134f, middle - at.Y), Vector3.UnitY), design.Maker, Vector2.Zero, 0.05f, 1.3f,
            new(0.004f, 0, 0.002f, Surface.Chrome));
        var filter = new Vector3(-room + 0.02f, floor + 0.07f, middle + 0.12f);
        mesh.RoundBox(filter, new(0.11f, 0.06f, 0.13f), 0.03f, Surface.Plastic, steps: 1);
        // Both ends are buried, one in the filter box and one in the engine cover, so the tube
        // needs no caps.
        mesh.Tube(filter + new Vector3(0.08f, 0.03f, -0.05f), new(-0.12f, floor + 0.10f, middle + 0.05f), 0.030f, Surface.Rubber, 10,
            caps: false);
        mesh.RoundBox(new(room, floor + 0.07f, middle - 0.16f), new(0.085f, 0.07f, 0.12f), 0.010f, Surface.Plastic, steps: 1); // battery
        // coolant
        mesh.RoundBox(new(room - 0.02f, floor + 0.05f, middle + 0.14f), new(0.07f, 0.045f, 0.07f), 0.03f, Surface.Cloth, steps: 1);
        // The blue cap starts 5 mm inside the coolant vessel, whose top is at 0.095; the orange
        // one stands 10 mm out of the engine cover. Moving either box means moving its cap.
        foreach (var (x, z, tint) in (ReadOnlySpan<(float, float, uint)>)[(room - 0.02f, 0.14f, Tint.Of(0.1f, 0.25f, 0.9f)),
            (0.13f, -0.05f, Tint.Of(0.95f, 0.6f, 0.05f))])
            mesh.Tube(new(x, floor + 0.09f, middle + z), new(x, floor + 0.135f, middle + z), 0.020f, Surface.Painted, 10, tint: tint);
    }
}
