/*
 * Groups the suspension numbers of a car into front and rear, each with alignment, damping, spacer
 * and anti-roll bar. The types are structs, so assigning one copies all its numbers. The front has
 * ten and the rear eight, because only the front wheels have Ackermann and steering angle. When
 * JSON is read, Populate fills the nested groups that are already there, so a number missing in
 * the text keeps its present value.
 */
using System.Text.Json.Serialization;

namespace Kestrava.Game.CarValues;

/// <summary>The suspension of a car: the 18 numbers that a player tunes.</summary>
[JsonObjectCreationHandling(JsonObjectCreationHandling.Populate)]
public record struct SuspensionSettings
{
    public FrontSuspensionSettings front;
    public RearSuspensionSettings rear;

    /// <summary>
    /// Built anew at each read, so changing the result affects nobody else. The spacers are not
    /// named and stay 0. A plain default value of this struct is all zeros and no substitute for
    /// this.
    /// </summary>
    public static SuspensionSettings Default => new()
    {
        front = new()
        {
            alignment = new(camber: 0, toe: 0, ackermann: 100, steeringAngle: 30),
            damping = DampingSettings.DefaultFront,
            antiRollBarStiffness = 8000,
        },
        rear = new()
        {
            alignment = new(camber: 0, toe: 0),
            damping = DampingSettings.DefaultRear,
            antiRollBarStiffness = 12000,
        },
    };
}

[JsonObjectCreationHandling(JsonObjectCreationHandling.Populate)]
public record struct FrontSuspensionSettings
{
    public FrontAlignmentSettings alignment;
    public DampingSettings damping;
    public float spacer;
    public float antiRollBarStiffness;
}

[JsonObjectCreationHandling(JsonObjectCreationHandling.Populate)]
public record struct RearSuspensionSettings
{
    public RearAlignmentSettings alignment;
    public DampingSettings damping;
    public float spacer;
    public float antiRollBarStiffness;
}

/// <summary>In degrees, except for the Ackermann value, which is in per cent.</summary>
public record struct FrontAlignmentSettings(float camber, float toe, float ackermann, float steeringAngle);

public record struct RearAlignmentSettings(float camber, float toe);

/// <summary>Ride height in metres, stiffness in N/m, both rates in N·s/m.</summary>
public record struct DampingSettings(float rideHeight, float stiffness, float bumpRate, float reboundRate)
{
    public static DampingSettings DefaultFront => new(rideHeight: 0.35f, stiffness: 18000, bumpRate: 3000, reboundRate: 3200);
    /// <summary>
    /// Same ride height as the front, but with a softer spring and lower damping rates.
    /// </summary>
    public static DampingSettings DefaultRear => new(rideHeight: 0.35f, stiffness: 14500, bumpRate: 2400, reboundRate: 2800);
}
