using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>The rims and tyres of a car. Their size changes how it drives.</summary>
public sealed class CarRimManager : Component
{
    const float INCHES_TO_METERS = 0.0254f, MM_TO_METERS = 0.001f;

    [Needed] public CarManager carManager = null!;
    public float frontWidthMultiplier = 0.8f; // front tyres are that much narrower

    protected override void Started() => carManager.carValuesManager.Follow(this, CarValuesManager.TIRE_FLAG, UpdateAllWheels);

    void UpdateAllWheels(CarValuesManager values)
    {
        WheelConfig front = values.FrontWheel, rear = values.RearWheel;
        if (!CarDriveReady.HasTires(front) || !CarDriveReady.HasTires(rear))
        {
            if (values.IsInitialized) WarnOfTires(front, rear);
            return;
        }
        for (int i = 0; i < carManager.axles.Count; i++)
        {
            var config = i == 0 ? front : rear;
            float radius = CalculateWheelRadius(config);
            int width = GetEffectiveTireWidth(config, isFront: i == 0);
            foreach (var wheel in carManager.axles[i].Wheels) UpdatePhysicsWheel(wheel, radius, width);
        }
    }

    static void WarnOfTires(WheelConfig front, WheelConfig rear)
    {
        var (axle, bad) = CarDriveReady.HasTires(front) ? ("rear", rear) : ("front", front);
        GameLog.Warn($"[CarRimManager] Invalid {axle} tire values: {bad.tireWidth}/{bad.tireAspectRatio}/R{bad.tireDiameter}.");
    }

    int GetEffectiveTireWidth(WheelConfig wheel, bool isFront) =>
        isFront ? Math.Max(1, Maths.RoundToInt(frontWidthMultiplier * wheel.tireWidth)) : wheel.tireWidth;

    static void UpdatePhysicsWheel(Wheel wheel, float radiusMeters, int widthMM)
    {
        if (!CarDriveReady.IsWheelRadiusInRange(radiusMeters)) return;
        (wheel.Radius, wheel.Width) = (radiusMeters, widthMM * MM_TO_METERS);
    }

    /// <summary>Half the rim and the tyre's sidewall, in metres. The sizes must be positive.</summary>
    public static float CalculateWheelRadius(WheelConfig wheel) =>
        wheel.tireAspectRatio / 100f * wheel.tireWidth * MM_TO_METERS + wheel.tireDiameter * INCHES_TO_METERS * 0.5f;
}
