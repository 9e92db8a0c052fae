/*
 * Turns a touch on the button, the R key and a pulled throttle into one held state that revs the
 * engine in the menu. Frame works that state out anew and tells MenuEngineRevController only when
 * it changes, while Draw asks the same controller how far the ring is filled. With no controller
 * living, a press revs nothing and the ring stays at zero.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Menus.Stage;

/// <summary>A button that revs the engine while it is held. Its ring shows the revolutions.</summary>
public sealed class MenuEngineRevButton : Graphic, IContent, IPointerDown, IPointerUp
{
    const float Size = 50, From = -135, To = 135; // degrees

    bool isTouched, isHeld;
    Glide held;

    public MenuEngineRevButton() => CatchesTouches = true;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    public void PointerDown(PointerEvent e) => isTouched = true;
    public void PointerUp(PointerEvent e) => isTouched = false;

    protected override void Frame()
    {
        bool wasHeld = isHeld;
        // A touch counts without focus, as && binds before ||; the key and the throttle count only
        // while focus reaches this object.
        isHeld = isTouched || Focus.Reaches(Object) && (Devices.IsHeld(Key.R) || InputManager.IsThrottlePulled);
        if (isHeld && !wasHeld) Tap();
        else if (!isHeld && wasHeld) LetOffGo();
    }

    protected override void Disabled()
    {
        // Both flags are cleared, so that a press cut off here is not still held when the button
        // comes back.
        isTouched = isHeld = false;
        LetOffGo();
    }

    public void Tap() => Rev(true);
    public void LetOffGo() => Rev(false);

    static void Rev(bool isRevving)
    {
        MenuEngineRevController.Instance?.SetRevving(isRevving);
    }

    protected override void Draw(Pen pen)
    {
        float revolutions = MenuEngineRevController.Instance == null ? 0 : Maths.Clamp01(MenuEngineRevController.Instance.GetNormalizedRPM());
        // The ring spans 270 degrees: half the revolutions end it at -135 + 270 * 0.5 = 0.
        float middle = Size / 2, on = held.Towards(isHeld, Motion.Press), to = From + (To - From) * revolutions;
        pen.Disc(middle, middle, middle, Ink.Mix(Ink.Night.WithAlpha(150), Ink.Light, on));
        pen.Arc(middle, middle, middle - 4, From, To, Ink.Light.WithAlpha(50), 3, round: true);
        pen.Arc(middle, middle, middle - 4, From, to, on > 0.5f ? Ink.Dark : Ink.Light, 3, round: true);
        pen.Icon(Icons.Throttle, middle, middle, 20, Ink.Mix(Ink.Light, Ink.Dark, on));
    }
}
