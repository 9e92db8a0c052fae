using System.Numerics;
using System.Runtime.CompilerServices;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

enum ViewKind { Picture, Shadow, Reflection }

/// <summary>
/// What one camera, one shadow cascade or one side of the reflections sees: its bounds, and the draws that were collected for it.
/// Views are collected and drawn one after the other.
/// </summary>
sealed class View
{
    [InlineArray(6)]
    struct Planes { Vector4 first; }

    /// <summary>A transparent object. These are sorted and drawn from far to near.</summary>
    internal struct ClearItem
    {
        public Mesh Mesh;
        public Material Material;
        public int Part;
        public Instance Instance;
    }

    const float SmallestPixels = 0.6f; // radius on the screen below which nothing is drawn

    Planes planes;
    float smallestShare; // radius divided by distance
    ulong[] order = [];
    Batch[] sorted = [];
    ulong[] clearOrder = [];
    int[] clearNumbers = [];

    public ViewKind Kind;
    public Matrix4x4 ViewProjection; // depth from 1 near to 0 far
    public Vector3 Eye, Right, Up, Forward;

    /// <summary>The position of what the camera follows, or of the camera itself.</summary>
    public Vector3 Followed;
    public bool IsFlat;  // without perspective
    public Vector2 Zoom; // 1 / tangent of half the field of view, or 1 / half the size without perspective

    /// <summary>The point from which distances for levels of detail are measured. Shadows use the camera's, so that they match the objects.</summary>
    public Vector3 DetailEye;
    public float ReachFactor = 1;

    /// <summary>The same for the nearest level of things that the player looks at all the time; a short draw distance does not reduce it.</summary>
    public float NearReachFactor = 1;

    /// <summary>Above 1, coarser levels of detail are used than the distance requires.</summary>
    public float Coarseness = 1;
    public uint SeesLayers = uint.MaxValue;

    /// <summary>Leaves out objects whose middle is within this radius of the eye, unless their own radius is more than twice as large.</summary>
    public float ClearRadius;

    public float Near;
    public SightLine Sight = SightLine.None;

    /// <summary>For shadows: the view in which they must be visible. Objects whose shadow misses it are left out.</summary>
    public View? Receiver;

    /// <summary>Smaller objects are left out of shadow views, because their shadow would not be visible.</summary>
    public float SmallestCaster;

    public readonly List<Batch> Solid = [];
    public ClearItem[] Clear = new ClearItem[64];
    public int ClearCount;

    public bool IsShadow => Kind == ViewKind.Shadow;

    public void Place(Vector3 eye, Vector3 right, Vector3 up, Vector3 forward)
    {
        (Eye, Right, Up, Forward, DetailEye) = (eye, right, up, forward, eye);
    }

    /// <summary>Sets up a perspective view. The tangents are those of half the field of view.</summary>
    public void Open(float tangentX, float tangentY, float near, float far, int pixelsHigh)
    {
        (IsFlat, Near, Zoom) = (false, near, new(1 / tangentX, 1 / tangentY));
        // depth is near / distance, which spreads floating-point precision evenly, so that a road 5 km away does not flicker
        ViewProjection = WorldToView() * new Matrix4x4(1 / tangentX, 0, 0, 0, 0, 1 / tangentY, 0, 0, 0, 0, 0, 1, 0, 0, near, 0);
        FindPlanes();
        planes[5] = new(-Forward, Vector3.Dot(Forward, Eye) + far);
        smallestShare = SmallestPixels * 2 * tangentY / pixelsHigh;
    }

    /// <summary>Sets up a view without perspective: half its width and height, and how far it reaches along the view.</summary>
    public void OpenFlat(float halfWidth, float halfHeight, float near, float far)
    {
        (IsFlat, Near, Zoom) = (true, near, new(1 / halfWidth, 1 / halfHeight));
        float depth = far - near;
        ViewProjection = WorldToView() * new Matrix4x4(1 / halfWidth, 0, 0, 0, 0, 1 / halfHeight, 0, 0, 0, 0, -1 / depth, 0, 0, 0,
            far / depth, 1);
        FindPlanes();
        planes[5] = new(-Forward, Vector3.Dot(Forward, Eye) + far);
        smallestShare = 0;
    }

