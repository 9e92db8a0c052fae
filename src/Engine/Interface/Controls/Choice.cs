using Kestrava.Engine.Input;

namespace Kestrava.Engine.Interface;

/// <summary>One of several options: segments, tabs, a drop-down. Other components draw it and open its list.</summary>
public sealed class Choice : Control, IPointerClick
{
    int chosen;

    public IReadOnlyList<string> Options { get; private set; } = [];

    /// <summary>
    /// The options are side by side on the element, so a click picks the one under the pointer. Otherwise a click raises <see cref="Opened"/>.
    /// </summary>
    public bool LiesOpen = true;

    /// <summary>Returns the option at a position, 0 to 1 of the width. If null, all options are equally wide.</summary>
    public Func<float, int>? OptionAt;

    /// <summary>Q and E, and the shoulder buttons of a gamepad, step through the options while the choice's panel has the focus. For tabs.</summary>
    public bool FollowsShoulders;

    /// <summary>Left and right step through the options. Otherwise they move the focus to a neighbour.</summary>
    public bool FollowsArrows = true;

    /// <summary>The options lie one below the other, so up and down step through them.</summary>
    public bool IsUpright;

    internal bool IsChangedByArrows => LiesOpen && Confirmed is null;

    public event Action<int>? Changed;

    /// <summary>
    /// Arrows or shoulder buttons stepped to an option, perhaps on the way to another one. Without a handler, <see cref="Changed"/> is raised instead.
    /// </summary>
    public event Action<int>? Passed;
    public event Action? Opened;

    /// <summary>The chosen option was pressed again. Without a handler, Enter confirms the panel or steps to the next option.</summary>
    public event Action? Confirmed;

    /// <summary>The chosen option was clicked again. Enter still steps to the next option.</summary>
    public event Action? ClickedAgain;

    public int Chosen
    {
        get => chosen;
        set
        {
            int old = chosen;
            SetWithoutNotifying(value);
            if (chosen != old) Changed?.Invoke(chosen);
        }
    }

    public string ChosenOption => chosen < Options.Count ? Options[chosen] : "";

    public void SetOptions(IReadOnlyList<string> options, int wanted = 0)
    {
        Options = options;
        SetWithoutNotifying(wanted);
    }

    public void SetWithoutNotifying(int wanted) => chosen = Math.Clamp(wanted, 0, Math.Max(0, Options.Count - 1));

    public void PointerClicked(PointerEvent e)
    {
        if (!IsUsable || e.IsDragging) return;
        float part = Area.PartAt(e.Position).X;
        int before = chosen;
        if (LiesOpen) Chosen = OptionAt is null ? (int)(part * Options.Count) : OptionAt(part);
        else Opened?.Invoke();
        if (!LiesOpen || chosen != before) return;
        Confirmed?.Invoke();
        ClickedAgain?.Invoke();
    }

    protected internal override void Frame()
    {
        if (!FollowsShoulders || !IsUsable || Focus.Panel is not FocusPanel panel || Object.FindInParents<FocusPanel>() != panel) return;
        if (Devices.WasPressed(Key.Q) || Devices.WasPressed(PadButton.LeftShoulder)) Step(-1);
        if (Devices.WasPressed(Key.E) || Devices.WasPressed(PadButton.RightShoulder)) Step(1);
    }

    protected internal override void Act()
    {
        if (!IsUsable) return;
        if (Confirmed is not null) Confirmed();
        else if (LiesOpen) Chosen = Options.Count == 0 ? 0 : (chosen + 1) % Options.Count;
        else Opened?.Invoke();
    }

    protected internal override bool Change(int direction) => FollowsArrows && IsUsable && Step(direction);

    bool Step(int by)
    {
        int before = chosen;
        SetWithoutNotifying(chosen + by);
        if (chosen == before) return false;
        (Passed ?? Changed)?.Invoke(chosen);
        return true;
    }
}
