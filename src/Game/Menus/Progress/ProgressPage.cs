using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>One tab of the progress panel: cards along the lower edge, which are redrawn after every change, and the time left.</summary>
public abstract class ProgressPage : Component
{
    const float TimerUpdateInterval = 1; // seconds

    Text? timerText;
    float _timerUpdateTimer;
    int _lastTimerSeconds;
    TimeSpan shownTime;
    bool isDrawing;

    protected abstract TimeSpan TimeLeft { get; }

    /// <summary>Draws the cards in their current state.</summary>
    protected abstract void Draw(Area page);

    /// <summary>Called every second, to check whether the time is up.</summary>
    protected abstract void CheckTime();

    protected void Redraw()
    {
        if (isDrawing) return; // drawing checks the tasks, which may complete one
        isDrawing = true;
        try
        {
            var page = Area.Of(this);
            page.Clear();
            Draw(page);
            UpdateTimer();
        }
        finally
        {
            isDrawing = false;
        }
    }

    protected void AddTimer(Area row)
    {
        var timer = row.Row(7, name: "Time left");
        timer.SizeDelta = new(0, 24);
        timer.Icon(Icons.Clock, 15, Ink.Soft);
        timerText = timer.Text("", Letters.BodyBold, Ink.Soft);
        timerText.HasShadow = true;
        _lastTimerSeconds = int.MinValue;
    }

    void UpdateTimer()
    {
        shownTime = TimeLeft;
        ProgressPanelRefreshClock.SetRemainingTime(timerText, shownTime, ref _lastTimerSeconds);
    }

    protected override void Frame()
    {
        _timerUpdateTimer += Clock.UnscaledFrameTime;
        if (_timerUpdateTimer < TimerUpdateInterval) return;
        _timerUpdateTimer = 0;
        CheckTime();
        if (TimeLeft > shownTime) Redraw(); // another caller has already started the next period
        else UpdateTimer();
    }

    protected static void ShowNoAdvert() => InfoToast.Show(InfoToast.ToastId.AdNotAvailable);

    internal static void ShowWon(ProgressionRewardClaimResult won)
    {
        if (won.item is { } item) UnlockItemPanelHandler.Show([new(item, won.count, null, "", "", item.tier)]);
        else UnlockItemPanelHandler.Show(won.icon is null ? null : Pictures.Sign(won.icon, Ink.Steel), won.text ?? "");
    }
}
