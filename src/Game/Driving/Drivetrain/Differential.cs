using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Drivetrain;

public enum DifferentialType { Open, StreetLSD, SportLSD, ProLSD, TrackLSD, EliteLSD, Race }

/// <summary>Shares the torque of an axle between its two wheels.</summary>
public sealed class Differential
{
    const float LeastTorque = 0.01f; // N·m
    const float PreloadFrom = 0.05f; // difference of the wheels' speeds
    const float LeastRaceShare = 0.25f; // of a wheel's half

    public DifferentialType type = DifferentialType.Open;
    public float lockingFactor = 0.3f; // share of one wheel's half that moves to the other when one wheel stands still
    public float preload = 0.1f; // share that moves as soon as the wheels differ
    public float torqueBiasRatio = 2.5f;
    public float vectoringFactor = 0.15f, vectoringLsdFactor = 0.2f;

    public void ConfigureFromPartId(int partId)
    {
        type = partId is >= 0 and <= (int)DifferentialType.Race ? (DifferentialType)partId : DifferentialType.Open;
        switch (partId)
        {
            case 0: break;
            case 1: (lockingFactor, preload) = (0.15f, 0.05f); break;
            case 2: (lockingFactor, preload) = (0.25f, 0.08f); break;
            case 3: (lockingFactor, preload) = (0.35f, 0.12f); break;
            case 4: (lockingFactor, preload) = (0.5f, 0.15f); break;
            case 5: torqueBiasRatio = 2.5f; break;
            case 6: (vectoringFactor, vectoringLsdFactor) = (0.15f, 0.25f); break;
            default: GameLog.Warn($"[Differential] Unknown part ID '{partId}'. Defaulting to Open differential."); break;
        }
    }

    public (float Left, float Right) CalculateTorqueSplit(float inputTorque, Wheel left, Wheel right, float steeringInput)
    {
        if (type is <= DifferentialType.Open or > DifferentialType.Race) return (inputTorque / 2, inputTorque / 2);
        float torque = MathF.Abs(inputTorque), half = torque / 2;
        if (torque < LeastTorque) return (0, 0);
        int sign = inputTorque >= 0 ? 1 : -1;
        var (toLeft, toRight) = type switch
        {
            DifferentialType.EliteLSD => SenseTorque(half, left, right),
            DifferentialType.Race => VectorTorque(half, left, right, steeringInput, sign),
            _ => LimitSlip(half, left, right),
        };
        float sum = toLeft + toRight, scale = sum > LeastTorque ? torque / sum : 1;
        return (sign * toLeft * scale, sign * toRight * scale);
    }

    /// <summary>The slower wheel gets more.</summary>
    (float, float) LimitSlip(float half, Wheel left, Wheel right)
    {
        float difference = SpeedDifference(left, right), moved = difference * half * lockingFactor;
        if (MathF.Abs(difference) > PreloadFrom) moved += half * preload * MathF.Sign(difference);
        return (MathF.Max(half + moved, 0), MathF.Max(half - moved, 0));
    }

    /// <summary>The wheel that slips less gets more.</summary>
    (float, float) SenseTorque(float half, Wheel left, Wheel right)
    {
        float slipLeft = MathF.Abs(left.Forward.Slip), slipRight = MathF.Abs(right.Forward.Slip);
        float most = torqueBiasRatio - 1;
        float bias = Math.Clamp(most * (slipLeft - slipRight) / (slipLeft + slipRight + 0.01f), -most, most) * 0.5f;
        return (half * (1 - bias), half * (1 + bias));
    }

    /// <summary>The outer wheel pushes the car into the bend.</summary>
    (float, float) VectorTorque(float half, Wheel left, Wheel right, float steeringInput, int sign)
    {
        float vectored = half * vectoringFactor * MathF.Pow(MathF.Abs(steeringInput), 1.5f) * (sign * steeringInput >= 0 ? 1 : -1);
        float moved = vectored + vectoringLsdFactor * half * SpeedDifference(left, right), least = half * LeastRaceShare;
        return (MathF.Max(half + moved, least), MathF.Max(half - moved, least));
    }

    /// <summary>−1 when only the left wheel turns, 1 when only the right one does.</summary>
    static float SpeedDifference(Wheel left, Wheel right)
    {
        float leftRpm = MathF.Abs(left.Rpm), rightRpm = MathF.Abs(right.Rpm);
        return (rightRpm - leftRpm) / MathF.Max(MathF.Max(leftRpm, rightRpm), 1);
    }
}
