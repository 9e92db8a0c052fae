namespace Kestrava.Engine.Objects;

/// <summary>
/// There is one of these in the game at a time, and <see cref="Only{T}"/> knows it from just before its Created until after its Destroyed. A second
/// one destroys its object before it begins; with <paramref name="newestStays"/> it takes the older one's place instead.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OnlyOneAttribute(bool newestStays = false) : Attribute
{
    public bool NewestStays { get; } = newestStays;
}

/// <summary>The living one of a type marked with <see cref="OnlyOneAttribute"/>, or truly null, so <c>?.</c> may follow.</summary>
public static class Only<T> where T : Component
{
    static readonly Throne throne = ComponentKind.Of(typeof(T)).Throne ?? throw new InvalidOperationException($"{typeof(T).Name} is not marked as the only one");

    public static T? Living => throne.Holder as T;
}

/// <summary>The place that only one component of a type can have.</summary>
sealed class Throne(bool newestStays)
{
    Component? holder;

    public Component? Holder => holder is { IsGone: false } ? holder : null;

    /// <summary>False for a second one, which goes.</summary>
    public bool Admits(Component component)
    {
        if (Holder is { } other && !ReferenceEquals(other, component) && !newestStays)
        {
            component.Object.Destroy();
            return false;
        }
        holder = component;
        return true;
    }

    public void Clear() => holder = null;
}
