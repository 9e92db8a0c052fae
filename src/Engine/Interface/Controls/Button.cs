using Kestrava.Engine.Input;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Interface;

/// <summary>
/// Does something when it is clicked. Clicks and keys count only if the player can have seen the button: a press that was meant for what was there before does
/// nothing.
/// </summary>
public sealed class Button : Control, IPointerClick
{
    public const float SecondPress = 0.3f; // seconds in which many players accidentally press twice; longer would annoy experienced ones
    public const float Unread = 2 * SecondPress; // nobody can read faster what has appeared by itself

    bool wasSeenWhenPressed;

    /// <summary>
    /// A press spends money or cannot be undone, so the button answers a little later, and not at all while an impatient player goes on pressing what was there
    /// before. All others answer at once on a page that the player has opened.
    /// </summary>
    public bool IsFinal;

    /// <summary>
    /// The button that confirms its panel. Enter presses it too while the focus is on something that does not need Enter: a slider, a choice that is changed
    /// with arrows, or a button with <see cref="IsHere"/>.
    /// </summary>
    public bool Confirms;

    /// <summary>Pressing the button would change nothing, because the player is already there. So Enter confirms the panel instead.</summary>
    public bool IsHere;

    public event Action? Clicked;

    /// <summary>
    /// When the button appeared or got another meaning, and from when it answers; a final one a little later. A button that is only built anew takes this over
    /// from the old one, so that it does not count as new.
    /// </summary>
    public (double Changed, double Answers) Since { get; set; }

    /// <summary>Whether the button has been here, with its present meaning, long enough for a press to be meant for it.</summary>
    public bool WasSeen => Clock.UnscaledTime >= Math.Max(Since.Answers, JumpedAt + SecondPress) + (IsFinal ? SecondPress : 0);

    /// <summary>The same for a press of this key or pad button, which may belong to a series.</summary>
    public bool WasSeenBy(Key key, PadButton? pad = null) =>
        WasSeenBy(Math.Min(Devices.SeriesOf(key), pad is { } button ? Devices.SeriesOf(button) : Clock.UnscaledTime));

    bool WasSeenBy(double series) => WasSeen && (!IsFinal || series > Math.Max(Math.Max(Since.Changed, JumpedAt), Focus.OnTopSince));

    double JumpedAt
    {
        get
        {
            double last = double.NegativeInfinity;
            for (var at = Object; at != null; at = at.Parent)
                if (at.Get<Area>() is Area area) last = Math.Max(last, area.JumpedAt);
            return last;
        }
    }

    /// <summary>Call this when the button means something else from now on.</summary>
    public void Renew() => Appear(SecondPress);

    /// <summary>The player has aimed at this button, which was only built anew while it was pressed.</summary>
    internal void Recognise() => Since = (double.NegativeInfinity, double.NegativeInfinity);

    void Appear(float answersAfter)
    {
        Since = (Clock.UnscaledTime, Clock.UnscaledTime + answersAfter);
        wasSeenWhenPressed = false; // a press that still lasts was meant for what was there before
    }

    protected internal override void Enabled()
    {
        bool isAwaited = Devices.PressedAt == Clock.UnscaledTime; // the player's own press has brought it
        Appear(isAwaited ? 0 : SecondPress);
    }

    public override void PointerDown(PointerEvent e)
    {
        wasSeenWhenPressed = WasSeenBy(e.Pointer == PointerEvent.Mouse ? Devices.SeriesOfClick(e.Position) : Devices.SeriesOfTouch(e.Position));
        base.PointerDown(e);
    }

    public void PointerClicked(PointerEvent e)
    {
        if (!e.IsDragging && wasSeenWhenPressed && WasSeen) Press();
    }

    protected internal override void Act()
    {
        if (WasSeenBy(Key.Enter, PadButton.South) && (Focus.Taken.Space || WasSeenBy(Key.Space))) Press();
    }

    /// <summary>Does what a click does, however new the button is.</summary>
    public void Press()
    {
        if (IsUsable) Clicked?.Invoke();
    }

    /// <summary>Removes all handlers of <see cref="Clicked"/>.</summary>
    public void RemoveListeners() => Clicked = null;
}
