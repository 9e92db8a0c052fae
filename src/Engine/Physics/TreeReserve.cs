using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>
/// The library's tree of shapes doubles its memory when it is full, which takes as long as several frames. Filling it once with empty places, before
/// the player drives, gets that over with.
/// </summary>
static class TreeReserve
{
    sealed class Place(JVector at) : IDynamicTreeProxy
    {
        public int SetIndex { get; set; } = -1;
        public int NodePtr { get; set; }
        public JVector Velocity => JVector.Zero;
        public JBoundingBox WorldBoundingBox { get; } = new(at, at + JVector.One);
    }

    public static void Fill(DynamicTree tree, int shapes)
    {
        var places = new Place[shapes];
        for (int i = 0; i < shapes; i++) tree.AddProxy(places[i] = new(new(i % 512 * 4, -10_000, i / 512 * 4)), active: false);
        foreach (var place in places) tree.RemoveProxy(place);
    }
}
