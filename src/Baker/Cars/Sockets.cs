using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;

namespace Kestrava.Baker.Cars;

/// <summary>Where plates, exhausts and accessories are fixed. A socket looks away from the car, or up if it lies on top.</summary>
static class Sockets
{
    public static void Add(CarDesign design, CarBody body, CarPart[] parts)
    {
        CarPart Part(string name) => parts.First(part => part.Name == name);
        Part(PartName.FrontBumper).Sockets = [.. OnFrontBumper(design, body, Part(PartName.FrontBumper).Levels[0])];
        Part(PartName.RearBumper).Sockets = [.. OnRearBumper(design, body)];
        Part(PartName.Fenders).Sockets =
            [new("socket_flag", body.On(Sheet.Top, new(-design.Width * 0.40f, design.FrontAxle - 0.1f)).Position, Quaternion.Identity)];
        Part(PartName.Spoiler).Sockets = [Wing(body, design.Hatchback || design.Bed ? design.RoofEnd + 0.10f : design.Tail + 0.16f)];
    }

    /// <summary>Wings stand level, however the skin slopes. On a narrow roof they are narrower, otherwise the ends of a hoop would hang beside it.</summary>
    static CarSocket Wing(CarBody body, float along)
    {
        const float HalfHoop = 0.63f, Behind = 0.06f, Below = 0.05f, Narrowest = 0.7f, Step = 0.01f; // the first three in metres
        var middle = body.On(Sheet.Top, new(0, along)).Position;
        float room = 1;
        while (room > Narrowest && body.On(Sheet.Top, new(HalfHoop * room, along - Behind)).Position.Y < middle.Y - Below) room -= Step;
        return new("socket_spoiler_handle", middle, Quaternion.Identity, room);
    }

    /// <summary>The sockets that stay with the body, whatever kit it has. The light bar stands in the middle of the roof, but clear of a scoop.</summary>
    public static CarSocket[] OnBody(CarDesign design, CarBody body)
    {
        const float BehindScoop = 0.29f; // metres from middle to middle
        float scoop = design.Header - 0.12f, lightbar = MathF.Min((design.Header + design.RoofEnd) / 2, scoop - BehindScoop);
        if (design.OpenTop) (scoop, lightbar) = (design.BackBase - 0.12f, design.Header + 0.025f); // between the fairings, and on the frame of the windscreen
        return
        [
            Upright("socket_fronthood", body.On(Sheet.Top, new(0, design.Cowl + 0.45f))),
            Upright("socket_headhood", body.On(Sheet.Top, new(0, scoop))),
            Upright("socket_lightbar", body.On(Sheet.Top, new(0, lightbar))),
        ];
    }

    static IEnumerable<CarSocket> OnFrontBumper(CarDesign design, CarBody body, Mesh bumper)
    {
        if (design.PlateFront > 0) yield return Plate(body, Sheet.Front, design.PlateFront, 0.012f);
        Vector2 inner = FindFree(new(0.34f, design.BumperFront - 0.09f), body, bumper), // clear of the plate, which would hide them
            outer = FindFree(new(0.56f, design.BumperFront - 0.06f), body, bumper);
        foreach (var (side, name) in new[] { (-1, "l"), (1, "r") })
        {
            yield return Strobe($"socket_strobelight_01_{name}", inner, side, body);
            yield return Strobe($"socket_strobelight_02_{name}", outer, side, body);
        }
    }

    static CarSocket Strobe(string name, Vector2 place, int side, CarBody body) =>
        Outwards(name, body.On(Sheet.Front, place with { X = side * place.X }), 0.004f);

    /// <summary>Where a strobe would sink into a beam or cover a lamp, it goes further down or out.</summary>
    static Vector2 FindFree(Vector2 wanted, CarBody body, Mesh bumper)
    {
        const float Lowest = -0.22f, Outermost = 0.09f, Step = 0.02f; // metres
        for (float up = 0; up > Lowest; up -= Step)
            for (float aside = 0; aside < Outermost; aside += Step)
                if (IsFree(Strobe("", wanted + new Vector2(aside, up), 1, body), bumper)) return wanted + new Vector2(aside, up);
        return wanted;
    }

    static bool IsFree(CarSocket strobe, Mesh bumper)
    {
        var size = new Vector3(0.066f, 0.028f, 0.008f); // half as wide and as high as the largest strobe; what is flatter may lie below it
        var turned = Quaternion.Conjugate(strobe.Rotation);
        for (int i = 0; i < bumper.Indices.Length; i += 3)
        {
            Vector3 a = At(i), b = At(i + 1), c = At(i + 2), low = Vector3.Min(a, Vector3.Min(b, c)), high = Vector3.Max(a, Vector3.Max(b, c));
            if (low.X < size.X && high.X > -size.X && low.Y < size.Y && high.Y > -size.Y && high.Z > size.Z) return false;
        }
        return true;

        Vector3 At(int index) => Vector3.Transform(bumper.Vertices[bumper.Indices[index]].Position - strobe.Position, turned);
    }

    static IEnumerable<CarSocket> OnRearBumper(CarDesign design, CarBody body)
    {
        const float TowBehindPlate = 0.06f; // metres; the ball, which lies further back, then clears it
        var tow = body.On(Sheet.Rear, new(0, TowHeight(design))).Position;
        if (design.PlateRear > 0)
        {
            var plate = Plate(body, Sheet.Rear, design.PlateRear, design.Bed ? 0.055f : design.MidEngine ? 0.008f : 0.003f);
            tow.Z = MathF.Min(tow.Z, plate.Position.Z + TowBehindPlate);
            yield return plate;
        }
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

    /// <summary>At the lower edge of the bumper, and below exhausts that come out in the middle.</summary>
    static float TowHeight(CarDesign design)
    {
        const float Beside = 0.2f, Below = 0.075f; // metres
        float height = design.Clearance + design.TailLift + 0.03f;
        foreach (string pipe in design.Pipes.Split(' ', StringSplitOptions.RemoveEmptyEntries))
            if (Outline.Numbers(pipe) is [< Beside, var up, ..]) height = MathF.Min(height, up - Below);
        return height;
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
