using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Interface;

/// <summary>
/// Something that moves in two dimensions. Enter or the lower button of a gamepad grabs it; then arrows and stick move only this, until the same button or the
/// back button releases it.
/// </summary>
public abstract class Grip : Control
{
    const float Rest = 0.2f; // dead zone of a stick

    public bool IsHeld { get; private set; }

    /// <param name="way">how far arrows or stick are pulled, to the right and up, 1 at most</param>
    protected abstract void Pull(Vector2 way);

    protected virtual void Taken() { }

    /// <param name="isMeant">false when the player cancelled, or something else took the focus</param>
    protected virtual void Released(bool isMeant) { }

    public void Take()
    {
        if (IsHeld || !IsUsable) return;
        Focus.Set(this);
        IsHeld = true;
        Taken();
    }

    public void LetGo(bool isMeant)
    {
        if (!IsHeld) return;
        IsHeld = false;
        Released(isMeant);
    }

    protected internal override void Act() => Take();
    protected internal override void FocusLost() => LetGo(isMeant: false);

    protected internal override void Disabled()
    {
        LetGo(isMeant: false);
        base.Disabled();
    }

    internal void Follow(bool isDone)
    {
        bool goesBack = Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East);
        if (isDone || goesBack)
        {
            LetGo(isDone);
            Focus.UseUpKey();
            return;
        }
        var keys = new Vector2(Keys(Key.Left, PadButton.Left, Key.Right, PadButton.Right), Keys(Key.Down, PadButton.Down, Key.Up, PadButton.Up));
        var stick = new Vector2(Devices.Axis(PadAxis.LeftX), Devices.Axis(PadAxis.LeftY));
        Pull(keys != Vector2.Zero ? keys : stick.Length() > Rest ? stick : Vector2.Zero);

        static float Keys(Key less, PadButton lessToo, Key more, PadButton moreToo) =>
            (Devices.IsHeld(more) || Devices.IsHeld(moreToo) ? 1 : 0) - (Devices.IsHeld(less) || Devices.IsHeld(lessToo) ? 1 : 0);
    }
}

/// <summary>Lets keys and gamepad drag what was made for touch: all other components on the element receive the events of an ordinary pointer.</summary>
public sealed class FingerGrip : Grip
{
    const float Slowest = 50, Fastest = 420, Haste = 450; // units per second, and their increase per second

    static FingerGrip? held;
    readonly PointerEvent finger = new() { Pointer = PointerEvent.Keys };
    float speed;

    /// <summary>Where the virtual finger touches, 0 to 1 from the lower left corner of the element. If null, in its middle.</summary>
    public Func<Vector2>? BeginsAt;

    /// <summary>The virtual finger never leaves the element.</summary>
    public bool StaysInside;

    /// <summary>The position of the virtual finger in pixels, while there is one.</summary>
    internal static Vector2? Finger => held != null && held.IsHeld ? held.finger.Position : null;

    protected override void Taken()
    {
        held = this;
        speed = Slowest;
        finger.Position = Area.ScreenPoint(BeginsAt?.Invoke() ?? new(0.5f));
        Pointers.PutDown(finger, Object);
    }

    protected override void Pull(Vector2 way)
    {
        speed = way == Vector2.Zero ? Slowest : MathF.Min(Fastest, speed + Haste * Clock.UnscaledFrameTime);
        var to = finger.Position + way * new Vector2(1, -1) * speed * Display.Scale * Clock.UnscaledFrameTime;
        var (low, high) = StaysInside ? (Area.ScreenPoint(At.TopLeft), Area.ScreenPoint(At.BottomRight)) : (Vector2.Zero, Display.Size);
        Pointers.MoveTo(finger, Vector2.Clamp(to, low, high));
    }

    protected override void Released(bool isMeant) => Pointers.LiftUp(finger);
}
