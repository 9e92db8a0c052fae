using System.Numerics;
using Kestrava.Engine.Content;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Static triangles, sorted into a tree of boxes. Sorting takes some milliseconds, but a saved mesh is already sorted. Any number of colliders can share one.
/// </summary>
public sealed class CollisionMesh
{
    const int MostInLeaf = 8;      // triangles that the tree does not split further
    const int MostOpen = 64;       // boxes that a search has yet to visit
    const float Upright = 0.9f;    // vertical part of an edge's direction
    const float Thickness = 1e-4f; // metres by which a ray may miss a box: flat ground has flat ones

    readonly Vector3[] corners;
    readonly int[] indices;        // three for each triangle
    readonly int levels;           // of the tree; each has four times as many boxes as the one before
    readonly FourBoxes[] boxes;    // place i tells of the boxes 4i + 1 to 4i + 4; after the last place come the leaves, which hold triangles

    /// <summary>The material of each triangle. The numbers are defined by the game.</summary>
    public readonly byte[] Surfaces;

    /// <summary>Fronts are clockwise seen from outside; only they are solid. Triangles without area are left out.</summary>
    public CollisionMesh(ReadOnlySpan<Vector3> vertices, ReadOnlySpan<int> triangles, ReadOnlySpan<byte> surfaces = default)
    {
        var known = new Dictionary<Vector3, int>(vertices.Length); // neighbours share their corners
        var found = new List<int>(triangles.Length);
        var kinds = new List<byte>(triangles.Length / 3);
        for (int i = 0; i + 2 < triangles.Length; i += 3)
        {
            var (a, b, c) = (vertices[triangles[i]], vertices[triangles[i + 1]], vertices[triangles[i + 2]]);
            if (Vector3.Cross(b - a, c - a).LengthSquared() < 1e-8f) continue;
            found.AddRange([Find(a), Find(b), Find(c)]);
            kinds.Add(surfaces.IsEmpty ? (byte)0 : surfaces[i / 3]);
        }
        corners = new Vector3[known.Count];
        foreach (var (corner, index) in known) corners[index] = corner;
        indices = [.. found];
        levels = LevelsFor(Count);
        int[] order = [.. Enumerable.Range(0, Count)];
        Sort(order, new float[Count], 0, Leaves);
        indices = [.. order.SelectMany(i => found[(3 * i)..(3 * i + 3)])];
        Surfaces = [.. order.Select(i => kinds[i])];
        boxes = Wrap();

        int Find(Vector3 corner)
        {
            if (!known.TryGetValue(corner, out int index)) known[corner] = index = known.Count;
            return index;
        }
    }

    CollisionMesh(BinaryReader file)
    {
        (corners, indices, Surfaces) = (file.ReadArray<Vector3>(), file.ReadArray<int>(), file.ReadArray<byte>());
        levels = LevelsFor(Count);
        boxes = Wrap();
    }

    public static CollisionMesh Read(BinaryReader file) => new(file);

    public void Write(BinaryWriter file)
    {
        file.WriteArray<Vector3>(corners);
        file.WriteArray<int>(indices);
        file.WriteArray<byte>(Surfaces);
    }

    public int Count => indices.Length / 3;
    public Vector3 Low { get; private set; }
    public Vector3 High { get; private set; }

    /// <summary>Of one triangle.</summary>
    public (Vector3 A, Vector3 B, Vector3 C) Corners(int triangle) => (this[triangle].A, this[triangle].B, this[triangle].C);

    internal Triangle this[int triangle] =>
        new(corners[indices[3 * triangle]], corners[indices[3 * triangle + 1]], corners[indices[3 * triangle + 2]]);

    // ---- the tree

    int Leaves => 1 << 2 * levels;
    int FirstIn(int leaf) => (int)((long)leaf * Count >> 2 * levels);

    static int LevelsFor(int triangles)
    {
        int levels = 0;
        while (triangles > MostInLeaf << 2 * levels) levels++;
        return levels;
    }

