using System.Numerics;
using Kestrava.Engine.Content;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Many copies of one thing, such as the trees, lamps or benches of a chunk, placed relative to this object. Copies with the same mesh and material are
/// drawn together, also across chunks.
/// </summary>
public sealed class InstancedMesh : Drawable
{
    /// <summary>A copy's place relative to the object, and its colour.</summary>
    public record struct Copy(Matrix4x4 Place, Vector4 Tint);

    Copy[] copies = [];
    int count;
    Matrix4x4[] places = []; // in the world
    Vector3[] centers = [], halves = []; // of the copies' bounding boxes
    Box bounds;
    float radius;
    bool isOld = true;
    int placeVersion = -1;

    /// <summary>From near to far; usually one array that all chunks share.</summary>
    public MeshLevel[] Levels = [];

    public ArraySegment<Copy> Copies => new(copies, 0, count);

    /// <summary>Makes room for all copies at once. Call it before the first <see cref="Add"/>.</summary>
    public void Expect(int all) => copies = RawArrays.New<Copy>(all);

    public void Add(Copy copy)
    {
        if (count == copies.Length) Array.Resize(ref copies, Math.Max(2 * count, 4));
        copies[count++] = copy;
        isOld = true;
    }

    public void Replace(int index, Copy copy)
    {
        copies[index] = copy;
        isOld = true;
    }

    public void Clear()
    {
        count = 0;
        isOld = true;
    }

    public override Box Bounds
    {
        get
        {
            Refresh();
            return bounds;
        }
    }

    void Refresh()
    {
        int version = Transform.Version;
        if (!isOld && version == placeVersion) return;
        (isOld, placeVersion) = (false, version);
        if (places.Length < count)
            (places, centers, halves) = (RawArrays.New<Matrix4x4>(copies.Length), RawArrays.New<Vector3>(copies.Length), RawArrays.New<Vector3>(copies.Length));

        var toWorld = Transform.LocalToWorld;
        var mesh = Levels.Length > 0 ? Levels[0].Mesh.Bounds : default;
        radius = 0;
        bounds = new(Transform.Position, Transform.Position);
        for (int i = 0; i < count; i++)
        {
            places[i] = copies[i].Place * toWorld;
            var own = mesh.Transform(places[i]);
            (centers[i], halves[i]) = (own.Center, own.Size / 2);
            radius = MathF.Max(radius, own.Radius);
            bounds = i == 0 ? own : bounds.Around(own);
        }
    }

    internal override void Collect(View view)
    {
        if (Levels.Length == 0 || count == 0 || view.IsShadow && !CastsShadows) return;
        Refresh();
        float reach = Levels[^1].Reach * view.ReachFactor;
        if (!view.Sees(bounds) || view.DistanceTo(bounds) > reach) return;
        for (int i = 0; i < count; i++)
        {
            if (!view.Sees(centers[i], radius)) continue;
            float distance = Vector3.Distance(centers[i], view.DetailEye) / view.ReachFactor, from = 0;
            if (distance >= Levels[^1].Reach) continue;
            if (view.Coarseness > 1) distance = MathF.Min(distance * view.Coarseness, Levels[^1].Reach * (1 - 2 * LevelsOfDetail.Soft));
            foreach (ref readonly var level in Levels.AsSpan())
            {
                if (distance < from * (1 - LevelsOfDetail.Soft)) break;
                float share = LevelsOfDetail.ShareAt(distance, from, level.Reach);
                if (share == 1) share = Share == 1 ? view.Sight.ShareOf(centers[i], halves[i]) : Share;
                if (share != 0) view.Add(level.Mesh, level.Materials, new(places[i], copies[i].Tint, share), centers[i], CastsShadows);
                from = level.Reach;
            }
        }
    }
}
