namespace Kestrava.Engine.Objects;

/// <summary>
/// Something that can be destroyed. From that moment it compares equal to null, although the C# reference still exists: code that waits must check this after
/// each wait. <c>?.</c>, <c>??</c> and <c>is null</c> bypass this comparison, so they are forbidden on these types.
/// </summary>
public abstract class EngineObject
{
    static int lastId;

    public int Id { get; } = Interlocked.Increment(ref lastId);
    public virtual string Name { get; set; } = "";

    internal bool IsGone;

    public abstract void Destroy();

    public static bool operator ==(EngineObject? a, EngineObject? b) => (object?)a == b || IsNothing(a) && IsNothing(b);
    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);
    static bool IsNothing(object? thing) => thing is not EngineObject { IsGone: false };

    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => Id;
    public override string ToString() => $"{GetType().Name} \"{Name}\"";
}

public static class Alive
{
    /// <summary>The test for null behind an interface or a type parameter, where <c>==</c> compares references only.</summary>
    public static bool IsAlive([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] object? thing) =>
        thing is EngineObject it ? !it.IsGone : thing is not null;
}
