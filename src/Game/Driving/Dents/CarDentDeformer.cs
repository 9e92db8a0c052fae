/*
 * Turns collisions into dents on the car's meshes and repairs them. HandleCollision filters a
 * contact by authority, cooldown and speed, ApplyDent turns it into a Blow in world space, and
 * ApplyDentMultiCenters hands that to the DeformableMeshState of each mesh, which moves the
 * vertices. Normals, sockets and licence plates follow afterwards, because they depend on the
 * moved vertices. The list of states is shared by impacts, repairs and part changes: parts add and
 * remove their meshes through the register methods, and a new body rebuilds the list.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Parts;

namespace Kestrava.Game.Driving.Dents;

/// <summary>Dents the car's meshes where it is hit. Dents are not replicated: only the peer that simulates the car shows them, until it is repaired.</summary>
public sealed class CarDentDeformer : Component
{
    const int MAX_CLUSTER_CENTERS = 9; // the point of impact and four pairs beside it

    static readonly Vector2 largestPlate = new(0.26f, 0.08f); // m, half the size of the largest licence plate

    [Needed] public CarManager carManager = null!;
    public List<MeshRenderer> deformableMeshes = []; // the car's own body, without glass

    public float minImpactSpeed = 2.5f, maxImpactSpeed = 25; // m/s along the normal: the first dent, and the deepest
    public float impactCooldown = 0.15f, normalsCooldown = 0.25f; // s
    public float baseDentRadius = 0.4f, baseDentDepth = 0.25f; // m
    public float maxDentPerVertex = 0.5f, maxTotalDentPerVertex = 0.35f; // m: by one impact, and in total
    public float dentIntensityMultiplier = 3;
    /// <summary>
    /// A level push reaches this many times the radius up and down, so 0.4 m becomes 0.8 m; the
    /// factor falls to 1 as the push turns vertical.
    /// </summary>
    public float verticalSpreadMultiplier = 2;
    public bool recalcNormals = true;

    /// <summary>Front and rear crumple up to the walls of the wheel wells, and no further. Positions along the car, in metres.</summary>
    public float firmFrom = float.NegativeInfinity, firmTo = float.PositiveInfinity;

    // ---- a hard impact at the front or rear dents the whole width
    public bool useFrontBackCluster = true;
    public float clusterMinImpactSpeed = 8; // m/s
    public int clusterPairs = 2; // 4 at most
    public float clusterWidthAtMax = 1.1f; // m
    public float clusterSideWeight = 0.5f;

    readonly List<DeformableMeshState> meshes = new(8);
    /// <summary>
    /// Parts are remembered apart from their meshes, so that a rebuild for a new body can add their
    /// meshes again.
    /// </summary>
    readonly List<BodyKitPart> _registeredBodyKitParts = [];
    readonly List<SpoilerPart> _registeredSpoilerParts = [];
    SocketSurfaceBinding[]? bodySockets; // sockets on the body itself; searched at the first impact, which few cars ever have
    /// <summary>
    /// Far enough in the past for the first impact to pass the cooldown.
    /// </summary>
    double _lastImpactTime = -999;

    // ---- life

    protected override void Created() => ReinitializeFromContent();
    protected override void Enabled() => carManager.OnCarCollision += HandleCollision;
    protected override void Disabled() => carManager.OnCarCollision -= HandleCollision;
    protected override void Destroyed() => ResetDents();

    /// <summary>Called when the car gets another body, which has no dents yet.</summary>
    public void SetBaseContentMeshes(IEnumerable<MeshRenderer>? meshFilters)
    {
        // Null gives an empty list. The old renderers are still in the list of states, so the
        // rebuild below can repair them first.
        deformableMeshes = [.. meshFilters ?? []];
        ReinitializeFromContent();
    }

    public void ReinitializeFromContent()
    {
        // Must come before the list is cleared: a renderer left with its dented copy would have
        // that copy taken as the undented source of its next state.
        ResetDents();
        meshes.Clear();
        _registeredBodyKitParts.RemoveAll(static part => part == null);
        _registeredSpoilerParts.RemoveAll(static part => part == null);
        AddMeshFilters(deformableMeshes);
        foreach (var part in _registeredBodyKitParts) AddMeshFilters(part.deformableMeshFilters);
        foreach (var part in _registeredSpoilerParts) AddMeshFilters(part.deformableMeshFilters);
    }

    void AddMeshFilters(IEnumerable<MeshRenderer> added)
    {
        // A renderer gets one state, even if it is listed twice. A second state made after a dent
        // would take the dented copy for the undented mesh.
        foreach (var looks in added)
            if (looks != null && looks.Mesh is not null && !meshes.Exists(known => known.Looks == looks)) meshes.Add(new(looks));
    }

    void RemoveMeshFilters(IEnumerable<MeshRenderer> removed)
    {
        foreach (var looks in removed)
        {
            var mesh = meshes.Find(known => ReferenceEquals(known.Looks, looks));
            // Puts the shared mesh back before the state goes, since the state holds the reference
            // used to restore it.
            mesh?.Repair();
            if (mesh is not null) meshes.Remove(mesh);
        }
    }

    // ---- parts that players change

    public void RegisterBodyKitPart(BodyKitPart part)
    {
        // Registering a part again adds no second entry, but still picks up renderers it has
        // gained since.
        if (!_registeredBodyKitParts.Contains(part)) _registeredBodyKitParts.Add(part);
        AddMeshFilters(part.deformableMeshFilters);
    }

    public void UnregisterBodyKitPart(BodyKitPart part)
    {
        if (_registeredBodyKitParts.Remove(part)) RemoveMeshFilters(part.deformableMeshFilters);
    }

    public void RegisterSpoilerPart(SpoilerPart part)
    {
        if (!part.allowDentDeformation) return;
        if (!_registeredSpoilerParts.Contains(part)) _registeredSpoilerParts.Add(part);
        AddMeshFilters(part.deformableMeshFilters);
    }

    public void UnregisterSpoilerPart(SpoilerPart part)
    {
        // A spoiler that registration turned away is not in the list, so nothing happens for it
        // here.
        if (_registeredSpoilerParts.Remove(part)) RemoveMeshFilters(part.deformableMeshFilters);
    }

    // ---- repair

    public bool HasAnyDent(float positionEpsilon)
    {
        foreach (var mesh in meshes)
            if (mesh.IsDented(positionEpsilon)) return true;
        return false;
    }

    public void ResetDents()
    {
        foreach (var mesh in meshes)
        {
            mesh.Repair();
            // After the repair, Vertices reads the shared mesh again, which takes the sockets back
            // to the undented surface.
            MoveSockets(mesh);
        }
        // Cleared only after the loop, which still needs these bindings. The next impact searches
        // again, on the body the car has by then.
        bodySockets = null;
    }

    // ---- impacts

    void HandleCollision(in Contact contact)
    {
        // A car without network state is dented here too; a networked one only where it is
        // simulated.
        if (contact.Points.Length == 0 || carManager.HasNetworkState && !carManager.HasRuntimeStateAuthority) return;
        // Counted from the last impact that got as far as ApplyDent, so light touches do not hold
        // up a hard hit.
        if (Clock.Time - _lastImpactTime < impactCooldown) return;
        var point = contact.Points[0];
        // Only the speed along the normal counts: scraping along a wall at 30 m/s while closing in
        // at 1 m/s stays below 2.5 and leaves no dent.
        float speed = MathF.Abs(Vector3.Dot(contact.RelativeVelocity, point.Normal));
        if (speed < minImpactSpeed) return;
        // With the defaults, 13.75 m/s gives (13.75 - 2.5) / 22.5 = 0.5. The upper limit is kept
        // above the lower one so that the range cannot be zero.
        ApplyDent(point, speed, Maths.InverseLerp(minImpactSpeed, MathF.Max(maxImpactSpeed, minImpactSpeed + 0.01f), speed));
        _lastImpactTime = Clock.Time;
    }

    void ApplyDent(ContactPoint contact, float speed, float strength)
    {
        // The normal may point either way, so it is flipped if it leads away from the car's
        // position; otherwise the metal would be pulled out.
        var inwards = Vector3.Dot(contact.Normal, Transform.Position - contact.Point) < 0 ? -contact.Normal : contact.Normal;
        Span<Vector3> centres = stackalloc Vector3[MAX_CLUSTER_CENTERS];
        Span<float> weights = stackalloc float[MAX_CLUSTER_CENTERS];
        (centres[0], weights[0]) = (contact.Point, 1);
        int count = 1;
        if (useFrontBackCluster && speed >= clusterMinImpactSpeed && IsFrontBackImpact(inwards))
        {
            // At strength 0.5 this is 0.675 * 1.1 / 3 = 0.25 m, which puts the two pairs 0.25 and
            // 0.5 m to either side.
            float spacing = float.Lerp(0.35f, 1, strength) * clusterWidthAtMax / (clusterPairs + 1);
            for (int pair = 1; pair <= clusterPairs; pair++)
            {
                // In the assignments below, both arrays are indexed with the old count before it
                // grows, so a centre and its weight stay together.
                var aside = Transform.Right * (spacing * pair);
                (centres[count], weights[count++]) = (contact.Point + aside, clusterSideWeight);
                (centres[count], weights[count++]) = (contact.Point - aside, clusterSideWeight);
            }
        }
        // Strength 0.5 gives a radius of 0.4 m and a depth of 0.5 * 0.25 * 3 = 0.375 m, which the
        // total limit then cuts to 0.35 m.
        ApplyDentMultiCenters(new()
        {
            Centres = centres[..count], Weights = weights[..count], Push = inwards,
            Radius = baseDentRadius * (0.8f + 0.4f * strength), Depth = strength * baseDentDepth * dentIntensityMultiplier,
            VerticalSpread = verticalSpreadMultiplier, MostAtOnce = maxDentPerVertex, MostInAll = maxTotalDentPerVertex,
            FirmFrom = firmFrom, FirmTo = firmTo,
        });
    }

    bool IsFrontBackImpact(Vector3 inwards)
    {
        // Compared along the car's own axes. A push with Z 0.65 and Y 0.76 still counts as front
        // or rear, but with X 0.76 it is a hit on the side.
        var push = Vector3.Abs(Transform.InverseTransformDirection(inwards));
        return push.Z > push.X && push.Z > 0.75f * push.Y;
    }

    void ApplyDentMultiCenters(in Blow blow)
    {
        // Bound before any vertex moves, so that the nearest triangle is found on the undented
        // body.
        bodySockets ??= [.. FindBodySockets()];
        foreach (var mesh in meshes)
        {
            // Dent returns false if no vertex moved, and then normals and sockets can stay as they
            // are.
            if (mesh.Looks == null || !mesh.Dent(blow)) continue;
            if (recalcNormals) TurnNormalsWhenDue(mesh);
            MoveSockets(mesh);
        }
        // Needs its own loop after all meshes are dented, as any of them may fold out in front of
        // a plate.
        foreach (var part in _registeredBodyKitParts)
            if (part != null && part.socket_licenseplate is { IsThere: true } plate) KeepBeforeMetal(plate);
    }

    /// <summary>A licence plate stays flat, so it moves out to the highest fold of the metal behind it.</summary>
    void KeepBeforeMetal(Transform plate)
    {
        // Starting at 0 means a plate only moves forwards. The height is measured from where the
        // plate is now, so a fold it has already cleared adds nothing.
        float highest = 0;
        foreach (var mesh in meshes)
            if (mesh.Looks != null) highest = MathF.Max(highest, mesh.HighestFold(plate, largestPlate));
        plate.Position += plate.Forward * highest;
    }

    void TurnNormalsWhenDue(DeformableMeshState mesh)
    {
        // After an update at 10 s, a dent at 10.16 s waits 0.09 s more.
        double wait = mesh.lastNormalsRecalcTime + normalsCooldown - Clock.Time;
        if (wait <= 0) TurnNormals(mesh);
        else StartRoutine(TurnNormalsIn(mesh, (float)wait));
    }

    static IEnumerator<Wait> TurnNormalsIn(DeformableMeshState mesh, float seconds)
    {
        yield return Wait.Seconds(seconds);
        // Another update or a repair may have come during the wait; both clear the flag, and the
        // work is skipped.
        if (mesh.NormalsAreOld) TurnNormals(mesh);
    }

    static void TurnNormals(DeformableMeshState mesh)
    {
        mesh.TurnNormals();
        mesh.lastNormalsRecalcTime = Clock.Time;
    }

    void MoveSockets(DeformableMeshState mesh)
    {
        foreach (var part in _registeredBodyKitParts)
            if (part != null) MoveSockets(mesh, part.socketBindings);
        MoveSockets(mesh, bodySockets ?? []);
    }

    static void MoveSockets(DeformableMeshState mesh, SocketSurfaceBinding[] sockets)
    {
        foreach (var socket in sockets)
            if (socket.targetMesh == mesh.Looks) socket.UpdateSocket(mesh.Vertices);
    }

    /// <summary>Sockets of scoops, light bars and spoilers, which sink with the dented body.</summary>
    IEnumerable<SocketSurfaceBinding> FindBodySockets()
    {
        var places = carManager.carSocketManager;
        // The first mesh in the list is the one the sockets are bound to, so its order matters. An
        // empty result is kept too, and not searched for again until the next reset.
        if (places == null || deformableMeshes is not [var body, ..]) yield break;
        var wing = carManager.carSpoilerManager == null ? null : carManager.carSpoilerManager.GetSpoilerHandleSocket();
        foreach (var socket in (Transform?[])[places.socket_fronthood, places.socket_headhood, places.socket_lightbar, wing])
            if (socket is { IsThere: true }) yield return SocketSurfaceBinding.ToNearestTriangle(socket, body);
    }
}