    /// <summary>Splits the triangles along the longest axis, one side for each half of the leaves.</summary>
    void Sort(int[] order, float[] places, int fromLeaf, int toLeaf)
    {
        if (toLeaf - fromLeaf < 2) return;
        int from = FirstIn(fromLeaf), to = FirstIn(toLeaf);
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = from; i < to; i++) (low, high) = (Vector3.Min(low, this[order[i]].Middle), Vector3.Max(high, this[order[i]].Middle));
        var size = high - low;
        int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Z >= size.Y ? 2 : 1;
        for (int i = from; i < to; i++) places[i] = this[order[i]].Middle[axis];
        places.AsSpan(from, to - from).Sort(order.AsSpan(from, to - from));
        int middle = (fromLeaf + toLeaf) / 2;
        Sort(order, places, fromLeaf, middle);
        Sort(order, places, middle, toLeaf);
    }

    FourBoxes[] Wrap()
    {
        var places = new FourBoxes[(Leaves - 1) / 3];
        for (int place = places.Length - 1; place >= 0; place--)
            for (int i = 0; i < 4; i++)
            {
                int inside = 4 * place + 1 + i;
                var (low, high) = inside < places.Length ? places[inside].Around() : Around(inside - places.Length);
                places[place].Set(i, low, high);
            }
        (Low, High) = places.Length > 0 ? places[0].Around() : Around(leaf: 0);
        return places;
    }

    (Vector3 Low, Vector3 High) Around(int leaf)
    {
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = 3 * FirstIn(leaf); i < 3 * FirstIn(leaf + 1); i++)
            (low, high) = (Vector3.Min(low, corners[indices[i]]), Vector3.Max(high, corners[indices[i]]));
        return (low, high);
    }

    /// <summary>All triangles whose boxes touch a box.</summary>
    public void Find(Vector3 low, Vector3 high, List<int> into)
    {
        Span<int> open = stackalloc int[MostOpen];
        int count = 1;
        open[0] = 0;
        while (count > 0)
        {
            int box = open[--count], leaf = box - boxes.Length;
            if (leaf < 0)
            {
                for (uint touched = boxes[box].Touch(low, high); touched != 0; touched &= touched - 1)
                    open[count++] = 4 * box + 1 + BitOperations.TrailingZeroCount(touched);
                continue;
            }
            for (int i = FirstIn(leaf), end = FirstIn(leaf + 1); i < end; i++)
            {
                var (a, b, c) = this[i];
                if (Vector3.LessThanOrEqualAll(Vector3.Min(a, Vector3.Min(b, c)), high) && Vector3.LessThanOrEqualAll(low, Vector3.Max(a, Vector3.Max(b, c))))
                    into.Add(i);
            }
        }
    }

    /// <summary>The first triangle that something of a certain size meets on its way, or −1.</summary>
    /// <param name="reach">in multiples of the way: how far to look, and afterwards how far the mover gets</param>
    internal int FindFirst<T>(Vector3 from, Vector3 way, Vector3 halfSize, ref float reach, ref T mover) where T : struct, IMover
    {
        Span<(int Box, float Entry)> open = stackalloc (int, float)[MostOpen];
        int count = 1, first = -1;
        open[0] = (0, 0);
        var path = new Path(from, way, halfSize + new Vector3(Thickness));
        while (count > 0)
        {
            var (box, entry) = open[--count];
            if (entry > reach) continue;
            int leaf = box - boxes.Length;
            if (leaf < 0)
            {
                int before = count;
                for (uint met = boxes[box].Meet(path, reach, out var entries); met != 0; met &= met - 1)
                {
                    int i = BitOperations.TrailingZeroCount(met), at = count++;
                    for (; at > before && open[at - 1].Entry < entries[i]; at--) open[at] = open[at - 1]; // the nearest comes last, and is visited next
                    open[at] = (4 * box + 1 + i, entries[i]);
                }
                continue;
            }
            for (int i = FirstIn(leaf), end = FirstIn(leaf + 1); i < end; i++)
                if (mover.Meets(this[i], ref reach)) first = i;
        }
        return first;
    }

    /// <summary>
    /// The normal of the triangle beyond the nearest edge, if the point is close enough to that edge. If there is none beyond an upright edge, a wall of
    /// another height or of the next mesh probably continues there: this triangle's own normal then lets a car slide on.
    /// </summary>
    internal Vector3? FrontBeyondEdge(int triangle, Vector3 point, float within)
    {
        float nearest = within * within;
        int edge = -1;
        for (int i = 0; i < 3; i++)
        {
            var (from, to) = (corners[indices[3 * triangle + i]], corners[indices[3 * triangle + (i + 1) % 3]]);
            float along = Math.Clamp(Vector3.Dot(point - from, to - from) / Vector3.DistanceSquared(from, to), 0, 1);
            float distance = Vector3.DistanceSquared(point, from + along * (to - from));
            if (distance < nearest) (nearest, edge) = (distance, i);
        }
        if (edge < 0) return null;
        int a = indices[3 * triangle + edge], b = indices[3 * triangle + (edge + 1) % 3];
        beside.Clear();
        Find(Vector3.Min(corners[a], corners[b]), Vector3.Max(corners[a], corners[b]), beside);
        foreach (int other in beside)
            if (other != triangle && indices.AsSpan(3 * other, 3) is var its && its.Contains(a) && its.Contains(b)) return this[other].Front;
        return MathF.Abs(Vector3.Normalize(corners[b] - corners[a]).Y) > Upright ? this[triangle].Front : null;
    }

    static readonly List<int> beside = [];
}
