/*
 * Turns wheel contacts into strips of flat quads. AddSkidmark rates a contact against its ground,
 * PlaceSection stores it as a section in the next slot of the ring, and WriteQuad joins it to the
 * section before it. Slot n owns vertices 4n to 4n+3 and indices 6n to 6n+5, so sections and mesh
 * must keep the same length. Laying marks only changes arrays and sets a flag; LateFrame uploads
 * them at a limited rate, while Clear and a shift of the world can upload at once.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Driving.Surfaces;

// The marks themselves: a strip of quads behind every wheel, all in one mesh. It is a ring buffer: the newest marks replace the oldest.
[OnlyOne(Second.TakesOver)]
public sealed partial class SkidmarkManager : IWorldShiftListener
{
    const int LeastMarks = 256;
    const float LeastDistance = 0.01f;
    const int FaintAlpha = 50, SeenAlpha = 100; // of 255: marks below the first value are drawn with the second, otherwise they would hardly be visible
    const float GapInDistances = 10; // a larger gap starts a new strip
    const float WorldSize = 10000; // m; the box round all marks

    struct MarkSection
    {
        public Vector3 position, normal, positionLeft, positionRight; // in the scene
        public uint color;
        public int lastIndex; // the section before it in the strip, or None
        public int emitterId;
    }

    /// <summary>
    /// A class, so that AddSkidmark, PlaceSection and StopSkidding all change the one object in the
    /// dictionary without storing it again.
    /// </summary>
    sealed class EmitterState
    {
        public int lastMarkIndex = None;
        public Vector3 lastPosition;
        public bool wasSkidding;
    }

    const int None = -1;

    public Material? skidmarkMaterial = TyrePrint.Material();
    public int maxMarks = 4096;
    public float groundOffset = 0.02f, minDistance = 0.15f; // m above the ground, and between two sections
    public Curve intensityCurve = Curve.Line(0, 0, 1, 1);
    public bool updateMeshEveryFrame;
    public float updatesPerSecond = 30;

    /// <summary>Builds the smoke of one tyre on an object of its own.</summary>
    public Func<SceneObject, ParticleSystem>? smokePrefab = TyreSmoke.Build;

    readonly Dictionary<int, EmitterState> _emitterStates = [];
    MarkSection[] _skidmarks = [];
    Mesh mesh = new();
    /// <summary>
    /// The slot to be written next, and the number of slots in use. Slots fill from 0 upwards, so
    /// the first _activeMarkCount are the used ones even after the ring wraps.
    /// </summary>
    int _currentIndex, _activeMarkCount;
    bool _meshUpdated;
    /// <summary>
    /// Starts at minus infinity so that the first change does not have to wait for the interval.
    /// </summary>
    double _lastUpdateTime = double.NegativeInfinity;

    public static SkidmarkManager? Instance => Only<SkidmarkManager>.Living;

    /// <summary>Sections on the ground now.</summary>
    public int ActiveMarkCount => _activeMarkCount;

    // ---- life

    protected override void Created()
    {
        RebuildSurfaceLookup();
        if (maxMarks < LeastMarks) GameLog.Warn("maxMarks should be at least 256 for decent quality skidmarks.");
        maxMarks = Math.Max(maxMarks, LeastMarks);
        minDistance = MathF.Max(minDistance, LeastDistance);
        if (Transform.Position != Vector3.Zero) GameLog.Info("SkidmarkManager transform should be at origin. Resetting to (0,0,0).");
        // Vertices hold scene positions, so any other pose would displace every mark when the mesh
        // is drawn.
        Transform.SetPose(Vector3.Zero, Quaternion.Identity);

        // The limits above must be applied before this, because all three arrays take their length
        // from maxMarks. It must not change afterwards, since PlaceSection also wraps by it.
        _skidmarks = new MarkSection[maxMarks];
        mesh = new()
        {
            Name = "Skidmarks", IsRewritten = true, Vertices = new Vertex[4 * maxMarks], Indices = new uint[6 * maxMarks],
            SubMeshes = [new("marks", 0, 0)], BoundsMin = new(-WorldSize / 2), BoundsMax = new(WorldSize / 2),
        };
        Object.Add<MeshRenderer>(looks => (looks.Material, looks.Mesh, looks.CastsShadows) = (skidmarkMaterial, mesh, false));
    }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    protected override void LateFrame()
    {
        if (_meshUpdated && (updateMeshEveryFrame || Clock.Time - _lastUpdateTime > 1 / updatesPerSecond)) Upload();
    }

    void Upload()
    {
        // Draws only the slots in use: 100 sections give 600 indices. With a full ring the count
        // stays at 6 * maxMarks.
        mesh.SubMeshes[0] = mesh.SubMeshes[0] with { IndexCount = 6 * _activeMarkCount };
        mesh.Touch();
        _meshUpdated = false;
        _lastUpdateTime = Clock.Time;
    }

    /// <summary>Moves and uploads all marks at once, otherwise they would be drawn in the wrong place for a moment.</summary>
    public void OnWorldShifted(Vector3 delta)
    {
        // Sections have to move along with the vertices, because the next quad of a strip takes
        // its starting corners from the stored section.
        foreach (ref var mark in _skidmarks.AsSpan(0, _activeMarkCount))
        {
            mark.position -= delta;
            mark.positionLeft -= delta;
            mark.positionRight -= delta;
        }
        foreach (ref var vertex in mesh.Vertices.AsSpan(0, 4 * _activeMarkCount)) vertex.Position -= delta;
        foreach (var state in _emitterStates.Values) state.lastPosition -= delta;
        if (_activeMarkCount > 0) Upload();
    }

    public void Clear()
    {
        _currentIndex = _activeMarkCount = 0;
        _emitterStates.Clear();
        // The first section of a strip writes no quad. Without this, the old triangles in its slot
        // would show again as soon as the count covers them; zeroed indices make triangles without
        // area.
        Array.Clear(mesh.Indices);
        Upload();
    }

    // ---- laying marks

    /// <summary>Adds the mark for one contact of a wheel, in scene space. Its look depends on the ground.</summary>
    public void AddSkidmark(int emitterId, string groundTag, Vector3 position, Vector3 normal, float slipValue, float wheelLoadValue, float width)
    {
        // NaN has to be caught here: it compares false with the threshold below, so it would pass
        // as a mark and reach the mesh.
        if (!float.IsFinite(slipValue) || !float.IsFinite(wheelLoadValue) || !float.IsFinite(width) || width <= 0 || !IsFinite(position) || !IsFinite(normal))
        {
            StopSkidding(emitterId);
            return;
        }
        var ground = GetSurfaceType(groundTag);
        float input = ground.GetSkidmarkInput(slipValue, wheelLoadValue);
        _emitterStates.TryGetValue(emitterId, out var state);
        if (input < ground.skidmarkThreshold)
        {
            if (state is { wasSkidding: true }) StopSkidding(emitterId);
            return;
        }
        if (state is null) _emitterStates.Add(emitterId, state = new());
        // A wheel that has hardly moved gets its old slot back, and that counts as success: the
        // strip stays open without using up the ring.
        int placed = PlaceSection(state, emitterId, position, normal, ColorOn(ground, input), width);
        if (placed == None) return;
        (state.lastMarkIndex, state.lastPosition, state.wasSkidding) = (placed, position, true);
    }

    /// <summary>The wheel's next mark begins a new strip.</summary>
    public void StopSkidding(int emitterId)
    {
        if (_emitterStates.TryGetValue(emitterId, out var state)) (state.wasSkidding, state.lastMarkIndex) = (false, None);
    }

    /// <summary>
    /// Opacity follows the response between the two thresholds. On asphalt an input of 0.3 gives
    /// (0.3 - 0.2) / 0.8 = 0.125, an alpha of about 32, which is raised to 100. An input right at
    /// the threshold gives 0 and is raised as well.
    /// </summary>
    uint ColorOn(SurfaceType ground, float input)
    {
        float response = SurfaceType.EvaluateResponse(input, ground.skidmarkThreshold, ground.skidmarkFullResponse);
        float intensity = Maths.Clamp01(intensityCurve.Evaluate(response) * ground.intensityMultiplier);
        uint color = Vertex.Pack(ground.markColor with { W = ground.markColor.W * intensity });
        return color >> 24 < FaintAlpha ? color & 0xFFFFFF | (uint)SeenAlpha << 24 : color;
    }

    /// <summary>The slot of the section that now ends the strip, or <see cref="None"/>.</summary>
    int PlaceSection(EmitterState state, int emitterId, Vector3 contact, Vector3 normal, uint color, float width)
    {
        var position = contact + normal * groundOffset;
        if (!IsFinite(position)) return None;
        var way = Vector3.Zero;
        if (state.lastMarkIndex != None)
        {
            // Measured from the last stored section and not from the last contact, so that many
            // tiny steps add up until they reach minDistance.
            way = position - _skidmarks[state.lastMarkIndex].position;
            float square = way.LengthSquared(), least = minDistance * minDistance;
            if (square < least) return state.lastMarkIndex;
            // Squares save the root: with 0.15 m between sections, a gap above 1.5 m (2.25 m²)
            // starts a new strip instead of stretching one quad across it.
            if (!float.IsFinite(square) || square > GapInDistances * GapInDistances * least) state.lastMarkIndex = None;
        }

        ref var mark = ref _skidmarks[_currentIndex];
        mark = new() { position = position, normal = normal, color = color, lastIndex = state.lastMarkIndex, emitterId = emitterId };
        if (mark.lastIndex != None)
        {
            // Half the width, at right angles to both the way and the ground normal. With the way
            // along +Z, the normal along +Y and a width of 0.35, side is (-0.175, 0, 0), so the
            // left edge lies at -X.
            var side = Maths.SafeNormalize(Vector3.Cross(Maths.SafeNormalize(way), normal)) * (width / 2);
            (mark.positionLeft, mark.positionRight) = (position + side, position - side);
            ref var before = ref _skidmarks[mark.lastIndex];
            // The first section of a strip has no direction of its own when it is placed. It gets
            // its edges here, from the second one, and this must happen before WriteQuad reads
            // them.
            if (before.lastIndex == None) (before.positionLeft, before.positionRight) = (before.position + side, before.position - side);
            WriteQuad(_currentIndex, before, mark);
        }
        int placed = _currentIndex;
        _currentIndex = (_currentIndex + 1) % maxMarks;
        _activeMarkCount = Math.Min(_activeMarkCount + 1, maxMarks);
        return placed;
    }

    /// <summary>
    /// Each quad has its own copy of the corners it shares with its neighbour, so a slot can be
    /// overwritten without disturbing the quads beside it. Slot 2 starts at vertex 8 and fills
    /// indices 12 to 17 with 8, 10, 9, 10, 11, 9.
    /// </summary>
    void WriteQuad(int slot, in MarkSection from, in MarkSection to)
    {
        int first = slot * 4;
        var corners = mesh.Vertices.AsSpan(first, 4);
        corners[0] = new() { Position = from.positionLeft, Normal = from.normal, Tint = from.color, Uv = new(0, 0) };
        corners[1] = new() { Position = from.positionRight, Normal = from.normal, Tint = from.color, Uv = new(1, 0) };
        corners[2] = new() { Position = to.positionLeft, Normal = to.normal, Tint = to.color, Uv = new(0, 1) };
        corners[3] = new() { Position = to.positionRight, Normal = to.normal, Tint = to.color, Uv = new(1, 1) };
        ReadOnlySpan<int> triangles = [0, 2, 1, 2, 3, 1];
        for (int i = 0; i < triangles.Length; i++) mesh.Indices[slot * 6 + i] = (uint)(first + triangles[i]);
        _meshUpdated = true;
    }

    static bool IsFinite(Vector3 vector) => float.IsFinite(vector.X) && float.IsFinite(vector.Y) && float.IsFinite(vector.Z);
}
