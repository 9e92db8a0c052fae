using System.Runtime.CompilerServices;
using Jitter2.Collision;

namespace Kestrava.Engine.Physics;

/// <summary>
/// The library's tree of shapes doubles its memory when it is full, which takes as long as several frames. It gets all its room at once, before the
/// player drives.
/// </summary>
static class TreeReserve
{
    const int NodesOfAShape = 2; // its own, and one that joins it to others

    public static void Fill(DynamicTree tree, int shapes)
    {
        ref var nodes = ref NodesOf(tree);
        int before = nodes.Length, wanted = shapes * NodesOfAShape;
        if (before >= wanted) return;
        Array.Resize(ref nodes, wanted);
        Array.Clear(nodes, before, wanted - before); // the system hands memory out when it is first touched: now
    }

    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "nodes")]
    static extern ref DynamicTree.Node[] NodesOf(DynamicTree tree);
}
