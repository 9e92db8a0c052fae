using System.Numerics;
using Kestrava.Baker.Cars.Designs;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>Where people sit and what they reach, worked out from the body round them.</summary>
sealed class CabinPlan(CarDesign design)
{
    const float BackToHead = 0.86f;  // from the hip joints to the top of the head, sitting straight
    const float Reach = 0.40f;       // from the hip joints forward to the steering wheel
    const float Legs = 0.80f;        // from the hip joints forward to the heels
    const float RearLegroom = 0.80f; // between the hip joints of both rows

    /// <summary>The column of the steering wheel leans by this angle, in radians.</summary>
    public const float WheelTilt = 0.42f;
    public const float WheelRadius = 0.180f;

    public float Floor => design.Clearance + 0.05f;
    public float SeatAcross => design.Width * 0.195f;

    /// <summary>The edge of the dashboard that faces the driver.</summary>
    public float Dash => design.Cowl - 0.36f;

    /// <summary>The hip joints of the driver; seats are low in low cars.</summary>
    public Vector3 DriverHips => new(-SeatAcross, Floor + MathF.Min(0.19f + Over * 0.28f, 0.14f + Over * 0.56f), Dash - Reach - 0.20f);
    float Over => design.Height - 1.14f; // above the lowest car, in which the driver nearly lies on the floor
    public Vector3 RearHips => new(-SeatAcross * 0.94f, DriverHips.Y + 0.02f,
        MathF.Max(DriverHips.Z - RearLegroom, design.RoofEnd + 0.04f));

    public Vector3 SteeringWheel => DriverHips + new Vector3(0, 0.285f, Reach);

    /// <summary>Along the steering column, away from the driver.</summary>
    public static Vector3 Column => new(0, -MathF.Sin(WheelTilt), MathF.Cos(WheelTilt));

    /// <summary>How far the backs lean, in degrees, so that heads stay under the roof.</summary>
    public float Recline => Math.Clamp(MathF.Acos(MathF.Min(1,
        (design.Height - design.RoofDrop - 0.03f - DriverHips.Y) / BackToHead)) * 180 / MathF.PI, 16, 36);

    public Vector3 DriverEyes
    {
        get
        {
            var (sin, cos) = MathF.SinCos((Recline - 8) * MathF.PI / 180);
            return DriverHips + new Vector3(0, 0.70f * cos, 0.10f - 0.62f * sin);
        }
    }

    public bool HasRearSeats => design.Doors == 4;

    public CarSeat[] Seats()
    {
        CarSeat Seat(Vector3 hips, bool drives) => new(hips, new(hips.X, Floor, hips.Z + Legs), Recline, drives);
        static Vector3 OnTheRight(Vector3 p) => p with { X = -p.X };
        var seats = new List<CarSeat> { Seat(DriverHips, true), Seat(OnTheRight(DriverHips), false) };
        if (HasRearSeats) seats.AddRange([Seat(RearHips, false), Seat(OnTheRight(RearHips), false)]);
        return [.. seats];
    }
}
