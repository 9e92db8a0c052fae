/*
 * Runs the active mode in the one engine phase it names, or through ManualUpdate, and writes the
 * resulting pose to this transform and the camera. Step asks the mode for a state, blends it while
 * a transition runs and keeps the result in baseState; Apply then adds the shakes on the way out.
 * Nothing is stepped until SetMode has accepted a mode. World shifts move the stored positions
 * too, as these outlive a frame.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Cameras;

/// <summary>
/// The one camera through which the world is seen. It hosts one mode at a time, asks it for its pose, blends when the mode changes, and adds the
/// short shakes of a drive.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed class UnifiedCameraSystem : Component, IWorldShiftListener
{
    [Needed] public Camera cam = null!;
    public float defaultTransitionTime = 0.3f;    // s
    public CameraVolumeEffects? volumeEffects;

    /// <summary>Only <see cref="ManualUpdate"/> updates the camera: the drone calls it while the game's time stands still.</summary>
    public bool useManualUpdate;

    public readonly CameraShake crashShake = new(new(0.07f, 0.05f, 0.04f), new(1.4f, 1.6f, 1.0f), strength: 1.2f, decay: 1.8f, frequency: 15);
    public readonly CameraShake bumpShake = new(new(0.03f, 0.02f, 0.01f), new(0.5f, 0.6f, 0.3f), strength: 0.8f, decay: 8, frequency: 28);

    CameraState baseState;            // of the last step, without the shakes
    CameraState transitionStartBaseState;
    float transitionProgress, transitionDuration;

    public static UnifiedCameraSystem? Instance => Only<UnifiedCameraSystem>.Living;
    public ICameraMode? activeMode { get; private set; }
    public bool IsTransitioning { get; private set; }
    public ICameraMode? GetActiveMode() => activeMode;

    protected override void Created()
    {
        References.SetCameraTransform(cam.Transform);
        baseState = new(Transform.Position, Transform.Rotation, cam.FieldOfView);
        // The seeds vary with the Id, and the 10.5 added below keeps the two shakes from sharing
        // theirs.
        var seed = new Vector3(0.0137f, 0.0199f, 0.0313f) * Id + new Vector3(1.11f, 2.22f, 3.33f);
        crashShake.Seed(seed.X, seed.Y, seed.Z);
        bumpShake.Seed(seed.X + 10.5f, seed.Y + 10.5f, seed.Z + 10.5f);
    }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    protected override void PhysicsStep() => StepIn(CameraUpdatePhase.FixedUpdate);
    protected override void Frame() => StepIn(CameraUpdatePhase.Update);
    protected override void LateFrame() => StepIn(CameraUpdatePhase.LateUpdate);

    void StepIn(CameraUpdatePhase phase)
    {
        if (!useManualUpdate && Alive.IsAlive(activeMode) && activeMode.UpdatePhase == phase) Step(Clock.FrameTime);
    }

    /// <summary>
    /// Steps the mode whatever its phase. With useManualUpdate off, the regular step runs as well
    /// and the mode advances by both.
    /// </summary>
    public void ManualUpdate(float deltaTime)
    {
        if (Alive.IsAlive(activeMode)) Step(deltaTime);
    }

    public void SetManualUpdateMode(bool enabled) => useManualUpdate = enabled;

    void Step(float deltaTime)
    {
        var desired = activeMode!.GetDesiredState(deltaTime);
        baseState = IsTransitioning ? Blend(desired, deltaTime) : desired;
        Apply(deltaTime);
    }

    CameraState Blend(in CameraState desired, float deltaTime)
    {
        transitionProgress += deltaTime;
        float t = Maths.Clamp01(transitionProgress / transitionDuration);
        // Reaching the duration ends the blend in the same step, with t at 1, so the next step can
        // use the mode's state directly without a jump. With 0.3 s, a progress of 0.15 s gives t =
        // 0.5. SetMode starts a blend only with a duration above zero, which keeps the division
        // valid.
        IsTransitioning = transitionProgress < transitionDuration;
        return CameraState.Lerp(transitionStartBaseState, desired, Maths.SmoothStep(t));
    }

    void Apply(float deltaTime)
    {
        // The shakes change a copy; in baseState they would leak into the start of the next
        // transition. Both take the unshaken rotation, so neither is turned by the other.
        var state = baseState;
        crashShake.Apply(ref state, baseState.rotation, deltaTime);
        bumpShake.Apply(ref state, baseState.rotation, deltaTime);
        if (volumeEffects != null) volumeEffects.Tick(deltaTime);
        Transform.SetPose(state.position, state.rotation);
        cam.FieldOfView = state.fieldOfView;
    }

    /// <summary>Changes the camera mode. A time of 0 switches at once, a negative one uses the default transition.</summary>
    public void SetMode(ICameraMode? newMode, float transitionTime = -1)
    {
        if (!Alive.IsAlive(newMode))
        {
            Engine.Log.Warn("[UnifiedCamera] Attempted to set null camera mode.");
            return;
        }
        // The old mode leaves before the new one enters, even if both are the same object.
        if (Alive.IsAlive(activeMode)) activeMode!.OnExit();
        activeMode = newMode;
        newMode.OnEnter();
        ResetEffectsOnModeChange();

        if (transitionTime < 0) transitionTime = defaultTransitionTime;
        IsTransitioning = transitionTime > 0;
        // baseState is the last pose without shakes, also in the middle of a blend, so an
        // interrupted transition goes on from where it was.
        if (IsTransitioning)
        {
            (transitionStartBaseState, transitionProgress, transitionDuration) = (baseState, 0, transitionTime);
            return;
        }
        // A step of zero time applies the new pose now rather than at the mode's next phase.
        baseState = newMode.GetDesiredState(0);
        Apply(0);
    }

    // ---- effects

    public void ResetEffectsOnModeChange()
    {
        crashShake.Reset();
        bumpShake.Reset();
        if (volumeEffects != null) volumeEffects.ResetAll();
    }

    public void AddCrashShake(float intensity01) => crashShake.Add(intensity01);
    public void AddBumpShake(float intensity01) => bumpShake.Add(intensity01);

    public void AddCrashVolumeEffect(float intensity01)
    {
        if (volumeEffects != null) volumeEffects.TriggerCrash(intensity01);
    }

    public void SetNitroEffect(bool isActive)
    {
        if (volumeEffects != null) volumeEffects.SetNitroActive(isActive);
    }

    public void OnWorldShifted(Vector3 delta)
    {
        baseState.position -= delta;
        // Without this, a running blend would start from a point that is off by the whole shift.
        transitionStartBaseState.position -= delta;
        Transform.Position -= delta;
    }
}
