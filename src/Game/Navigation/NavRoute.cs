namespace Kestrava.Game.Navigation;

/// <summary>The stretch of one edge that a route drives along.</summary>
/// <param name="enterT">the middle of the lane at its start; <paramref name="exitT"/> at its end</param>
/// <param name="lateralTransitionStartS">where the car begins to change lanes; it has finished at <paramref name="exitS"/></param>
/// <param name="cumulativeDistance">metres of the route before this step</param>
/// <param name="cumulativeTravelSeconds">seconds before this step, including the penalty for turning into its edge</param>
public record struct NavRouteStep(int edgeId, float enterS, float exitS, float enterT, float exitT, float lateralTransitionStartS,
    float cumulativeDistance, float cumulativeTravelSeconds);

/// <summary>A route over the network. The object belongs to the caller of the search, who reuses it for the next one.</summary>
public sealed class NavRoute
{
    const int LeastCapacity = 8;

    public NavRouteStep[] steps = []; // only the first stepCount are in use
    public int stepCount;
    public float totalDistance;       // metres
    public float totalTravelSeconds;

    public void Clear() => (stepCount, totalDistance, totalTravelSeconds) = (0, 0, 0);

    public void EnsureCapacity(int capacity)
    {
        if (steps.Length < capacity) Array.Resize(ref steps, Math.Max(capacity, Math.Max(steps.Length * 2, LeastCapacity)));
    }

    public void RebuildCumulative(NavNetwork network)
    {
        (totalDistance, totalTravelSeconds) = (0, 0);
        for (int i = 0; i < stepCount; i++)
        {
            ref var step = ref steps[i];
            ref readonly var edge = ref network.edges[step.edgeId];
            if (i > 0) totalTravelSeconds += edge.fixedPenaltySeconds;
            (step.cumulativeDistance, step.cumulativeTravelSeconds) = (totalDistance, totalTravelSeconds);

            float span = MathF.Max(step.exitS - step.enterS, 0);
            totalDistance += span;
            if (edge.speedMetersPerSecond > 0) totalTravelSeconds += span / edge.speedMetersPerSecond;
        }
    }
}
