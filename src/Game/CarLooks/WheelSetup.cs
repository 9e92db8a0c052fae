using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>A wheel as it is seen: a carrier that moves with the suspension, and in it what turns with the wheel.</summary>
public struct WheelData
{
    public Transform? rotatingTransform, nonRotatingTransform;

    // ---- how they rest
    public Vector3 nonRotatingBasePosition, rotatingBasePosition;
    public Quaternion nonRotatingBaseRotation, rotatingBaseRotation;

    // ---- how they stand now, without the spin
    public Vector3 basePosition;
    public Quaternion baseRotation;
    public float spinAngle; // degrees

    internal Transform? recordedRotating, recordedNonRotating;
}

/// <summary>Knows how the wheels and the steering wheels of a car rest, so that others can pose them from there.</summary>
public sealed class WheelSetup : Component
{
    public WheelData[] frontWheels = [], rearWheels = []; // left first
    public Transform?[] steeringWheels = [];
    public Quaternion[] steeringWheelsBaseRotations = [];

    Transform?[] recordedSteeringWheels = [];

    public void Initialize()
    {
        if (GameState.IsInMenu) return;
        InitializeWheelTransforms();
        InitializeSteeringWheels();
    }

    public void InitializeWheelTransforms()
    {
        InitializeWheels(frontWheels);
        InitializeWheels(rearWheels);
    }

    /// <summary>Takes the pose of every part that is new. A known one may have been posed since.</summary>
    static void InitializeWheels(WheelData[] wheels)
    {
        foreach (ref var wheel in wheels.AsSpan())
        {
            if (wheel.nonRotatingTransform is { } carrier && carrier != wheel.recordedNonRotating)
            {
                wheel.basePosition = wheel.nonRotatingBasePosition = carrier.LocalPosition;
                wheel.nonRotatingBaseRotation = carrier.LocalRotation;
                wheel.recordedNonRotating = carrier;
                wheel.spinAngle = 0;
            }
            if (wheel.rotatingTransform is { } spinning && spinning != wheel.recordedRotating)
            {
                wheel.rotatingBasePosition = spinning.LocalPosition;
                wheel.baseRotation = wheel.rotatingBaseRotation = spinning.LocalRotation;
                wheel.recordedRotating = spinning;
                wheel.spinAngle = 0;
            }
        }
    }

    public void SetSteeringWheels(Transform?[] transforms)
    {
        steeringWheels = transforms;
        InitializeSteeringWheels();
    }

    public void InitializeSteeringWheels()
    {
        if (steeringWheelsBaseRotations.Length != steeringWheels.Length)
            (steeringWheelsBaseRotations, recordedSteeringWheels) = (new Quaternion[steeringWheels.Length], new Transform?[steeringWheels.Length]);
        for (int i = 0; i < steeringWheels.Length; i++)
        {
            if (steeringWheels[i] == recordedSteeringWheels[i] && steeringWheels[i] is not null) continue;
            recordedSteeringWheels[i] = steeringWheels[i];
            steeringWheelsBaseRotations[i] = steeringWheels[i]?.LocalRotation ?? Quaternion.Identity;
        }
    }

    /// <summary>Turns them from their rest, to the right for whoever sits before them.</summary>
    public void TurnSteeringWheels(float degrees)
    {
        InitializeSteeringWheels();
        var turn = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, degrees * Maths.Radians);
        for (int i = 0; i < steeringWheels.Length; i++)
            if (steeringWheels[i] is { IsThere: true } wheel) wheel.LocalRotation = steeringWheelsBaseRotations[i] * turn;
    }
}
