using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>The contact is only valid during the call: copy what you need.</summary>
public delegate void CarContactHandler(in Contact contact);

/// <summary>Sits on the car's body and reports its contacts and triggers to the car's other components.</summary>
public sealed class CarContactDetector : Component, IContactListener, ITriggerListener
{
    public event CarContactHandler? OnCollisionDetected, OnCollisionStaying;
    public event Action<Collider>? OnCollisionExited;
    public event Action<Collider>? OnTriggerDetected, OnTriggerStaying, OnTriggerExited; // with the other collider

    void IContactListener.ContactEntered(in Contact contact) => OnCollisionDetected?.Invoke(contact);
    void IContactListener.ContactStayed(in Contact contact) => OnCollisionStaying?.Invoke(contact);
    void IContactListener.ContactExited(Collider own, Collider other) => OnCollisionExited?.Invoke(other);
    void ITriggerListener.TriggerEntered(Collider own, Collider other) => OnTriggerDetected?.Invoke(other);
    void ITriggerListener.TriggerStayed(Collider own, Collider other) => OnTriggerStaying?.Invoke(other);
    void ITriggerListener.TriggerExited(Collider own, Collider other) => OnTriggerExited?.Invoke(other);
}
