using System.Reflection;

namespace Kestrava.Engine.Objects;

/// <summary>What the engine needs to know of a component's type, read once: its order, the hooks that it really has, its needed references.</summary>
sealed class ComponentKind
{
    static readonly Dictionary<Type, ComponentKind> known = [];

    public readonly int Order;
    public readonly bool StepsPhysics, HasFrame, HasLateFrame;
    readonly List<MemberInfo> needed = [];

    /// <summary>For types of which there can be only one.</summary>
    public readonly Throne? Throne;

    public static ComponentKind Of(Type type)
    {
        lock (known) return known.TryGetValue(type, out var kind) ? kind : known[type] = new(type);
    }

    public static void ForgetLiving()
    {
        lock (known)
            foreach (var kind in known.Values) kind.Throne?.Clear();
    }

    ComponentKind(Type type)
    {
        Order = type.GetCustomAttribute<ExecutionOrderAttribute>(inherit: true)?.Order ?? 0;
        Throne = type.GetCustomAttribute<OnlyOneAttribute>() is { } rule ? new(rule) : null;
        StepsPhysics = Overrides(type, nameof(Component.PhysicsStep));
        HasFrame = Overrides(type, nameof(Component.Frame));
        HasLateFrame = Overrides(type, nameof(Component.LateFrame));
        for (var t = type; t != typeof(Component) && t != null; t = t.BaseType)
            needed.AddRange(t.GetMembers(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
                .Where(member => member.IsDefined(typeof(NeededAttribute))));
    }

    static bool Overrides(Type type, string hook) =>
        type.GetMethod(hook, BindingFlags.Instance | BindingFlags.NonPublic | BindingFlags.Public, [])!.DeclaringType != typeof(Component);

    /// <summary>The first needed reference that is empty, or null.</summary>
    public string? FindMissing(Component component)
    {
        foreach (var member in needed)
            if (!Alive.IsAlive(member is FieldInfo field ? field.GetValue(component) : ((PropertyInfo)member).GetValue(component)))
                return member.Name;
        return null;
    }
}
