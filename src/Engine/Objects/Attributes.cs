namespace Kestrava.Engine.Objects;

/// <summary>Lower numbers run first, in every phase of a frame. Without it a component has 0.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class ExecutionOrderAttribute(int order) : Attribute
{
    public int Order { get; } = order;
}

/// <summary>A reference that the template must set. Building one that left it empty is an error that names the field.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class NeededAttribute : Attribute;
