/*
 * Builds one hidden toast and reuses it for each result. Show stops the running countdown, turns
 * the panel off and starts ShowRoutine, which fills the texts, turns the panel on, waits and then
 * calls Dismiss to make the panel leave. The field showing holds the routine of the current
 * result, so that the next Show can cancel it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Interface.Dialogs;

/// <summary>Shows in three lines how something ended: what it was, the result and the reward. It is at the bottom, so the road ahead stays visible.</summary>
[OnlyOne(Second.Rests)]
public sealed class ResultToast : Component
{
    [Needed] public PanelMotion Motion = null!;
    [Needed] public Text mainText = null!, resultText = null!, awardText = null!;

    Routine? showing;

    public static ResultToast? Instance => Only<ResultToast>.Living;

    public static ResultToast Build(Area screen)
    {
        screen.Object.Add<Group>(static group => group.CatchesTouches = false); // presses go to what lies below
        var toast = screen.Panel("Result", Ground.Paper, 16).Hang(At.Bottom, 360, y: 104);
        var row = toast.Row(16);
        row.Signboard(Icons.Trophy, Ink.Gold, 52);
        var words = row.Column(3);
        words.Grow = 1;
        var main = words.Text("", Letters.Label, Ink.Dark.WithAlpha(180));
        var result = words.Text("", Letters.Lead, Ink.Dark);
        var award = row.Text("", Letters.Lead, Ink.Dark);
        (main.Cuts, result.Cuts) = (true, true);
        var motion = toast.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.Toast);
        toast.Object.SetActive(false);
        // The component sits on the screen's object, because the panel's own object is switched
        // off and the routines must not depend on it.
        return screen.Object.Add<ResultToast>(card => (card.Motion, card.mainText, card.resultText, card.awardText) = (motion, main, result, award));
    }

    /// <summary>A new result replaces the old one at once.</summary>
    public void Show(string? main, string? result, string? award, float displayTime)
    {
        // Without this the old countdown would go on: a result meant for 5 seconds and replaced
        // after 3 would take the new one away after 2.
        StopRoutine(showing);
        // Switching off first makes SetActive(true) in ShowRoutine a real change even while an old
        // result is still visible.
        Motion.Object.SetActive(false);
        showing = StartRoutine(ShowRoutine(main ?? "", result ?? "", award ?? "", displayTime));
    }

    IEnumerator<Wait> ShowRoutine(string main, string result, string award, float displayTime)
    {
        (mainText.Content, resultText.Content, awardText.Content) = (main, result, award);
        Motion.Object.SetActive(true);
        yield return Wait.RealSeconds(displayTime);
        Dismiss();
    }

    public void Dismiss()
    {
        showing = null;
        Motion.Leave();
    }
}
