namespace Kestrava.Game.Navigation;

/// <summary>Index of the lane paths that use an edge, and of the edges that end at a node. Without it, the whole network would have to be searched.</summary>
public sealed class NavConnections
{
    readonly int[] firstConnectors, connectors; // by edge
    readonly int[] firstIncoming, incoming;     // by node

    public NavConnections(NavNetwork network)
    {
        (firstConnectors, connectors) = Group(network.edges.Length, add =>
        {
            for (int c = 0; c < network.intersectionConnectors.Length; c++)
            {
                ref readonly var connector = ref network.intersectionConnectors[c];
                foreach (int edge in network.intersectionConnectorEdges.AsSpan(connector.firstEdge, connector.edgeCount)) add(edge, c);
            }
        });
        (firstIncoming, incoming) = Group(network.nodes.Length, add =>
        {
            for (int e = 0; e < network.edges.Length; e++) add(network.edges[e].toNode, e);
        });
    }

    public ReadOnlySpan<int> ConnectorsOn(int edge) => connectors.AsSpan(firstConnectors[edge]..firstConnectors[edge + 1]);
    public ReadOnlySpan<int> EdgesInto(int node) => incoming.AsSpan(firstIncoming[node]..firstIncoming[node + 1]);

    /// <summary>Counts first, then fills; the order within a group is that of the calls.</summary>
    static (int[] First, int[] Members) Group(int groups, Action<Action<int, int>> each)
    {
        int[] first = new int[groups + 1];
        each((group, _) => first[group + 1]++);
        for (int i = 0; i < groups; i++) first[i + 1] += first[i];
        int[] members = new int[first[groups]], next = first[..groups];
        each((group, member) => members[next[group]++] = member);
        return (first, members);
    }
}
