using System.Numerics;

namespace Kestrava.Engine.Physics;

public record struct ContactPoint(Vector3 Point, Vector3 Normal);

/// <summary>Two colliders that touch, told from the side of <see cref="Own"/>.</summary>
public readonly ref struct Contact
{
    public required Collider Own { get; init; }
    public required Collider Other { get; init; }
    /// <summary>Normals point from the other towards the own collider.</summary>
    public required ReadOnlySpan<ContactPoint> Points { get; init; }
    /// <summary>Metres per second of the own body as seen from the other, before they met.</summary>
    public required Vector3 RelativeVelocity { get; init; }
}

/// <summary>Components with this interface hear of contacts, on the collider's object and on its body's object.</summary>
public interface IContactListener
{
    void ContactEntered(in Contact contact) { }
    void ContactStayed(in Contact contact) { }
    void ContactExited(Collider own, Collider other) { }
}

/// <summary>The same for triggers; staying is told on every physics step, also for sleeping bodies.</summary>
public interface ITriggerListener
{
    void TriggerEntered(Collider own, Collider other) { }
    void TriggerStayed(Collider own, Collider other) { }
    void TriggerExited(Collider own, Collider other) { }
}
