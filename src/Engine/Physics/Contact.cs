using System.Numerics;

namespace Kestrava.Engine.Physics;

public record struct ContactPoint(Vector3 Point, Vector3 Normal);

/// <summary>Two colliders that touch, as seen from <see cref="Own"/>.</summary>
public readonly ref struct Contact
{
    public required Collider Own { get; init; }
    public required Collider Other { get; init; }
    /// <summary>Normals point from the other towards the own collider.</summary>
    public required ReadOnlySpan<ContactPoint> Points { get; init; }
    /// <summary>Metres per second of the own body relative to the other one, before they touched.</summary>
    public required Vector3 RelativeVelocity { get; init; }
}

/// <summary>Components with this interface are told about contacts, on the collider's object and on its body's object.</summary>
public interface IContactListener
{
    void ContactEntered(in Contact contact) { }
    void ContactStayed(in Contact contact) { }
    void ContactExited(Collider own, Collider other) { }
}

/// <summary>The same for triggers. Staying is reported in every physics step, also for sleeping bodies.</summary>
public interface ITriggerListener
{
    void TriggerEntered(Collider own, Collider other) { }
    void TriggerStayed(Collider own, Collider other) { }
    void TriggerExited(Collider own, Collider other) { }
}
