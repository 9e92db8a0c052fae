/*
 * Plays the result of a trap pass as a timed sequence of three views in one panel. While enabled
 * it listens to TrapManager; HandleTrapPass stores the result, fills in the first view and the
 * verdict, then restarts the sequence or asks to be shown, and OnShow starts it. DisplaySequence
 * reads the stored result again at each later step, so a new pass must replace it before the
 * sequence restarts. The last step builds the ranks from the local player's score and the room's
 * two best entries, then requests hiding.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows the result of passing a trap in three views: the measured value, the stars and the verdict, and the best of the room.</summary>
public sealed class TrapHud : HudEntity
{
    /// <summary>
    /// Being a record, it is compared by value, which FindRanks uses to spot the local player's row
    /// after sorting. For other players userId holds only the beginning that the room stores.
    /// </summary>
    sealed record LeaderboardData(string name, string userId, int score);

    public float firstContentDuration = 1, secondContentDuration = 1.5f, leaderboardContentDuration = 3, starAnimDelay = 0.3f; // seconds

    [Needed] public SceneObject firstContent = null!, secondContent = null!, leaderboardContent = null!;
    [Needed] public Text trapText = null!, statusText = null!;
    [Needed] public StarRow starImages = null!;
    [Needed] public Image statusSign = null!;
    [Needed] public Area rows = null!;

    Routine? displaySequenceCoroutine;
    TrapPassResult pass = null!; // the latest one

    public override bool IsSaidOnce => true;

    /// <summary>
    /// The three views are siblings with empty contents; ShowView later leaves just one of them
    /// active.
    /// </summary>
    public static TrapHud New(Area screen) => New<TrapHud>(screen, HudZone.Skill, 3, static (hud, panel) =>
    {
        var value = panel.Row(16, 0.5f);
        value.Streaks(1, 70, 46);
        hud.trapText = value.Running("", Letters.Hero with { Size = 66 }, 0.5f);
        value.Streaks(1, 70, 46).IsMirrored = true;
        var stars = panel.Column(8);
        hud.starImages = stars.Row(0, 0.5f).Panel("Stars", padding: 9).Stars(0, 40);
        hud.statusSign = stars.Row(0, 0.5f).Child<Image>("Verdict", sign => sign.Radius = Surfaces.Segment);
        // The size is fixed because UpdateStatus changes the word without measuring it.
        hud.statusSign.Area.SizeDelta = new(130, 32);
        hud.statusText = hud.statusSign.Area.Text("", Letters.Lead.Running(), align: 0.5f);
        hud.statusText.Area.Fill();
        hud.rows = panel.Panel("Ranks", padding: 8, gap: 4);
        (hud.firstContent, hud.secondContent, hud.leaderboardContent) = (value.Object, stars.Object, hud.rows.Object);
    });

    /// <summary>
    /// The event belongs to the type, not to an instance, so without the matching removal a
    /// disabled display would still be called.
    /// </summary>
    protected override void Enabled() => TrapManager.OnPassEvaluated += HandleTrapPass;
    protected override void Disabled() => TrapManager.OnPassEvaluated -= HandleTrapPass;

    void HandleTrapPass(TrapPassResult latest)
    {
        pass = latest;
        trapText.Content = $"{pass.displayValue}<size=23>{pass.unitLabel}";
        UpdateStatus(pass.newTier > pass.oldTier || pass.passTier == StarRow.All); // with all stars already won, a top result still counts as a success
        if (IsVisible) PlaySequence();
        else RequestShow();
    }

    void UpdateStatus(bool isSuccess)
    {
        statusText.Content = isSuccess ? "SUCCESS" : "FAILED";
        statusSign.Color = isSuccess ? Ink.Success : Ink.Error;
        // Derived from the sign's colour, so it must follow the line that sets it.
        statusText.Color = Ink.On(statusSign.Color);
    }

    // ---- one view after the other

    protected override void OnShow()
    {
        base.OnShow();
        PlaySequence();
    }

    protected override void OnHide()
    {
        // If the display is hidden midway, the sequence must not go on switching views or request
        // another hide.
        StopRoutine(displaySequenceCoroutine);
        base.OnHide();
    }

    void PlaySequence()
    {
        // An older sequence left running would switch the views under the new one and hide the
        // display too early.
        StopRoutine(displaySequenceCoroutine);
        displaySequenceCoroutine = StartRoutine(DisplaySequence());
    }

    IEnumerator<Wait> DisplaySequence()
    {
        ShowView(firstContent);
        yield return Wait.Seconds(firstContentDuration);
        ShowView(secondContent);
        float left = secondContentDuration;
        // Stars are added inside the view's own time: from 0 to 3 stars takes 3 × 0.3 s, which
        // leaves 0.6 of the 1.5 s for the finished row. Without a new star the loop is skipped and
        // the full 1.5 s remain.
        for (starImages.Won = pass.oldTier; starImages.Won < pass.newTier; starImages.Won++, left -= starAnimDelay) yield return Wait.Seconds(starAnimDelay);
        yield return Wait.Seconds(left);
        rows.Ranks(FindRanks(pass)); // read only now, because results of players who passed at the same time arrive a little later
        ShowView(leaderboardContent);
        yield return Wait.Seconds(leaderboardContentDuration);
        RequestHide();
    }

    void ShowView(SceneObject view)
    {
        foreach (var one in (ReadOnlySpan<SceneObject>)[firstContent, secondContent, leaderboardContent]) one.SetActive(one == view);
    }

    // ---- the best two of the room, and the local player at any rank

    static List<RankedPlayer> FindRanks(TrapPassResult pass)
    {
        var account = UserDetails.Instance?.Account;
        string userId = account?.UserId ?? "", name = string.IsNullOrEmpty(account?.Username) ? "You" : account.Username;
        // A session best of zero or less counts as none, and the score of this pass stands in.
        LeaderboardData own = new(name, userId, pass.sessionBest > 0 ? pass.sessionBest : pass.rawScore);
        // The local player goes in first, so that a matching room entry can replace index 0
        // instead of adding a second row.
        List<LeaderboardData> all = [own];
        if (RoomLeaderboard.TryGetRoomLeaderboard(RoomLeaderboard.GetTrapId(pass.trapKey), out var room))
            foreach (var entry in (ReadOnlySpan<LeaderboardEntry>)[room.entry0, room.entry1])
                if (entry.IsValid && IsSame(entry.playerUserId, userId)) all[0] = own = own with { score = Math.Max(own.score, entry.score) };
                else if (entry.IsValid) all.Add(new(entry.playerDisplayName, entry.playerUserId, entry.score));
        all.Sort(static (a, b) => a.score != b.score ? b.score.CompareTo(a.score) : string.CompareOrdinal(b.userId, a.userId)); // the room's order for ties
        // A place below those two is certain only in a room of up to three. With scores 187, 171
        // and an own 120, the player gets place 3 among three players, but 0, for unknown, among
        // five.
        int lastKnown = RoomRunner.Players.Count > 3 ? 2 : 3; // the room publishes only its best two
        return
        [
            .. all.Select((one, place) => new RankedPlayer(place < lastKnown ? place + 1 : 0,
                one == own && !name.Contains("You") ? $"{name} (You)" : one.name, FormatScore(one.score, pass.unitLabel), one == own))
                .Where(static one => one.Place is 1 or 2 || one.IsYou),
        ];
    }

    /// <summary>The room's table stores only the beginning of a user id.</summary>
    static bool IsSame(string kept, string userId) => kept.Length > 0 && userId.StartsWith(kept, StringComparison.Ordinal);

    /// <summary>
    /// Scores with the unit "m" are tenths of a metre, so 253 gives 25.3 m; others are divided by
    /// MsToKph before FormatSpeed turns them into text.
    /// </summary>
    static string FormatScore(int score, string unitLabel) => score < 1 ? "—"
        : unitLabel == "m" ? $"{score * 0.1f:F1} m" : UnitSettingsUtility.FormatSpeed(score / UnitSettingsUtility.MsToKph, "0");
}
