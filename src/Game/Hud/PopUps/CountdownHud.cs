/*
 * Shows a large number or "GO!" with lamps and streaks, driven in one of two ways. StartCountdown
 * runs a routine that writes a number each second, calls back, writes "GO!" and hides the panel.
 * After ConfigureExternalUpdates(true), a caller passes the remaining time to ApplyExternalTime
 * and ends with NotifyExternalFinished. Both ways go through Write, which notes the landing time;
 * Frame then calls Pose with a shrinking kick until the text rests. Switching to either way stops
 * the routines of the other.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>
/// The countdown before a start: each second brings a large, slanted number and lights a lamp. "GO!" has the colour that marks what to press next.
/// </summary>
[OnlyOne]
public sealed class CountdownHud : HudEntity
{
    const string Go = "GO!";
    const float StaysFor = 1, Settles = 0.3f; // s
    const int Lamps = 3;

    [Needed] public Text countdownText = null!;
    readonly Streaks[] streaks = new Streaks[2];
    readonly Image[] lamps = new Image[Lamps];

    Action? onCountdownFinished;
    Routine? countdownRoutine, hideAfterGoRoutine;
    bool useExternalUpdates;
    /// <summary>
    /// int.MinValue stands for "nothing written yet"; counted values are 0 or more, so the first
    /// one differs from it.
    /// </summary>
    int lastExternalDisplay = int.MinValue;
    double landedAt;

    public static CountdownHud? Instance => Only<CountdownHud>.Living;

    public static CountdownHud New(Area screen) => New<CountdownHud>(screen, HudZone.News, 10, static (hud, panel) => hud.Draw(panel));

    void Draw(Area content)
    {
        var line = content.Row(22, 0.5f);
        line.SizeDelta = new(0, 86);
        streaks[0] = line.Streaks(0, 90, 66);
        countdownText = line.Running("", Letters.Hero);
        streaks[1] = line.Streaks(0, 90, 66);
        streaks[1].IsMirrored = true;
        var row = content.Row(0, 0.5f).Panel("Lamps", padding: 7).Row(6);
        for (int i = 0; i < Lamps; i++)
        {
            lamps[i] = row.Child<Image>("Lamp", lamp => lamp.Radius = 2);
            lamps[i].Area.SizeDelta = new(44, 7);
        }
    }

    // ---- appearance

    /// <param name="kick">1 when the number has just appeared, 0 when it is at rest</param>
    public void Pose(string content, float kick)
    {
        // A text that does not parse as a whole number gets the look of "GO!".
        bool isGo = !int.TryParse(content, out int seconds);
        var ink = isGo ? Ink.EmberLight : Ink.Text;
        countdownText.Content = content;
        countdownText.Color = ink;
        countdownText.Style = (Letters.Hero with { Size = 116 + 28 * kick }).Hasty(isGo ? 0.6f + 0.4f * kick : kick);
        foreach (var side in streaks) side.Strength = 0.25f + 0.75f * kick;
        // With three lamps, 3 lights lamp 0, 2 lights lamps 0 and 1, and 1 lights them all; at 5
        // the limit is -2, so they stay dim.
        for (int i = 0; i < Lamps; i++) lamps[i].Color = isGo || i <= Lamps - seconds ? ink : Ink.Light.WithAlpha(50);
    }

    void Write(string content)
    {
        landedAt = Clock.UnscaledTime;
        Pose(content, 1);
        ButtonTapSound.Play(content == Go ? ButtonTapSound.Go : ButtonTapSound.Count);
    }

    protected override void Frame()
    {
        float since = (float)(Clock.UnscaledTime - landedAt);
        // The kick is 0.5 after 0.15 s and 0 from 0.3 s on. The extra 0.1 s leaves room for a
        // frame that falls past 0.3 s and puts the text exactly at rest.
        if (IsVisible && since < Settles + 0.1f) Pose(countdownText.Content, MathF.Max(0, 1 - since / Settles));
    }

    // ---- lifecycle

    protected override void OnCreated()
    {
    }

    protected override void Disabled()
    {
        StopCounting();
        RequestHide();
    }

    void StopCounting()
    {
        StopRoutine(countdownRoutine);
        StopRoutine(hideAfterGoRoutine);
        (countdownRoutine, hideAfterGoRoutine) = (null, null);
    }

    // ---- counting on its own

    public void StartCountdown(int seconds, Action? onFinished)
    {
        useExternalUpdates = false;
        StopCounting();
        // A callback still waiting from an earlier countdown is replaced without being called.
        onCountdownFinished = onFinished;
        countdownRoutine = StartRoutine(CountdownRoutine(seconds));
    }

    IEnumerator<Wait> CountdownRoutine(int seconds)
    {
        RequestShow();
        for (int left = seconds; left > 0; left--)
        {
            Write(left.ToString());
            yield return Wait.Seconds(1);
        }
        // The field is emptied first, so the callback is not left behind for a second call. It
        // runs before "GO!" is written and so does not wait for the second that the word stays;
        // with 0 seconds the loop is skipped and it runs at once.
        var finished = onCountdownFinished;
        onCountdownFinished = null;
        finished?.Invoke();
        Write(Go);
        yield return Wait.Seconds(StaysFor);
        countdownRoutine = null;
        RequestHide();
    }

    public void CancelCountdown()
    {
        (useExternalUpdates, lastExternalDisplay, onCountdownFinished) = (false, int.MinValue, null);
        StopCounting();
        RequestHide();
    }

    // ---- counting driven from outside

    public void ConfigureExternalUpdates(bool enabled)
    {
        // Only the change from off to on resets the display, so repeated calls with true do not
        // disturb a count in progress.
        if (enabled && !useExternalUpdates)
        {
            (lastExternalDisplay, onCountdownFinished) = (int.MinValue, null);
            StopCounting();
        }
        useExternalUpdates = enabled;
    }

    public void ApplyExternalTime(float secondsRemaining)
    {
        if (!useExternalUpdates) return;
        // Rounded up, so 2.1 s shows 3 and 0.4 s still shows 1; "GO!" comes only at 0 or below.
        int shown = Maths.CeilToInt(MathF.Max(0, secondsRemaining));
        if (!IsVisible) RequestShow();
        // The time may arrive every frame, but sound and kick must come once per number.
        if (shown == lastExternalDisplay) return;
        lastExternalDisplay = shown;
        Write(shown < 1 ? Go : shown.ToString());
    }

    public void NotifyExternalFinished()
    {
        // While the hiding routine runs, further calls are ignored, so they cannot prolong "GO!".
        if (!useExternalUpdates || hideAfterGoRoutine != null) return;
        if (!IsActiveAndEnabled)
        {
            RequestHide();
            return;
        }
        if (!IsVisible) RequestShow();
        if (countdownText.Content != Go) Write(Go);
        hideAfterGoRoutine = StartRoutine(HideAfterGoRoutine());
    }

    IEnumerator<Wait> HideAfterGoRoutine()
    {
        yield return Wait.RealSeconds(StaysFor);
        hideAfterGoRoutine = null;
        RequestHide();
    }
}
