/*
 * Keeps, for each of the three frame phases, a list of the components whose type overrides that
 * phase's hook, and calls them by ascending execution order. Activation adds a component once it
 * has started and is running, and removes it before its Disabled hook. A list splits its members
 * into one rank per order, and each component stores its own index there, so removal needs no
 * search of the members. Removal only leaves a hole, which the next run closes before it calls
 * that rank.
 */
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Objects;

/// <summary>The components that take part in each phase of a frame.</summary>
static class Hooks
{
    public static readonly HookList<PhysicsStepHook> PhysicsStep = new();
    public static readonly HookList<FrameHook> Frame = new();
    public static readonly HookList<LateFrameHook> LateFrame = new();

    public static void Add(Component component)
    {
        if (component.Kind.StepsPhysics) PhysicsStep.Add(component);
        if (component.Kind.HasFrame) Frame.Add(component);
        if (component.Kind.HasLateFrame) LateFrame.Add(component);
    }

    public static void Remove(Component component)
    {
        PhysicsStep.Remove(component);
        Frame.Remove(component);
        LateFrame.Remove(component);
    }

    public static void Reset()
    {
        PhysicsStep.Clear();
        Frame.Clear();
        LateFrame.Clear();
    }
}

interface IHook
{
    static abstract void Call(Component component);
    /// <summary>
    /// Returns a reference to the component's own field, so the list can write the index through
    /// it; −1 means that the component is not in that list.
    /// </summary>
    static abstract ref int Slot(Component component);
}

readonly struct PhysicsStepHook : IHook
{
    public static void Call(Component component) => component.PhysicsStep();
    public static ref int Slot(Component component) => ref component.PhysicsSlot;
}

readonly struct FrameHook : IHook
{
    public static void Call(Component component) => component.Frame();
    public static ref int Slot(Component component) => ref component.FrameSlot;
}

readonly struct LateFrameHook : IHook
{
    public static void Call(Component component) => component.LateFrame();
    public static ref int Slot(Component component) => ref component.LateFrameSlot;
}

/// <summary>The components of one phase, by execution order. They may be added and removed while it runs; new ones are called from the next run on.</summary>
sealed class HookList<THook> where THook : struct, IHook
{
    sealed class Rank(int order)
    {
        public readonly int Order = order;
        public Component?[] Members = new Component?[16];
        /// <summary>
        /// Count includes the holes, so it is the end of the used part and not the number of living
        /// members.
        /// </summary>
        public int Count, Holes;
    }

    Rank[] ranks = []; // replaced as a whole when a new order appears, so a running loop keeps its own

    public void Add(Component component)
    {
        // Makes a second Add harmless; without it the component would be called twice per run, and
        // its first entry could no longer be removed.
        if (THook.Slot(component) >= 0) return;
        var rank = RankOf(component.Kind.Order);
        if (rank.Count == rank.Members.Length) Array.Resize(ref rank.Members, rank.Count * 2);
        THook.Slot(component) = rank.Count;
        rank.Members[rank.Count++] = component;
    }

    public void Remove(Component component)
    {
        ref int slot = ref THook.Slot(component);
        if (slot < 0) return;
        var rank = RankOf(component.Kind.Order);
        // The others must not move up here, because a running loop would then skip one.
        rank.Members[slot] = null;
        rank.Holes++;
        slot = -1;
    }

    public void Run()
    {
        foreach (var rank in ranks)
        {
            if (rank.Holes > 0) Close(rank);
            // Fixed before the loop, so members appended to this rank by its own hooks wait for
            // the next run.
            int count = rank.Count;
            for (int next = 0; next < count; next++)
            {
                try
                {
                    // After a fault, next still points at the component that threw; the outer loop
                    // then steps past it and the rest still run.
                    for (; next < count; next++)
                        if (rank.Members[next] is { } component)
                        {
                            double since = FrameWatch.IsOn ? FrameWatch.Worked() : 0;
                            THook.Call(component);
                            if (FrameWatch.IsOn) FrameWatch.Add(component.GetType(), since);
                        }
                }
                catch (Exception fault)
                {
                    Log.Fault(rank.Members[next], fault);
                }
            }
        }
    }

    public void Clear()
    {
        // Without the −1, Add would take these components for members and ignore them.
        foreach (var rank in ranks)
            foreach (var component in rank.Members.AsSpan(0, rank.Count))
                if (component is not null) THook.Slot(component) = -1;
        ranks = [];
    }

    Rank RankOf(int order)
    {
        foreach (var rank in ranks)
            if (rank.Order == order) return rank;
        var added = new Rank(order);
        // Existing ranks are reused, so stored slots stay valid: orders 0 and 5 joined by −10
        // become −10, 0, 5.
        ranks = [.. ranks.Append(added).OrderBy(rank => rank.Order)];
        return added;
    }

    static void Close(Rank rank)
    {
        // Keeps the sequence: A, hole, C becomes A, C, with C's slot going from 2 to 1 and Count
        // from 3 to 2.
        int kept = 0;
        for (int i = 0; i < rank.Count; i++)
        {
            if (rank.Members[i] is not { } component) continue;
            THook.Slot(component) = kept;
            rank.Members[kept++] = component;
        }
        Array.Clear(rank.Members, kept, rank.Count - kept);
        rank.Count = kept;
        rank.Holes = 0;
    }
}
