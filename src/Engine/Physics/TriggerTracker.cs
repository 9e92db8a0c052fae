using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Jitter2.Collision;
using Jitter2.LinearMath;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Finds which bodies and walking characters are inside which triggers, exactly, after each step. Sleeping bodies count like the others.
/// </summary>
sealed class TriggerTracker
{
    sealed class Visit
    {
        public Collider Trigger = null!, Visitor = null!;
        public long Step, Since;
    }

    readonly List<Collider> zones = [];  // static triggers
    readonly List<JBoundingBox> zoneBoxes = []; // their boxes in this step, because most pairs are far apart
    readonly List<Collider> movers = []; // everything that has a body or walks, triggers included
    readonly Dictionary<(int, int), Visit> visits = [];
    readonly List<Visit> order = [];
    long step;

    public void Add(Collider collider)
    {
        if (collider.IsMover) movers.Add(collider);
        else if (collider.IsTrigger) zones.Add(collider);
    }

    public void Remove(Collider collider)
    {
        movers.Remove(collider);
        zones.Remove(collider);
        foreach (var visit in order)
            if (ReferenceEquals(visit.Trigger, collider) || ReferenceEquals(visit.Visitor, collider)) Drop(visit);
    }

    /// <summary>Optimised from the start: its loops are so long that the runtime would otherwise recompile it in the middle of a frame.</summary>
    [MethodImpl(MethodImplOptions.AggressiveOptimization)]
    public void Read()
    {
        step++;
        zoneBoxes.Clear();
        foreach (var zone in zones) zoneBoxes.Add(zone.Box);
        for (int i = 0; i < movers.Count; i++)
        {
            var mover = movers[i];
            var box = mover.Box;
            for (int k = 0; k < zones.Count; k++)
                if (Touch(zoneBoxes[k], box)) Meet(zones[k], mover);
            if (!mover.IsTrigger) continue; // only pairs with a trigger matter, and there are thousands of loose objects
            for (int k = 0; k < movers.Count; k++)
                if (k > i || k < i && !movers[k].IsTrigger) Meet(mover, movers[k]);
        }
    }

    /// <summary>Always false for boxes with coordinates that are NaN.</summary>
    static bool Touch(in JBoundingBox a, in JBoundingBox b) =>
        a.Min.X <= b.Max.X && a.Min.Y <= b.Max.Y && a.Min.Z <= b.Max.Z && b.Min.X <= a.Max.X && b.Min.Y <= a.Max.Y && b.Min.Z <= a.Max.Z;

    void Meet(Collider trigger, Collider visitor)
    {
        if (trigger.Body != null && trigger.Body == visitor.Body) return;
        int a = trigger.Object.Layer, b = visitor.Object.Layer;
        if (!Layers.Trigger(a, b) || (trigger.ExcludedLayers >> b & 1) != 0 || (visitor.ExcludedLayers >> a & 1) != 0) return;
        if (!Overlap(trigger, visitor)) return;
        ref var visit = ref CollectionsMarshal.GetValueRefOrAddDefault(visits, (trigger.Id, visitor.Id), out bool exists);
        if (!exists)
        {
            visit = new() { Trigger = trigger, Visitor = visitor, Since = step };
            order.Add(visit);
        }
        visit!.Step = step;
    }

    static bool Overlap(Collider a, Collider b)
    {
        foreach (var shapeA in a.Shapes)
            foreach (var shapeB in b.Shapes)
            {
                if (!Touch(shapeA.WorldBoundingBox, shapeB.WorldBoundingBox)) continue;
                var (bodyA, bodyB) = (shapeA.RigidBody!, shapeB.RigidBody!);
                if (NarrowPhase.Overlap(shapeA, shapeB, bodyA.Orientation, bodyB.Orientation, bodyA.Position, bodyB.Position)) return true;
            }
        return false;
    }

    public void Raise()
    {
        int count = order.Count;
        for (int i = 0; i < count; i++)
        {
            var visit = order[i];
            if (visit.Trigger is null) continue;
            var (trigger, visitor) = (visit.Trigger, visit.Visitor);
            Tell(visit, trigger, visitor);
            if (visit.Trigger is not null) Tell(visit, visitor, trigger);
            if (visit.Step != step) Drop(visit);
        }
        order.RemoveAll(static visit => visit.Trigger is null);
    }

    void Tell(Visit visit, Collider own, Collider other)
    {
        foreach (var listener in new Listeners<ITriggerListener>(own))
        {
            try
            {
                if (visit.Step != step) listener.TriggerExited(own, other);
                else if (visit.Since == step) listener.TriggerEntered(own, other);
                else listener.TriggerStayed(own, other);
            }
            catch (Exception fault)
            {
                Log.Fault(listener as Component, fault);
            }
            if (visit.Trigger is null) return; // a listener removed one of the two
        }
    }

    void Drop(Visit visit)
    {
        if (visit.Trigger is null) return;
        visits.Remove((visit.Trigger.Id, visit.Visitor.Id));
        visit.Trigger = visit.Visitor = null!;
    }

    public void Reset()
    {
        zones.Clear();
        movers.Clear();
        visits.Clear();
        order.Clear();
        step = 0;
    }
}
