/*
 * Gathers the touches of a physics step and reports them to the listeners on the colliders'
 * objects. Read counts the step up and stamps each pair it finds with that number. Raise, called
 * after it, compares the stamps: a pair stamped now has entered or stays, one left behind has
 * ended or sleeps. Since listeners may destroy colliders meanwhile, touches are only emptied on
 * the way and leave the list at the end. Emptied touches wait in a stack to serve for later pairs.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Jitter2.Dynamics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Physics;

/// <summary>Turns the library's contacts, one for each pair of shapes, into enter, stay and exit for each pair of colliders.</summary>
sealed class ContactTracker
{
    const int MostPoints = 8;

    sealed class Touch
    {
        /// <summary>
        /// Null in A marks a touch that was dropped and waits to be recycled.
        /// </summary>
        public Collider A = null!, B = null!; // A has a body
        public readonly ContactPoint[] Points = new ContactPoint[MostPoints]; // normals towards A
        public int PointCount;
        public Vector3 RelativeVelocity;
        /// <summary>
        /// Step is the last step that found the pair, Since the one in which it began.
        /// </summary>
        public long Step, Since;
    }

    /// <summary>
    /// Keyed by the ids of A and B, in that order. A dropped touch leaves this table at once, but
    /// stays in the list until Raise or Reset clears it out.
    /// </summary>
    readonly Dictionary<(int, int), Touch> touches = [];
    readonly List<Touch> order = [];
    readonly Stack<Touch> spare = [];
    readonly Predicate<Touch> recycle;
    long step;

    public ContactTracker() => recycle = Recycle;

    public void Read(List<Rigidbody> bodies)
    {
        step++;
        foreach (var body in bodies)
        {
            if (body.Jitter is not { } jitter || jitter.Contacts.Count == 0) continue;
            foreach (var arbiter in jitter.Contacts)
            {
                // a contact of two bodies is reported by the first of them
                if (ReferenceEquals(arbiter.Body2, jitter) && arbiter.Body1.Tag is Rigidbody) continue;
                Read(body, arbiter, isFirst: ReferenceEquals(arbiter.Body1, jitter));
            }
        }
    }

    void Read(Rigidbody body, Arbiter arbiter, bool isFirst)
    {
        ref var data = ref arbiter.Handle.Data;
        // the upper bits are points found in this very step: a hit that throws the body back at once has no others
        uint used = data.UsageMask | data.UsageMask >> 4;
        if ((used & ContactData.MaskContactAll) == 0) return;
        // The own collider must lie on the body that reports, which can be either side of the
        // arbiter.
        var own = Find(isFirst ? arbiter.Body1 : arbiter.Body2, data.Key);
        var other = Find(isFirst ? arbiter.Body2 : arbiter.Body1, data.Key);
        if (own is null || other is null) return;

        var touch = TouchOf(own, other);
        if (touch.Step != step)
        {
            // Only the first pair of shapes in a step gets here. Further shapes of the same two
            // colliders add their points to it; two with four points each fill the array.
            touch.Step = step;
            touch.PointCount = 0;
            touch.RelativeVelocity = body.VelocityBefore - (other.Body != null ? other.Body.VelocityBefore : Vector3.Zero);
        }
        // Contact positions are relative to the first body, even when the second one reports.
        var place = PhysicsWorld.ToScene(arbiter.Body1.Position);
        if ((used & ContactData.MaskContact0) != 0) AddPoint(touch, data.Contact0, place, isFirst);
        if ((used & ContactData.MaskContact1) != 0) AddPoint(touch, data.Contact1, place, isFirst);
        if ((used & ContactData.MaskContact2) != 0) AddPoint(touch, data.Contact2, place, isFirst);
        if ((used & ContactData.MaskContact3) != 0) AddPoint(touch, data.Contact3, place, isFirst);
    }

    static void AddPoint(Touch touch, in ContactData.Contact contact, Vector3 place, bool isFirst)
    {
        if (touch.PointCount == MostPoints) return;
        var normal = contact.Normal.ToVector(); // from the first body to the second
        // With the own collider on the first body, a normal of (0, -1, 0) is stored as (0, 1, 0).
        touch.Points[touch.PointCount++] = new(place + contact.RelativePosition1.ToVector(), isFirst ? -normal : normal);
    }

    static Collider? Find(RigidBody body, ArbiterKey key)
    {
        if (body.Tag is Collider collider) return collider;
        if (body.Tag is not Rigidbody carrier) return null;
        // The key names both shapes of the contact, so either of its ids may be the one on this
        // body.
        foreach (var part in carrier.ColliderList)
            foreach (var shape in part.Shapes)
                if (shape.ShapeId == key.Key1 || shape.ShapeId == key.Key2) return part;
        return null;
    }

    Touch TouchOf(Collider own, Collider other)
    {
        // This reference points into the dictionary's storage, so nothing may be added there
        // before it is assigned.
        ref var touch = ref CollectionsMarshal.GetValueRefOrAddDefault(touches, (own.Id, other.Id), out bool exists);
        if (exists) return touch!;
        // A reused touch still has old numbers. Step 0 differs from the current step, which is at
        // least 1 here, and so makes the caller start afresh with points and velocity.
        touch = spare.TryPop(out var old) ? old : new();
        (touch.A, touch.B, touch.Since, touch.Step) = (own, other, step, 0);
        order.Add(touch);
        return touch;
    }

    /// <summary>Calls the listeners, in the order in which the pairs first touched. A listener may destroy what it hit.</summary>
    public void Raise()
    {
        // Touches added during the calls wait for the next time. The second condition ends the
        // loop if a listener's action leads to Reset, which empties the list.
        int count = order.Count;
        for (int i = 0; i < count && i < order.Count; i++)
        {
            var touch = order[i];
            if (!IsThere(touch)) continue;
            if (touch.Step == step)
            {
                Tell(touch.A, touch.B, touch, towardsOwn: 1);
                // The first side's listeners may have destroyed either collider, so the second
                // side is told only if both are still there.
                if (IsThere(touch)) Tell(touch.B, touch.A, touch, towardsOwn: -1);
            }
            else if (!IsResting(touch))
            {
                // Drop clears the fields, hence the copies. The pair is forgotten before the
                // listeners hear of its end, so what they do finds no trace of it.
                var (a, b) = (touch.A, touch.B);
                Drop(touch);
                TellEnd(a, b);
                if (!b.IsGone) TellEnd(b, a);
            }
        }
        // Removing touches inside the loop would shift the indices and skip some. RemoveAll also
        // keeps the others in order.
        order.RemoveAll(recycle);
    }

    bool Recycle(Touch touch)
    {
        if (touch.A is not null) return false;
        spare.Push(touch);
        return true;
    }

    static bool IsThere(Touch touch) => touch.A is { IsGone: false } && touch.B is { IsGone: false };

    /// <summary>Whether both bodies are asleep: they still touch, although nothing computes their contacts.</summary>
    static bool IsResting(Touch touch) => touch.A.Body is { IsSleeping: true } && (touch.B.Body is null || touch.B.Body.IsSleeping);

    void Tell(Collider own, Collider other, Touch touch, float towardsOwn)
    {
        // At most eight points, copied because each side needs its own sign for the normals.
        Span<ContactPoint> points = stackalloc ContactPoint[touch.PointCount];
        for (int i = 0; i < points.Length; i++) points[i] = touch.Points[i] with { Normal = touch.Points[i].Normal * towardsOwn };
        var contact = new Contact { Own = own, Other = other, Points = points, RelativeVelocity = touch.RelativeVelocity * towardsOwn };
        foreach (var listener in ListenersOf(own))
        {
            try
            {
                // A pair that slept keeps its old Since, so when it is found again it stays rather
                // than enters.
                if (touch.Since == step) listener.ContactEntered(contact);
                else listener.ContactStayed(contact);
            }
            catch (Exception fault)
            {
                Log.Fault(listener as Component, fault);
            }
            // A listener that destroys a collider silences the remaining listeners of this side.
            if (!IsThere(touch)) return;
        }
    }

    static void TellEnd(Collider own, Collider other)
    {
        foreach (var listener in ListenersOf(own))
        {
            try
            {
                listener.ContactExited(own, other);
            }
            catch (Exception fault)
            {
                Log.Fault(listener as Component, fault);
            }
        }
    }

    static Listeners<IContactListener> ListenersOf(Collider collider) => new(collider);

    /// <summary>
    /// Ends all touches of a collider without telling anyone. The list keeps its length, so this
    /// may also run while Raise walks through it.
    /// </summary>
    public void Forget(Collider collider)
    {
        foreach (var touch in order)
            if (ReferenceEquals(touch.A, collider) || ReferenceEquals(touch.B, collider)) Drop(touch);
    }

    void Drop(Touch touch)
    {
        if (touch.A is null) return;
        touches.Remove((touch.A.Id, touch.B.Id));
        touch.A = touch.B = null!;
    }

    /// <summary>
    /// The list also holds dropped touches that were not recycled yet, so each goes back to the
    /// stack exactly once.
    /// </summary>
    public void Reset()
    {
        touches.Clear();
        foreach (var touch in order)
        {
            touch.A = touch.B = null!;
            spare.Push(touch);
        }
        order.Clear();
        step = 0;
    }
}

/// <summary>The listeners of a collider: components of its object, then of its body's object.</summary>
readonly ref struct Listeners<T>(Collider collider) where T : class
{
    public Enumerator GetEnumerator() => new(collider);

    public ref struct Enumerator(Collider collider)
    {
        SceneObject? at = collider.Object;
        int next;

        public T Current { get; private set; } = null!;

        public bool MoveNext()
        {
            while (at is not null)
            {
                while (next < at.Components.Count)
                {
                    var component = at.Components[next++];
                    if (component is not T listener || !component.IsActiveAndEnabled) continue;
                    Current = listener;
                    return true;
                }
                // A listener may have destroyed the collider since the last call; the walk then
                // ends with the current object. It also ends if the body sits on the object just
                // visited, so no component is told twice.
                var carrier = collider.IsGone || collider.Body == null ? null : collider.Body.Object;
                at = ReferenceEquals(at, carrier) ? null : carrier;
                next = 0;
            }
            return false;
        }
    }
}
