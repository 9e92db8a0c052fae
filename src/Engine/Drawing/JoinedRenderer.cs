using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>How a part looks in the farthest level of detail, where two materials must be enough for everything.</summary>
public readonly record struct FarLook(Material Material, Vector3 Tint, Surface? Surface = null);

/// <summary>
/// Draws the parts below its object as one mesh, so that an object of sixty parts costs a dozen draw calls. Parts can still move, hide and change: one that
/// has changed draws itself until a worker has joined all of them again. Parts are the <see cref="LevelsOfDetail"/> below this object.
/// </summary>
public sealed class JoinedRenderer : Drawable
{
    const double Patience = 0.12; // seconds to wait before joining, because changes often come several at a time
    const int MostParts = 250;

    /// <summary>The distances at which the levels end, near to far.</summary>
    public float[] Reaches = [];

    /// <summary>Maps a material to its look in the farthest level; null keeps all materials.</summary>
    public Func<Material, FarLook>? LookFromAfar;

    /// <summary>One part in one level, as it was when it was joined.</summary>
    readonly record struct Member(MeshRenderer Looks, Mesh Mesh, int Version, Material?[] Materials);

    /// <summary>Watches for changes of a material that was replaced by an identical one, or whose colour was written into the vertices.</summary>
    sealed class Watch(Material shown, Material own, FarLook? far)
    {
        public readonly Material Own = own;
        int version = shown.Version + own.Version;

        /// <summary>Whether the material has to be separated again. Called every frame, so it compares only materials whose version has changed.</summary>
        public bool HasParted(Func<Material, FarLook>? lookFromAfar)
        {
            if (shown.Version + Own.Version == version) return false;
            version = shown.Version + Own.Version;
            return far is { } seen ? lookFromAfar!(Own) != seen : !shown.LooksLike(Own);
        }
    }

    sealed class Level(Mesh mesh, Material?[] materials, Member[] members, Watch[] watches)
    {
        public readonly Mesh Mesh = mesh;
        public readonly Material?[] Materials = materials;
        public readonly Member[] Members = members;
        public readonly Watch[] Watches = watches;
        public long Frame = -1;
        public float Share;
    }

    static long lastJoin = -1; // frame number; only one object is joined per frame

    Level[] levels = [];
    Task<Level[]>? joining;
    double renewAt = double.PositiveInfinity;
    Box ownBounds;

    /// <summary>Call after parts were added or changed: all parts are joined again soon.</summary>
    public void Renew()
    {
        if (renewAt > Clock.UnscaledTime + Patience) renewAt = Clock.UnscaledTime + Patience;
    }

    protected internal override void Started() => Renew();

    protected internal override void Disabled()
    {
        base.Disabled();
        Release();
    }

    protected internal override void LateFrame()
    {
        foreach (var level in levels) ReleaseWhatChanged(level);
        if (joining is { IsCompleted: true })
        {
            if (joining.IsCompletedSuccessfully) Take(joining.Result);
            else Log.Error($"The parts of \"{Name}\" could not be joined: {joining.Exception!.InnerException}");
            joining = null;
        }
        if (joining is not null || Clock.UnscaledTime < renewAt || lastJoin == Clock.Frame) return;
        lastJoin = Clock.Frame;
        renewAt = double.PositiveInfinity;
        joining = Join();
    }

    // ---- joining

    Task<Level[]> Join()
    {
        var parts = new List<LevelsOfDetail>();
        Object.FindInChildren(parts);
        foreach (var part in parts) part.Whole = this;
        var plans = new List<(Member Member, FarLook[]? Far)>[Reaches.Length];
        for (int i = 0; i < plans.Length; i++)
        {
            plans[i] = [];
            foreach (var part in parts)
                foreach (var drawable in i < part.Levels.Length ? part.Levels[i].Drawables : [])
                {
                    if (drawable is not MeshRenderer { Mesh: { IsRewritten: false, Indices.Length: > 0 } mesh } looks || plans[i].Count == MostParts) continue;
                    bool isFar = i == plans.Length - 1 && LookFromAfar is not null;
                    plans[i].Add((new(looks, mesh, mesh.Version, [.. looks.Materials]), isFar ? [.. looks.Materials.Select(LookFrom)] : null));
                }
        }
        var twins = FindTwins(plans.SelectMany(static plan => plan).SelectMany(static one => one.Member.Materials));
        return Worker.Run(() => plans.Select(plan => JoinLevel(plan, twins)).ToArray());

        FarLook LookFrom(Material? material) => material == null ? default : LookFromAfar!(material);
    }

