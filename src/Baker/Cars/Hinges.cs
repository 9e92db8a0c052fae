/*
 * Gives each part that turns its line and its full angle in degrees. Add looks at the parts by
 * name and sets Hinge on each, which becomes null where Of knows no line for that name.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Cars.Cabin;
using Kestrava.Baker.Cars.Designs;

namespace Kestrava.Baker.Cars;

/// <summary>The lines about which doors, lids and the steering wheel turn.</summary>
static class Hinges
{
    const float DoorAngle = 66, LidAngle = 52, WheelAngle = 450;

    public static void Add(CarDesign design, CabinPlan plan, CarPart[] parts)
    {
        var lines = new BodyLines(design);
        foreach (var part in parts)
            part.Hinge = Of(part.Name, design, lines, plan);
    }

    /// <summary>
    /// Both doors of a side share one rule and differ only in z, at which the body's width is read,
    /// so the line stays 0.06 inside it. The side also flips the angle: left gets 66, right -66.
    /// </summary>
    static CarHinge? Of(string part, CarDesign design, BodyLines lines, CabinPlan plan)
    {
        // a positive angle turns clockwise seen against the axis
        CarHinge Door(int side, float z) => new(new(side * (lines.HalfWidth(z) - 0.06f), design.BeltFront - 0.2f, z), Vector3.UnitY,
            side * -DoorAngle);
        // Bonnet and boot turn about the same axis with opposite signs, as they open from opposite
        // ends.
        return part switch
        {
            PartName.FrontDoorLeft => Door(-1, lines.DoorFront),
            PartName.FrontDoorRight => Door(1, lines.DoorFront),
            PartName.RearDoorLeft => Door(-1, lines.DoorPost),
            PartName.RearDoorRight => Door(1, lines.DoorPost),
            PartName.Bonnet => new(new(0, design.CowlHeight - 0.02f, design.Cowl + 0.05f), Vector3.UnitX, -LidAngle),
            PartName.Boot => design.Hatchback ? new(new(0, design.TailHeight + 0.06f, design.Tail + 0.06f), Vector3.UnitX, LidAngle)
                : new(new(0, design.DeckHeight - 0.02f, design.BackBase - 0.02f), Vector3.UnitX, LidAngle),
            PartName.SteeringWheel => new(plan.SteeringWheel, CabinPlan.Column, WheelAngle),
            _ => null,
        };
    }
}
