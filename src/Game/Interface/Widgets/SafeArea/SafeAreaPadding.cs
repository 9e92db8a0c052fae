/*
 * Moves or shrinks an element so that its chosen edges keep out of the display's unsafe margins.
 * Created records the original offsets, and Apply computes the insets and adds them to those.
 * Apply runs when the component is enabled, when SafeAreaDriver notices a changed display, and
 * through Refresh. Listeners of Applied can read the two deltas, which are set before it is
 * raised.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets.SafeArea;

/// <summary>Keeps the chosen edges of an element clear of a phone's notches and round corners.</summary>
public sealed class SafeAreaPadding : Component
{
    public bool left, right, top, bottom;

    /// <summary>Pixels taken off every inset, so that the element does not sit hard against the safe area's edge.</summary>
    public float insetTrim = 25;

    /// <summary>In landscape, only the side with the camera is padded.</summary>
    public bool horizontalFollowsOrientation = true;

    /// <summary>Insets smaller than this are ignored; in pixels.</summary>
    public float minInset;

    Area rectTransform = null!;
    Area? canvasRect;
    /// <summary>
    /// The offsets before any padding. Apply starts from these and not from the current ones, so
    /// repeated calls do not add up.
    /// </summary>
    Vector2 baseOffsetMin, baseOffsetMax;

    public Vector2 AppliedOffsetMinDelta { get; private set; }
    public Vector2 AppliedOffsetMaxDelta { get; private set; }

    public event Action? Applied;

    protected override void Created()
    {
        rectTransform = Area.Of(this);
        canvasRect = Object.FindInParents<Canvas>() is Canvas canvas ? canvas.Area : null;
        (baseOffsetMin, baseOffsetMax) = (rectTransform.OffsetMin, rectTransform.OffsetMax);
    }

    protected override void Enabled()
    {
        SafeAreaDriver.Register(this);
        // The driver acts only on changes of the display, so an element enabled later has to apply
        // its padding itself.
        Apply();
    }

    protected override void Disabled() => SafeAreaDriver.Unregister(this);

    public void Refresh() => Apply();

    public void Apply()
    {
        var screen = Display.Size;
        // Without a canvas or a usable screen size, the offsets stay as they are and Applied is
        // not raised.
        if (canvasRect == null || screen.X < 1 || screen.Y < 1) return;
        var safe = Display.SafeArea;
        // The safe area is X, Y, width and height: on a screen 2400 wide, X = 100 and a width of
        // 2200 leave 100 on either side.
        float fromLeft = safe.X, fromRight = screen.X - safe.X - safe.Z, fromBottom = safe.Y, fromTop = screen.Y - safe.Y - safe.W;
        if (horizontalFollowsOrientation && Display.Orientation == ScreenOrientation.LandscapeRight) fromLeft = 0;
        if (horizontalFollowsOrientation && Display.Orientation == ScreenOrientation.LandscapeLeft) fromRight = 0;

        // Turns pixels into interface units; at a scale of 2, 60 pixels become 30 units.
        float unit = 1 / Display.Scale;
        float leftIn = Trim(fromLeft, left) * unit, rightIn = Trim(fromRight, right) * unit;
        float bottomIn = Trim(fromBottom, bottom) * unit, topIn = Trim(fromTop, top) * unit;
        bool stretchesAcross = !Maths.Approximately(rectTransform.AnchorMin.X, rectTransform.AnchorMax.X);
        bool stretchesDown = !Maths.Approximately(rectTransform.AnchorMin.Y, rectTransform.AnchorMax.Y);
        // A stretched element shrinks from each side, while one of fixed size moves as a whole.
        // Insets of 30 left and 10 right give offsets of +30 and −10 when stretched, but +20 for
        // both otherwise, which keeps the width.
        AppliedOffsetMinDelta = new(stretchesAcross ? leftIn : leftIn - rightIn, stretchesDown ? bottomIn : bottomIn - topIn);
        AppliedOffsetMaxDelta = new(stretchesAcross ? -rightIn : leftIn - rightIn, stretchesDown ? -topIn : bottomIn - topIn);
        (rectTransform.OffsetMin, rectTransform.OffsetMax) = (baseOffsetMin + AppliedOffsetMinDelta, baseOffsetMax + AppliedOffsetMaxDelta);
        Applied?.Invoke();
    }

    /// <summary>
    /// The minimum is checked before the trim: with a minimum of 40 and a trim of 25, an inset of
    /// 30 gives 0 and one of 60 gives 35. The Max keeps a small inset from pushing the element
    /// outwards.
    /// </summary>
    float Trim(float inset, bool isPadded) => isPadded ? MathF.Max(0, (inset < minInset ? 0 : inset) - insetTrim) : 0;
}
