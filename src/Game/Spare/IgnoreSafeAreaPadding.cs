/*
 * Cancels the offsets that a SafeAreaPadding applies, by subtracting them from the element's own
 * offsets as read at creation. It does so on being enabled and after each Applied event.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets.SafeArea;

namespace Kestrava.Game.Spare;

/// <summary>Lets a background inside a padded element reach the screen's edges again.</summary>
public sealed class IgnoreSafeAreaPadding : Component
{
    public SafeAreaPadding? safeAreaPadding;

    Area rectTransform = null!;
    Vector2 baseOffsetMin, baseOffsetMax;

    protected override void Created()
    {
        rectTransform = Area.Of(this);
        (baseOffsetMin, baseOffsetMax) = (rectTransform.OffsetMin, rectTransform.OffsetMax);
    }

    protected override void Enabled()
    {
        if (safeAreaPadding != null) safeAreaPadding.Applied += Revert;
        // The padding may have been applied before this subscription.
        Revert();
    }

    protected override void Disabled()
    {
        if (safeAreaPadding != null) safeAreaPadding.Applied -= Revert;
    }

    public void Revert()
    {
        if (safeAreaPadding == null) return;
        // Starting from the stored base makes repeated calls harmless: base 0 and delta 30 give
        // −30 each time.
        rectTransform.OffsetMin = baseOffsetMin - safeAreaPadding.AppliedOffsetMinDelta;
        rectTransform.OffsetMax = baseOffsetMax - safeAreaPadding.AppliedOffsetMaxDelta;
    }
}
