/*
 * Holds the road network as flat arrays that refer to one another by index, and stores and loads
 * them in a binary file. An owner such as an edge, a grid cell or a destination area keeps the
 * first index, and often a count, of its run in another array, so reordering one array breaks the
 * others that point into it. Write and Read must handle the same values in the same order, with
 * the version in front. After Read, IsUsable decides whether queries may use the network, and
 * Connections is created from it on first demand.
 */
using System.Numerics;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Navigation;

/// <summary>The island's road network for navigation. It is baked with the world, shared by all readers, and never changed.</summary>
public sealed class NavNetwork
{
    /// <summary>
    /// Raise this with any change to what Write stores or in which order. Read compares nothing
    /// else, so an older file with the same number would be read as if it had the new layout.
    /// </summary>
    public const int CurrentDataVersion = 19;

    /// <summary>
    /// A network built in memory counts as current; only Read sets another number here.
    /// </summary>
    public int dataVersion = CurrentDataVersion;
    public NavBounds worldBounds;
    public float maximumSpeedMetersPerSecond;

    /// <summary>
    /// The arrays start empty rather than null, so a network without data can still be asked for
    /// its lengths.
    /// </summary>
    public NavNode[] nodes = [];
    public NavEdge[] edges = [];
    /// <summary>
    /// An index into this array also names the segment that starts there. Subtracting the edge's
    /// firstSample gives the segment's position within its edge.
    /// </summary>
    public NavSample[] samples = [];              // edge after edge
    public uint[] segmentVerticalBounds = [];     // lowest and highest point of the segment that starts at each sample
    public int[] sampleBlockFirstEdges = [];      // for every fourth sample, its edge or an earlier one
    public int[] outgoingEdges = [];              // grouped by node
    public NavLaneSuccessor[] laneSuccessors = [];

    public NavIntersectionDescriptor[] intersections = [];
    public NavIntersectionIngress[] intersectionIngresses = [];
    public NavIntersectionConnector[] intersectionConnectors = [];
    public NavIntersectionManeuver[] intersectionManeuvers = [];
    public int[] intersectionConnectorEdges = [];

    /// <summary>
    /// Each area points to its run of vertices and to two runs of portals, one for entrances and
    /// one for exits.
    /// </summary>
    public NavDestinationAreaData[] destinationAreas = [];
    public Vector2[] destinationAreaVertices = []; // x and z
    public NavDestinationAreaPortal[] destinationAreaPortals = [];

    // two grids over the segments; their cells are sorted by key
    public float fineGridCellSize = 32;
    public NavGridCell[] fineGridCells = [];
    public int[] fineGridSampleIndices = [];
    public float coarseGridCellSize = 128;
    /// <summary>
    /// A cell names a run in coarseGridSampleIndices. Keys are computed from the cell size, so
    /// changing the size without rebuilding the cells makes lookups miss.
    /// </summary>
    public NavGridCell[] coarseGridCells = [];
    public int[] coarseGridSampleIndices = [];

    /// <summary>
    /// Tried only after the fine grid and the coarse rings gave no candidate; an index outside the
    /// samples is ignored.
    /// </summary>
    public int fallbackSampleIndex = -1;          // where a route ends when nothing else is found; −1 for nowhere
    /// <summary>
    /// With 4, a candidate 3.9 metres from the selected height is kept and one at 4 is dropped. The
    /// test for destination areas still accepts exactly 4.
    /// </summary>
    public float verticalLayerSeparation = 4;     // metres between roads that lie above one another
    /// <summary>
    /// Up to and including this distance an endpoint is reliable. When open roads are preferred,
    /// the nearest candidate's distance is added: with one at 6 metres, roads up to 21 are
    /// considered.
    /// </summary>
    public float endpointPreferenceRadius = 15;   // metres
    /// <summary>
    /// Applied last, after one candidate per direction has been chosen, so it limits directions and
    /// not the places examined.
    /// </summary>
    public int maximumEndpointCandidates = 4;
    /// <summary>
    /// For a corridor from −2 to 2, an offset of 2.5 is still inside and 2.6 is not.
    /// </summary>
    public float corridorExitMargin = 0.5f;       // metres beyond the corridor that still count as on the road

    /// <summary>
    /// Not stored in the file; a network that was loaded creates its own at the first use of
    /// Connections.
    /// </summary>
    NavConnections? connections;

    public NavConnections Connections => connections ??= new(this);

    /// <summary>
    /// A segment needs two samples, so a single one is not enough.
    /// </summary>
    public bool IsUsable => dataVersion == CurrentDataVersion && edges.Length > 0 && samples.Length > 1;

