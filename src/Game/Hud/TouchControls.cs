/*
 * Builds the on-screen controls for driving and for walking and turns finger events into input.
 * Pads raise Pressed with a depth from 0 to 1; Feed passes it on as an axis or button of
 * VirtualControls, while Tell turns it into down and up calls on InputManager. The wheel and the
 * sticks write their axes themselves. Buttons, wheel and stick for steering are all built at once,
 * then handed to InputManager, which is told the current control method last.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>Pedals and steering for touch screens. The steering method is chosen in the settings.</summary>
public static class TouchControls
{
    /// <returns>the nitro button, which not every car needs</returns>
    public static TouchPad New(Area screen)
    {
        var hands = screen.Child("Hands").Fill(Surfaces.Margin, 0, Surfaces.Margin, Surfaces.Margin);
        AddSteering(hands);
        var gas = Pad(hands, At.BottomRight, Icons.Throttle, 96, 158, 0, 0);
        gas.IsGasPedal = true;
        gas.Feed("Gas", isAxis: true);
        // The x offset of 110 clears the gas pedal, which is 96 wide and starts at 0, so 14 remain
        // between the two.
        Pad(hands, At.BottomRight, Icons.Brake, 98, 110, 110, 0).Feed("Brake", isAxis: true);
        Tell(Pad(hands, At.BottomRight, Icons.Handbrake, 62, 62, 128, 124), static hands => hands.OnHandbrakeDown(), static hands => hands.OnHandbrakeUp());
        var nitro = Pad(hands, At.BottomRight, Icons.Nitro, 70, 70, 13, 172);
        Tell(nitro, static hands => hands.OnNitroDown(), static hands => hands.OnNitroUp());
        return nitro;
    }

    static void AddSteering(Area hands)
    {
        var buttons = hands.Child("Buttons").Fill();
        Pad(buttons, At.BottomLeft, Icons.Back, 122, 122, 0, 0).Feed("Left");
        Pad(buttons, At.BottomLeft, Icons.Next, 122, 122, 140, 0).Feed("Right");
        var wheel = hands.Child<TouchWheel>("Wheel");
        wheel.Area.Hang(At.BottomLeft, TouchWheel.Size, TouchWheel.Size);
        var stick = hands.Child<Joystick>("Stick");
        stick.Area.Hang(At.BottomLeft, Joystick.Size, Joystick.Size);
        stick.Moved += pulled => VirtualControls.SetAxis("Horizontal", stick, pulled.X);
        var input = InputManager.Instance;
        if (input == null) return;
        // The array must be filled before SetControlMethod is called below. Without an
        // InputManager the method has already returned, with all three variants built and no
        // method applied.
        input.controlMethodUIs = [buttons.Object, wheel.Object, stick.Object, null]; // steering by tilting needs no controls
        InputManager.SetControlMethod(input.CurrentControlMethod);
    }

    static TouchPad Pad(Area hands, Vector2 corner, Icon icon, float width, float height, float x, float y)
    {
        // Equal sides give a circle, others a rounded box: 122 by 122 gets radius 61, the gas
        // pedal with 96 by 158 gets 20.
        var pad = hands.Child<TouchPad>(icon.ToString(), pad => (pad.Icon, pad.Radius) = (icon, width == height ? width / 2 : 20));
        pad.Area.Hang(corner, width, height, x, y);
        return pad;
    }

    /// <summary>Connects a pad to a virtual control.</summary>
    internal static void Feed(this TouchPad pad, string control, bool isAxis = false) => pad.Pressed += depth =>
    {
        if (isAxis) VirtualControls.SetAxis(control, pad, depth);
        else VirtualControls.SetButton(control, pad, depth > 0);
    };

    /// <summary>
    /// The manager is looked up at each change of depth, so a pad may outlive it; without one, the
    /// press is dropped. A pad that is not a gas pedal only reports 1 and 0, hence one down and one
    /// up per press. A progressive pedal would repeat the down call while the finger moves.
    /// </summary>
    static void Tell(TouchPad pad, Action<InputManager> pressed, Action<InputManager> released) => pad.Pressed += depth =>
    {
        if (InputManager.Instance != null) (depth > 0 ? pressed : released)(InputManager.Instance);
    };
}

/// <summary>A joystick and a jump button, for touch players on foot.</summary>
public static class WalkersControls
{
    public static void New(Area screen)
    {
        var stick = screen.Joystick();
        stick.Moved += pulled =>
        {
            VirtualControls.SetAxis("Horizontal", stick, pulled.X);
            VirtualControls.SetAxis("Vertical", stick, pulled.Y);
        };
        var jump = screen.Child<TouchPad>("Jump", pad => (pad.Icon, pad.Radius) = (Icons.Up, 55));
        // Radius 55 is half of 110, which makes the button round. It hangs its own height above
        // the margin.
        jump.Area.Hang(At.BottomRight, 110, 110, Surfaces.Margin, 110 + Surfaces.Margin);
        jump.Feed("Jump");
    }
}

/// <summary>A steering wheel for one finger. It springs back when released.</summary>
public sealed class TouchWheel : Graphic, IPointerDown, IPointerUp, IPointerDrag
{
    public const float Size = 190;
    const float MostTurn = 130, SpringsBack = 500; // degrees; degrees a second

    /// <summary>
    /// Degrees, positive to the right. heldAt is the finger's angle minus the turn at the moment of
    /// touch.
    /// </summary>
    float turn, heldAt;
    bool isHeld;

    public TouchWheel() => CatchesTouches = true;

    protected override void Disabled()
    {
        isHeld = false;
        Turn(0); // otherwise the car would keep turning
    }

    /// <summary>
    /// X comes before Y in Atan2, so 0 is straight above the hub and a finger to the right of it is
    /// at 90.
    /// </summary>
    float AngleOf(PointerEvent e)
    {
        var at = Area.PartAt(e.Position) - new Vector2(0.5f);
        return MathF.Atan2(at.X, at.Y) * Maths.Degrees;
    }

    /// <summary>
    /// Keeping the difference prevents a jump on touch: a finger landing at 30 on a straight wheel
    /// turns it by 0, and by 20 once it reaches 50.
    /// </summary>
    public void PointerDown(PointerEvent e) => (isHeld, heldAt) = (true, AngleOf(e) - turn);
    public void PointerUp(PointerEvent e) => isHeld = false;
    public void DragBegan(PointerEvent e) { }
    public void DragEnded(PointerEvent e) { }
    /// <summary>
    /// DeltaAngle takes the short way across the seam at 180. With turn 100 and heldAt 75, a finger
    /// going from 175 to -175 asks for -250, which is 10 further, so the wheel goes to 110 and does
    /// not whirl back.
    /// </summary>
    public void Dragged(PointerEvent e) => Turn(turn + Maths.DeltaAngle(turn, AngleOf(e) - heldAt));

    protected override void Frame()
    {
        // From full lock the way back takes 130 / 500 = 0.26 seconds. At 0 the axis is no longer
        // written.
        if (!isHeld && turn != 0) Turn(Maths.MoveTowards(turn, 0, SpringsBack * Clock.FrameTime));
    }

    /// <summary>
    /// All changes of the turn go through here, so wheel and axis agree. The axis stays within -1
    /// to 1; 65 degrees give 0.5.
    /// </summary>
    void Turn(float degrees)
    {
        turn = Math.Clamp(degrees, -MostTurn, MostTurn);
        VirtualControls.SetAxis("Horizontal", this, turn / MostTurn);
    }

    /// <summary>
    /// Half the width serves as the centre in both directions, so the area must stay square.
    /// </summary>
    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2;
        pen.Canvas.Save();
        pen.Canvas.RotateDegrees(turn, middle, middle);
        pen.Arc(middle, middle, middle - 12, 0, 360, Ink.Night.WithAlpha(150), 24);
        pen.Arc(middle, middle, middle - 12, 0, 360, Ink.Light.WithAlpha(isHeld ? (byte)235 : (byte)150), 5);
        pen.Box(SKRect.Create(14, middle - 8, pen.Width - 28, 16), Ink.Night.WithAlpha(150), 8);
        pen.Box(SKRect.Create(middle - 8, middle, 16, middle - 14), Ink.Night.WithAlpha(150), 8);
        pen.Disc(middle, middle, 24, Ink.Night.WithAlpha(190));
        pen.Box(SKRect.Create(middle - 3, 4, 6, 16), Ink.Ember, 3);
        pen.Canvas.Restore();
    }
}
