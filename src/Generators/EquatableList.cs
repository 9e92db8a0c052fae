namespace Kestrava.Generators;

/// <summary>A list that equals another one with the same content.</summary>
sealed class EquatableList<T>(IReadOnlyList<T> items) : IEquatable<EquatableList<T>>
{
    public IReadOnlyList<T> Items => items;

    public bool Equals(EquatableList<T>? other) => other is not null && items.SequenceEqual(other.Items);
    public override bool Equals(object? other) => Equals(other as EquatableList<T>);
    public override int GetHashCode() => items.Count;
}
