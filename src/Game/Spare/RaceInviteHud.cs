/*
 * Shows one race invitation at a time as a notice with two answers and a bar for the remaining
 * time. ShowInvite stores the callbacks and starts the countdown, Frame counts it down, and an
 * answer, a timeout or a replacement ends it through HideInvite. HideInvite clears the shared
 * state before a callback runs, so a callback finds the notice ready for the next invitation.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Spare;

/// <summary>An invitation to a race, which is declined when its time runs out. The time stands still while a more important notice takes its place.</summary>
public sealed class RaceInviteHud : HudEntity
{
    public float defaultInviteTime = 5; // seconds

    [Needed] public Text raceTitle = null!;
    [Needed] public LaneLine timeFillImage = null!;
    [Needed] public Button approveButton = null!, declineButton = null!;

    Action? onApproved, onDeclined;
    float currentTime, initialTime; // seconds
    bool isRunning;

    public static RaceInviteHud New(Area screen) => New<RaceInviteHud>(screen, HudZone.Notice, 4, static (hud, panel) =>
    {
        var card = panel.Panel("Invitation", padding: 12);
        var row = card.Row();
        row.Signboard(Icons.Events, Ink.Primary);
        hud.raceTitle = row.Text("", Letters.BodyBold);
        (hud.raceTitle.Wraps, hud.raceTitle.Area.Grow) = (true, 1);
        (hud.approveButton, hud.declineButton) = (row.IconButton(Icons.Check, 42, ButtonKind.Main), row.IconButton(Icons.Close, 42));
        Answer(hud.approveButton, RoadKeys.Yes, Key.Y, PadButton.Up);
        Answer(hud.declineButton, RoadKeys.No, Key.N, PadButton.Down);
        hud.timeFillImage = card.TimeLeft(1);
        panel.Object.Add<PanelMotion>();
    });

    static void Answer(Button button, Hint hint, Key key, PadButton pad)
    {
        button.Area.Cap(hint);
        button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (button, key, pad));
    }

    protected override void OnCreated()
    {
        approveButton.Clicked += OnApproveClicked;
        declineButton.Clicked += OnInviteDeclined;
    }

    /// <summary>Replaces an invitation that has not been answered yet, without calling back its sender.</summary>
    public void ShowInvite(string? title, float inviteTime, Action? onApprove, Action? onDecline)
    {
        // This has to come before the new callbacks are stored, because it clears both of them.
        HideInvite(triggerDeclineCallback: false);
        raceTitle.Content = title ?? "";
        // A time of zero or less falls back to the default of 5 seconds. initialTime keeps the
        // full length as the divisor for the bar.
        currentTime = initialTime = inviteTime > 0 ? inviteTime : defaultInviteTime;
        (isRunning, onApproved, onDeclined) = (true, onApprove, onDecline);
        UpdateFillBar();
        RequestShow();
    }

    public void HideInvite(bool triggerDeclineCallback)
    {
        // The callback is picked up before ClearCallbacks drops it. It is null when no invitation
        // is running, so a second decline calls nobody.
        var declined = isRunning && triggerDeclineCallback ? onDeclined : null;
        ClearCallbacks();
        if (isRunning || IsVisible) RequestHide();
        isRunning = false;
        // The call comes last, so that an invitation shown from inside the callback is not hidden
        // again by this method.
        declined?.Invoke();
    }

    void OnApproveClicked()
    {
        var approved = onApproved;
        HideInvite(triggerDeclineCallback: false);
        approved?.Invoke();
    }

    public void OnInviteDeclined() => HideInvite(triggerDeclineCallback: true);
    public void ClearCallbacks() => onApproved = onDeclined = null;

    protected override void Frame()
    {
        if (!isRunning || !IsVisible) return;
        // The floor of 0 keeps the bar from going negative when a frame is longer than the time
        // left.
        currentTime = MathF.Max(0, currentTime - Clock.FrameTime);
        UpdateFillBar();
        if (currentTime <= 0) HideInvite(triggerDeclineCallback: true);
    }

    /// <summary>
    /// With 2 of 5 seconds left the bar is filled to 0.4.
    /// </summary>
    void UpdateFillBar() => timeFillImage.Part = currentTime / initialTime;
}
