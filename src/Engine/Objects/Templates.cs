namespace Kestrava.Engine.Objects;

/// <summary>
/// A template is a function that builds an object and sets its references. Inside it no hook runs, so references can be set in any order;
/// when the outermost builder returns, needed references are checked, then every Created runs, then every Enabled.
/// </summary>
public static class Templates
{
    static readonly List<SceneObject> built = [];
    static readonly List<Component> extras = []; // added to objects that existed before
    static int depth;

    public static SceneObject Build(Func<SceneObject> build)
    {
        SceneObject? result = null;
        Build(() => { result = build(); });
        return result!;
    }

    public static void Build(Action build)
    {
        depth++;
        try
        {
            build();
            if (depth == 1) CheckNeeded();
        }
        catch
        {
            if (--depth == 0) Abandon();
            throw;
        }
        if (--depth == 0) Wake();
    }

    internal static bool IsBuilding(SceneObject sceneObject) => sceneObject.IsBeingBuilt;

    internal static void Register(SceneObject sceneObject)
    {
        if (depth == 0) return;
        sceneObject.IsBeingBuilt = true;
        built.Add(sceneObject);
    }

    /// <summary>True when the component must wait for the end of the building.</summary>
    internal static bool Defers(Component component)
    {
        if (depth == 0) return false;
        if (!component.Object.IsBeingBuilt) extras.Add(component);
        return true;
    }

    static void CheckNeeded()
    {
        foreach (var sceneObject in built)
            foreach (var component in sceneObject.Components) Check(component);
        foreach (var component in extras) Check(component);

        static void Check(Component component)
        {
            if (!component.IsGone && component.Kind.FindMissing(component) is { } missing)
                throw new InvalidOperationException($"{component.GetType().Name}.{missing} was not set on \"{component.Object.Path}\"");
        }
    }

    static void Wake()
    {
        var components = Activation.Borrow();
        foreach (var top in built)
            if (!top.IsGone && (top.Parent is not { IsBeingBuilt: true })) Activation.CollectAll(top, components);
        components.AddRange(extras);
        foreach (var sceneObject in built) sceneObject.IsBeingBuilt = false;
        built.Clear();
        extras.Clear();
        Activation.Wake(components);
        Activation.Return(components);
    }

    static void Abandon()
    {
        var failed = built.ToArray();
        built.Clear();
        extras.Clear();
        foreach (var sceneObject in failed) sceneObject.Destroy();
    }
}
