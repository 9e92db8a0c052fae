using Kestrava.Engine.Time;

namespace Kestrava.Engine.Objects;

/// <summary>A behaviour of a scene object. All hooks are optional; the engine calls only those that a type overrides.</summary>
public abstract class Component : EngineObject
{
    bool isEnabled = true;
    CancellationTokenSource? lifetime;

    internal readonly ComponentKind Kind;
    internal bool IsCreated, IsRunning, IsDying;
    internal int FrameSlot = -1, LateFrameSlot = -1, PhysicsSlot = -1;
    internal List<Routine>? Routines;

    protected Component() => Kind = ComponentKind.Of(GetType());

    public SceneObject Object { get; internal set; } = null!;
    public Transform Transform => Object.Transform;
    public override string Name { get => Object.Name; set => Object.Name = value; }

    /// <summary>The component's own switch. It runs only while its object is active too.</summary>
    public bool IsEnabled
    {
        get => isEnabled;
        set
        {
            if (isEnabled == value) return;
            isEnabled = value;
            if (value) Activation.EnableIfDue(this);
            else Activation.Disable(this);
        }
    }

    public bool IsActiveAndEnabled => !IsGone && isEnabled && Object.IsActive;

    /// <summary>Whether <see cref="Started"/> has been called.</summary>
    public bool IsStarted { get; internal set; }

    /// <summary>Cancelled when the component is destroyed: hand it to every task that belongs to it.</summary>
    public CancellationToken Lifetime => IsGone ? new(true) : (lifetime ??= new()).Token;

    // ---- hooks, in the order in which they are called

    /// <summary>Called once, when the object becomes active for the first time. References are set, but other components may not be created yet.</summary>
    protected internal virtual void Created() { }
    protected internal virtual void Enabled() { }
    /// <summary>Called once, at the beginning of a frame, before the first physics step or frame.</summary>
    protected internal virtual void Started() { }
    protected internal virtual void PhysicsStep() { }
    protected internal virtual void Frame() { }
    protected internal virtual void LateFrame() { }
    protected internal virtual void Disabled() { }
    protected internal virtual void Destroyed() { }

    /// <summary>The application went to the background or came back.</summary>
    protected internal virtual void Paused(bool paused) { }
    protected internal virtual void Quitting() { }

    // ---- routines

    /// <summary>Runs the steps up to their first wait now, and continues after each wait. Refused while the object is inactive.</summary>
    public Routine? StartRoutine(IEnumerator<Wait> steps) => Routine.Start(this, steps);

    public void StopRoutine(Routine? routine)
    {
        if (routine != null) routine.Stop();
    }

    public void StopRoutines() => Routine.StopAll(Routines);

    public T? Get<T>() where T : class => Object.Get<T>();

    /// <summary>Removes this component alone; <c>Object.Destroy()</c> removes the whole object.</summary>
    public override void Destroy()
    {
        if (IsGone || IsDying) return;
        IsDying = true;
        Activation.Disable(this);
        if (IsCreated) Activation.Call(this, static component => component.Destroyed());
        Object.Forget(this);
        End();
    }

    internal void End()
    {
        StopRoutines();
        IsGone = true;
        lifetime?.Cancel();
    }
}
