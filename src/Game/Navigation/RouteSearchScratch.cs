namespace Kestrava.Game.Navigation;

/// <summary>
/// Reusable memory for route searches. What an earlier search left in it has an older generation number, so it need not be cleared.
/// </summary>
public sealed class RouteSearchScratch
{
    const int LeastHeapCapacity = 16;

    // for every node
    public float[] nodeCosts = [];      // seconds of the quickest way found so far
    public int[] nodeParents = [];      // the node before it on that way
    public int[] parentEdges = [];      // and the edge between the two
    public int[] seenGenerations = [];  // the last search that gave it a cost
    public int[] closedGenerations = []; // the last search that finished with it

    // a heap of the nodes still to visit; the lowest priority value is at the root
    public int[] heapNodes = [];
    public float[] heapPriorities = [];
    public int heapCount;

    public int[] reversePathEdges = [];        // the way found, from the goal back to the origin
    public int[] excludedEdgeGenerations = []; // for every edge: the last exclusion that covers it

    public int generation;
    public int exclusionGeneration;

    public void EnsureCapacity(int nodeCount, int edgeCount)
    {
        if (nodeCosts.Length < nodeCount)
        {
            nodeCosts = new float[nodeCount];
            nodeParents = new int[nodeCount];
            parentEdges = new int[nodeCount];
            seenGenerations = new int[nodeCount];
            closedGenerations = new int[nodeCount];
        }
        int heapCapacity = Math.Max(nodeCount + edgeCount, LeastHeapCapacity);
        if (heapNodes.Length < heapCapacity) (heapNodes, heapPriorities) = (new int[heapCapacity], new float[heapCapacity]);
        if (reversePathEdges.Length < nodeCount) reversePathEdges = new int[nodeCount];
        if (excludedEdgeGenerations.Length < edgeCount) excludedEdgeGenerations = new int[edgeCount];
    }
}