    /// <summary>Why it cannot be used, or null.</summary>
    public string? UsabilityError => IsUsable ? null
        : dataVersion == CurrentDataVersion ? "Navigation data is empty; rebuild the network."
        : $"Navigation data version {dataVersion} is stale; rebuild version {CurrentDataVersion}.";

    /// <summary>
    /// The file has no field names, so a value added, removed or moved here needs the same change
    /// in Read, and a new version.
    /// </summary>
    public void Write(BinaryWriter file)
    {
        // Must stay first, because Read decides by it whether the rest can be understood.
        file.Write(dataVersion);
        // Stored as an array of one, which is why Read takes element 0.
        file.WriteArray<NavBounds>([worldBounds]);
        file.Write(maximumSpeedMetersPerSecond);
        file.WriteArray<NavNode>(nodes);
        file.WriteArray<NavEdge>(edges);
        file.WriteArray<NavSample>(samples);
        file.WriteArray<uint>(segmentVerticalBounds);
        file.WriteArray<int>(sampleBlockFirstEdges);
        file.WriteArray<int>(outgoingEdges);
        file.WriteArray<NavLaneSuccessor>(laneSuccessors);
        file.WriteArray<NavIntersectionDescriptor>(intersections);
        file.WriteArray<NavIntersectionIngress>(intersectionIngresses);
        file.WriteArray<NavIntersectionConnector>(intersectionConnectors);
        file.WriteArray<NavIntersectionManeuver>(intersectionManeuvers);
        file.WriteArray<int>(intersectionConnectorEdges);
        file.WriteArray<NavDestinationAreaData>(destinationAreas);
        file.WriteArray<Vector2>(destinationAreaVertices);
        file.WriteArray<NavDestinationAreaPortal>(destinationAreaPortals);
        file.Write(fineGridCellSize);
        file.WriteArray<NavGridCell>(fineGridCells);
        file.WriteArray<int>(fineGridSampleIndices);
        file.Write(coarseGridCellSize);
        file.WriteArray<NavGridCell>(coarseGridCells);
        file.WriteArray<int>(coarseGridSampleIndices);
        file.Write(fallbackSampleIndex);
        file.Write(verticalLayerSeparation);
        file.Write(endpointPreferenceRadius);
        file.Write(maximumEndpointCandidates);
        file.Write(corridorExitMargin);
    }

    /// <summary>A network of another version comes back empty; <see cref="UsabilityError"/> then tells why.</summary>
    public static NavNetwork Read(BinaryReader file)
    {
        int version = file.ReadInt32();
        // Nothing after the version is read, so the reader is left in the middle of the network's
        // data. The differing version alone makes the result unusable.
        if (version != CurrentDataVersion) return new() { dataVersion = version };
        // Initializers run in the order they are written, so these lines are the reading order and
        // must not be sorted. The version is left out because it equals the default.
        return new()
        {
            worldBounds = file.ReadArray<NavBounds>()[0],
            maximumSpeedMetersPerSecond = file.ReadSingle(),
            nodes = file.ReadArray<NavNode>(),
            edges = file.ReadArray<NavEdge>(),
            samples = file.ReadArray<NavSample>(),
            segmentVerticalBounds = file.ReadArray<uint>(),
            sampleBlockFirstEdges = file.ReadArray<int>(),
            outgoingEdges = file.ReadArray<int>(),
            laneSuccessors = file.ReadArray<NavLaneSuccessor>(),
            intersections = file.ReadArray<NavIntersectionDescriptor>(),
            intersectionIngresses = file.ReadArray<NavIntersectionIngress>(),
            intersectionConnectors = file.ReadArray<NavIntersectionConnector>(),
            intersectionManeuvers = file.ReadArray<NavIntersectionManeuver>(),
            intersectionConnectorEdges = file.ReadArray<int>(),
            destinationAreas = file.ReadArray<NavDestinationAreaData>(),
            destinationAreaVertices = file.ReadArray<Vector2>(),
            destinationAreaPortals = file.ReadArray<NavDestinationAreaPortal>(),
            fineGridCellSize = file.ReadSingle(),
            fineGridCells = file.ReadArray<NavGridCell>(),
            fineGridSampleIndices = file.ReadArray<int>(),
            coarseGridCellSize = file.ReadSingle(),
            coarseGridCells = file.ReadArray<NavGridCell>(),
            coarseGridSampleIndices = file.ReadArray<int>(),
            fallbackSampleIndex = file.ReadInt32(),
            verticalLayerSeparation = file.ReadSingle(),
            endpointPreferenceRadius = file.ReadSingle(),
            maximumEndpointCandidates = file.ReadInt32(),
            corridorExitMargin = file.ReadSingle(),
        };
    }
}
