namespace Kestrava.Game.CarValues;

/// <summary>The wheels of one axle, with tyre sizes as they are printed on a tyre: 235 mm wide, a sidewall of 25 % of that, on a rim of 19 inches.</summary>
public record struct WheelConfig(int rimId, int tireWidth, int tireAspectRatio, int tireDiameter)
{
    const float Millimetre = 0.001f, Inch = 0.0254f; // metres

    /// <summary>Half the rim and the tyre's sidewall, in metres. The sizes must be positive.</summary>
    public readonly float MeasureRadius() => tireAspectRatio / 100f * tireWidth * Millimetre + tireDiameter * Inch * 0.5f;
}
