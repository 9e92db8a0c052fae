using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;

namespace Kestrava.Game.Driving.Recovery;

/// <summary>
/// Real bodywork gives way, ours is rigid: pressed in between a wall and a post, or lying on a low edge with its driven wheels in the air, a car would be
/// held for ever. Once its driver has tried forwards and backwards in vain, it slides out slowly, along whatever it touches; and where nothing leads out, it
/// is set down beside.
/// </summary>
public sealed class TightSpotExit : Component
{
    const float Patience = 0.5f; // s of gas, and as much of reverse
    const float Loose = 1;       // s without touching anything
    const float MostSliding = 2; // s
    const float Held = 0.8f, Free = 1.6f; // m from where it got stuck
    const float Sliding = 1;     // m/s
    const float Pressed = 0.15f; // of a pedal
    const float Blocked = 0.2f;  // what is left of a direction that leads into something
    const float Steep = 0.5f;    // how much a face looks to the side that is in the way

    [Needed] public CarManager carManager = null!;

    readonly List<Vector3> faces = new(16); // of what it touched in the last step, flat, away from it
    Vector3 stuckAt;
    float forwards, backwards, slid; // s in vain: the driver by gas and by reverse, and this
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