    static Dictionary<Material, Material> FindTwins(IEnumerable<Material?> materials)
    {
        var shown = new Dictionary<Material, Material>();
        foreach (var material in materials)
        {
            if (material == null || shown.ContainsKey(material)) continue;
            var twin = shown.Values.FirstOrDefault(known => known.LooksLike(material));
            shown[material] = twin != null ? twin : material;
        }
        return shown;
    }

    static Level JoinLevel(List<(Member Member, FarLook[]? Far)> plan, Dictionary<Material, Material> twins)
    {
        var vertices = new Vertex[plan.Sum(static one => one.Member.Mesh.Vertices.Length)];
        var runs = new List<(Material Material, List<uint> Indices)>();
        int start = 0;
        for (int limb = 0; limb < plan.Count; limb++)
        {
            var (member, far) = plan[limb];
            var mesh = member.Mesh;
            mesh.Vertices.CopyTo(vertices, start);
            for (int part = 0; part < Math.Max(1, mesh.SubMeshes.Length) && part < member.Materials.Length; part++)
            {
                var own = member.Materials[part];
                if (own == null) continue;
                var (first, end) = mesh.SubMeshes.Length == 0 ? (0, mesh.Indices.Length) : (mesh.SubMeshes[part].FirstIndex, mesh.SubMeshes[part].End);
                var indices = IndicesFor(far is null ? twins[own] : far[part].Material);
                for (int i = first; i < end; i++) indices.Add((uint)start + mesh.Indices[i]);
                if (far is not null) Dye(vertices.AsSpan(start), mesh.Indices.AsSpan(first, end - first), far[part]);
            }
            foreach (ref var vertex in vertices.AsSpan(start, mesh.Vertices.Length)) vertex.Surface += limb * Limbs.SurfacesPerLimb;
            start += mesh.Vertices.Length;
        }

        runs.Sort(static (a, b) => a.Material.RenderQueue - b.Material.RenderQueue); // adjacent solid parts cast their shadows in one draw
        var joined = new Mesh
        {
            Name = "joined", Vertices = vertices, Indices = [.. runs.SelectMany(static run => run.Indices)],
            SubMeshes = new SubMesh[runs.Count],
        };
        for (int i = 0, first = 0; i < runs.Count; first += runs[i++].Indices.Count)
            joined.SubMeshes[i] = new(runs[i].Material.Name, first, runs[i].Indices.Count);
        joined.Limbs = new(plan.Count);
        (joined.BoundsMin, joined.BoundsMax) = (-Vector3.One, Vector3.One);
        return new(joined, [.. runs.Select(static run => run.Material)], [.. plan.Select(static one => one.Member)],
            [.. WatchesOf(plan, twins)]);

        List<uint> IndicesFor(Material material)
        {
            int at = runs.FindIndex(run => ReferenceEquals(run.Material, material));
            if (at < 0) runs.Add((material, []));
            return runs[at < 0 ? ^1 : at].Indices;
        }
    }

    static IEnumerable<Watch> WatchesOf(List<(Member Member, FarLook[]? Far)> plan, Dictionary<Material, Material> twins)
    {
        var known = new HashSet<Material>();
        foreach (var (member, far) in plan)
            for (int i = 0; i < member.Materials.Length; i++)
            {
                var own = member.Materials[i];
                if (own == null || !known.Add(own)) continue;
                if (far is not null) yield return new(own, own, far[i]);
                else if (!ReferenceEquals(twins[own], own)) yield return new(twins[own], own, null);
            }
    }

    static void Dye(Span<Vertex> vertices, ReadOnlySpan<uint> indices, in FarLook look)
    {
        if (look.Tint == Vector3.One && look.Surface is null) return;
        var done = new HashSet<uint>();
        foreach (uint index in indices)
        {
            if (!done.Add(index)) continue;
            ref var vertex = ref vertices[(int)index];
            if (look.Surface is { } surface) vertex.Surface = (int)surface;
            uint tint = vertex.Tint;
            vertex.Tint = Vertex.Pack(new Vector4(tint & 255, tint >> 8 & 255, tint >> 16 & 255, tint >> 24) / 255 * new Vector4(look.Tint, 1));
        }
    }

