using System.Globalization;

namespace Kestrava.Engine.Objects;

/// <summary>What happens to a second instance of a type that allows only one. It happens before the second one's Created.</summary>
public enum Second
{
    /// <summary>It is destroyed with its whole object.</summary>
    Goes,

    /// <summary>It is destroyed; its object stays, with all else that is on it.</summary>
    GoesAlone,

    /// <summary>It stays where it is, switched off.</summary>
    Rests,

    /// <summary>It replaces the older one, which keeps running.</summary>
    TakesOver,
}

/// <summary>Allows only one instance in the game at a time. <see cref="Only{T}"/> returns it, from just before its Created until after its Destroyed.</summary>
/// <param name="warning">logged when there is a second one, whose name replaces {0}</param>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OnlyOneAttribute(Second second = Second.Goes, string? warning = null) : Attribute
{
    public Second Second { get; } = second;
    public string? Warning { get; } = warning;
}

/// <summary>The current instance of a type marked with <see cref="OnlyOneAttribute"/>, or a real null, so <c>?.</c> works.</summary>
public static class Only<T> where T : Component
{
    static readonly Throne throne = ComponentKind.Of(typeof(T)).Throne
        ?? throw new InvalidOperationException($"{typeof(T).Name} is not marked as the only one");

    public static T? Living => throne.Holder as T;
}

/// <summary>The place that only one component of a type can have.</summary>
sealed class Throne(OnlyOneAttribute rule)
{
    Component? holder;

    public Component? Holder => holder is { IsGone: false } ? holder : null;

    /// <summary>False for a second instance that must not start.</summary>
    public bool Admits(Component component)
    {
        if (Holder is { } other && !ReferenceEquals(other, component))
        {
            if (rule.Warning is { } warning) Log.Warn(string.Format(CultureInfo.InvariantCulture, warning, component.Name));
            if (rule.Second != Second.TakesOver)
            {
                SendAway(component);
                return false;
            }
        }
        holder = component;
        return true;
    }

    void SendAway(Component component)
    {
        if (rule.Second == Second.Goes) component.Object.Destroy();
        else if (rule.Second == Second.GoesAlone) component.Destroy();
        else component.IsEnabled = false;
    }

    public void Clear() => holder = null;
}
