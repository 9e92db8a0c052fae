using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>
/// The gear lever for touch: a single plate that opens into a gate while it is held. The knob is dragged along the lanes, or flicked; in manual mode it
/// always springs back to M.
/// </summary>
public sealed class GearSelector : Graphic, IPointerDown, IPointerUp, IPointerDrag
{
    public const float Width = 98, Height = 184;
    const float Reached = 0.7f; // share of the way to a gear at which the knob counts as there

    /// <summary>A position of the lever, in units from the upper left corner of the gate.</summary>
    public sealed record Gear(string name, Vector2 position);

    static readonly Gear[] gears =
        [new("R", new(28, 28)), new("N", new(28, 70)), new("D", new(28, 113)), new("M", new(70, 113)), new("+", new(70, 70)), new("-", new(70, 156))];
    static readonly (string from, string to)[] gearPaths = [("D", "N"), ("N", "R"), ("D", "M"), ("M", "+"), ("M", "-")];

    public float lerpSpeed = 10;      // a second
    public float swipeThreshold = 13; // units; a third of the way to the next gear
    public float swipeInfluence = 0.4f;

    readonly List<Gear> currentPath = [];
    readonly List<Gear> connected = [];
    Gear currentGear = Named("D");
    Vector2 handle = Named("D").position, dragStartPosition;
    bool isDragging;

    public GearSelector() => CatchesTouches = true;

    static Gear Named(string name) => Array.Find(gears, gear => gear.name == name)!;

    static Transmission.TransmissionMode Mode =>
        InputManager.Instance is { } input ? input.GetCurrentTransmissionMode() : Transmission.TransmissionMode.Drive;

    protected override void Enabled()
    {
        Transmission.OnTransmissionModeChanged += OnTransmissionModeChanged;
        OnTransmissionModeChanged(Mode); // the mode may have changed while this was hidden
    }

    protected override void Disabled()
    {
        Transmission.OnTransmissionModeChanged -= OnTransmissionModeChanged;
        isDragging = false; // the release is not reported to a disabled lever
    }

    /// <summary>Follows the car, which switches between drive and reverse by itself.</summary>
    void OnTransmissionModeChanged(Transmission.TransmissionMode mode)
    {
        if (mode == Transmission.TransmissionMode.Drive) currentGear = Named("D");
        else if (mode == Transmission.TransmissionMode.Reverse) currentGear = Named("R");
    }

    protected override void Frame()
    {
        if (!isDragging && currentGear.name != "D" && Mode == Transmission.TransmissionMode.Drive) currentGear = Named("D"); // the player has changed cars
        if (!isDragging) handle = Vector2.Lerp(handle, currentGear.position, Maths.Clamp01(lerpSpeed * Clock.FrameTime));
    }

    // ---- touch input

    public void PointerDown(PointerEvent e)
    {
        (isDragging, dragStartPosition) = (true, handle);
        currentPath.Clear();
        currentPath.Add(currentGear);
    }

    public void DragBegan(PointerEvent e) { }
    public void DragEnded(PointerEvent e) { }

    public void Dragged(PointerEvent e)
    {
        if (isDragging) UpdateHandlePositionAlongPath(PlaceOf(e.Position));
    }

    Vector2 PlaceOf(Vector2 finger)
    {
        var part = Area.PartAt(finger);
        return new(part.X * Width, (1 - part.Y) * Height);
    }

    public void PointerUp(PointerEvent e)
    {
        if (!isDragging) return;
        isDragging = false;
        SelectGear(FindGearWithSwipe(isFlick: Vector2.Distance(PlaceOf(e.PressedAt), PlaceOf(e.Position)) >= swipeThreshold));
        currentPath.Clear();
    }

    void SelectGear(Gear gear)
    {
        var input = InputManager.Instance;
        if (gear.name is "+" or "-")
        {
            currentGear = Named("M");
            if (input != null && gear.name == "+") input.ShiftUp();
            else if (input != null) input.ShiftDown();
            return;
        }
        currentGear = gear;
        if (input != null) input.SetTransmissionMode(gear.name switch
        {
            "R" => Transmission.TransmissionMode.Reverse,
            "N" => Transmission.TransmissionMode.Neutral,
            "M" => Transmission.TransmissionMode.Manual,
            _ => Transmission.TransmissionMode.Drive,
        });
    }