    Matrix4x4 WorldToView() => new(
        Right.X, Up.X, Forward.X, 0, Right.Y, Up.Y, Forward.Y, 0, Right.Z, Up.Z, Forward.Z, 0,
        -Vector3.Dot(Right, Eye), -Vector3.Dot(Up, Eye), -Vector3.Dot(Forward, Eye), 1);

    /// <summary>Converts a position in the picture, -1 to 1, to the direction of that pixel, one metre ahead.</summary>
    public Matrix4x4 Rays
    {
        get
        {
            Vector3 right = Right / Zoom.X, up = Up / Zoom.Y;
            return new(right.X, right.Y, right.Z, 0, up.X, up.Y, up.Z, 0, Forward.X, Forward.Y, Forward.Z, 0, 0, 0, 0, 1);
        }
    }

    void FindPlanes()
    {
        var m = ViewProjection;
        Vector4 x = new(m.M11, m.M21, m.M31, m.M41), y = new(m.M12, m.M22, m.M32, m.M42), z = new(m.M13, m.M23, m.M33, m.M43),
            w = new(m.M14, m.M24, m.M34, m.M44);
        planes[0] = Scaled(w + x);
        planes[1] = Scaled(w - x);
        planes[2] = Scaled(w + y);
        planes[3] = Scaled(w - y);
        planes[4] = Scaled(w - z);

        static Vector4 Scaled(Vector4 plane) => plane / MathF.Max(plane.AsVector3().Length(), 1e-12f);
    }

    public bool Sees(in Box box)
    {
        Vector3 center = box.Center, half = box.Size / 2;
        for (int i = 0; i < 6; i++)
        {
            var plane = planes[i];
            if (Vector3.Dot(plane.AsVector3(), center) + Vector3.Dot(Vector3.Abs(plane.AsVector3()), half) + plane.W < 0) return false;
        }
        float radius = half.Length();
        return IsLargeEnough(center, radius) && !IsCleared(center, radius) && ShadowIsSeen(center, radius);
    }

    public bool Sees(Vector3 center, float radius)
    {
        for (int i = 0; i < 6; i++)
        {
            var plane = planes[i];
            if (Vector3.Dot(plane.AsVector3(), center) + plane.W < -radius) return false;
        }
        return IsLargeEnough(center, radius) && !IsCleared(center, radius) && ShadowIsSeen(center, radius);
    }

    /// <summary>False if an object is outside one plane of the receiving view, and its shadow leads further away from it.</summary>
    bool ShadowIsSeen(Vector3 center, float radius)
    {
        if (Receiver is null) return true;
        for (int i = 0; i < 6; i++)
        {
            var plane = Receiver.planes[i];
            if (Vector3.Dot(plane.AsVector3(), center) + plane.W < -radius && Vector3.Dot(plane.AsVector3(), Forward) <= 0) return false;
        }
        return true;
    }

    bool IsCleared(Vector3 center, float radius) =>
        ClearRadius > 0 && radius < ClearRadius * 2 && Vector3.DistanceSquared(center, Eye) < ClearRadius * ClearRadius;

    bool IsLargeEnough(Vector3 center, float radius) => IsShadow
        ? radius >= SmallestCaster
        : radius * radius >= smallestShare * smallestShare * Vector3.DistanceSquared(center, Eye);

    /// <summary>From the camera to the nearest point of a box.</summary>
    public float DistanceTo(in Box box) => box.DistanceTo(DetailEye);

    /// <summary>Adds a copy of a mesh, with one material for each of its parts.</summary>
    public void Add(Mesh mesh, Material?[] materials, in Instance instance, Vector3 center, bool castsShadows)
    {
        if (IsShadow)
        {
            if (castsShadows) AddCaster(mesh, materials, instance);
            return;
        }
        float distance = Vector3.Distance(center, Eye);
        int parts = Math.Max(1, mesh.SubMeshes.Length);
        for (int part = 0; part < parts && part < materials.Length; part++)
        {
            var material = materials[part];
            if (material == null || material.Shader is null) continue;
            if (material.RenderQueue < Shader.FirstClearQueue) Find(mesh, part, material, instance.Dissolves).Add(instance, distance);
            else AddClear(mesh, part, material, instance, distance);
        }
    }

