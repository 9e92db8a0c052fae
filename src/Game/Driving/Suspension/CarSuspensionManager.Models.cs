/*
 * Places the wheel models of a car from its suspension settings and a steering angle, without
 * springs or forces. PoseWheelModels works out steering, height offset and radius for each axle,
 * then Pose sets each wheel, asking StandingHeight for the ground below it. Each pose starts from
 * the recorded base position and rotation, not from the last pose, so repeated calls do not add
 * up.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Steering;

namespace Kestrava.Game.Driving.Suspension;

/// <summary>The wheel models of a car that another peer simulates: each looks for the ground below it and stands there.</summary>
public sealed partial class CarSuspensionManager
{
    const float ProxyGroundCastTolerance = 0.02f; // m beyond the reach of the wheel
    const float LeastStrut = 0.25f, LeastLoadedStrut = 0.17f; // m, free and under the car; on less the tyres would come through the wings
    /// <summary>
    /// Compared with the Y of the car's up vector: 0.3 is a tilt of about 73 degrees.
    /// </summary>
    const float ProxyGroundCastMinUpDot = 0.3f; // a car on its side hangs its wheels out

    void PoseWheelModels(in SuspensionSettings settings, float steerAngle)
    {
        var setup = carManager.wheelSetup;
        AckermannSteeringUtility.CalculateFrontWheelSteerAngles(
            ackermannGeometry, steerAngle, settings.front.alignment.ackermann, out float left, out float right);
        var (front, rear) = (settings.front, settings.rear);
        float frontRise = GetRideHeightVisualOffset(isFront: true, settings), rearRise = GetRideHeightVisualOffset(isFront: false, settings);
        float frontRadius = RadiusOf(isFront: true), rearRadius = RadiusOf(isFront: false);
        // Index 0 of each array is the left wheel; the sign of spacer, toe and camber depends on
        // it.
        for (int i = 0; i < setup.rearWheels.Length; i++)
            Pose(ref setup.rearWheels[i], i == 0, rear.alignment.camber, rear.alignment.toe, rear.spacer, rearRise, rearRadius, 0);
        for (int i = 0; i < setup.frontWheels.Length; i++)
            Pose(ref setup.frontWheels[i], i == 0, front.alignment.camber, front.alignment.toe, front.spacer, frontRise, frontRadius, i == 0 ? left : right);
    }

    /// <summary>
    /// A lower car means wheels higher in the body: stock 0.40 and set 0.30 give +0.10, while a set
    /// 0.10 counts as 0.25 and gives +0.15.
    /// </summary>
    float GetRideHeightVisualOffset(bool isFront, in SuspensionSettings settings) => isFront
        ? stockSuspensionSettings.front.damping.rideHeight - MathF.Max(settings.front.damping.rideHeight, LeastStrut)
        : stockSuspensionSettings.rear.damping.rideHeight - MathF.Max(settings.rear.damping.rideHeight, LeastStrut);

    float RadiusOf(bool isFront) => CarDriveReady.GetDriveReadyRadiusOrDefault(
        isFront ? carValuesManager.FrontWheel : carValuesManager.RearWheel, carValuesManager.WheelRadius);

    void Pose(ref WheelData wheel, bool isLeft, float camber, float toe, float spacer, float rise, float radius, float steerAngle)
    {
        if (wheel.nonRotatingTransform is not { } carrier || wheel.rotatingTransform is not { } spinning) return;
        var rest = wheel.nonRotatingBasePosition;
        // The rise comes after the clamp in StandingHeight, so a lowered car's wheel can end above
        // its rest position.
        var position = new Vector3(rest.X + (isLeft ? -spacer : spacer), StandingHeight(carrier, rest, radius) + rise, rest.Z);
        var turn = Maths.Euler(0, isLeft ? toe : -toe, 0) * Maths.Euler(0, 0, isLeft ? camber : -camber) * Maths.Euler(0, steerAngle, 0);
        carrier.SetLocalPose(position, wheel.nonRotatingBaseRotation * turn);
        wheel.basePosition = position;
        // Posing a child of the carrier as well would apply the offset and turn twice.
        if (spinning.Object.Parent == carrier.Object) return; // it goes along
        wheel.baseRotation = wheel.rotatingBaseRotation * turn;
        spinning.SetLocalPose(position, wheel.baseRotation);
    }

    /// <summary>In the carrier's parent. A wheel without ground hangs fully down.</summary>
    float StandingHeight(Transform carrier, Vector3 rest, float radius)
    {
        float hanging = rest.Y - suspensionDistance;
        var up = carManager.Transform.Up;
        var parent = carrier.Object.Parent;
        if (up.Y <= ProxyGroundCastMinUpDot || parent == null) return hanging;
        float reach = radius + suspensionDistance + ProxyGroundCastTolerance;
        if (!PhysicsWorld.Raycast(parent.Transform.TransformPoint(rest), -up, reach, out var hit, 1 << Layers.Default)) return hanging;
        // The wheel's centre lies one radius above the hit. With radius 0.3, ground 0.4 below rest
        // puts it 0.1 below rest; ground 0.25 below would lift it above, so it stays at rest.
        // Math.Clamp throws if suspensionDistance is negative.
        return Math.Clamp(parent.Transform.InverseTransformPoint(hit.Point + up * radius).Y, hanging, rest.Y);
    }
}
