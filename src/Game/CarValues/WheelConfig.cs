namespace Kestrava.Game.CarValues;

/// <summary>The wheels of one axle, with tyre sizes as they are printed on a tyre: 235 mm wide, a sidewall of 25 % of that, on a rim of 19 inches.</summary>
public record struct WheelConfig(int rimId, int tireWidth, int tireAspectRatio, int tireDiameter);
