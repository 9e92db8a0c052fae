/*
 * Rotates steering wheels from a recorded rest rotation, so that angles do not add up: 30 degrees
 * twice leaves a wheel at 30. InitializeSteeringWheels records the rest rotations and runs again
 * before each turn, which picks up wheels replaced in the array.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>Turns the steering wheels of a car, relative to their position at rest.</summary>
public sealed class WheelSetup : Component
{
    public Transform?[] steeringWheels = [];
    public Quaternion[] steeringWheelsBaseRotations = [];

    Transform?[] recordedSteeringWheels = [];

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
            // A transform already recorded is skipped, since by now it may be turned and its
            // rotation would be taken for the rest position.
            if (steeringWheels[i] == recordedSteeringWheels[i] && steeringWheels[i] is not null) continue;
            recordedSteeringWheels[i] = steeringWheels[i];
            steeringWheelsBaseRotations[i] = steeringWheels[i]?.LocalRotation ?? Quaternion.Identity;
        }
    }

    /// <summary>Positive degrees turn them to the right, as seen from the seat.</summary>
    public void TurnSteeringWheels(float degrees)
    {
        InitializeSteeringWheels();
        var turn = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, degrees * Maths.Radians);
        // With the turn on the right, it acts around the wheel's own Z axis, however the column is
        // tilted.
        for (int i = 0; i < steeringWheels.Length; i++)
            if (steeringWheels[i] is { IsThere: true } wheel) wheel.LocalRotation = steeringWheelsBaseRotations[i] * turn;
    }
}
