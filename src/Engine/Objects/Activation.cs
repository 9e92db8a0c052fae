namespace Kestrava.Engine.Objects;

/// <summary>Runs the hooks of whole subtrees: first every Created, then every Enabled, each in execution order, then hierarchy order.</summary>
static class Activation
{
    static readonly Stack<List<Component>> spareLists = [];
    static readonly List<Component> starting = [];
    static List<Component> startingNow = [];

    public static void Call(Component component, Action<Component> hook)
    {
        try
        {
            hook(component);
        }
        catch (Exception fault)
        {
            Log.Fault(component, fault);
        }
    }

    /// <summary>Creates and enables everything that is active in an object's subtree, including the object.</summary>
    public static void Wake(SceneObject top)
    {
        var components = Borrow();
        Collect(top, components);
        Wake(components);
        Return(components);
    }

    public static void Wake(List<Component> components)
    {
        SortByOrder(components);
        foreach (var component in components) CreateIfDue(component);
        foreach (var component in components) EnableIfDue(component);
    }

    /// <summary>For a component that is added to an existing object.</summary>
    public static void Wake(Component component)
    {
        CreateIfDue(component);
        EnableIfDue(component);
    }

    static void CreateIfDue(Component component)
    {
        if (component.IsCreated || component.IsGone || component.IsDying || !component.Object.IsActive) return;
        if (component.Kind.Throne is { } throne && !throne.Admits(component)) return;
        component.IsCreated = true;
        Call(component, static c => c.Created());
    }

    public static void EnableIfDue(Component component)
    {
        if (component.IsRunning || component.IsDying || !component.IsActiveAndEnabled || Templates.IsBuilding(component.Object)) return;
        CreateIfDue(component);
        if (component.IsRunning || component.IsDying || !component.IsActiveAndEnabled) return;
        component.IsRunning = true;
        Call(component, static c => c.Enabled());
        if (!component.IsRunning) return; // it switched itself off
        if (component.IsStarted) Hooks.Add(component);
        else starting.Add(component);
    }

    public static void Disable(Component component)
    {
        if (!component.IsRunning) return;
        component.IsRunning = false;
        Hooks.Remove(component);
        Call(component, static c => c.Disabled());
    }

    /// <summary>The object was switched off: disables its subtree and stops every routine there.</summary>
    public static void Sleep(SceneObject top)
    {
        var components = Borrow();
        CollectAll(top, components);
        foreach (var component in components)
        {
            if (component.Object.IsActive) continue; // a hook has switched it on again
            Disable(component);
            component.StopRoutines();
        }
        Return(components);
    }

    /// <summary>Called at the beginning of a frame. What is enabled while this runs starts in the next one.</summary>
    public static void StartWaiting()
    {
        if (starting.Count == 0) return;
        startingNow.AddRange(starting);
        starting.Clear();
        SortByOrder(startingNow);
        foreach (var component in startingNow)
        {
            if (!component.IsRunning || component.IsStarted) continue;
            component.IsStarted = true;
            Call(component, static c => c.Started());
            if (component.IsRunning) Hooks.Add(component);
        }
        startingNow.Clear();
    }

    public static void Reset()
    {
        starting.Clear();
        startingNow = [];
        ComponentKind.ForgetLiving();
        Hooks.Reset();
    }

    public static void CollectAll(SceneObject top, List<Component> into)
    {
        into.AddRange(top.Components);
        foreach (var child in top.ChildList) CollectAll(child, into);
    }

    static void Collect(SceneObject top, List<Component> into)
    {
        if (!top.IsActive) return;
        into.AddRange(top.Components);
        foreach (var child in top.ChildList) Collect(child, into);
    }

    public static List<Component> Borrow() => spareLists.TryPop(out var list) ? list : [];

    public static void Return(List<Component> list)
    {
        list.Clear();
        spareLists.Push(list);
    }

    /// <summary>Stable, and nearly free when all have the same order, which is the usual case.</summary>
    static void SortByOrder(List<Component> components)
    {
        for (int i = 1; i < components.Count; i++)
        {
            if (components[i - 1].Kind.Order <= components[i].Kind.Order) continue;
            var sorted = components.OrderBy(component => component.Kind.Order).ToArray();
            components.Clear();
            components.AddRange(sorted);
            return;
        }
    }
}
