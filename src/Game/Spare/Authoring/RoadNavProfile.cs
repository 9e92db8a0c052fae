namespace Kestrava.Game.Spare.Authoring;

public enum RoadDirectionMode { TwoWay, OneWay }

/// <summary>How traffic uses one kind of road.</summary>
public sealed class RoadNavProfile
{
    public RoadDirectionMode directionMode = RoadDirectionMode.TwoWay;
    public DirectionLayout splineForward = DirectionLayout.CreateDefault(0, 3.5f);
    public DirectionLayout splineReverse = DirectionLayout.CreateDefault(-3.5f, 0);
    public float deadEndTurnRadius = 6; // metres
    public float deadEndTurnSpeedMetersPerSecond = 4;
    public float minimumTurnRadius;     // metres

    public bool IsTwoWay => directionMode == RoadDirectionMode.TwoWay;

    /// <summary>The lanes of one direction.</summary>
    /// <param name="splineLateralMin">metres to the right of the spline, whichever way the traffic goes</param>
    /// <param name="surfaceOffset">metres above the road</param>
    public record struct DirectionLayout(float splineLateralMin, float splineLateralMax, float surfaceOffset, int laneCount, float speedMetersPerSecond)
    {
        public static DirectionLayout CreateDefault(float min, float max) => new(min, max, 0, 1, 16.67f);
    }
}
