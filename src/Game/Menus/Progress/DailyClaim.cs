/*
 * Plays the scene that follows a claimed money reward. TryPlay checks that the scene can be shown,
 * hides the menu and creates the component on a canvas of its own, with its values filled in.
 * Started then runs Play, which builds the stage, darkens the sky, lets the pieces fall while the
 * figure counts up, and ends in ShowYours with the Continue button. Destroyed puts back the light
 * and the menu, whichever way the scene ends. The light saved by PrepareStage is what every change
 * of exposure refers to, so that step has to come first.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// The scene in which a daily reward of money is claimed: the menu disappears, the prize falls piece by piece into the light in front of the player's car, and
/// then the balance is updated. The money has been paid before the scene begins. A tap skips to the end.
/// </summary>
public sealed class DailyClaim : Component
{
    const int OverMenu = 90; // below what opens over the menu
    const float Dark = 0.3f, Darkening = 0.35f;                        // exposure, seconds
    const float BetweenPieces = 0.09f, FallHeight = 3.4f, FallTime = 0.42f; // seconds, metres, seconds
    /// <summary>
    /// The pile rests here, and both lamps aim just above this point.
    /// </summary>
    static readonly Vector3 place = new(-0.75f, 0, 4.5f);              // in front of the car

    CurrencyType currency;
    int amount, size, day;
    Prize tomorrow;
    /// <summary>
    /// The sky's light as it was before the scene. It is kept unchanged, so Destroyed can give it
    /// back.
    /// </summary>
    Daylight light = null!;
    SceneObject stage = null!, pile = null!;
    Area screen = null!;
    Text figure = null!;
    bool isSkipped;

    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    /// <summary>Returns false if the reward is not money, because other rewards are shown differently.</summary>
    public static bool TryPlay(ProgressionReward won, int day, ProgressionReward next)
    {
        // The first currency with a positive amount wins, in the order gem, gold, cash: a reward
        // of 5 gems and 1,000 cash is shown as 5 gems.
        var (currency, amount) = won.Gem > 0 ? (CurrencyType.Gem, won.Gem) : won.Gold > 0 ? (CurrencyType.Gold, won.Gold) : (CurrencyType.Cash, won.Cash);
        // These checks come before the menu is hidden, so a refusal changes nothing and the caller
        // can show the reward in another way. The sky needs a light of its own because Expose
        // copies it.
        if (won.rewardType != ProgressionRewardType.Currency || amount == 0 || MenuTransitionManager.Instance == null
            || Sky.Active == null || Sky.Active.OwnLight is null) return false;
        SetMenu(isShown: false);
        var canvas = Canvas.New("Daily claim", OverMenu);
        canvas.Object.Add<FocusPanel>();
        canvas.Object.Add<DailyClaim>(claim =>
        {
            (claim.screen, claim.currency, claim.amount, claim.size, claim.day) = (canvas.Area, currency, amount, Prize.Of(won).Size, day);
            claim.tomorrow = Prize.Of(next);
        });
        return true;
    }

    protected override void Started()
    {
        StartRoutine(Play());
        Menu.Redrawn += Object.Destroy; // the balances can open the store
    }

    IEnumerator<Wait> Play()
    {
        PrepareStage();
        // Unscaled time keeps the darkening at 0.35 seconds even if the game is paused or slowed.
        // A frame of 0.035 seconds adds a tenth.
        for (float part = 0; part < 1; part += Clock.UnscaledFrameTime / Darkening)
        {
            Expose(Maths.Lerp(light.Exposure, Dark, part));
            yield return Wait.NextFrame;
        }
        AddTitle();
        pile.SetActive(true);
        // Time is counted in seconds from the first piece. A tap ends the loop at its next check,
        // and the lines after it bring the scene to the same end as a full run.
        for (float time = 0; !HasLanded(time) && !isSkipped; time += Clock.UnscaledFrameTime)
        {
            ShowFall(time);
            // The seconds serve directly as the share, so the old exposure is reached one second
            // into the fall.
            Expose(Maths.Lerp(Dark, light.Exposure, time));
            isSkipped = Tap.WasMade;
            yield return Wait.NextFrame;
        }
        // With the largest time, the share of every piece is limited to 1: all lie at rest and the
        // figure shows the full amount, also after a skip or a last frame that came too early.
        ShowFall(float.MaxValue);
        Expose(light.Exposure);
        ShowYours();
    }

    static void SetMenu(bool isShown)
    {
        // The main panel returns only if the menu is still in its main state, since the state may
        // have changed during the scene.
        if (Menu.mainPanel != null) Menu.mainPanel.SetActive(isShown && Menu.CurrentState == MenuState.Main);
        Menu.SetMenuPersistentPanelVisible(isShown && !Menu.ShouldHideMenuPersistentPanelForState(Menu.CurrentState));
    }

    /// <summary>
    /// Replaces the sky's light with a copy that differs in exposure, so the saved light stays as
    /// it was.
    /// </summary>
    static void Expose(float exposure) => Sky.Active!.OwnLight = Sky.Active.OwnLight! with { Exposure = exposure };

    void PrepareStage()
    {
        light = Sky.Active!.OwnLight!;
        stage = new SceneObject("Daily claim");
        var eye = new SceneObject("Eye", stage).Add<Camera>(camera => camera.Order = 10);
        CameraViews.LookPast(eye, 35, new(-3.4f, 1.5f, 9), new(-0.5f, 0.62f, 3), 0.64f);
        AddLamp(new(-3.3f, 2.2f, 9), new(1, 0.86f, 0.62f), 26);
        AddLamp(new(1.8f, 1.2f, 7), new(1, 0.70f, 0.45f), 9);
        pile = Treasure.Loose(currency, size);
        pile.SetParent(stage);
        pile.Transform.SetPose(place, Maths.Euler(0, -4, 0));
        pile.Transform.LocalScale = new(0.5f);
        // ShowFall adds its offsets to these poses, so they must be read before the first piece
        // moves. Entry i belongs to child i of the pile.
        foreach (var piece in pile.Children) rests.Add((piece.Transform.LocalPosition, piece.Transform.LocalRotation));
        pile.SetActive(false);
    }

    void AddLamp(Vector3 from, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp", stage);
        lamp.Transform.SetPose(from, Maths.LookRotation(place + new Vector3(0, 0.3f, 0) - from));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 14, 44));
    }

    // ---- falling

    readonly List<(Vector3 Place, Quaternion Turn)> rests = [];
    /// <summary>
    /// How many pieces lay at rest in the last frame; ShowFall compares with it to hear a new
    /// landing.
    /// </summary>
    int landed;

    /// <summary>The last piece lands after about two seconds, however many there are.</summary>
    float Gap => MathF.Min(BetweenPieces, 1.6f / rests.Count);

    /// <summary>
    /// The last piece starts after all the gaps before it and then needs its own fall. Ten pieces
    /// take 9 * 0.09 + 0.42 = 1.23 seconds; for forty the gap shrinks to 0.04, which makes 1.98.
    /// </summary>
    bool HasLanded(float time) => time >= Gap * (rests.Count - 1) + FallTime;

    void ShowFall(float time)
    {
        int now = 0;
        for (int i = 0; i < rests.Count; i++)
        {
            // Piece i starts i gaps after the first. The square makes it speed up as if by
            // gravity: halfway through its time, 0.75 of the height is still left.
            float part = Maths.Clamp01((time - i * Gap) / FallTime), up = 1 - part * part;
            var piece = pile.Children[i];
            // A piece stays hidden until its own fall begins, or it would hang in the air above
            // the pile.
            piece.SetActive(part > 0);
            // The pile is scaled to 0.5, so the height is doubled here to give 3.4 metres in the
            // world. The extra turn shrinks along with the height and is gone on landing.
            piece.Transform.SetLocalPose(rests[i].Place + new Vector3(0, FallHeight * 2 * up, 0), rests[i].Turn * Maths.Euler(70 * up, 110 * up, 40 * up));
            if (part == 1) now++;
        }
        // One sound for a frame, even if several pieces land in it.
        if (now > landed) ButtonTapSound.Play(ButtonTapSound.Tap);
        landed = now;
        // The product is taken as long, because a large amount times the pieces can exceed an int.
        // Dividing last makes the figure end exactly on the amount: 25,000 with 3 of 10 landed
        // shows 7,500.
        figure.Content = $"+{(long)amount * landed / rests.Count:N0} {CurrencyManager.GetCurrencyIcon(currency)}";
    }

    // ---- words

    void AddTitle()
    {
        var words = screen.Column(8, "Won").Hang(At.TopLeft, 620, x: Surfaces.Margin, y: 96);
        words.Text($"Day {day}", Letters.Title, Ink.Soft).HasShadow = true;
        // Starts empty and must exist before the first ShowFall, which writes the count into it.
        figure = words.Text("", (Letters.Hero with { Size = 84 }).Running());
        figure.HasShadow = true;
    }

    /// <summary>Ends the scene: the figure stands upright, the balances return, and tomorrow's reward is shown.</summary>
    void ShowYours()
    {
        figure.Style = Letters.Hero with { Size = 84 };
        // Brings back the balances but not the main panel, which waits until the scene is closed.
        Menu.SetMenuPersistentPanelVisible(true);
        ConfettiOverlayController.Instance?.PlayConfetti();
        ButtonTapSound.Play(ButtonTapSound.Confirm);

        var card = screen.Row(16, name: "Tomorrow").Hang(At.BottomLeft, x: Surfaces.Margin, y: Surfaces.Margin).Panel("Next", padding: 14).Row(16);
        card.Picture(tomorrow, 92);
        var words = card.Column(4);
        StartRoutine(FollowTime(words.Text("", Letters.Label, Ink.Soft)));
        words.Text(tomorrow.Amount, Letters.Title);
        // Without the manager, today counts as the last day, so the text speaks of a new week.
        int last = DailyRewardsManager.Instance?.EffectiveMaxDay ?? day;
        words.Text(day < last ? $"Day {day + 1} of {last}" : "A new week begins", Letters.Label, Ink.Soft);
        var goOn = screen.MainButton("Continue", hint: Hint.Confirm);
        goOn.Area.Hang(At.BottomRight, 236, 60, Surfaces.Margin, Surfaces.Margin);
        goOn.Clicked += Object.Destroy;
        goOn.AddEscape();
        GameLog.Info("[Screen] Won");
    }

    /// <summary>Updates the text, which changes to "Today" at midnight.</summary>
    static IEnumerator<Wait> FollowTime(Text text)
    {
        while (true)
        {
            text.Content = NextTime();
            yield return Wait.RealSeconds(1);
        }
    }

    /// <summary>Includes the time of day, because a player who comes earlier the next evening finds no reward yet.</summary>
    static string NextTime()
    {
        var now = Clock.UtcNow;
        var left = DailyRewardsManager.Instance?.TimeUntilNextRefresh ?? TimeSpan.FromDays(1);
        if (left <= TimeSpan.Zero) return "<color=white>Ready";
        var next = Clock.ToLocal(now + left); // the clocks may change that night
        // Compares calendar dates, not hours: at 23:30 with one hour left, the next reward is at
        // 0:30 and counts as "Tomorrow".
        string day = (next.Date - Clock.ToLocal(now).Date).Days switch { 0 => "Today", 1 => "Tomorrow", _ => next.ToString("dddd", Wording.Culture) };
        return $"{day}  <color=white>{next:H:mm}";
    }

    /// <summary>
    /// Also runs when the scene is cut short, for instance by a redraw of the menu. The sky, the
    /// stage and the menu may already be gone by then, so each is checked before use.
    /// </summary>
    protected override void Destroyed()
    {
        if (Sky.Active != null) Sky.Active.OwnLight = light;
        if (stage != null) stage.Destroy();
        if (MenuTransitionManager.Instance == null) return;
        Menu.Redrawn -= Object.Destroy;
        SetMenu(isShown: true);
        GameLog.Info("[Screen] Menu");
    }
}