    /// <summary>The gears that can be reached directly from a gear. + and − are open only in manual mode.</summary>
    List<Gear> GetConnectedGears(Gear gear)
    {
        connected.Clear();
        bool isManual = Mode == Transmission.TransmissionMode.Manual;
        foreach (var (from, to) in gearPaths)
        {
            string? other = from == gear.name ? to : to == gear.name ? from : null;
            if (other is not null && (isManual || other is not ("+" or "-"))) connected.Add(Named(other));
        }
        return connected;
    }

    /// <summary>Moves the knob along the lane that fits the finger's position best; it never leaves the lanes.</summary>
    void UpdateHandlePositionAlongPath(Vector2 finger)
    {
        var best = currentGear.position;
        float bestScore = 0;
        var cameFrom = currentPath.Count > 1 ? currentPath[^2] : null;
        foreach (var next in GetConnectedGears(currentGear))
            if (next != cameFrom && Follow(next) && !currentPath.Contains(next))
            {
                currentPath.Add(next);
                currentGear = next;
            }
        if (currentPath.Count > 1 && Follow(currentPath[^2]))
        {
            currentPath.RemoveAt(currentPath.Count - 1);
            currentGear = currentPath[^1];
        }
        handle = best;

        // true when the finger has come far enough towards that gear
        bool Follow(Gear towards)
        {
            Vector2 from = currentGear.position, way = towards.position - from;
            float length = way.LengthSquared(), along = Vector2.Dot(finger - from, way);
            if (length <= 0.0001f || along <= 0 || along * along / length <= bestScore) return false;
            bestScore = along * along / length;
            float share = Maths.Clamp01(along / length);
            best = from + way * share;
            return share > Reached;
        }
    }

    /// <summary>The gear nearest to the knob. After a quick flick, only gears in its direction count.</summary>
    Gear FindGearWithSwipe(bool isFlick)
    {
        var swipe = handle - dragStartPosition;
        var best = currentGear;
        float bestScore = Score(currentGear);
        foreach (var gear in GetConnectedGears(currentGear))
        {
            float score = Score(gear);
            if (score < bestScore) (best, bestScore) = (gear, score);
        }
        return best;

        float Score(Gear gear)
        {
            float distance = Vector2.DistanceSquared(handle, gear.position);
            if (!isFlick) return distance;
            float ahead = Vector2.Dot(swipe, gear.position - dragStartPosition);
            return distance + Maths.Clamp01(swipeInfluence) * ((ahead > 0 ? -ahead : float.MaxValue) - distance);
        }
    }

    // ---- drawing

    protected override void Draw(Pen pen)
    {
        if (isDragging) DrawGate(pen);
        var box = SKRect.Create(handle.X - 18, handle.Y - 18, 36, 36);
        pen.FloatingShadow(box, 9, 10, 3);
        pen.Box(box, Ink.Light, 9);
        pen.Text(NameOf(currentGear), handle.X, handle.Y, Letters.Lead with { Weight = Weight.Bold }, Ink.Dark, 0.5f);
    }

    static void DrawGate(Pen pen)
    {
        pen.Glass(pen.Bounds, 20);
        foreach (var (from, to) in gearPaths)
        {
            Vector2 a = Named(from).position, b = Named(to).position, low = Vector2.Min(a, b), high = Vector2.Max(a, b);
            pen.Box(new(low.X - 2, low.Y - 2, high.X + 2, high.Y + 2), Ink.Light.WithAlpha(70), 2);
        }
        bool isManual = Mode == Transmission.TransmissionMode.Manual;
        foreach (var gear in gears)
        {
            bool isShift = gear.name is "+" or "-";
            pen.Disc(gear.position.X, gear.position.Y, isShift ? 11 : 14, new(0xFF1D2547));
            pen.Text(NameOf(gear), gear.position.X, gear.position.Y, Letters.LabelBold, Ink.Light.WithAlpha(!isShift || isManual ? (byte)255 : (byte)90), 0.5f);
        }
    }

    static string NameOf(Gear gear) => gear.name == "-" ? "−" : gear.name;
}
