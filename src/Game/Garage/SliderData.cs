/*
 * Describes the suspension sliders as data: tables of settings, each with limits, a display format
 * and a pair of delegates that read and write one field of SuspensionSettings. For picks the table
 * that belongs to a category and axle, Write turns a stored value into its label, and AreAlike
 * goes through the joined tables to compare two whole setups. The arrays are shared statics, so
 * callers must only read them.
 */
using System.Globalization;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Garage;

public enum SuspensionCategory { Alignment, Spacers, AntiRoll, Damping }

/// <summary>One setting of an axle: its limits, its format, and how it is read from and written to the suspension settings.</summary>
public sealed record SliderData(
    string Name, float Low, float High, string Format, string Unit, float Per, Func<SuspensionSettings, float> Read, SliderData.Change Set)
{
    /// <summary>
    /// A delegate type of its own is needed because Action has no ref parameter. With ref, the
    /// write lands in the caller's variable even if the settings are a value type.
    /// </summary>
    public delegate void Change(ref SuspensionSettings settings, float value);

    /// <summary>Smaller differences are ignored. It is finer for lengths, because a centimetre of ride height is visible.</summary>
    float Alike => Unit == "m" ? 0.001f : 0.01f;

    /// <summary>The preview turns the front wheels to show this setting.</summary>
    public bool Steers { get; init; }

    /// <summary>
    /// Per scales only the label; Low, High, Read and Set stay in stored units. A stiffness of
    /// 15000 with Per 1000 becomes "15.0kN".
    /// </summary>
    public string Write(float value) => (value / Per).ToString(Format, CultureInfo.InvariantCulture) + Unit;

    static readonly SliderData[] frontAlignment =
    [
        new("Camber", -10, 10, "F1", "°", 1, s => s.front.alignment.camber, (ref s, v) => s.front.alignment.camber = v),
        new("Toe", -5, 5, "F1", "°", 1, s => s.front.alignment.toe, (ref s, v) => s.front.alignment.toe = v),
        new("Ackermann", 0, 100, "F1", "%", 1, s => s.front.alignment.ackermann, (ref s, v) => s.front.alignment.ackermann = v) { Steers = true },
        new("Max Steer", 10, 50, "F1", "°", 1, s => s.front.alignment.steeringAngle, (ref s, v) => s.front.alignment.steeringAngle = v) { Steers = true },
    ];

    static readonly SliderData[] rearAlignment =
    [
        new("Camber", -10, 10, "F1", "°", 1, s => s.rear.alignment.camber, (ref s, v) => s.rear.alignment.camber = v),
        new("Toe", -5, 5, "F1", "°", 1, s => s.rear.alignment.toe, (ref s, v) => s.rear.alignment.toe = v),
    ];

    static readonly SliderData[] spacers =
    [
        new("Front Spacer", -0.1f, 0.1f, "F2", "m", 1, s => s.front.spacer, (ref s, v) => s.front.spacer = v),
        new("Rear Spacer", -0.1f, 0.1f, "F2", "m", 1, s => s.rear.spacer, (ref s, v) => s.rear.spacer = v),
    ];

    static readonly SliderData[] antiRoll =
    [
        new("Front Stiffness", 1000, 15000, "F1", "kN", 1000, s => s.front.antiRollBarStiffness, (ref s, v) => s.front.antiRollBarStiffness = v),
        new("Rear Stiffness", 1000, 15000, "F1", "kN", 1000, s => s.rear.antiRollBarStiffness, (ref s, v) => s.rear.antiRollBarStiffness = v),
    ];

    static readonly SliderData[] frontDamping =
    [
        new("Ride Height", 0.25f, 0.8f, "F2", "m", 1, s => s.front.damping.rideHeight, (ref s, v) => s.front.damping.rideHeight = v),
        new("Stiffness", 5000, 50000, "F1", "kN", 1000, s => s.front.damping.stiffness, (ref s, v) => s.front.damping.stiffness = v),
        new("Bump Rate", 1000, 8000, "F1", "kNs/m", 1000, s => s.front.damping.bumpRate, (ref s, v) => s.front.damping.bumpRate = v),
        new("Rebound Rate", 1000, 8000, "F1", "kNs/m", 1000, s => s.front.damping.reboundRate, (ref s, v) => s.front.damping.reboundRate = v),
    ];

    static readonly SliderData[] rearDamping =
    [
        new("Ride Height", 0.25f, 0.8f, "F2", "m", 1, s => s.rear.damping.rideHeight, (ref s, v) => s.rear.damping.rideHeight = v),
        new("Stiffness", 5000, 50000, "F1", "kN", 1000, s => s.rear.damping.stiffness, (ref s, v) => s.rear.damping.stiffness = v),
        new("Bump Rate", 1000, 8000, "F1", "kNs/m", 1000, s => s.rear.damping.bumpRate, (ref s, v) => s.rear.damping.bumpRate = v),
        new("Rebound Rate", 1000, 8000, "F1", "kNs/m", 1000, s => s.rear.damping.reboundRate, (ref s, v) => s.rear.damping.reboundRate = v),
    ];

    /// <summary>
    /// Static fields are initialised in textual order, so this must stay below the tables it
    /// spreads. A new table must be added here too, or AreAlike will not compare its settings.
    /// </summary>
    static readonly SliderData[] all =
        [.. frontAlignment, .. rearAlignment, .. spacers, .. antiRoll, .. frontDamping, .. rearDamping];

    /// <summary>
    /// Spacers and AntiRoll ignore isFront, because their tables hold both axles. Damping is the
    /// default case.
    /// </summary>
    public static SliderData[] For(SuspensionCategory category, bool isFront) => category switch
    {
        SuspensionCategory.Alignment => isFront ? frontAlignment : rearAlignment,
        SuspensionCategory.Spacers => spacers,
        SuspensionCategory.AntiRoll => antiRoll,
        _ => isFront ? frontDamping : rearDamping,
    };

    /// <summary>
    /// Compares stored values, not labels: stiffnesses of 1000 and 1005 differ by 5, far above
    /// 0.01, though both are written "1.0kN". One setting beyond its limit is enough to make the
    /// setups differ.
    /// </summary>
    public static bool AreAlike(SuspensionSettings a, SuspensionSettings b) =>
        all.All(setting => MathF.Abs(setting.Read(a) - setting.Read(b)) <= setting.Alike);
}
