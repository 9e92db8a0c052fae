using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Intangibility;

/// <summary>A car or a character on foot. The peer with authority decides whether it is intangible, and every peer applies that.</summary>
public interface IGhost
{
    bool IsIntangible { get; set; }

    /// <summary>False for characters in a car, as the state of the car applies to them.</summary>
    bool CanHaunt { get; }
}

/// <summary>
/// Intangible cars and characters stay on the ground, but pass through each other: just after they have arrived, or in places where nobody should be hit.
/// They remain intangible as long as there is any reason, and then until they overlap nothing.
/// </summary>
public static class IntangibilityUtility
{
    public const int ManualRequestSourceId = int.MinValue;
    const float DefaultProbeGraceSeconds = 0.15f;

    sealed class IntangibilityState
    {
        public readonly HashSet<int> activeSourceIds = [];
        public int phaseRequestId; // 0 while no timed phase is running

        public bool ShouldBeIntangible => phaseRequestId != 0 || activeSourceIds.Count > 0;
    }

    static int s_nextPhaseRequestId;
    static readonly Dictionary<NetworkedComponent, IntangibilityState> s_states = [];
    static readonly List<Collider> solids = new(16);
    static readonly Collider[] s_overlapHits = new Collider[24];

    public static int IntangibleMask { get; } = Layers.Mask("Car", "Character", "Paint", "LicensePlate", "Window", "Ignore Raycast");

    // ---- reasons. Every peer collects them; the one with authority decides what follows.

    public static bool HasReason(NetworkedComponent owner) => s_states.TryGetValue(owner, out var state) && state.ShouldBeIntangible;

    /// <summary>A timed phase is running: the peer with authority must keep the object until it is over.</summary>
    public static bool IsInPhase(NetworkedComponent owner) => s_states.TryGetValue(owner, out var state) && state.phaseRequestId != 0;

    /// <summary>Lasts at least for the given time, and then until nothing has overlapped the owner for the grace time.</summary>
    public static void RequestPhaseFor(NetworkedComponent owner, float minDuration, float graceSeconds)
    {
        if (CanUseOwner(owner)) StartTimedPhase(owner, StateOf(owner), minDuration, graceSeconds);
    }

    public static void SetIntangibleNow(NetworkedComponent owner, bool on) => SetSourceActive(owner, ManualRequestSourceId, on);
    public static void AddIntangibilitySource(NetworkedComponent owner, Component source) => SetSourceActive(owner, source.Id, true);
    public static void RemoveIntangibilitySource(NetworkedComponent owner, Component source) => SetSourceActive(owner, source.Id, false);

    static void SetSourceActive(NetworkedComponent owner, int source, bool isActive)
    {
        if (owner == null || !owner.HasSpawned || !((IGhost)owner).CanHaunt) return;
        var state = StateOf(owner);
        if (isActive) state.activeSourceIds.Add(source);
        else state.activeSourceIds.Remove(source);
        if (!isActive && !state.ShouldBeIntangible && owner.HasStateAuthority && HasActorOverlap(owner))
            StartTimedPhase(owner, state, 0, DefaultProbeGraceSeconds);
        else ApplyResolvedState(owner, state);
    }

    /// <summary>Drops all reasons.</summary>
    public static void ClearIntangibility(NetworkedComponent owner)
    {
        if (s_states.Remove(owner, out var state)) state.phaseRequestId = 0;
        if (!owner.HasStateAuthority) return;
        if (((IGhost)owner).IsIntangible) ((IGhost)owner).IsIntangible = false;
        ApplyLocal(owner, false);
    }

    /// <summary>Called when the owner leaves the room, so that its state does not stay in memory.</summary>
    public static void Forget(NetworkedComponent owner) => s_states.Remove(owner);

    static bool CanUseOwner(NetworkedComponent owner) => owner != null && owner.HasStateAuthority && ((IGhost)owner).CanHaunt;

    static IntangibilityState StateOf(NetworkedComponent owner) => s_states.TryGetValue(owner, out var state) ? state : s_states[owner] = new();

    static void StartTimedPhase(NetworkedComponent owner, IntangibilityState state, float minDuration, float graceSeconds)
    {
        state.phaseRequestId = ++s_nextPhaseRequestId;
        ApplyResolvedState(owner, state);
        owner.StartRoutine(Haunt(owner, state, minDuration, graceSeconds));
    }

    /// <summary>Stops when a later request has replaced it. However it ends, it no longer counts as a reason.</summary>
    static IEnumerator<Wait> Haunt(NetworkedComponent owner, IntangibilityState state, float minDuration, float graceSeconds)
    {
        int request = state.phaseRequestId;
        try
        {
            yield return Wait.Seconds(minDuration);
            while (state.phaseRequestId == request && CanUseOwner(owner))
            {
                bool wasClear = !HasActorOverlap(owner);
                yield return wasClear ? Wait.Seconds(graceSeconds) : Wait.NextFrame;
                if (wasClear && !HasActorOverlap(owner)) break;
            }
        }
        finally
        {
            if (state.phaseRequestId == request)
            {
                state.phaseRequestId = 0;
                ApplyResolvedState(owner, state);
            }
        }
    }

    static void ApplyResolvedState(NetworkedComponent owner, IntangibilityState state)
    {
        bool isGhost = state.ShouldBeIntangible;
        if (!isGhost) s_states.Remove(owner);
        if (!CanUseOwner(owner)) return;
        if (((IGhost)owner).IsIntangible != isGhost) ((IGhost)owner).IsIntangible = isGhost;
        ApplyLocal(owner, isGhost);
    }

    // ---- the effect, on every peer

    public static void ApplyLocal(NetworkedComponent owner, bool on)
    {
        int excluded = on && ((IGhost)owner).CanHaunt ? IntangibleMask : 0;
        GroundedPlacementUtility.TryGetColliderBounds(owner.Object, solids, out _);
        foreach (var solid in solids) solid.ExcludedLayers = excluded;
    }

    /// <summary>Another car or character overlaps this one.</summary>
    public static bool HasActorOverlap(NetworkedComponent owner)
    {
        bool hasBody = GroundedPlacementUtility.TryGetColliderBounds(owner.Object, solids, out var bounds) && bounds.Size != Vector3.Zero;
        if (!hasBody) return false; // it is just leaving the scene
        var (middle, half, rotation) = (bounds.Center, bounds.Size / 2, Quaternion.Identity);
        if (owner is VehicleManager car && GroundedPlacementUtility.TryGetOwnBox(car.vehicleRigidbody, out var centre, out var ownHalf))
            (middle, half, rotation) = (car.Transform.TransformPoint(centre), ownHalf, car.Transform.Rotation); // the bounds of a rotated car are too wide
        int count = PhysicsWorld.OverlapBox(middle, half, rotation, s_overlapHits, IntangibleMask);
        for (int i = 0; i < count; i++)
            if (!solids.Contains(s_overlapHits[i])) return true;
        return false;
    }

    static IntangibilityUtility() => Statics.ResetWith(s_states.Clear);
}
