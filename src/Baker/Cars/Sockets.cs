using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Numbers;

namespace Kestrava.Baker.Cars;

/// <summary>Where plates, exhausts and accessories are fixed. A socket looks away from the car, or up if it lies on top.</summary>
static class Sockets
{
    public static void Add(CarDesign design, CarBody body, CarPart[] parts)
    {
        CarPart Part(string name) => parts.First(part => part.Name == name);
        Part(PartName.FrontBumper).Sockets = [.. OnFrontBumper(design, body)];
        Part(PartName.RearBumper).Sockets = [.. OnRearBumper(design, body)];
        Part(PartName.Fenders).Sockets =
            [new("socket_flag", body.On(Sheet.Top, new(-design.Width * 0.40f, design.FrontAxle - 0.1f)).Position, Quaternion.Identity)];
        Part(PartName.Spoiler).Sockets =
        [
            // wings stand level, however the skin slopes; a pickup carries its wing on the cab
            new("socket_spoiler_handle", body.On(Sheet.Top, new(0, design.Hatchback || design.Bed ? design.RoofEnd + 0.10f : design.Tail + 0.16f)).Position,
                Quaternion.Identity),
        ];
    }

    /// <summary>Those that stay with the body, whatever it wears.</summary>
    public static CarSocket[] OnBody(CarDesign design, CarBody body) =>
    [
        Upright("socket_fronthood", body.On(Sheet.Top, new(0, design.Cowl + 0.45f))),
        Upright("socket_headhood", body.On(Sheet.Top, new(0, design.Header - 0.12f))),
        Upright("socket_lightbar", body.On(Sheet.Top, new(0, (design.Header + design.RoofEnd) / 2))),
    ];

    static IEnumerable<CarSocket> OnFrontBumper(CarDesign design, CarBody body)
    {
        if (design.PlateFront > 0) yield return Plate(body, Sheet.Front, design.PlateFront, 0.012f);
        foreach (var (side, name) in new[] { (-1, "l"), (1, "r") })
        {
            yield return Outwards($"socket_strobelight_01_{name}", body.On(Sheet.Front, new(side * 0.34f, design.BumperFront - 0.09f)),
                0.004f); // clear of the plate, which would hide them
            yield return Outwards($"socket_strobelight_02_{name}", body.On(Sheet.Front, new(side * 0.56f, design.BumperFront - 0.06f)),
                0.004f);
        }
    }

    static IEnumerable<CarSocket> OnRearBumper(CarDesign design, CarBody body)
    {
        if (design.PlateRear > 0)
            yield return Plate(body, Sheet.Rear, design.PlateRear, design.Bed ? 0.055f : design.MidEngine ? 0.008f : 0.003f);
        var tow = body.On(Sheet.Rear, new(0, design.Clearance + design.TailLift + 0.03f)).Position;
        yield return new("socket_towbar", tow, Quaternion.CreateFromAxisAngle(Vector3.UnitY, MathF.PI));
        int exhaust = 0;
        foreach (string pipe in design.Pipes.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            var numbers = Outline.Numbers(pipe);
            foreach (int side in numbers[0] > 0.005f ? new[] { -1, 1 } : [1])
            {
                // only its tip looks out from under the bumper, which is a beam of its own behind a bed
                var end = body.On(Sheet.Rear, new(side * numbers[0], numbers[1])).Position + new Vector3(0, 0, design.Bed ? -0.05f : 0.02f);
                yield return new($"socket_exhaust_{exhaust++:00}", end, Quaternion.CreateFromAxisAngle(Vector3.UnitY, MathF.PI));
            }
        }
    }

    /// <summary>A plate stands half as steep as the skin at its height.</summary>
    static CarSocket Plate(CarBody body, Sheet sheet, float height, float raised)
    {
        var at = body.On(sheet, new(0, height));
        return Outwards("socket_licenseplate", at with { Normal = Vector3.Normalize(new(0, at.Normal.Y * 0.5f, at.Normal.Z)) }, raised);
    }

    static CarSocket Outwards(string name, Spot spot, float raised) =>
        new(name, spot.Above(raised), Maths.LookRotation(spot.Normal, Vector3.UnitY));

    /// <summary>On top of the car, looking forward and following the slope of the skin.</summary>
    static CarSocket Upright(string name, Spot spot)
    {
        var forward = Vector3.Normalize(Vector3.UnitZ - spot.Normal * spot.Normal.Z);
        return new(name, spot.Position, Maths.LookRotation(forward, spot.Normal));
    }
}
