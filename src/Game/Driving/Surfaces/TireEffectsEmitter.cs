/*
 * Measures on every physics step how a wheel slides and how hard it presses, and turns that into
 * marks and smoke. PhysicsStep finds the ground's tag and hands slip, load and contact to the
 * SkidmarkManager under this wheel's own id; for a rear wheel it also sets the particle system
 * through Smoke. A wheel in the air, or a disabled component, ends both effects. Started must have
 * run first, because it fetches the wheel and builds the smoke.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;
using Kestrava.Game.World;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>Leaves skid marks under a wheel, and smoke behind a rear wheel, depending on the ground.</summary>
[ExecutionOrder(110)]
public sealed class TireEffectsEmitter : Component, IWorldShiftListener
{
    const float SmokeReachSquared = 2000, HalfSmokeFromSquared = 1500; // m² from the camera
    const float LeastRate = 10; // particles a second
    const float ShortestLifetime = 0.15f; // s
    const float HoldingSpeed = 0.4f; // m/s between tyre and ground; below, the tyre holds the car and does not slide
    const float BurningSpeed = 9; // m/s; a tyre that slides more slowly stays cooler and smokes thinner
    const float Cover = 0.42f; // opacity of one puff; low, because many puffs overlap

    static int _nextEmitterId;

    public bool isRearWheel;
    public bool enableSkidmarks = true, useWheelWidth = true;
    public float skidmarkWidth = 0.35f; // m, unless the wheel's own counts
    public Curve smokeEmissionCurve = new(new(0, 0), new(0.2f, 20), new(0.6f, 60), new(1, 90)); // particles a second over response
    public Curve smokeSizeCurve = new(new(0, 0.4f), new(40, 1.1f), new(120, 1.4f)); // m over km/h

    /// <summary>
    /// Separates the wheels in the manager's dictionary; two emitters with one id would be joined
    /// into a single strip.
    /// </summary>
    readonly int _emitterId = _nextEmitterId++;
    Wheel wheel = null!;
    SkidmarkManager? manager;
    ParticleSystem? smoke;
    float _actualWidth, _smokeBaseLifetime = 1;

    protected override void Started()
    {
        wheel = Get<Wheel>()!;
        manager = SkidmarkManager.Instance;
        _actualWidth = useWheelWidth ? wheel.Width : skidmarkWidth;
        if (isRearWheel && manager != null && manager.smokePrefab is { } build) PrepareSmoke(build(Object));
    }

    void PrepareSmoke(ParticleSystem built)
    {
        smoke = built;
        smoke.Transform.LocalPosition = new(0, -wheel.Radius, 0);
        // The middle of the built lifetime range is kept because Smoke overwrites ParticleLifetime
        // on each step; scaling that value again would let the factors pile up.
        float lifetime = (smoke.ParticleLifetime.Low + smoke.ParticleLifetime.High) / 2;
        if (lifetime > 0) _smokeBaseLifetime = lifetime;
        smoke.Stop();
        if (!smoke.InLocalSpace) WorldOriginManager.Subscribe(this);
    }

    protected override void Destroyed() => WorldOriginManager.Unsubscribe(this);

    protected override void Disabled() => StopAll();

    /// <summary>Smoke in the air has to move with the world, otherwise it would be left behind.</summary>
    public void OnWorldShifted(Vector3 delta)
    {
        if (smoke != null) smoke.Shift(delta);
    }

    protected override void PhysicsStep()
    {
        if (manager == null) manager = SkidmarkManager.Instance;
        if (manager == null) return;
        if (!wheel.IsGrounded)
        {
            // Ends the strip, so that the mark after a short hop is not joined to the one before
            // it.
            StopAll();
            return;
        }
        // Load is the share of the greatest spring force, from 0 to 1; a spring without force
        // counts as 0 instead of dividing by zero.
        float slip = Slip(), load = wheel.SpringMaxForce > 0 ? Maths.Clamp01(wheel.SpringForce / wheel.SpringMaxForce) : 0;
        string tag = SurfaceTagResolver.ResolveTag(wheel, GroundTags.Untagged);
        if (enableSkidmarks) manager.AddSkidmark(_emitterId, tag, wheel.HitPoint, wheel.HitNormal, slip, load, _actualWidth);
        if (isRearWheel) Smoke(slip, load, manager.GetSurfaceType(tag));
    }

    /// <summary>
    /// Tread speed minus road speed, combined with the sideways speed. At 100 rad/s, a radius of
    /// 0.3 m, 26 m/s forward and 3 m/s sideways it is the length of (4, 3), so 5 m/s.
    /// </summary>
    float SlidingSpeed() => new Vector2(wheel.AngularVelocity * wheel.Radius - wheel.Forward.Speed, wheel.Side.Speed).Length();

    float Slip() => SlidingSpeed() < HoldingSpeed ? 0 : new Vector2(wheel.Forward.Slip, wheel.Side.Slip).Length();

    void StopAll()
    {
        if (enableSkidmarks && manager != null) manager.StopSkidding(_emitterId);
        StopSmoke();
    }

    void StopSmoke()
    {
        if (smoke != null && smoke.IsPlaying) smoke.Stop();
    }

    void Smoke(float slip, float load, SkidmarkManager.SurfaceType ground)
    {
        var eye = References.cameraTransform;
        if (smoke == null || eye == null) return;
        float far = Vector3.DistanceSquared(eye.Position, Transform.Position);
        // The threshold needs its own test: a response of 0 would still smoke at LeastRate.
        if (!ground.emitSmoke || ground.GetSmokeInput(slip, load) < ground.smokeThreshold || far > SmokeReachSquared)
        {
            StopSmoke();
            return;
        }
        if (!smoke.IsPlaying) smoke.Play();
        // Beyond about 39 m both rate and lifetime are halved, which leaves roughly a quarter of
        // the particles in the air; beyond about 45 m there are none.
        float response = ground.EvaluateSmokeResponse(slip, load), half = far > HalfSmokeFromSquared ? 0.5f : 1;
        // The least rate applies before the factors, so distant rock can go down to 10 * 0.7 * 0.5
        // = 3.5. The shortest lifetime applies last and holds in every case.
        smoke.Rate = MathF.Max(smokeEmissionCurve.Evaluate(response), LeastRate) * ground.smokeEmissionMultiplier * half;
        smoke.ParticleLifetime = MathF.Max(_smokeBaseLifetime * ground.smokeLifetimeMultiplier * (response > 0.8f ? 0.9f : 1) * half, ShortestLifetime);
        float size = smokeSizeCurve.Evaluate(wheel.Body.Velocity.Length() * UnitSettingsUtility.MsToKph);
        smoke.Size = new(0.8f * size, 1.2f * size);
        smoke.VerticalForce = -0.05f * response;
        smoke.Speed = 0.8f + 1.4f * response;
        // The first factor rises from 0.7 at a response of 0.2 to 1 at 0.7; the second is 0.5 for
        // a tyre that slides at 4.5 m/s.
        float thickness = (0.7f + 0.3f * Maths.Clamp01((response - 0.2f) * 2)) * Maths.Clamp01(SlidingSpeed() / BurningSpeed);
        Colour(smoke.ColorOverLifetime, ground.smokeColor, Cover * thickness * ground.smokeColor.W);
    }

    /// <summary>
    /// Needs at least two colour keys and two alpha keys. Only the second alpha key is set, so the
    /// others keep the fade the smoke was built with.
    /// </summary>
    static void Colour(Gradient gradient, Vector4 color, float alpha)
    {
        gradient.Colors[0].Color = gradient.Colors[1].Color = new(color.X, color.Y, color.Z);
        gradient.Alphas[1].Alpha = alpha;
    }
}
