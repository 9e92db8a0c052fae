namespace Kestrava.Game.Navigation;

/// <summary>Places where a route may start or end, the nearest first. The array is the caller's, and its length the most that fit.</summary>
public sealed class EndpointCandidates(NavSnapResult[] items)
{
    public readonly NavSnapResult[] items = items;
    public int count;
}

/// <summary>What told which of several roads above one another is meant.</summary>
public enum EndpointLayerTier
{
    SuppliedY,      // the height that was asked for
    NearMiss,       // the highest road close by
    RemoteFallback, // the nearest road, as none is close
}
