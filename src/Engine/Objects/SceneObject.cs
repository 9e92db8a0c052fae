using Kestrava.Engine.Scenes;

namespace Kestrava.Engine.Objects;

/// <summary>An object in a scene, with a pose, an active switch, ordered children, and components that define its behaviour.</summary>
public sealed class SceneObject : EngineObject
{
    internal List<Component> Components { get; private set; } = [];
    internal List<SceneObject> ChildList { get; private set; } = [];
    internal bool IsBeingBuilt;
    bool isDying;

    public string Tag = "Untagged";
    public int Layer;

    public Transform Transform { get; }
    public SceneObject? Parent { get; private set; }
    public Scene Scene { get; internal set; }
    public IReadOnlyList<SceneObject> Children => ChildList;
    public IReadOnlyList<Component> AllComponents => Components;

    /// <summary>The object's own switch; <see cref="IsActive"/> also asks its parents.</summary>
    public bool IsActiveSelf { get; private set; } = true;
    public bool IsActive { get; private set; } = true;

    public SceneObject(string name, SceneObject? parent = null)
    {
        Name = name;
        Transform = new(this);
        Scene = parent is { IsGone: false } ? parent.Scene : SceneLoader.Building;
        Templates.Register(this);
        if (parent is { IsGone: false })
        {
            Parent = parent;
            parent.ChildList.Add(this);
            IsActive = parent.IsActive;
            Transform.ParentChanged();
        }
        else Scene.RootList.Add(this);
    }

    public string Path => Parent is { } parent ? $"{parent.Path}/{Name}" : Name;

    public int SiblingIndex
    {
        get => Siblings.IndexOf(this);
        set
        {
            var siblings = Siblings;
            siblings.Remove(this);
            siblings.Insert(Math.Clamp(value, 0, siblings.Count), this);
        }
    }

    List<SceneObject> Siblings => Parent is { } parent ? parent.ChildList : Scene.RootList;

    /// <summary>Moves the object below another one, or to the top of its scene, keeping its pose in the world or the one relative to its parent.</summary>
    public void SetParent(SceneObject? parent, bool keepWorldPose = true)
    {
        if (parent is { IsGone: true }) parent = null;
        if (IsGone || ReferenceEquals(parent, Parent)) return;
        for (var above = parent; above is not null; above = above.Parent)
            if (ReferenceEquals(above, this)) throw new InvalidOperationException($"\"{Path}\" cannot be moved below itself");

        var (position, rotation) = (Transform.Position, Transform.Rotation);
        Siblings.Remove(this);
        Parent = parent;
        if (parent is not null) MoveToScene(parent.Scene);
        Siblings.Add(this);
        Transform.ParentChanged();
        if (keepWorldPose) Transform.SetPose(position, rotation);
        FollowParentsSwitch();
    }

    internal void MoveToScene(Scene scene)
    {
        Scene = scene;
        foreach (var child in ChildList) child.MoveToScene(scene);
    }

    /// <summary>Calls the hooks of the whole subtree before it returns.</summary>
    public void SetActive(bool active)
    {
        if (IsGone || IsActiveSelf == active) return;
        IsActiveSelf = active;
        FollowParentsSwitch();
    }

    void FollowParentsSwitch()
    {
        bool active = IsActiveSelf && (Parent is null || Parent.IsActive);
        if (active == IsActive) return;
        Spread(active);
        if (IsBeingBuilt) return;
        if (active) Activation.Wake(this);
        else Activation.Sleep(this);
    }

    void Spread(bool active)
    {
        IsActive = active;
        foreach (var child in ChildList)
            if (child.IsActiveSelf) child.Spread(active);
    }

    // ---- components

    /// <summary>Adds a component. Outside a builder it is created and enabled before this returns; <paramref name="prepare"/> runs before that.</summary>
    public T Add<T>(Action<T>? prepare = null) where T : Component, new()
    {
        var component = new T();
        Attach(component, prepare is null ? null : () => prepare(component));
        return component;
    }

    public Component Add(Type type)
    {
        var component = (Component)Activator.CreateInstance(type)!;
        Attach(component, null);
        return component;
    }

    void Attach(Component component, Action? prepare)
    {
        if (IsGone) throw new InvalidOperationException($"{component.GetType().Name} was added to a destroyed object");
        component.Object = this;
        Components.Add(component);
        prepare?.Invoke();
        if (!Templates.Defers(component)) Activation.Wake(component);
    }

    internal void Forget(Component component) => Components.Remove(component);

    /// <summary>The first component of a type or with an interface, on this object.</summary>
    public T? Get<T>() where T : class
    {
        foreach (var component in Components)
            if (component is T { } found && !component.IsGone) return found;
        return null;
    }

    public T? FindInParents<T>() where T : class
    {
        for (var at = this; at is not null; at = at.Parent)
            if (at.Get<T>() is { } found) return found;
        return null;
    }

    /// <summary>The first on this object or below it in hierarchy order, inactive objects included.</summary>
    public T? FindInChildren<T>() where T : class
    {
        if (Get<T>() is { } own) return own;
        foreach (var child in ChildList)
            if (child.FindInChildren<T>() is { } found) return found;
        return null;
    }

    public void FindInChildren<T>(List<T> into) where T : class
    {
        foreach (var component in Components)
            if (component is T found && !component.IsGone) into.Add(found);
        foreach (var child in ChildList) child.FindInChildren(into);
    }

    public SceneObject? FindChild(string name)
    {
        foreach (var child in ChildList)
            if (child.Name == name) return child;
        foreach (var child in ChildList)
            if (child.FindChild(name) is { } found) return found;
        return null;
    }

    /// <summary>
    /// Takes effect at once: removes the object from its parent, and calls the hooks of its whole subtree. Only after that does all of it compare equal to
    /// null.
    /// </summary>
    public override void Destroy()
    {
        if (IsGone || isDying) return;
        MarkDying();
        Siblings.Remove(this);

        var components = Activation.Borrow();
        Activation.CollectAll(this, components);
        foreach (var component in components) Activation.Disable(component);
        foreach (var component in components)
            if (component.IsCreated && !component.IsGone) Activation.Call(component, static c => c.Destroyed());
        foreach (var component in components) component.End();
        Activation.Return(components);
        MarkGone();
    }

    /// <summary>Without hooks, because the whole game is over.</summary>
    internal void Vanish()
    {
        IsGone = true;
        foreach (var component in Components) component.IsGone = true;
        foreach (var child in ChildList) child.Vanish();
        LetGo();
    }

    void MarkDying()
    {
        isDying = true;
        foreach (var component in Components) component.IsDying = true;
        foreach (var child in ChildList) child.MarkDying();
    }

    void MarkGone()
    {
        IsGone = true;
        IsActive = false;
        Transform.Forget();
        foreach (var child in ChildList) child.MarkGone();
        LetGo();
    }

    /// <summary>
    /// A reference to one part must not keep all others in memory. The lists are replaced, not cleared, because somebody may be iterating over them.
    /// </summary>
    void LetGo() => (Components, ChildList) = ([], []);
}
