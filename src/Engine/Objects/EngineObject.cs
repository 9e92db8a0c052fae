namespace Kestrava.Engine.Objects;

/// <summary>
/// What can be destroyed. From that moment it compares equal to null, while the C# reference lives on: a long flow tests this after each wait.
/// <c>?.</c>, <c>??</c> and <c>is null</c> bypass the comparison, so they are refused on these types.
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
