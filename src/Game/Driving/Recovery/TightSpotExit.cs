using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;

namespace Kestrava.Game.Driving.Recovery;

/// <summary>
/// Frees a stuck car. Real bodywork bends, ours is rigid: wedged between a wall and a post, or lying on a low edge with its driven wheels in the air, a
/// car would be held for ever. Once the driver has tried forwards and backwards in vain, it slides out slowly along whatever it touches. If that does
/// not work, it is recovered.
/// </summary>
public sealed class TightSpotExit : Component
{
    const float Patience = 0.5f; // seconds of gas and of reverse before it helps
    const float Loose = 1;       // seconds without contact after which the car is free
    const float MostSliding = 2; // s
    const float Held = 0.8f, Free = 1.6f; // m from where it got stuck
    const float Sliding = 1;     // m/s
    const float Pressed = 0.15f; // of a pedal
    const float Blocked = 0.2f;  // length left of the wanted direction, below which the way is blocked
    const float Steep = 0.5f;    // horizontal part of a contact normal from which it blocks the way

    [Needed] public CarManager carManager = null!;

    readonly List<Vector3> faces = new(16); // horizontal normals of the last step's contacts
    Vector3 stuckAt;
    float forwards, backwards, slid; // seconds of gas, of reverse, and of sliding out
    float untouched; // s

    bool HasTriedBoth => forwards > Patience && backwards > Patience;

    protected override void Enabled()
    {
        carManager.carContactDetector.OnCollisionDetected += Feel;
        carManager.carContactDetector.OnCollisionStaying += Feel;
    }

    protected override void Disabled()
    {
        carManager.carContactDetector.OnCollisionDetected -= Feel;
        carManager.carContactDetector.OnCollisionStaying -= Feel;
    }

    void Feel(in Contact contact)
    {
        foreach (var point in contact.Points) faces.Add(point.Normal with { Y = 0 });
    }

    protected override void PhysicsStep()
    {
        var body = carManager.carRigidbody;
        float way = InputManager.GasInput - InputManager.BrakeInput;
        untouched = faces.Count > 0 ? 0 : untouched + Clock.FixedStep;
        bool isFree = untouched > Loose || carManager.carController.IsHeldForRace || Vector3.Distance(body.Position, stuckAt) > (HasTriedBoth ? Free : Held);
        if (isFree) Forget(body);
        else if (way > Pressed) forwards += Clock.FixedStep;
        else if (way < -Pressed) backwards += Clock.FixedStep;
        if (HasTriedBoth && MathF.Abs(way) > Pressed) SlideOut(body, body.Forward * MathF.Sign(way));
        faces.Clear();
    }

    void Forget(Rigidbody body) => (stuckAt, forwards, backwards, slid) = (body.Position, 0, 0, 0);

    void SlideOut(Rigidbody body, Vector3 wanted)
    {
        slid += Clock.FixedStep;
        if (slid > MostSliding)
        {
            carManager.PerformSnapRecovery();
            Forget(body);
            return;
        }
        var way = wanted;
        for (int pass = 0; pass < 3; pass++)
            foreach (var face in faces)
            {
                if (face.Length() < Steep) continue;
                var away = Vector3.Normalize(face);
                way -= away * MathF.Min(Vector3.Dot(way, away), 0);
            }
        way = way.Length() > Blocked ? Vector3.Normalize(way) : body.Right * (slid < MostSliding / 2 ? 1 : -1);
        body.Velocity += way * MathF.Max(Sliding - Vector3.Dot(body.Velocity, way), 0);
    }
}
