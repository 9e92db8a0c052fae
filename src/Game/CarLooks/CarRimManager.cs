using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>The rims and tyres of a car.</summary>
public sealed class CarRimManager : Component
{
    /// <summary>Half the rim and the tyre's sidewall, in metres. The sizes must be positive.</summary>
    public static float CalculateWheelRadius(WheelConfig wheel) =>
        wheel.tireAspectRatio / 100f * wheel.tireWidth * 0.001f + wheel.tireDiameter * 0.0254f * 0.5f;
}
