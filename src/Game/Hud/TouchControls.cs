using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>Pedals and steering for fingers. They are there while the player uses fingers.</summary>
public sealed class TouchControls : Component
{
    const float Key = 104, Gap = 14, Low = 40; // units

    [Needed] public SceneObject Controls = null!;

    public static TouchControls New(Area screen)
    {
        var all = screen.Child("Touch controls").Fill(Surfaces.Margin, 0, Surfaces.Margin, Surfaces.Margin);
        var steering = all.Child("Steering").Fill();
        Add(steering, At.BottomLeft, 0, 0, Icons.Back).Button = "Left";
        Add(steering, At.BottomLeft, 1, 0, Icons.Next).Button = "Right";
        Add(all, At.BottomRight, 0, 2, Icons.Throttle).Axis = "Gas";
        Add(all, At.BottomRight, 1, 2, Icons.Brake).Axis = "Brake";
        var handbrake = Add(all, At.BottomRight, 2, 2, Icons.Handbrake);
        (handbrake.Pressed, handbrake.Released) = (static hands => hands.OnHandbrakeDown(), static hands => hands.OnHandbrakeUp());
        var nitro = Add(all, At.BottomRight, 0, 3, Icons.Nitro);
        (nitro.Pressed, nitro.Released) = (static hands => hands.OnNitroDown(), static hands => hands.OnNitroUp());
        return screen.Object.Add<TouchControls>(touch => touch.Controls = all.Object);
    }

    /// <summary>Columns count from the corner inwards, rows upwards.</summary>
    static TouchKey Add(Area parent, System.Numerics.Vector2 corner, int column, int row, Icon icon)
    {
        var place = parent.Child<TouchKey>(icon.ToString());
        place.Area.Hang(corner, Key, Key, x: column * (Key + Gap), y: Low + row * (Key + Gap));
        place.Area.Icon(icon, 44).Area.Hang(At.Middle, 44, 44);
        return place;
    }

    protected override void Frame() => Controls.SetActive(Devices.LastUsed == DeviceKind.Touch);
}

/// <summary>A place on the screen that is held down like a key.</summary>
public sealed class TouchKey : Graphic, IPointerDown, IPointerUp
{
    public string? Axis, Button; // the virtual control that it feeds
    public Action<InputManager>? Pressed, Released;

    bool isHeld;

    public TouchKey() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Hold(true);
    public void PointerUp(PointerEvent e) => Hold(false);
    protected override void Disabled() => Hold(false);

    void Hold(bool held)
    {
        if (isHeld == held) return;
        isHeld = held;
        if (Axis is not null) VirtualControls.SetAxis(Axis, this, held ? 1 : 0);
        if (Button is not null) VirtualControls.SetButton(Button, this, held);
        if (InputManager.Instance != null) (held ? Pressed : Released)?.Invoke(InputManager.Instance);
    }

    protected override void Draw(Pen pen) => pen.Box(pen.Bounds, isHeld ? Ink.Ember.WithAlpha(190) : Ink.Night.WithAlpha(120), pen.Height / 2);
}
