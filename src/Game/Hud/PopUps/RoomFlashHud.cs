/*
 * Follows the snapshots of the room's challenge and turns them into a panel, a prize and a closing
 * message. HandleSnapshotChanged is the centre: it runs on enabling, on new snapshots, on a change
 * of speed units and when an event or building begins or stops to be in the way. It either fills
 * and shows the panel, or hides it and settles a completed round. Between snapshots, Frame moves
 * the clock along, and the leaders are looked up again whenever the displayed second changes.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Sessions;
using Kestrava.Game.Settings;
using static Kestrava.Game.Roadside.Challenge.RoomFlash;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>
/// Shows the room's challenge: its objective, the time left and the leaders. It is hidden during events and inside buildings.
/// It also pays the local player's prize, once for each round.
/// </summary>
public sealed class RoomFlashHud : HudEntity
{
    static readonly HashSet<(string Room, int RoundId, float EndTime)> settled = []; // so that nobody is paid again after rejoining the room

    public float toastDisplayTime = 5; // seconds

    [Needed] public Text objectiveDescText = null!, timerText = null!;
    [Needed] public LaneLine timerFill = null!;
    [Needed] public Area rows = null!;

    /// <summary>
    /// Times are clamped to 0 or more, so this start value equals no real one and the first time is
    /// written.
    /// </summary>
    int _lastTimerSeconds = int.MinValue;
    /// <summary>
    /// The value of IsInTheWay that was last acted on. Frame compares it with the present one to
    /// notice a change.
    /// </summary>
    bool _makesWay;
    List<RankedPlayer> _ranks = []; // as they are shown

    static bool IsInTheWay => EventStateController.Instance != null && EventStateController.Instance.HasActiveSession
        || GameBuildingEnterManager.Instance?.IsInsideBuilding == true;

    public static RoomFlashHud New(Area screen) => New<RoomFlashHud>(screen, HudZone.Room, 1, static (hud, panel) =>
    {
        var card = panel.Panel("Challenge", padding: 12, gap: 9);
        var head = card.Row();
        hud.objectiveDescText = head.Text("", Letters.BodyBold);
        (hud.objectiveDescText.Wraps, hud.objectiveDescText.SmallestSize) = (true, 11);
        (hud.objectiveDescText.Area.Grow, hud.objectiveDescText.Area.SizeDelta) = (1, new(0, 42)); // two lines
        hud.timerText = head.Text("", Letters.Title.Running());
        hud.timerFill = card.Lane(1);
        (hud.timerFill.Thickness, hud.timerFill.Dash) = (3, 16);
        hud.rows = card.Column(4);
        panel.Object.Add<PanelMotion>(motion => motion.Side = 1);
    });

    protected override void Enabled()
    {
        SnapshotChanged += HandleSnapshotChanged;
        GeneralSettingsRuntime.SettingsChanged += ShowNewUnits;
        // The event only tells of later changes, while a round may already be running.
        HandleSnapshotChanged();
    }

    protected override void Disabled()
    {
        SnapshotChanged -= HandleSnapshotChanged;
        GeneralSettingsRuntime.SettingsChanged -= ShowNewUnits;
    }

    void ShowNewUnits(GeneralSettingsRuntime.SettingsChange change)
    {
        // The scores are shown as finished text, so they have to be formatted again for the new
        // unit.
        if (change.SpeedUnitChanged) HandleSnapshotChanged();
    }

    void HandleSnapshotChanged()
    {
        // Stored before anything else; otherwise Frame would see a difference, and call this
        // method, in every frame.
        _makesWay = IsInTheWay;
        bool isOn = TryGetSnapshot(out var now) && !Instance!.WaitingForPlayers;
        if (!isOn || now.State != FlashState.Active || _makesWay)
        {
            // This is reached even if the panel has to make way, so a round that ends while the
            // player is inside a building is still paid.
            if (isOn) TryApplyRewardIfCompleted(now);
            RequestHide();
            return;
        }
        objectiveDescText.Content = GetObjectiveDescription(now.Objective);
        ShowRanks(now.Objective);
        ShowTime(now);
        if (!IsVisible) RequestShow();
    }

    protected override void Frame()
    {
        if (_makesWay != IsInTheWay) HandleSnapshotChanged();
        if (IsVisible && TryGetSnapshot(out var now)) ShowTime(now);
    }

    void ShowTime(in RoomFlashSnapshot now)
    {
        // With a duration of 120 s, a clock that is half a second behind would give 120.5 s at the
        // start; the clamp makes it 120.
        float left = Math.Clamp(now.EndTime - (float)RoomRunner.SimulationTime, 0, now.Duration); // clocks differ a little
        // The lower limit of 1 avoids a division by zero for a round without a duration.
        timerFill.Part = Maths.Clamp01(left / MathF.Max(now.Duration, 1));
        // Rounded up, so that 0:00 appears only when the time is over: 75.3 s left is shown as
        // 1:16, and 0.2 s as 0:01.
        int seconds = Maths.CeilToInt(left);
        // Also limits the search for the leaders below to once for each displayed second.
        if (seconds == _lastTimerSeconds) return;
        _lastTimerSeconds = seconds;
        timerText.Content = $"{seconds / 60}:{seconds % 60:00}";
        timerText.Color = seconds <= 10 ? Ink.Falling : Ink.Text;
        ShowRanks(now.Objective); // changes behind the first three raise no event
    }

    // ---- the leaders, and always the local player

    void ShowRanks(FlashObjective objective)
    {
        var ranks = FindRows(objective);
        // The rows are rebuilt only when the list differs from the one on display.
        if (!ranks.SequenceEqual(_ranks)) rows.Ranks(_ranks = ranks);
    }

    static List<RankedPlayer> FindRows(FlashObjective objective)
    {
        bool hasScore = Instance!.TryGetPlayerScoreAndRank(RoomRunner.LocalPlayer, out int score, out int rank);
        List<RankedPlayer> shown = [];
        // Leaves room for the player's own row, so that there are at most three: rank 9 gives
        // places 1, 2 and 9, and rank 4 gives 1, 3 and 4, with the player directly ahead. Places
        // count from 1, but TryGetWinner counts from 0. A place without a winner gets no row.
        foreach (int place in (ReadOnlySpan<int>)(rank <= 3 ? [1, 2, 3] : rank == 4 ? [1, 3] : [1, 2]))
            if (TryGetWinner(place - 1, out var winner))
            {
                bool isYou = winner.playerRef == RoomRunner.LocalPlayer;
                shown.Add(new(place, isYou ? "You" : winner.displayName, Tell(winner.score, objective), isYou));
            }
        if (hasScore && rank > 3) shown.Add(new(rank, "You", Tell(score, objective), true));
        return shown;
    }

    /// <summary>Formats a score. Speeds are stored in km/h, times in tenths of a second.</summary>
    static string Tell(int score, FlashObjective objective) => objective switch
    {
        FlashObjective.TopSpeed => UnitSettingsUtility.FormatSpeed(score / UnitSettingsUtility.MsToKph, "0"),
        FlashObjective.Airtime or FlashObjective.ConstantSpeed => $"{score / 10f:0.0}s",
        _ => score.ToString("N0"),
    };

    // ---- the prize

    void TryApplyRewardIfCompleted(in RoomFlashSnapshot round)
    {
        var sessions = NetworkConnectionManager.Instance;
        string room = sessions != null && sessions.Runner != null ? sessions.Runner.SessionName ?? "" : "";
        // Adding to the set must stay the last condition. If it came earlier, a round that is
        // still active would be entered as settled, and its prize would be refused once it is
        // completed. The round is entered whether or not the player has won something.
        if (round.State != FlashState.Completed || !RoomRunner.IsRunning || !settled.Add((room, round.RoundId, round.EndTime))) return;
        for (int place = 1; place <= 3; place++)
        {
            if (!TryGetWinner(place - 1, out var winner) || winner.playerRef != RoomRunner.LocalPlayer) continue;
            // The result is told even if there is no reward for this place.
            if (TryGetReward(round.Objective, place, out var prize)) prize.Apply();
            ShowChallengeResultToast(place, prize);
            return;
        }
    }

    void ShowChallengeResultToast(int place, Reward prize)
    {
        if (ResultToast.Instance == null) return;
        // The caller passes only places 1 to 3, so the last case stands for 3.
        string ordinal = place switch { 1 => "1st", 2 => "2nd", _ => "3rd" };
        ResultToast.Instance.Show("CHALLENGE IS OVER", $"You took {ordinal} place", prize.IsEmpty ? "" : prize.ToInlineText(), toastDisplayTime);
    }

    /// <summary>
    /// The set is readonly and is created before this body runs, so the delegate handed over keeps
    /// clearing the set in use.
    /// </summary>
    static RoomFlashHud() => Statics.ResetWith(settled.Clear);
}
