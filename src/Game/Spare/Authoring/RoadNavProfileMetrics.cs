/*
 * Derives widths, lane centres and travel limits from the lateral limits of a road profile's two
 * directions. The methods are pure functions of their arguments, except that
 * ValidateDirectionLayout adds its findings to the caller's list. Lane figures rest on
 * GetLaneWidth, which needs a lane count of at least 1.
 */
using System.Numerics;
using DirectionLayout = Kestrava.Game.Spare.Authoring.RoadNavProfile.DirectionLayout;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>Computes widths and offsets from a road's profile, and checks the profile for errors.</summary>
public static class RoadNavProfileMetrics
{
    const float LeastLaneWidth = 0.1f; // metres

    public static float GetNominalNavWidth(RoadNavProfile profile)
    {
        var (forward, reverse) = (profile.splineForward, profile.splineReverse);
        if (!profile.IsTwoWay) return MathF.Max(Width(forward), Width(reverse));
        // The span runs from the outermost limit on one side to that on the other, so a gap
        // between the directions counts too: −3.5 to 0 and 1 to 4.5 give 8.
        float min = MathF.Min(forward.splineLateralMin, reverse.splineLateralMin), max = MathF.Max(forward.splineLateralMax, reverse.splineLateralMax);
        return float.IsInfinity(min) || float.IsInfinity(max) ? 0 : max - min;
    }

    public static float GetSplineCenter(DirectionLayout layout) => (layout.splineLateralMin + layout.splineLateralMax) * 0.5f;

    public static float GetLaneWidth(DirectionLayout layout) => Width(layout) / layout.laneCount;

    /// <summary>Lane 0 is on the driver's right in both directions.</summary>
    public static float GetLaneCenterSplineOffset(DirectionLayout layout, bool splineForward, int laneIndex)
    {
        // With limits 0 to 7 and two lanes, lane 0 lies 1.75 from the right edge: at 5.25 along
        // the spline, at 1.75 against it.
        float fromRight = (laneIndex + 0.5f) * GetLaneWidth(layout);
        return splineForward ? layout.splineLateralMax - fromRight : layout.splineLateralMin + fromRight;
    }

    /// <summary>The drivable limits as seen by the driver, relative to the middle of the lanes.</summary>
    public static Vector2 GetTravelCorridor(DirectionLayout layout, bool splineForward)
    {
        float centre = GetSplineCenter(layout);
        // Against the spline left and right change places, so the limits are negated and also
        // swapped, which keeps the smaller one first.
        return splineForward ? new(layout.splineLateralMin - centre, layout.splineLateralMax - centre)
            : new(centre - layout.splineLateralMax, centre - layout.splineLateralMin);
    }

    public static void ValidateDirectionLayout(string profileName, string direction, DirectionLayout layout, List<string> messages)
    {
        if (layout.laneCount < 1) Complain(": lane count must be at least 1.");
        if (layout.speedMetersPerSecond <= 0) Complain(": speed must be positive.");
        // Lane width is checked only for limits in the right order, since others would give a zero
        // or negative width.
        if (layout.splineLateralMin >= layout.splineLateralMax) Complain(": spline-space drivable limits are inverted or empty.");
        else if (GetLaneWidth(layout) < LeastLaneWidth) Complain(": derived lane width must be at least 0.1 m.");

        void Complain(string fault) => messages.Add($"{profileName} {direction}{fault}");
    }

    static float Width(DirectionLayout layout) => layout.splineLateralMax - layout.splineLateralMin;
}
