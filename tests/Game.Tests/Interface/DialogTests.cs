/*
 * Drives dialogs, toasts, the reward panel, the advert screen and the debug console through
 * simulated time and input. The constructor builds the shared question, toast and reward panels
 * for each test case, which the tests then reach through static calls or Instance. Step advances
 * the game loop in frames of 0.01 seconds, and Enter and Click use it to hold and release a key or
 * mouse button. Many checks depend on the sum of these steps, so a changed duration can move a
 * check across a time limit.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Sound;
using Kestrava.Game.Adverts;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Tests.Interface;

public class DialogTests
{
    public DialogTests()
    {
        GameLoop.Begin();
        // The toast tests rely on this height: 360 is the middle of the screen.
        Display.Size = new(1280, 720);
        ConfirmationDialog.Build(Canvas.New("question").Area);
        InfoToast.Build(Canvas.New("toast").Area);
        UnlockItemPanelHandler.Build(Canvas.New("won").Area);
        Step(0.01f);
    }

    static void Step(float seconds)
    {
        // The margin of half a frame absorbs rounding in the float sum: Step(0.02f) runs at t = 0
        // and 0.01, then stops, which makes exactly two frames.
        for (float t = 0; t < seconds - 0.005f; t += 0.01f) GameLoop.Step(0.01f);
    }

    static void Enter()
    {
        // Press and release each get two frames, so one call takes 0.04 seconds of game time.
        Devices.ReportKey(Key.Enter, true);
        Step(0.02f);
        Devices.ReportKey(Key.Enter, false);
        Step(0.02f);
    }

    static void Click(Button? button = null)
    {
        // Without a button the click lands on a fixed point, which suits panels that close
        // wherever they are clicked.
        Devices.ReportMouse(button == null ? new(200, 600) : button.Area.ScreenPoint(At.Middle), System.Numerics.Vector2.One);
        Devices.ReportMouse(MouseButton.Left, true);
        Step(0.02f);
        Devices.ReportMouse(MouseButton.Left, false);
        Step(0.02f);
    }

    [Fact]
    public void Only_the_newest_question_is_answered()
    {
        var dialog = ConfirmationDialog.Instance!;
        var answers = new List<string>();
        ConfirmationDialog.Show("One?", "YES", "NO", yes => answers.Add($"one {yes}"), CurrencyAmount.None);
        Assert.Equal((200, false), (dialog.contentRect.SizeDelta.Y, dialog.productPriceText.Object.IsActive));
        // Replaces the open question, whose callback must never run; the price also raises the
        // content height from 200 to 400.
        ConfirmationDialog.Show("Two?", "YES", "NO", yes => answers.Add($"two {yes}"), new(500, CurrencyType.Gold));
        Assert.Equal((400, "<sprite=1> 500"), (dialog.contentRect.SizeDelta.Y, dialog.productPriceText.Content));
        dialog.noButton.Press();
        Assert.False(dialog.contentPanel.IsActive);
        ConfirmationDialog.Show("Three?", "YES", "NO", yes => answers.Add($"three {yes}"));
        // Hide closes the third question without calling its callback, so "two False" stays the
        // only answer.
        dialog.Hide();
        Assert.Equal(["two False"], answers);
    }

    [Fact]
    public void Only_warning_toasts_play_a_sound()
    {
        References.UiButtonTapAudioSource = new SceneObject("sounds").Add<AudioSource>();
        var refusal = AudioClip.Baked(ButtonTapSound.Refuse);
        refusal.Load();
        // Loading may finish later than the call to Load, and a clip that is not ready could leave
        // the recording silent.
        Assert.True(SpinWait.SpinUntil(() => refusal.IsLoaded, 10_000));
        Assert.Equal([true, true, true, false, false], new Action[]
        {
            static () => InfoToast.Show(InfoToast.ToastId.NotEnoughCash),
            static () => { InfoToast.Because("It is sold."); InfoToast.Show(InfoToast.ToastId.PurchaseFailed); },
            static () => InfoToast.Show("You missed a gate.", sign: Icons.Warning),
            static () => InfoToast.Show(InfoToast.ToastId.Purchased),
            static () => InfoToast.Show("Parked."),
        }.Select(show =>
        {
            // Each toast gets its own recording, started before it shows; a peak above 0.01 in the
            // left channel within half a second counts as sound.
            var tape = Audio.Recording = new();
            show();
            Step(0.5f);
            return tape.Left.Max() > 0.01f;
        }));
    }

    [Fact]
    public void A_question_ignores_Enter_until_it_could_be_read()
    {
        int answers = 0;
        ConfirmationDialog.Show("Quit?", "YES", "NO", _ => answers++);
        // The first Enter comes 0.1 seconds after the question opens and is ignored. The second
        // comes at about 0.44 seconds, after 0.1 + 0.04 + 0.3, and is accepted.
        Step(0.1f);
        Enter();
        Assert.Equal((0, true), (answers, ConfirmationDialog.IsOpen));
        Step(0.3f);
        Enter();
        Assert.Equal((1, false), (answers, ConfirmationDialog.IsOpen));
    }

    [Fact]
    public void A_question_closes_when_its_scene_ends()
    {
        var dialog = ConfirmationDialog.Instance!;
        // Keeps the dialog's object through the scene change, so the inactive panel at the end
        // shows that the question was closed and not merely destroyed with its scene.
        SceneLoader.KeepAlive(dialog.Object);
        SceneLoader.Register("road", static () => { });
        ConfirmationDialog.Show("Buy it?", "YES", "NO", null);
        SceneLoader.Load("road");
        Step(0.1f);
        Assert.Equal("road", SceneLoader.Active.Name);
        Assert.False(dialog.contentPanel.IsActive);
    }

    [Fact]
    public void A_question_closes_when_its_page_closes()
    {
        var page = Canvas.New("workshop").Object;
        // The page has its FocusPanel before the question opens; the check before SetActive(false)
        // proves that the question stays open as long as the page does.
        page.Add<FocusPanel>();
        ConfirmationDialog.Show("Remove from the car?", "YES", "NO", null);
        Step(0.1f);
        Assert.True(ConfirmationDialog.IsOpen);
        page.SetActive(false);
        Step(0.1f);
        Assert.False(ConfirmationDialog.IsOpen);
    }

    [Fact]
    public void A_toast_that_replaces_another_stays_for_its_full_time()
    {
        var toast = InfoToast.Instance!;
        InfoToast.Show(InfoToast.ToastId.NotEnoughGold);
        Step(0.8f);
        InfoToast.Show("Parked.");
        // The check comes 1.7 seconds after the first toast but only 0.9 after the second, which
        // must still be visible. Half a second later, at 1.4 seconds of its own time, it must be
        // gone.
        Step(0.9f);
        Assert.Equal(("Parked.", true), (toast.infoToastText.Content, toast.infoToastAnimator.Object.IsActive));
        Step(0.5f);
        Assert.False(toast.infoToastAnimator.Object.IsActive);
        Assert.Equal(("Ad not available yet.", ""), (InfoToast.MessageFor(InfoToast.ToastId.AdNotAvailable), InfoToast.MessageFor((InfoToast.ToastId)15)));
    }

    [Fact]
    public void Toasts_appear_low_on_the_road_and_high_in_the_menu()
    {
        var toast = InfoToast.Instance!;
        var road = new SceneObject("road").Add<CanvasElementsManager>(static road => road.genericUI = new("instruments"));
        // The third pass returns to the road, so the position has to be chosen at each Show and
        // not just once.
        foreach (bool isOverRoad in (bool[])[true, false, true])
        {
            road.genericUI!.SetActive(isOverRoad);
            InfoToast.Show(InfoToast.ToastId.NotEnoughCash);
            Step(0.5f);
            // Screen Y grows downwards, so values between 360 and 720 are the lower half.
            Assert.Equal(isOverRoad, toast.infoToastText.Area.ScreenPoint(At.Middle).Y is > 360 and < 720);
            Assert.Equal(!isOverRoad, toast.infoToastText.Area.ScreenPoint(At.Middle).Y is > 0 and < 360);
            Assert.False(Canvases.IsOver(toast.infoToastText.Area.ScreenPoint(At.Middle))); // toasts do not block clicks
        }
    }

    [Fact]
    public void A_toast_in_the_menu_leaves_room_for_a_question_at_the_top()
    {
        GameState.IsInMenu = true;
        var notices = NotificationPanel.Build(Canvas.New("notices").Area);
        InfoToast.Show("Saved.");
        Step(0.5f);
        notices.Show(NotificationType.NotificationYesNoTime1, "Ann", "wants to be your friend", NotificationIcon.Player, showDeclineButton: true);
        Step(0.3f);
        Assert.True(InfoToast.IsSeen && notices.IsVisible);
        var toast = InfoToast.Instance!.infoToastText.Area;
        // With Y growing downwards, a larger value means that the toast starts below the lower
        // edge of the notice.
        Assert.True(toast.ScreenPoint(At.Top).Y > notices.place!.ScreenPoint(At.Bottom).Y);
    }

    [Fact]
    public void Won_rewards_appear_from_the_lowest_to_the_highest_tier()
    {
        var panel = UnlockItemPanelHandler.Instance!;
        // The entries are passed as S, F, B on purpose, so the expected order F, B, S can only
        // come from sorting.
        UnlockItemPanelHandler.Show([new(null, "Paint", "", StoreTier.S), new(null, "Cash", "5", StoreTier.F), new(null, "Rim", "", StoreTier.B)]);
        Step(0.05f);
        var rows = new List<WordTag>();
        panel.content.Object.FindInChildren(rows);
        Assert.Equal(["F", "B", "S"], rows.Select(tier => tier.Content));
        // Reads how far a row has faded in: 0 is hidden and 1 is fully visible.
        float Shown(int row) => panel.content.Object.Children[row].FindInChildren<Group>()!.Alpha;
        // The rows appear one after another: after 0.05 seconds the first has begun and the second
        // has not, and by 0.75 seconds the third is complete.
        Assert.True(Shown(0) > 0 && Shown(1) == 0);
        Step(0.7f);
        Assert.Equal((1, 1), (Shown(0), Shown(2)));

        // With five rewards the last row is still hidden at 0.05 seconds, so its full alpha after
        // Enter must come from the key press.
        UnlockItemPanelHandler.Show([.. Enumerable.Repeat(new UnlockItemPanelHandler.RewardEntry(null, "Rim", "", StoreTier.B), 5)]);
        Step(0.05f);
        Enter(); // the first press shows all rewards at once, the next one closes the panel
        Assert.Equal((1, true), (Shown(4), panel.contentPanel.IsActive));
    }

    [Fact]
    public void Closing_the_reward_panel_by_key_presses_nothing_in_the_menu_below()
    {
        int drives = 0;
        UnlockItemPanelHandler.Show([new(null, "Cash", "5", StoreTier.F)]);
        var menu = Canvas.New("menu");
        menu.Object.Add<FocusPanel>();
        menu.Area.Child<Button>("Drive").Clicked += () => drives++;
        // Gives the single reward time to appear fully, so the next Enter closes the panel instead
        // of completing the rows.
        Step(1);
        Enter();
        Assert.Equal((0, false), (drives, UnlockItemPanelHandler.Instance!.contentPanel.IsActive));
        // After half a second the same key must reach Drive again, which shows that the menu is
        // blocked only briefly.
        Step(0.5f);
        Enter();
        Assert.Equal(1, drives);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_double_click_that_closes_a_dialog_presses_nothing_behind_it(bool isQuestion)
    {
        int bought = 0;
        var shop = Canvas.New("shop", -1);
        var price = shop.Area.Child<Button>("Price");
        // The button fills the whole shop, so both possible click points lie on it once the dialog
        // is gone.
        price.Area.Fill().Child<Surface>("Ground").Area.Fill();
        price.Clicked += () => bought++;
        if (isQuestion) ConfirmationDialog.Show("Quit?", "Quit", "Stay", null);
        else UnlockItemPanelHandler.Show([new(null, "Cash", "5", StoreTier.F)]);
        Step(1);
        // The question is clicked on its No button, whose position is still used after closing;
        // the reward panel gets the fixed point.
        var place = isQuestion ? ConfirmationDialog.Instance!.noButton : null;
        Click(place);
        Assert.False(ConfirmationDialog.IsOpen || UnlockItemPanelHandler.Instance!.contentPanel.IsActive);
        // This click starts only 0.04 seconds after the first one began and must not buy anything,
        // while the one after a further half second must.
        Click(place);
        Assert.Equal(0, bought);
        Step(0.5f);
        Click(place);
        Assert.Equal(1, bought);
    }

    [Theory]
    [InlineData(Key.Enter, true)]
    [InlineData(Key.Escape, false)]
    public void Escape_cancels_an_advert_but_Enter_does_not(Key key, bool isSeen)
    {
        // Null means that the advert has not reported yet, which differs from false for a
        // cancelled one.
        bool? wasSeen = null;
        AdvertScreen.Build(Canvas.New("advert").Area);
        AdvertService.Screen!(seen => wasSeen = seen);
        Step(2);
        Devices.ReportKey(key, true);
        // The key stays down while 10 more seconds pass, enough for the advert to end by itself
        // and report true in the Enter case.
        Step(10);
        Assert.Equal(isSeen, wasSeen);
    }

    [Fact]
    public void The_copylogs_command_copies_the_log_to_the_clipboard()
    {
        var console = DebugConsole.Build(Canvas.New("console").Area);
        Log.Info("The harbour is closed");
        console.Run("copylogs");
        // Contains allows for other log lines copied along with this one.
        Assert.Contains("The harbour is closed", Clipboard.Text);
    }
}
