/*
 * Provides the driving controls and readouts for the hands: switches that double as lamps, a speed
 * display, a pad to hold and a thumb stick. Input leaves through events, while state comes in
 * through the lamp indexer and public fields that the drawing code reads at each paint. The pad
 * and the stick also let go when they are disabled, so a listener is not left with a held input. A
 * lamp can be set only after its switch has been added.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

public enum LampState { Off, On, Locked }

/// <summary>The car's switches are lamps too: green is on, red is locked.</summary>
public sealed class Switchboard : Component
{
    readonly Dictionary<Icon, IconSign> signs = [];

    public event Action<Icon>? Pressed;
    /// <summary>
    /// True on press and false on release, passed on from the HeldButton beside each switch; that
    /// also reports false if the button is disabled while held.
    /// </summary>
    public event Action<Icon, bool>? Held;

    public LampState this[Icon icon]
    {
        set
        {
            // The lookup throws for an icon without a switch. The key stays Icons.Lock even while
            // the sign shows Icons.Unlock.
            signs[icon].Color = value switch
            {
                LampState.On => Ink.Success,
                LampState.Locked => Ink.Falling,
                _ => Ink.Light.WithAlpha(185),
            };
            if (icon == Icons.Lock) signs[icon].Icon = value == LampState.Locked ? Icons.Lock : Icons.Unlock; // not everybody tells green from red
        }
    }

    internal void Add(Area row, Icon icon, LampState state, Hint key)
    {
        var button = row.Pressable("Switch", PressGround.None, 0);
        button.Area.SizeDelta = DrivingWidgets.ForFingers ? new(48) : new(42, 44);
        (button.Get<Column>()!.Align, button.Get<Column>()!.Gap) = (0.5f, 3);
        button.Clicked += () => Pressed?.Invoke(icon);
        button.Object.Add<HeldButton>().Changed += isHeld => Held?.Invoke(icon, isHeld);
        // The sign must be stored before the state is set, because the indexer looks it up. A
        // switch without a key hint gets a slightly larger icon and no letters.
        signs[icon] = button.Area.Icon(icon, key != default ? 19 : 21);
        this[icon] = state;
        if (key != default) button.Area.Child<KeyLetters>("Key", letters => letters.Hint = key);
    }
}

/// <summary>The speed for screens without the gauge: fingers and passengers. The digits lean with the pedal.</summary>
public sealed class SpeedReadout : Graphic
{
    public const float Width = 196, Height = 92;
    const int Dashes = 10;

    /// <summary>In the unit beside it.</summary>
    public int Speed;
    public string Unit = "KPH", Gear = "N";

    /// <summary>All from 0 to 1. Red are the last two tenths of the revolutions.</summary>
    public float Revolutions, Fuel = 1, Heat;

    /// <summary>−1 while it brakes hard, 1 while it pulls with all it has.</summary>
    public float Pull;

    protected override void Draw(Pen pen)
    {
        // Upright at a standstill. Otherwise the lean runs from 0.04 at full braking to 0.24 at
        // full pull, in steps of 0.02: a Pull of 0.6 rounds to 3 and gives 0.20.
        var style = Letters.Speed with { Size = 64, Lean = Speed == 0 ? 0 : 0.14f + MathF.Round(Pull * 5) * 0.02f };
        // The difference between two digits and one is the true advance of a digit, without
        // anything the measurement adds once per text.
        float digit = Pen.WidthOf("00", style) - Pen.WidthOf("0", style), left = 18;
        // Faint zeros fill the number up to three digits, so it doesn't shift as it grows: 7 gets
        // two, 42 gets one, 120 gets none.
        int zeros = Speed > 99 ? 0 : Speed > 9 ? 1 : 2;
        if (zeros > 0) pen.Text(zeros == 1 ? "0" : "00", left, 30, style, Ink.Light.WithAlpha(90), shadow: true);
        pen.Text(Speed.ToString(), left + zeros * digit, 30, style, Ink.Text, shadow: true);
        float beside = left + 3 * digit + 16;
        pen.Box(SKRect.Create(beside, 7, 24, 24), Ink.Light, 5);
        pen.Text(Gear, beside + 12, 19, Letters.Lead with { Weight = Weight.Bold }, Ink.Dark, 0.5f);
        pen.Text(Unit, beside, 44, Letters.Micro, Ink.Text, shadow: true);

        float step = pen.Width / Dashes;
        for (int i = 0; i < Dashes; i++)
        {
            // A dash lights as soon as its tenth is entered: at 0.35 the product is 3.5, so dashes
            // 0 to 3 are lit. The last two stay red when unlit, only fainter.
            bool isLit = Revolutions * Dashes > i, isRed = i >= Dashes - 2;
            var lit = isRed ? Ink.Error : Ink.Light;
            pen.Box(SKRect.Create(i * step, 63, step - 3, 6), isLit ? lit : (isRed ? Ink.Error : Ink.Night).WithAlpha(135), 1.5f);
        }
        DrawLevel(pen, 0, Icons.Fuel, Fuel, Fuel < 0.12f);
        DrawLevel(pen, pen.Width / 2 + 4, Icons.Heat, Heat, Heat > 0.85f);
    }

    /// <summary>
    /// Each level takes half the width, with 26 units of that kept for the icon and the gaps; at a
    /// width of 196 the lane gets 72.
    /// </summary>
    static void DrawLevel(Pen pen, float x, Icon icon, float part, bool isCritical)
    {
        var ink = isCritical ? Ink.Falling : Ink.Light;
        pen.Icon(icon, x + 7, 83, 14, ink, shadow: true);
        pen.Lane(x + 20, 83, pen.Width / 2 - 26, part, ink, 3, 11, 3, Ink.Night.WithAlpha(140));
    }
}

/// <summary>Something to hold down with a finger; it turns to paper meanwhile.</summary>
public sealed class TouchPad : Graphic, IPointerDown, IPointerUp
{
    public Icon Icon = Icons.Throttle;
    public float Radius;
    public bool IsHeld;

    /// <summary>How much is left, as a ring round the pad. Below 0: no ring.</summary>
    public float Left = -1;

    public event Action<bool>? Held;

    public TouchPad() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Hold(true);
    public void PointerUp(PointerEvent e) => Hold(false);
    protected override void Disabled() => Hold(false);

    /// <summary>
    /// Repeated calls are ignored, so a release followed by a disable raises Held only once.
    /// </summary>
    void Hold(bool held)
    {
        if (IsHeld == held) return;
        IsHeld = held;
        Held?.Invoke(held);
    }

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        if (IsHeld) pen.Box(box, Ink.Light.WithAlpha(238), Radius);
        else pen.Glass(box, Radius, 0.5f);
        pen.Icon(Icon, pen.Width / 2, pen.Height / 2, MathF.Min(pen.Width, pen.Height) * 0.42f, IsHeld ? Ink.Dark : Ink.Text);
        // At exactly 0 the dark track is still drawn, with an empty ring over it; 0.25 draws 90
        // degrees.
        if (Left < 0) return;
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360, Ink.Night.WithAlpha(130), 5);
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360 * Left, Ink.Gem, 5);
    }
}

/// <summary>A stick for the thumb: it follows within its ring, and springs back when it is let go.</summary>
public sealed class Joystick : Graphic, IPointerDown, IPointerUp, IPointerDrag
{
    public const float Size = 156;
    /// <summary>
    /// Way is 78 − 34 = 44, so at full deflection the knob just touches the edge of the ring.
    /// </summary>
    const float Knob = 34, Way = Size / 2 - Knob; // units

    static readonly (Icon Icon, int Side, int Up)[] arrows =
        [(Icons.Up, 0, 1), (Icons.Down, 0, -1), (Icons.Back, -1, 0), (Icons.Next, 1, 0)];

    /// <summary>x to the right, y up; at most 1 long.</summary>
    public Vector2 Value;

    public event Action<Vector2>? Moved;

    public Joystick() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) => Set(Vector2.Zero);
    public void PointerUp(PointerEvent e) => Set(Vector2.Zero);

    /// <summary>Hidden under the finger, it hears of no end.</summary>
    protected override void Disabled() => Set(Vector2.Zero);

    void Take(PointerEvent e)
    {
        // Measures the finger from the centre in units of Way: at three quarters of the width,
        // 0.25 × 156 / 44 gives about 0.89. This holds only while the area is Size across.
        var pulled = (Area.PartAt(e.Position) - new Vector2(0.5f)) * Size / Way;
        // Shortens longer pulls to 1 without turning them; the lower limit of 1 leaves short pulls
        // alone and avoids dividing by zero at the centre.
        Set(pulled / MathF.Max(1, pulled.Length()));
    }

    /// <summary>
    /// Raises Moved even when the value is unchanged, so listeners must accept zero more than once,
    /// as when a drag end and a release both arrive.
    /// </summary>
    void Set(Vector2 value)
    {
        Value = value;
        Moved?.Invoke(value);
    }

    protected override void Draw(Pen pen)
    {
        float x = pen.Width / 2, y = pen.Height / 2;
        pen.Glass(pen.Bounds, x, 0.5f);
        foreach (var (icon, side, up) in arrows) pen.Icon(icon, x + side * (x - 13), y - up * (y - 13), 13, Ink.Light.WithAlpha(150));
        // From here x and y are the centre of the knob, so the ring and arrows must be drawn
        // first. Drawing counts y downwards, hence the minus below.
        x += Value.X * Way;
        y -= Value.Y * Way;
        pen.FloatingShadow(SKRect.Create(x - Knob, y - Knob, 2 * Knob, 2 * Knob), Knob, 12, 4);
        pen.Disc(x, y, Knob, Ink.Light.WithAlpha(238));
    }
}