    /// <summary>Adjacent solid parts cast their shadow in one draw. Parts with holes need their texture, and transparent ones cast none.</summary>
    void AddCaster(Mesh mesh, Material?[] materials, in Instance instance)
    {
        int parts = Math.Min(Math.Max(1, mesh.SubMeshes.Length), materials.Length);
        for (int part = 0, next; part < parts; part = next)
        {
            next = part + 1;
            if (!Casts(materials[part])) continue;
            bool hasHoles = materials[part]!.Shader!.HasHoles;
            while (!hasHoles && next < parts && IsSolid(materials[next]) && mesh.SubMeshes[next].FirstIndex == mesh.SubMeshes[next - 1].End) next++;
            Find(mesh, part, hasHoles ? materials[part] : null, false, next - part).Add(instance, 0);
        }

        static bool IsSolid(Material? material) => Casts(material) && !material!.Shader!.HasHoles;
    }

    static bool Casts(Material? material) => material != null && material.Shader is not null
        && material.RenderQueue < Shader.FirstClearQueue;

    Batch Find(Mesh mesh, int part, Material? material, bool dissolves, int parts = 1)
    {
        foreach (var known in mesh.Batches)
        {
            if (known.Part != part || known.Parts != parts || known.Dissolves != dissolves || !ReferenceEquals(known.Material, material)) continue;
            if (known.Count == 0) Solid.Add(known);
            return known;
        }
        if (mesh.Batches.Count >= 32) mesh.Batches.RemoveAll(static old => old.Count == 0); // drops those of materials that are no longer used
        var batch = new Batch(mesh, part, parts, material, dissolves);
        mesh.Batches.Add(batch);
        Solid.Add(batch);
        return batch;
    }

    void AddClear(Mesh mesh, int part, Material material, in Instance instance, float distance)
    {
        if (ClearCount == Clear.Length) Array.Resize(ref Clear, ClearCount * 2);
        if (clearOrder.Length < Clear.Length) Array.Resize(ref clearOrder, Clear.Length);
        clearOrder[ClearCount] = (ulong)material.RenderQueue << 32 | uint.MaxValue - BitConverter.SingleToUInt32Bits(distance);
        Clear[ClearCount++] = new() { Mesh = mesh, Part = part, Material = material, Instance = instance };
    }

    /// <summary>The solid batches, sorted by shader and then from near to far, so that hidden pixels cost little.</summary>
    public ReadOnlySpan<Batch> SortedSolid()
    {
        int count = Solid.Count;
        if (order.Length < count) (order, sorted) = (new ulong[count * 2], new Batch[count * 2]);
        for (int i = 0; i < count; i++)
        {
            var batch = Solid[i];
            sorted[i] = batch;
            order[i] = batch.Material is var material && material != null
                ? (ulong)material.RenderQueue << 48 | (ulong)material.Shader!.Index << 40 | (ulong)Maths.RoundToInt(MathF.Min(batch.Nearest, 60000) * 16) << 20
                : 0;
        }
        order.AsSpan(0, count).Sort(sorted.AsSpan(0, count));
        return sorted.AsSpan(0, count);
    }

    /// <summary>Sorts transparent objects by render queue, then from far to near.</summary>
    public void SortClear()
    {
        if (clearNumbers.Length < ClearCount) clearNumbers = new int[Clear.Length];
        for (int i = 0; i < ClearCount; i++) clearNumbers[i] = i;
        clearOrder.AsSpan(0, ClearCount).Sort(clearNumbers.AsSpan(0, ClearCount));
    }

    /// <summary>Their indices in <see cref="Clear"/> in drawing order, after <see cref="SortClear"/>.</summary>
    public ReadOnlySpan<int> ClearInOrder => clearNumbers.AsSpan(0, ClearCount);

    /// <summary>Forgets what was collected.</summary>
    public void Empty()
    {
        foreach (var batch in Solid) batch.Count = 0;
        Solid.Clear();
        Array.Clear(Clear, 0, ClearCount);
        ClearCount = 0;
    }
}
