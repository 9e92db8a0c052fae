namespace Kestrava.Game.Navigation;

/// <summary>Places where a route may start or end, nearest first. The caller provides the array; its length is the maximum.</summary>
public sealed class EndpointCandidates(NavSnapResult[] items)
{
    public readonly NavSnapResult[] items = items;
    public int count;
}

/// <summary>How one of several roads above one another was chosen.</summary>
public enum EndpointLayerTier
{
    SuppliedY,      // the height that was asked for
    NearMiss,       // the highest road close by
    RemoteFallback, // the nearest road, as none is close
}