    void Take(Level[] joined)
    {
        Release();
        levels = joined;
        var root = Transform.LocalToWorld;
        Matrix4x4.Invert(root, out var inverse);
        var low = new Vector3(float.MaxValue);
        var high = new Vector3(float.MinValue);
        foreach (var level in levels)
            for (int i = 0; i < level.Members.Length; i++)
            {
                var looks = level.Members[i].Looks;
                if (looks == null || !IsAsJoined(level.Members[i]))
                {
                    Renew(); // changed while it was being joined
                    continue;
                }
                looks.IsJoined = true;
                var box = looks.Mesh!.Bounds.Transform(looks.Transform.LocalToWorld * inverse);
                (low, high) = (Vector3.Min(low, box.Min), Vector3.Max(high, box.Max));
            }
        ownBounds = levels.Any(static level => level.Members.Length > 0) ? new(low - new Vector3(0.3f), high + new Vector3(0.3f)) : default; // for open doors
    }

    // ---- parts that change

    static bool IsAsJoined(in Member member) => ReferenceEquals(member.Looks.Mesh, member.Mesh) && member.Mesh.Version == member.Version
        && member.Looks.Materials.AsSpan().SequenceEqual(member.Materials);

    void ReleaseWhatChanged(Level level)
    {
        foreach (var watch in level.Watches)
            if (watch.HasParted(LookFromAfar)) ReleaseAllOf(level, watch.Own);
        foreach (ref readonly var member in level.Members.AsSpan())
        {
            if (member.Looks == null || !member.Looks.IsJoined || IsAsJoined(member)) continue;
            member.Looks.IsJoined = false;
            Renew();
        }
    }

    void ReleaseAllOf(Level level, Material material)
    {
        foreach (ref readonly var member in level.Members.AsSpan())
        {
            if (member.Looks == null || !member.Looks.IsJoined || !member.Materials.Contains(material)) continue;
            member.Looks.IsJoined = false;
            Renew();
        }
    }

    void Release()
    {
        foreach (var level in levels)
            foreach (ref readonly var member in level.Members.AsSpan())
                if (member.Looks != null) member.Looks.IsJoined = false;
        levels = [];
    }

    // ---- drawing

    public override Box Bounds => ownBounds.Transform(Transform.LocalToWorld);

    /// <summary>How much of it is visible; less if it hides the player's car from the camera.</summary>
    internal float ShareIn(View view) => levels.Length == 0 ? 1 : view.Sight.ShareOf(ownBounds, Transform);

    internal override void Collect(View view)
    {
        if (levels.Length == 0) return;
        var bounds = Bounds;
        float seen = ShareIn(view);
        if (seen == 0 || !view.Sees(bounds)) return;
        float distance = Vector3.Distance(Transform.Position, view.DetailEye), from = 0;
        for (int i = 0; i < levels.Length; i++)
        {
            float reach = Reaches[i] * (i == 0 ? view.NearReachFactor : view.ReachFactor), share = LevelsOfDetail.ShareAt(distance, from, reach);
            from = reach;
            if (share == 0) continue;
            share *= seen;
            PlaceLimbs(levels[i], share);
            view.Add(levels[i].Mesh, levels[i].Materials, new(Matrix4x4.Identity, Vector4.One, share), bounds.Center, CastsShadows);
        }
    }

    static void PlaceLimbs(Level level, float share)
    {
        if (level.Frame == Clock.Frame && level.Share == share) return;
        (level.Frame, level.Share) = (Clock.Frame, share);
        for (int i = 0; i < level.Members.Length; i++)
        {
            var looks = level.Members[i].Looks;
            bool isShown = looks != null && looks.IsJoined && looks.IsShown;
            level.Mesh.Limbs!.Places[i] = isShown ? new(looks!.Transform.LocalToWorld, looks.Tint, share, looks.Numbers) : default; // scaled to nothing
        }
    }
}

/// <summary>
/// The positions of the parts of a joined mesh. A vertex stores the index of its part, times <see cref="SurfacesPerLimb"/>, together with its surface.
/// </summary>
sealed class Limbs(int count)
{
    public const int SurfacesPerLimb = 1024;

    public readonly Instance[] Places = new Instance[count];
    long view;
    int first;

    /// <summary>Writes the positions once per view; all of its draws share them.</summary>
    public int Write(TexelBuffer numbers, long view)
    {
        if (this.view == view) return first;
        this.view = view;
        return first = numbers.Write<Instance>(Places);
    }
}
