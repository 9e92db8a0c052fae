/*
 * Builds the drone screen and draws its special widgets. New adds a DroneModeManager to the given
 * area, puts the controls into one group that can fade as a whole, and fills the manager's needed
 * fields. Buttons and their keys call the manager's methods; CenteredDragSlider reports its pulls
 * to the manager, which in turn pulls the slider when keys or the pad are used. Finder and Shutter
 * only draw.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>The photo screen of the flying camera. All controls are at the edges, and one press hides them.</summary>
public static class DroneScreen
{
    static readonly Hint hide = new("H", "Y");

    public static DroneModeManager New(Area screen, DroneCameraMode? camera)
    {
        DroneModeManager drone = null!;
        // The manager is returned from a variable that the callback fills, so Build has to run it
        // before returning. A null camera is accepted here; EnterDroneMode then refuses to start.
        Templates.Build(() =>
        {
            drone = screen.Object.Add<DroneModeManager>();
            drone.droneCameraMode = camera;
            var controls = screen.Child("Controls").Fill();
            drone.controls = controls.Object.Add<Group>();
            AddControls(controls, drone);
            // Hung on the screen, not in the controls, whose alpha of 0 would hide it too.
            drone.reenableUIButton = AddWayBack(screen, drone);
        });
        return drone;
    }

    static void AddControls(Area screen, DroneModeManager drone)
    {
        screen.Child<Finder>().Area.Fill();
        var top = screen.Row(10, name: "Top").Hang(At.TopRight, x: Surfaces.Margin, y: 28);
        On(top.RoundButton(Icons.Eye, hide), Key.H, drone.ToggleUI, PadButton.North);
        On(top.RoundButton(Icons.Undo, new("R", "X")), Key.R, drone.ResetCamera, PadButton.West);
        On(top.RoundButton(Icons.Close, Hint.Back), Key.Escape, drone.ExitDroneMode, PadButton.East);

        var view = screen.Panel("View", padding: 0).Hang(At.TopLeft, 176, 48, Surfaces.Margin, 28);
        drone.targetMode = view.Segments(0, "Free", "Car");
        drone.targetMode.Area.Grow = 1;
        // The new index can be ignored because there are only two segments, so a change means the
        // other one. A third segment would need it.
        drone.targetMode.Changed += _ => drone.ToggleObjectCarMode();
        view.Cap(new("V", "L3"));
        var hold = screen.RoundButton(Icons.Unlock, new("L", "R3"), 48);
        // The panel is 176 wide, so 192 leaves a gap of 16 beside it.
        hold.Area.Hang(At.TopLeft, 48, 48, Surfaces.Margin + 192, 28);
        drone.lockSign = hold.Object.FindInChildren<IconSign>()!;
        On(hold, Key.L, drone.ToggleLock, PadButton.RightStick);

        var shutter = screen.Pressable("Photo", PressGround.None, 0);
        shutter.Area.Hang(At.Right, 84, 84, Surfaces.Margin);
        shutter.Area.Child<Shutter>().Area.SizeDelta = new(84);
        shutter.Area.Cap(Hint.Confirm);
        On(shutter, Key.Enter, drone.TakePhoto, PadButton.South);

        drone.joystick = screen.Joystick();
        drone.joystick.Moved += drone.HandleJoystick;

        var sliders = screen.Row(28, name: "Adjust").Hang(At.Bottom, y: 26);
        // These hints are only labels. The manager's Frame reads the keys, so a changed key has to
        // be changed in both places.
        drone.tiltSlider = Slider("Tilt", Icons.Rotate, new("Z X", "← →"), drone.HandleTiltSlider);
        drone.zoomSlider = Slider("Zoom", Icons.Search, new("− +", "LB RB"), drone.HandleZoomSlider);
        drone.heightSlider = Slider("Height", Icons.Scale, new("Q E", "LT RT"), drone.HandleHeightSlider);

        CenteredDragSlider Slider(string name, Icon icon, Hint keys, Action<float> changed)
        {
            var column = sliders.Column(2, name);
            column.SizeDelta = new(220, 0);
            var slider = column.Child<CenteredDragSlider>("Slider");
            slider.onValueChanged += changed;
            var words = column.Row(7, 0.5f);
            words.Icon(icon, 14).HasShadow = true;
            words.Text(name, Letters.LabelBold).HasShadow = true;
            words.KeyHint(keys, "");
            return slider;
        }
    }

    /// <summary>
    /// Click and key share one action: KeyPress gets the button, while the action itself is
    /// attached only to Clicked.
    /// </summary>
    static void On(Button button, Key key, Action pressed, PadButton? pad = null)
    {
        button.Clicked += pressed;
        button.Object.Add<KeyPress>(press => (press.Button, press.Key, press.Pad) = (button, key, pad));
    }

    /// <summary>The only button that stays visible while the controls are hidden.</summary>
    static SceneObject AddWayBack(Area screen, DroneModeManager drone)
    {
        var back = screen.RoundButton(Icons.Eye, hide);
        back.Area.Hang(At.TopRight, 48, 48, Surfaces.Margin, 28);
        back.Object.Add<Group>().Alpha = 0.6f;
        back.Clicked += drone.ShowUI; // its key still works through the hidden button
        back.Object.SetActive(false);
        return back.Object;
    }
}

/// <summary>Lines at the thirds and marks at the centre, as in a viewfinder.</summary>
public sealed class Finder : Graphic
{
    protected override void Draw(Pen pen)
    {
        var thin = Ink.Light.WithAlpha(46);
        for (int i = 1; i <= 2; i++)
        {
            pen.Box(SKRect.Create(pen.Width * i / 3, 0, 1, pen.Height), thin);
            pen.Box(SKRect.Create(0, pen.Height * i / 3, pen.Width, 1), thin);
        }
        float x = pen.Width / 2, y = pen.Height / 2;
        // Side is −1, then 1. Each mark is 12 long and centred 16 from the middle, so it runs from
        // 10 to 22 and leaves the centre open.
        for (int side = -1; side <= 1; side += 2)
        {
            pen.Box(SKRect.Create(x + side * 16 - 6, y - 1, 12, 2), Ink.Light.WithAlpha(200));
            pen.Box(SKRect.Create(x - 1, y + side * 16 - 6, 2, 12), Ink.Light.WithAlpha(200));
        }
    }
}

public sealed class Shutter : Graphic
{
    protected override void Draw(Pen pen)
    {
        // Sizes follow the width: at 84 the middle is 42, the ring's radius 39 and the disc's 32,
        // while the glow reaches 54.6, beyond the edge.
        float middle = pen.Width / 2;
        pen.Glow(middle, pen.Height / 2, middle * 1.3f, Ink.Night.WithAlpha(120), core: 0.6f);
        pen.Arc(middle, pen.Height / 2, middle - 3, 0, 360, Ink.Light, 4);
        pen.Disc(middle, pen.Height / 2, middle - 10, Ink.Ember);
        pen.Icon(Icons.Photo, middle, pen.Height / 2, 30, Ink.Dark);
    }
}

/// <summary>Changes a value continuously while pulled aside, faster the further it is pulled. When released, it springs back to the middle.</summary>
public sealed class CenteredDragSlider : Graphic, IContent, IPointerDown, IPointerUp, IPointerDrag
{
    const int Marks = 10;
    const float Knob = 26;

    float grabbedAt; // offset from the middle of the knob, as a share of the range

    /// <summary>−1 to 1.</summary>
    public float Value { get; private set; }
    public bool IsHeld { get; private set; }

    public event Action<float>? onValueChanged;

    public CenteredDragSlider() => CatchesTouches = true;

    public float NaturalWidth => 220;
    public float HeightAt(float width) => 40;

    /// <summary>Grabbing the knob off-centre does not move it; a press beside it moves it there.</summary>
    public void PointerDown(PointerEvent e)
    {
        IsHeld = true;
        float offset = Under(e) - Value;
        // An offset of 1 is half of the knob's way, which is 97 at a width of 220. The test
        // |offset| × 194 ≤ 26 thus holds up to a distance of 13, half the knob. Further away the
        // press counts as beside it, and the offset becomes 0.
        grabbedAt = MathF.Abs(offset) * (Area.Width - Knob) <= Knob ? offset : 0;
        Pull(Under(e) - grabbedAt);
    }

    public void DragBegan(PointerEvent e) => Dragged(e);
    public void Dragged(PointerEvent e) => Pull(Under(e) - grabbedAt);
    public void DragEnded(PointerEvent e) => LetGo();
    public void PointerUp(PointerEvent e) => LetGo();

    protected override void Disabled() => LetGo();

    /// <summary>
    /// Also runs when the slider is disabled during a drag; without the final 0 the camera would
    /// keep its last input. A second call, when both DragEnded and PointerUp arrive, only repeats
    /// the 0.
    /// </summary>
    void LetGo()
    {
        IsHeld = false;
        Pull(0);
    }

    /// <summary>
    /// Maps the position to the way of the knob's middle, which ends half a knob before each edge.
    /// At a width of 220, position 207 gives (207 / 220 × 2 − 1) × 220 / 194 = 1. Nearer the edge
    /// the result passes 1, and Pull limits it.
    /// </summary>
    float Under(PointerEvent e) => (Area.PartAt(e.Position).X * 2 - 1) * Area.Width / (Area.Width - Knob);

    public void SetValueWithoutNotify(float value) => Value = Math.Clamp(value, -1, 1);

    /// <summary>Moves the knob as a finger would, and notifies listeners.</summary>
    public void Pull(float value)
    {
        SetValueWithoutNotify(value);
        onValueChanged?.Invoke(Value);
    }

    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2, y = pen.Height / 2, way = middle - Knob / 2, at = middle + Value * way, step = way / Marks;
        for (int i = -Marks; i < Marks; i++)
        {
            float x = middle + i * step;
            // Lights the marks between the middle and the knob. With Value 0.25 and a width of 220
            // the knob is 24.25 from the middle and a step is 9.7, so three are lit. At 0 none
            // are.
            bool isLit = Value > 0 ? i >= 0 && x < at : i < 0 && x + step > at && Value < 0;
            pen.Box(SKRect.Create(x + 1.5f, y - 2, step - 3, 4), isLit ? Ink.Light : Ink.Night.WithAlpha(140), 1);
        }
        pen.Box(SKRect.Create(middle - 1, y - 8, 2, 16), Ink.Light.WithAlpha(180), 1);
        var knob = SKRect.Create(at - Knob / 2, y - 14, Knob, 28);
        pen.FloatingShadow(knob, 8, 8, 3);
        pen.Box(knob, Ink.Light, 8);
        pen.Box(SKRect.Create(at - 1, y - 5, 2, 10), Ink.Dark.WithAlpha(120), 1);
    }
}
