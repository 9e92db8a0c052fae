/*
 * Builds small screens of buttons, sliders, lists and input fields and plays the user on them with
 * mouse, keys, gamepad and touch. The constructor begins the loop and makes the screen; New hangs
 * controls into it, and a FocusPanel makes a part of it reachable by keys. Input comes through
 * Hand or Devices, GameLoop.Step lets time pass, and the tests then read Focus, the controls or
 * counters filled by their events. Time matters: many presses count or not depending on how long
 * ago something appeared or changed.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;

namespace Kestrava.Engine.Tests.Interface;

public class ControlTests
{
    readonly Area screen;

    /// <summary>
    /// Runs before each test case, as xUnit creates a new instance for each. Tests that move the
    /// mouse to a fixed point such as (900, 700) rely on this size, which puts the point on the
    /// display but beside their controls.
    /// </summary>
    public ControlTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
    }

    /// <summary>
    /// The position counts from the top left of the parent, with y downwards, and the height is 40,
    /// so rows 50 apart leave a gap of 10. The Image catches touches, which gives the pointer an
    /// area to hit.
    /// </summary>
    T New<T>(Area parent, float x, float y, float width = 200) where T : Control, new()
    {
        var control = parent.Child<T>();
        control.Area.Hang(At.TopLeft, width, 40, x, y);
        control.Object.Add<Image>().CatchesTouches = true;
        return control;
    }

    [Fact]
    public void SetWithoutNotifying_raises_no_Changed_event()
    {
        var told = new List<string>();
        var (slider, toggle, choice) = (New<Slider>(screen, 0, 0), New<Toggle>(screen, 0, 50), New<Choice>(screen, 0, 100));
        choice.SetOptions(["a", "b", "c", "d"]);
        slider.SetRange(0, 10);
        slider.Step = 1;
        // The handlers are added after the options, range and step are set, so the list holds only
        // what the later calls raise.
        slider.Changed += value => told.Add($"{value}");
        toggle.Changed += value => told.Add($"{value}");
        choice.Changed += value => told.Add($"{value}");
        slider.SetWithoutNotifying(4);
        toggle.SetWithoutNotifying(true);
        choice.SetWithoutNotifying(2);
        // NaN must pass without an event too, and the slider must still work with the click below.
        slider.SetWithoutNotifying(float.NaN);
        GameLoop.Step(0.01f);
        Assert.Empty(told);

        // At 0.72 of the range 0 to 10 the value is 7.2, which the step of 1 rounds to 7. The
        // toggle turns to False because the silent call had set it to true. The choice goes from 2
        // to 3, the last of four options, so its second click raises nothing.
        Hand.Click(slider, x: 0.72f);
        Hand.Click(toggle);
        Hand.Click(choice, x: 0.9f);
        Hand.Click(choice, x: 0.9f);
        Assert.Equal(["7", "False", "3"], told);
        // A value beyond the range is cut to its end.
        slider.Value = 99;
        Assert.Equal(10, slider.Value);
    }

    /// <summary>Some settings are applied only when the slider is released.</summary>
    [Fact]
    public void A_dragged_slider_raises_Settled_once_when_released()
    {
        var slider = New<Slider>(screen, 0, 0);
        List<float> settled = [];
        slider.Settled += settled.Add;
        GameLoop.Step(0.01f);
        // The slider keeps its own range here, so 0.8 of its width gives the value 0.8. The values
        // passed on the way must not raise Settled, which Assert.Single checks.
        Hand.Drag(slider.Area.ScreenPoint(new(0.2f, 0.5f)), slider.Area.ScreenPoint(new(0.8f, 0.5f)));
        Assert.Equal(0.8f, Assert.Single(settled), 0.01f);
    }

    [Fact]
    public void Arrow_keys_stay_in_the_top_panel_and_the_focus_returns_when_it_closes()
    {
        var panel = screen.Child("panel").Fill();
        // low lies below top, and aside to the right of both, its upper edge 50 below the lower
        // edge of top. The keys below walk from low to top and on to aside.
        var (top, low, aside) = (New<Button>(panel, 0, 0), New<Button>(panel, 20, 100), New<Button>(panel, 400, 90));
        low.IsFirst = true;
        var pressed = new List<string>();
        top.Clicked += () => pressed.Add("top");
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Up);
        Assert.True(Focus.Current == null); // driving
        // The focus is set at once, without a step, and goes to low because of IsFirst, although
        // top was made earlier.
        panel.Object.Add<FocusPanel>();
        Assert.True(Focus.Current == low);
        Hand.Tap(Key.Up); // shows the focus
        Assert.True(low.ShowsFocus);
        Hand.Tap(Key.Up);
        Hand.Tap(Key.Enter);
        Hand.Tap(Key.Right);
        Assert.True(Focus.Current == aside);
        Assert.Equal(["top"], pressed);

        var dialog = screen.Child("dialog").Fill();
        var yes = New<Button>(dialog, 0, 300);
        dialog.Object.Add<FocusPanel>();
        Assert.True(Focus.Current == yes);
        var main = New<Button>(dialog, 0, 400); // screens fill themselves just after they have opened
        // The dialog had already chosen yes when main appeared, and main still takes the focus.
        main.IsFirst = true;
        Hand.Tap(Key.Up);
        Assert.True(Focus.Current == main); // what lies below the dialog is out of reach
        // The focus returns at once to aside, where it stood before the dialog opened, and is
        // still shown.
        dialog.Object.Destroy();
        Assert.True(aside.ShowsFocus);
        // Moving the mouse hides the focus, though it did not click anything.
        Hand.Move(new(900, 700));
        Assert.False(aside.ShowsFocus);
    }

    [Fact]
    public void A_screen_that_opened_by_itself_ignores_keys_for_a_moment()
    {
        var panel = screen.Child("panel").Fill();
        int presses = 0;
        New<Button>(panel, 0, 0).Clicked += () => presses++;
        panel.Object.Add<FocusPanel>();
        // Starts the moment in which keys are ignored; the Space just after it must not press the
        // focused button.
        Focus.Rest();
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Space);
        Assert.Equal(0, presses);
        // 70 frames of 1/60 s are about 1.17 s, after which the same key must work again.
        for (int i = 0; i < 70; i++) GameLoop.Step(1 / 60f);
        Hand.Tap(Key.Space);
        Assert.Equal(1, presses);
    }

    [Fact]
    public void The_focus_is_visible_at_once_when_a_gamepad_opens_a_screen()
    {
        var panel = screen.Child("panel").Fill();
        var first = New<Button>(panel, 0, 0);
        // The mouse was used last before the gamepad, so the focus would be hidden if the Start
        // button did not count.
        Hand.Move(new(900, 700));
        Devices.ReportPad(PadButton.Start, true);
        GameLoop.Step(0.01f);
        panel.Object.Add<FocusPanel>();
        // With the keyboard a first key only shows the focus; after a gamepad button it is visible
        // as soon as the panel is added.
        Assert.True(first.ShowsFocus);
        Hand.Move(new(800, 600));
        Assert.False(first.ShowsFocus);
    }

    [Fact]
    public void While_driving_the_stick_does_not_move_the_focus_but_the_D_pad_does()
    {
        var panel = screen.Child("panel").Fill();
        var (left, right) = (New<Button>(panel, 0, 0), New<Button>(panel, 300, 0));
        panel.Object.Add<FocusPanel>();
        Focus.Set(left);
        // The two values are Space and Stick: both belong to driving now, so the menu must leave
        // them alone.
        Focus.Taken = (true, true);
        Devices.ReportPad(PadAxis.LeftX, 1);
        // One second with the stick fully to the right, towards the other button, must not move
        // the focus. The D-pad then gets the same time and does move it.
        for (int i = 0; i < 60; i++) GameLoop.Step(1 / 60f);
        Assert.Equal(left, Focus.Current);
        Devices.ReportPad(PadButton.Right, true);
        for (int i = 0; i < 60; i++) GameLoop.Step(1 / 60f);
        Assert.Equal(right, Focus.Current);
    }

    [Fact]
    public void Driving_keys_still_held_when_a_screen_opens_do_not_move_the_focus()
    {
        Focus.Taken = (true, true);
        // The key and the stick are down, and a frame has seen them, before the panel exists.
        Devices.ReportKey(Key.Down, true);
        Devices.ReportPad(PadAxis.LeftX, 1);
        GameLoop.Step(0.01f);
        var panel = screen.Child("panel").Fill();
        var (main, below) = (New<Button>(panel, 0, 0), New<Button>(panel, 0, 100));
        // Something to the right for the stick to reach, as below is for the Down key; without it
        // the test would prove nothing about the stick.
        New<Button>(panel, 300, 0);
        panel.Object.Add<FocusPanel>();
        // Driving gives up the stick while it is still pushed. Free or not, input that began
        // before the screen opened must not move the focus.
        Focus.Taken = default;
        for (int i = 0; i < 60; i++) GameLoop.Step(1 / 60f);
        Assert.Equal(main, Focus.Current);
        // Both must be let go first; only a new press of Down counts.
        Devices.ReportKey(Key.Down, false);
        Devices.ReportPad(PadAxis.LeftX, 0);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Down); // shows the focus
        Hand.Tap(Key.Down);
        Assert.Equal(below, Focus.Current);
    }

    [Fact]
    public void A_group_that_ignores_clicks_ignores_keys_too()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        // The button hangs in the same object as the group and is itself interactable, so only the
        // group can stop the key.
        var group = panel.Object.Add<Group>(group => group.CatchesTouches = false);
        int presses = 0;
        New<Button>(panel, 0, 0).Clicked += () => presses++;
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Enter);
        Assert.Equal(0, presses);
        // The group is asked again at the press, so the next Enter works without anything being
        // rebuilt.
        group.CatchesTouches = true;
        Hand.Tap(Key.Enter);
        Assert.Equal(1, presses);
    }

    [Fact]
    public void A_double_key_press_does_not_press_a_button_on_the_next_screen()
    {
        int opened = 0, bought = 0;
        var (menu, shop) = (screen.Child("menu").Fill(), screen.Child("shop").Fill());
        // The shop is hidden before it gets its FocusPanel, so the menu has the focus at the
        // start. Each button then opens or closes the shop, which changes the panel that receives
        // the next Enter.
        shop.Object.SetActive(false);
        shop.Object.Add<FocusPanel>();
        menu.Object.Add<FocusPanel>();
        New<Button>(menu, 0, 0).Clicked += () => { opened++; shop.Object.SetActive(true); };
        New<Button>(shop, 0, 0).Clicked += () => { bought++; shop.Object.SetActive(false); };
        GameLoop.Step(0.01f);
        for (int press = 1; press <= 3; press++)
        {
            Hand.Tap(Key.Enter);
            Hand.Tap(Key.Enter);
            // Only the first Enter of each pair counts. The presses 1, 2 and 3 give (1, 0), (1, 1)
            // and (2, 1): opened, bought, opened again. The second Enter would already hit the
            // button of the other screen.
            Assert.Equal(((press + 1) / 2, press / 2), (opened, bought));
            // A pause of 0.3 s separates the pairs, so the next Enter is taken as meant for the
            // screen now shown.
            GameLoop.Step(0.3f);
        }
    }

    /// <summary>The player may already be pressing what was there a moment ago.</summary>
    [Theory]
    [InlineData(false, 0.3f)]
    [InlineData(true, 0.6f)]
    public void A_button_briefly_ignores_presses_after_it_appeared_moved_or_changed(bool isFinal, float takes)
    {
        screen.Object.Add<FocusPanel>();
        var list = screen.Child("list").Hang(At.TopLeft, 200, 0);
        // The column arranges the two buttons, although both are made at 0, 0. Destroying the
        // upper one therefore moves the lower one, which is the first of the changes below.
        list.Object.Add<Column>();
        var above = New<Button>(list, 0, 0);
        var button = New<Button>(list, 0, 0);
        int presses = 0, expected = 0;
        button.Clicked += () => presses++;
        button.IsFinal = isFinal;
        GameLoop.Step(0.3f);
        Focus.Set(button);
        Act();
        // Act presses twice, once with the mouse and once with Enter, so the count grows by 2
        // whenever presses are accepted.
        Assert.Equal(expected = 2, presses);

        // The button moves, then disappears and appears, then is renewed. After each change an
        // immediate Act adds nothing, and one after the waiting time adds 2, so expected goes from
        // 2 to 4, 6 and 8.
        foreach (var change in (Action[])[above.Object.Destroy, () => Toggle(button), button.Renew])
        {
            GameLoop.Step(0.3f); // it does not come from the last press
            change();
            GameLoop.Step(0.01f);
            // Set again because a change may have taken the focus away, and Enter has to aim at
            // this button.
            Focus.Set(button);
            Act();
            Assert.Equal(expected, presses);
            // An ordinary button accepts presses again after 0.3 s, one with IsFinal after 0.6 s.
            GameLoop.Step(takes);
            Act();
            Assert.Equal(expected += 2, presses);
        }
        Hand.Press(button.Area.ScreenPoint(new(0.5f)));
        button.Renew();
        // One second is longer than either waiting time, so it is not the wait that makes this
        // press void, but that it began before Renew.
        GameLoop.Step(1);
        Hand.Release();
        Assert.Equal(expected, presses); // the press was meant for what the button did before

        void Act()
        {
            Hand.Click(button);
            Hand.Tap(Key.Enter);
        }

        // Hidden and shown within the same frame, which must still count as having appeared.
        static void Toggle(Button button)
        {
            button.Object.SetActive(false);
            button.Object.SetActive(true);
        }
    }

    /// <summary>Impatient players go on pressing what has already done its work.</summary>
    [Theory]
    [InlineData("a click", 0.15f)]
    [InlineData("a click", 0.5f)]
    [InlineData("Enter", 0.15f)]
    [InlineData("Enter", 0.5f)]
    [InlineData("a tap", 0.5f)]
    [InlineData("a tap beside the last one", 0.25f)]
    [InlineData("Enter and another key", 0.5f)]
    public void A_series_of_presses_buys_nothing_that_appears_meanwhile(string press, float interval)
    {
        Display.Size = new(2560, 1440); // fine enough that a fingertip covers many pixels
        screen.Object.Add<FocusPanel>();
        // open, buy and the close button of the news share one place, so presses at that place hit
        // whatever is there at the moment.
        var (open, buy) = (New<Button>(screen, 0, 0), New<Button>(screen, 0, 0));
        var news = screen.Child("news").Fill();
        news.Object.Add<FocusPanel>();
        var close = New<Button>(news, 0, 0);
        int bought = 0;
        open.Clicked += () => Swap(open, buy);
        buy.Clicked += () =>
        {
            bought++;
            buy.Renew(); // the next price
        };
        close.Clicked += () => news.Object.SetActive(false);
        buy.IsFinal = true;
        buy.Object.SetActive(false);
        GameLoop.Step(1);
        for (int series = 0; series < 3; series++) // closes the news and opens the shop; buys twice
        {
            // The count after the three series is 0, 1 and 2. The first series gets as far as
            // showing buy but must not press it. In each later one a single press buys, and Renew
            // then makes buy ignore the rest of the twelve.
            for (int i = 0; i < 12; i++) Press(i);
            Assert.Equal(series, bought);
            // A pause of 0.6 s ends the series, so the next press is taken as a new decision.
            GameLoop.Step(0.6f);
        }

        void Press(int i)
        {
            // The places are taken from open even while it is hidden, as buy and close lie there
            // too. The plain tap alternates between two points 32 apart on the width of 200; the
            // other one starts in the middle and then alternates between points 44 apart. The
            // extra key is a different one for each press, so that Enter is not the only key in
            // the series.
            if (press == "Enter") Hand.Tap(Key.Enter);
            else if (press == "Enter and another key") Hand.Tap(Key.Enter, Key.A + i);
            else if (press == "a tap") Hand.Tap(open.Area.ScreenPoint(new(i % 2 == 0 ? 0.42f : 0.58f, 0.5f)));
            else if (press == "a tap beside the last one") Hand.Tap(open.Area.ScreenPoint(new(i == 0 ? 0.5f : i % 2 == 0 ? 0.39f : 0.61f, 0.5f)));
            else Hand.Click(open);
            // Leaves 0.1 s for an interval of 0.15 and 0.45 s for one of 0.5.
            GameLoop.Step(interval - 0.05f);
        }

        static void Swap(Button old, Button next)
        {
            old.Object.SetActive(false);
            next.Object.SetActive(true);
        }
    }

    [Fact]
    public void A_single_press_buys_while_the_driver_pulls_the_handbrake_again_and_again()
    {
        screen.Object.Add<FocusPanel>();
        // Space is the driver's, while Enter and the mouse still belong to the screen.
        Focus.Taken = (Space: true, Stick: false);
        var buy = New<Button>(screen, 0, 0);
        int bought = 0;
        buy.Clicked += () => bought++;
        buy.IsFinal = true;
        buy.Object.SetActive(false);
        for (int i = 0; i < 8; i++)
        {
            Hand.Tap(Key.Space);
            // The button appears between two pulls of the handbrake. The five later pulls, 0.3 s
            // apart, must neither press it nor count as a series of presses that keeps it waiting.
            if (i == 2) buy.Object.SetActive(true);
            GameLoop.Step(0.3f);
        }
        Hand.Press(Area.Of(buy).ScreenPoint(new(0.5f)));
        // Space goes down while the mouse button is held, and the release must still buy.
        Devices.ReportKey(Key.Space, true);
        Hand.Release();
        Assert.Equal(1, bought);
        Devices.ReportKey(Key.Space, false);
        GameLoop.Step(0.3f);
        // Enter works as well while Space is held down.
        Hand.Tap(Key.Enter, Key.Space);
        Assert.Equal(2, bought);
    }

    [Fact]
    public void Arrow_keys_change_a_slider_and_leave_it_only_at_its_end()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var (volume, mute, below) = (New<Slider>(panel, 0, 0), New<Toggle>(panel, 200, 0), New<Button>(panel, 220, 300));
        (volume.IsFirst, volume.Step) = (true, 0.5f);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Right); // shows the focus
        // The first step takes the slider from 0 to 0.5, and the focus stays on it.
        Hand.Tap(Key.Right);
        Assert.Equal((0.5f, true), (volume.Value, volume.ShowsFocus));
        Devices.ReportKey(Key.Right, true);
        // 90 frames are 1.5 s, in which the held key raises the value from 0.5 to 1 but must not
        // run on to the toggle. Only the new tap below leaves the slider.
        for (int i = 0; i < 90; i++) GameLoop.Step(1 / 60f); // a key that is held stops at the end
        Devices.ReportKey(Key.Right, false);
        GameLoop.Step(0.01f);
        Assert.Equal((1, true), (volume.Value, volume.ShowsFocus));
        Hand.Tap(Key.Right);
        Assert.True(mute.ShowsFocus);
        // On a toggle that is off, Right switches it on before it would move the focus.
        Hand.Tap(Key.Right);
        Assert.True(mute.IsOn);
        Hand.Tap(Key.Right); // what lies far below is not beside it
        Assert.True(mute.ShowsFocus && !below.ShowsFocus);
        Focus.Set(below);
        // Its middle is at 360 and that of below at 320, so it lies a little to the right, but 260
        // below the lower edge. That is not beside it either.
        New<Button>(panel, 340, 600, 40);
        Hand.Tap(Key.Right);
        Assert.True(below.ShowsFocus);
        var bar = New<Slider>(panel, 0, 500, 800);
        New<Button>(panel, 40, 450);
        GameLoop.Step(0.01f);
        // The new slider stands at its low end, so Left would leave it if there were anything to
        // its left.
        Focus.Set(bar);
        Hand.Tap(Key.Left); // nor is what stands above its end
        Assert.True(bar.ShowsFocus);
    }

    [Fact]
    public void Enter_presses_the_confirm_button_unless_the_focused_control_needs_Enter()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var (kinds, save) = (New<Choice>(panel, 0, 0), New<Button>(panel, 0, 100));
        kinds.SetOptions(["a", "b", "c"]);
        int saved = 0;
        save.Clicked += () => saved++;
        GameLoop.Step(0.01f);
        // The click and the Enter each move the choice on by one, from 0 to 2. Without a confirm
        // button Enter belongs to the focused control.
        Hand.Click(kinds);
        Hand.Tap(Key.Enter);
        Assert.Equal((2, 0), (kinds.Chosen, saved)); // nothing else is meant
        save.Confirms = true;
        // Now Enter goes to save, although the choice still has the focus and could use the key.
        Hand.Tap(Key.Enter);
        Assert.Equal((2, 1), (kinds.Chosen, saved));
        var page = New<Button>(panel, 0, 200);
        // Once the button is marked as IsHere, pressing it again has no use, so Enter passes on to
        // save even with the focus on it.
        page.Clicked += () => page.IsHere = true;
        Hand.Click(page);
        Hand.Tap(Key.Enter);
        Assert.Equal(2, saved);
    }

    [Fact]
    public void The_focus_stays_in_a_row_that_is_rebuilt_by_a_press()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var first = New<Button>(panel, 0, 0);
        first.IsFirst = true;
        var colors = panel.Child("colors").Hang(At.TopLeft, 600, 40, y: 100);
        New<Button>(colors, 0, 0, 40);
        var add = New<Button>(colors, 50, 0, 40);
        Button? next = null;
        add.Clicked += () =>
        {
            // The pressed button is destroyed by its own press. The focus must then find a
            // neighbor in the rebuilt row instead of falling back to first, which is marked as
            // IsFirst.
            colors.Clear();
            for (int i = 0; i < 3; i++) next = New<Button>(colors, i * 50, 0, 40);
        };
        GameLoop.Step(0.01f);
        Focus.Set(add);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Enter);
        GameLoop.Step(0.01f);
        Assert.True(Focus.Current != null && Focus.Current.Object.Parent == next!.Object.Parent);

        next!.Clicked += () =>
        {
            colors.Clear();
            New<Button>(colors, 0, 0, 40);
            // It stands at 100, where the pressed button was, the last of three at 0, 50 and 100.
            // The focus keeps to that place although the new button is disabled.
            New<Button>(colors, 100, 0, 40).IsInteractable = false; // it has been used
        };
        Focus.Set(next);
        GameLoop.Step(0.3f);
        Hand.Tap(Key.Enter);
        GameLoop.Step(0.01f);
        Assert.False(Focus.Current!.IsInteractable);

        panel.Object.SetActive(false);
        panel.Object.SetActive(true);
        first.Object.Destroy(); // a screen that opens again fills itself anew, and the focus begins anew
        first = New<Button>(panel, 0, 0);
        first.IsFirst = true;
        GameLoop.Step(0.01f);
        GameLoop.Step(0.01f);
        // The focus goes to the new first button, not back to the row of colors where it last
        // stood.
        Assert.True(Focus.Current == first);
    }

    [Fact]
    public void The_focus_moves_to_the_frame_while_a_screen_has_no_controls()
    {
        var frame = screen.Child("frame").Fill();
        frame.Object.Add<FocusFrame>();
        // back belongs to the frame and not to the panel, so it gets the focus only when the panel
        // has nothing to offer.
        var back = New<Button>(frame, 0, 0);
        var panel = screen.Child("panel").Fill();
        var page = panel.Child("page").Fill();
        var (region, play) = (New<Choice>(page, 0, 100), New<Button>(page, 0, 200));
        play.IsFirst = true;
        panel.Object.Add<FocusPanel>(static panel => panel.IsOpen = true);
        GameLoop.Step(0.01f);
        Focus.Set(region);
        GameLoop.Step(0.01f);
        page.Object.SetActive(false); // it connects anew
        // One second passes without controls on the page, and the focus must have gone to the
        // frame by then.
        for (int i = 0; i < 100; i++) GameLoop.Step(0.01f);
        Assert.Equal(back, Focus.Current);
        page.Object.SetActive(true);
        GameLoop.Step(0.01f);
        // The focus comes back from the frame by itself, and to play, which is marked as IsFirst,
        // not to region where it stood before.
        Assert.Equal(play, Focus.Current);
    }

    [Fact]
    public void The_focus_keeps_its_place_in_a_list_after_ticking_or_removing_a_row()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        New<Button>(panel, 0, 0);
        var list = panel.Child("list").Hang(At.TopLeft, 600, 300, y: 100);
        var (names, ticked) = (new List<string> { "disc", "square", "star" }, "disc");
        Build();
        GameLoop.Step(0.01f);
        // This row is not the ticked one. After the press has rebuilt the list, the focus must be
        // on the new button in the same place, not on disc, whose label is marked as IsFirst.
        Focus.Set(Find("square", "name"));
        Hand.Tap(Key.Enter);
        GameLoop.Step(0.5f);
        Assert.True(Focus.Current == Find("square", "name"));

        Focus.Set(Find("square", "bin"));
        Hand.Tap(Key.Enter);
        GameLoop.Step(0.5f); // the question is there
        Hand.Tap(Key.Enter);
        GameLoop.Step(0.5f);
        Assert.Equal(["disc", "star"], names);
        // star has moved up into the place of the removed row, and the focus is on the same part
        // of it, the bin.
        Assert.True(Focus.Current == Find("star", "bin"));

        // Destroys the rows and makes them anew, also while one of their own buttons is being
        // pressed. The row carries the name of its entry and its two buttons are called name and
        // bin, which Find relies on.
        void Build()
        {
            list.Clear();
            for (int i = 0; i < names.Count; i++)
            {
                // A variable of its own for each row. The handler runs later, when the loop has
                // ended and i, which all handlers would share, is already past the last entry.
                string name = names[i];
                var row = list.Child(name).Hang(At.TopLeft, 600, 50, y: i * 50);
                var label = New<Button>(row, 0, 0);
                (label.Object.Name, label.IsFirst) = ("name", name == ticked);
                label.Clicked += Build; // one more is ticked, and the first still is
                var bin = New<Button>(row, 300, 0);
                bin.Object.Name = "bin";
                bin.Clicked += () => Ask(name);
            }
        }

        void Ask(string name)
        {
            var question = screen.Child("question").Fill();
            question.Object.Add<FocusPanel>();
            New<Button>(question, 0, 0).Clicked += () =>
            {
                // The question goes first, so the list's panel is on top again when Build replaces
                // its rows.
                question.Object.Destroy();
                names.Remove(name);
                Build();
            };
        }

        // Has to be called again after each Build, since the controls found earlier are destroyed
        // by then.
        Control Find(string name, string part)
        {
            var all = new List<Control>();
            list.Object.FindInChildren(all);
            return all.Find(control => control.Object.Name == part && control.Object.Parent!.Name == name)!;
        }
    }

    [Fact]
    public void The_back_button_gets_the_first_focus_only_if_there_is_no_other()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var away = New<Button>(panel, 0, 0);
        away.LeadsAway = true;
        GameLoop.Step(0.01f);
        // A button that leads away is still better than no focus at all.
        Assert.True(Focus.Current == away);
        var player = New<Button>(panel, 0, 100); // the list fills itself
        GameLoop.Step(0.01f);
        // The other button comes a frame later and takes the focus over, although the panel had
        // already given it away.
        Assert.True(Focus.Current == player);
    }

    [Fact]
    public void Enter_does_not_press_Back_while_the_confirm_button_is_disabled()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        Button away = New<Button>(panel, 0, 0), repair = New<Button>(panel, 0, 100);
        (away.LeadsAway, repair.Confirms, repair.IsInteractable) = (true, true, false);
        int left = 0, repaired = 0;
        away.Clicked += () => left++;
        repair.Clicked += () => repaired++;
        GameLoop.Step(1);
        // Neither button may react: repair is disabled, and away must not step in for it.
        Hand.Tap(Key.Enter);
        repair.IsInteractable = true; // now there is a dent
        GameLoop.Step(1);
        // Now that repair is enabled, Enter reaches it without the focus being moved by hand.
        Hand.Tap(Key.Enter);
        Assert.Equal((0, 1), (left, repaired));
        // After the player has moved to away on purpose, Enter presses it, even though repair is a
        // confirm button and enabled.
        Hand.Tap(Key.Up);
        GameLoop.Step(1);
        Hand.Tap(Key.Enter);
        Assert.Equal((1, 1), (left, repaired));
    }

    [Fact]
    public void Arrow_keys_enter_a_list_at_its_first_visible_or_chosen_row()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var name = New<Button>(panel, 0, 100);
        name.IsFirst = true;
        var window = panel.Child("window").Hang(At.TopLeft, 300, 120, 0, 200);
        var content = window.Child("content").Hang(At.TopLeft, 300, 500, y: -200); // two pictures lie above the name, out of sight
        window.Object.Add<ScrollView>(view => view.Content = content);
        // The content begins 200 above the window, so row 4 is the first one in sight. Rows 0 and
        // 1 lie above the name button, and rows 2 and 3 are hidden at its height and just below
        // it.
        Button[] pictures = [.. Enumerable.Range(0, 10).Select(row => New<Button>(content, 0, row * 50))];
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Up); // shows the focus
        Hand.Tap(Key.Down);
        Assert.True(pictures[4].ShowsFocus);
        // Four taps go through rows 3, 2, 1 and 0, scrolling as they go, and the fifth leaves the
        // list for the name.
        for (int i = 0; i < 5; i++) Hand.Tap(Key.Up);
        Assert.True(name.ShowsFocus);

        // The chosen row is preferred to the first visible one, and from there Down goes on row by
        // row.
        pictures[1].IsChosen = true;
        Hand.Tap(Key.Down);
        Assert.True(pictures[1].ShowsFocus);
        Hand.Tap(Key.Down);
        Assert.True(pictures[2].ShowsFocus);
    }

    [Fact]
    public void Down_enters_the_list_below_even_if_its_buttons_are_off_to_the_side()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var region = New<Button>(panel, 0, 0);
        var window = panel.Child("window").Hang(At.TopLeft, 600, 250, 0, 100);
        var content = window.Child("content").Hang(At.TopLeft, 600, 150);
        window.Object.Add<ScrollView>(view => view.Content = content);
        // code lies straight below region, while the buttons of the list are 200 to the right of
        // both. The list comes first all the same because its window lies between them. It is
        // taller than its content, so nothing scrolls here.
        Button first = New<Button>(content, 400, 0), last = New<Button>(content, 400, 100), code = New<Button>(panel, 0, 400);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Down); // shows the focus
        foreach (var (key, next) in new[] { (Key.Down, first), (Key.Down, last), (Key.Down, code), (Key.Up, last), (Key.Up, first), (Key.Up, region) })
        {
            Hand.Tap(key);
            Assert.True(next.ShowsFocus, $"{key}");
        }
    }

    [Fact]
    public void Down_visits_every_list_row_before_a_button_that_overlaps_the_list()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var window = panel.Child("window").Hang(At.TopLeft, 300, 250);
        var content = window.Child("content").Hang(At.TopLeft, 300, 1000);
        window.Object.Add<ScrollView>(view => view.Content = content);
        Button[] cars = [.. Enumerable.Range(0, 10).Select(row => New<Button>(content, 0, row * 100))];
        // It begins at 240, inside the lowest 10 of the window. Seen from row 2 it is nearer than
        // row 3, which begins at 300 and is still out of sight.
        var away = New<Button>(panel, 0, 240);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Down); // shows the focus
        // The first car has the focus already, so nine taps go through the others before a tenth
        // reaches the button.
        foreach (var next in cars.Skip(1).Append(away))
        {
            Hand.Tap(Key.Down);
            GameLoop.Step(0.01f);
            Assert.True(next.ShowsFocus);
        }
    }

    [Fact]
    public void Down_enters_a_column_at_its_top_and_Right_never_moves_left()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var aside = New<Button>(panel, 400, 60, 200);
        var column = panel.Child("column").Hang(At.TopLeft, 100, 300, 0, 120);
        Button[] places = [.. Enumerable.Range(0, 5).Select(row => New<Button>(column, 0, row * 50))];
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Right); // shows the focus
        // Down from aside enters the column at its top row although the column lies far to the
        // left. From the second row, Right finds aside again, although it lies higher up.
        foreach (var (key, next) in new[] { (Key.Down, places[0]), (Key.Down, places[1]), (Key.Right, aside) })
        {
            Hand.Tap(key);
            Assert.True(next.ShowsFocus, $"{key}");
        }

        var row = panel.Child("row").Hang(At.TopLeft, 900, 40, 0, 400);
        Button[] cards = [New<Button>(row, 300, 0), New<Button>(row, 700, 0)];
        // The chosen card would be preferred when entering the row, but it begins at 300, to the
        // left of aside at 400. Right must therefore take the other card, at 700.
        cards[0].IsChosen = true;
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Right);
        Assert.True(cards[1].ShowsFocus);
    }

    /// <summary>Otherwise Enter would buy again what the mouse wheel has scrolled out of sight.</summary>
    [Theory]
    [InlineData(Key.Enter)]
    [InlineData(Key.Down)]
    public void A_key_first_scrolls_back_to_a_focused_button_that_is_out_of_sight(Key key)
    {
        var window = screen.Child("panel").Hang(At.TopLeft, 300, 120);
        window.Object.Add<FocusPanel>();
        var content = window.Child("content").Hang(At.TopLeft, 300, 500);
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        Button[] wares = [.. Enumerable.Range(0, 10).Select(row => New<Button>(content, 0, row * 50))];
        int bought = 0;
        wares[0].Clicked += () => bought++;
        GameLoop.Step(1);
        // Buys once and leaves the focus on the first ware.
        Hand.Click(wares[0]);
        GameLoop.Step(1);
        // Zero is the lower end of the list and 1 the upper, so the first ware is now scrolled out
        // of sight.
        list.NormalizedPosition = Vector2.Zero;
        GameLoop.Step(1);
        Hand.Tap(key);
        // Neither key did its usual work: Enter bought nothing more, and Down did not move on.
        // Each only brought the focused ware back into view.
        Assert.Equal((1, true, 1f), (bought, wares[0].ShowsFocus, list.NormalizedPosition.Y));
        GameLoop.Step(1);
        Hand.Tap(Key.Enter);
        Assert.Equal(2, bought);
    }

    [Fact]
    public void Enter_presses_only_in_the_top_screen_after_a_click_behind_it()
    {
        int bought = 0, closed = 0;
        var shop = screen.Child("shop").Fill();
        shop.Object.Add<FocusPanel>();
        var ware = New<Button>(shop, 0, 0);
        ware.Clicked += () => bought++;
        GameLoop.Step(1);
        var dialog = screen.Child("dialog").Hang(At.TopLeft, 200, 100, 300, 300);
        dialog.Object.Add<FocusPanel>();
        New<Button>(dialog, 0, 0).Clicked += () => closed++;
        GameLoop.Step(1);
        // The dialog covers only 300 to 500 across and 300 to 400 down, so the mouse can still
        // reach the ware at the top left. The click counts, but it must not bring the keys to the
        // shop.
        Hand.Click(ware);
        GameLoop.Step(1);
        Hand.Tap(Key.Enter);
        Assert.Equal((1, 1), (bought, closed));
    }

    [Fact]
    public void Left_and_Right_move_between_cards_and_skip_their_corner_buttons()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var above = New<Button>(panel, 100, 20, 120);
        Button[] cards = [New<Button>(panel, 100, 100, 120), New<Button>(panel, 240, 100, 120)], bins = new Button[2];
        cards[0].IsFirst = true;
        for (int i = 0; i < 2; i++)
        {
            // Hung in the upper right corner of its card and made without New, as it needs its own
            // size and is reached here by keys alone.
            bins[i] = cards[i].Area.Child("bin").Hang(At.TopRight, 20, 20).Object.Add<Button>();
            // Tells the focus which card the small button belongs to. Left and Right then go from
            // card to card, while Up goes from a card to its own bin and from there to what lies
            // above.
            bins[i].Card = cards[i];
        }
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Right); // shows the focus
        foreach (var (key, next) in new[]
            { (Key.Right, cards[1]), (Key.Up, bins[1]), (Key.Down, cards[1]), (Key.Left, cards[0]), (Key.Up, bins[0]), (Key.Up, above), (Key.Down, cards[0]) })
        {
            Hand.Tap(key);
            Assert.True(next.ShowsFocus, $"{key}");
        }
    }

    [Fact]
    public void Arrow_keys_scroll_a_list_to_its_end_before_leaving_it()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var window = panel.Child("window").Hang(At.TopLeft, 300, 200);
        var content = window.Child("content").Hang(At.TopLeft, 300, 600);
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        var last = New<Button>(content, 0, 0);
        var beside = New<Button>(panel, 400, 100);
        Focus.Set(last);
        GameLoop.Step(0.01f);
        // The content is 600 high in a window of 200, so 400 are hidden. Eight taps must scroll
        // through them, with the focus staying on the only button in the list.
        for (int i = 0; i < 8; i++) Hand.Tap(Key.Down);
        Assert.True(last.ShowsFocus && list.NormalizedPosition.Y < 0.01f, $"{list.NormalizedPosition}");
        // Only at the end of the list does Down leave it for the button outside.
        Hand.Tap(Key.Down);
        Assert.True(beside.ShowsFocus);
    }

    [Fact]
    public void Arrow_keys_scroll_a_list_without_controls()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var back = New<Button>(panel, 0, 0);
        var window = panel.Child("window").Hang(At.TopLeft, 300, 200, 0, 100);
        var content = window.Child("content").Hang(At.TopLeft, 300, 600);
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Down); // shows the focus
        Assert.Equal(1, list.NormalizedPosition.Y);
        // Nothing in the list can take the focus, so it stays on the back button while the keys
        // scroll. Nine taps are enough for the 400 hidden in either direction.
        foreach (var (key, end) in new[] { (Key.Down, 0f), (Key.Up, 1f) })
        {
            for (int i = 0; i < 9; i++) Hand.Tap(key);
            Assert.True(back.ShowsFocus);
            Assert.Equal(end, list.NormalizedPosition.Y, 0.01f);
        }
    }

    [Fact]
    public void Keys_can_drag_a_touch_control()
    {
        var panel = screen.Child("panel").Fill();
        panel.Object.Add<FocusPanel>();
        var grip = New<FingerGrip>(panel, 100, 100);
        var pulled = grip.Object.Add<Pulled>();
        var back = New<Button>(panel, 100, 200);
        (grip.IsFirst, grip.StaysInside) = (true, true);
        GameLoop.Step(0.01f);
        // On this control Enter does not press but takes hold, and the arrow keys then pull
        // instead of moving the focus.
        Hand.Tap(Key.Enter);
        Assert.True(grip.IsHeld);
        Devices.ReportKey(Key.Right, true);
        Devices.ReportKey(Key.Up, true);
        // Two seconds of pulling to the right and up would lead out of the control. StaysInside
        // stops the pull at its upper right corner, which is the point (1, 1).
        for (int i = 0; i < 120; i++) GameLoop.Step(1 / 60f);
        Devices.ReportKey(Key.Right, false);
        Devices.ReportKey(Key.Up, false);
        Assert.Equal(grip.Area.ScreenPoint(Vector2.One), pulled.Last);
        Hand.Tap(Key.Escape); // lets go, and leads nowhere else
        Assert.Equal((false, 1, 1), (grip.IsHeld, pulled.Began, pulled.Ended));
        Hand.Tap(Key.Down);
        Assert.True(back.ShowsFocus);
    }

    /// <summary>
    /// Listens to the same drag events that a finger would cause. The counters show that the whole
    /// pull by keys is one drag, and Last keeps its latest position.
    /// </summary>
    sealed class Pulled : Component, IPointerDrag
    {
        public int Began, Ended;
        public Vector2 Last;

        public void DragBegan(PointerEvent e) => Began++;
        public void Dragged(PointerEvent e) => Last = e.Position;
        public void DragEnded(PointerEvent e) => Ended++;
    }

    [Fact]
    public void A_screen_under_a_curtain_gets_keys_only_after_the_curtain_is_gone()
    {
        int pressed = 0;
        var curtain = screen.Child("curtain").Fill();
        // The menu's panel is added later and would be the top one, but StaysOnTop keeps the
        // curtain above it.
        curtain.Object.Add<FocusPanel>(panel => panel.StaysOnTop = true);
        var menu = screen.Child("menu").Fill();
        var drive = New<Button>(menu, 0, 0);
        drive.Clicked += () => pressed++;
        menu.Object.Add<FocusPanel>();
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Enter);
        // The curtain has no controls of its own, yet it keeps Enter away from the button below.
        Assert.Equal((0, false), (pressed, Focus.Reaches(drive.Object)));
        curtain.Object.SetActive(false);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Enter);
        Assert.Equal((1, true), (pressed, Focus.Current == drive));
    }

    [Fact]
    public void An_input_field_never_splits_an_emoji()
    {
        const string Family = "👨‍👩‍👧", Flag = "🇮🇸"; // 8 and 4 characters
        var field = New<InputField>(screen, 0, 0, 600);
        field.LongestText = 12;
        // The whole has 2 + 8 + 4 = 14 characters. A cut at 12 would leave half of the flag, so
        // the flag is dropped as a whole and 10 remain.
        field.Text = "ab" + Family + Flag;
        Assert.Equal("ab" + Family, field.Text);
        field.BeginWriting();
        // The family takes the places 2 to 10. A caret inside it goes back to its start.
        field.Caret = 5;
        Assert.Equal(2, field.Caret);
        // 10 + 4 are again more than 12, so nothing is written rather than a part.
        field.Write(Flag);
        Assert.Equal("ab" + Family, field.Text);
        field.Caret = 10;
        // One Backspace removes all 8 characters of the family.
        Hand.Tap(Key.Backspace);
        Assert.Equal("ab", field.Text);
    }

    [Fact]
    public void An_input_field_supports_selection_cut_and_paste_and_blocks_driving_keys()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        field.LongestText = 12;
        string? submitted = null;
        field.Submitted += text => submitted = text;
        GameLoop.Step(0.01f);
        Hand.Click(field);
        Devices.ReportKey(Key.W, true);
        Hand.Type("drift king");
        Assert.False(Devices.IsHeld(Key.W));
        Devices.ReportKey(Key.W, false);

        // Selects the last word, king, and Ctrl+X moves it to the clipboard. The keys after the
        // first are held down during the tap.
        Hand.Tap(Key.Left, Key.LeftShift, Key.LeftCtrl);
        Hand.Tap(Key.X, Key.LeftCtrl);
        Assert.Equal("drift ", field.Text);
        Hand.Tap(Key.Home);
        // Pasting at the start gives "kingdrift ", and Backspace takes the g, which leaves the
        // caret at 3.
        Hand.Tap(Key.V, Key.LeftCtrl);
        Hand.Tap(Key.Backspace);
        Assert.Equal(("kindrift ", 3), (field.Text, field.Caret));
        // The tab is left out, and the 9 characters in the field leave room for 3 of the 12, so
        // abc goes in at the caret and the rest is dropped.
        Hand.Type("\tabcdefgh"); // no control characters, and no more than fit
        Assert.Equal("kinabcdrift ", field.Text);
        Hand.Tap(Key.Enter);
        Assert.Equal((field.Text, false), (submitted, Devices.IsTyping));
    }

    [Fact]
    public void Pasted_line_breaks_become_spaces()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        GameLoop.Step(0.01f);
        Hand.Click(field);
        Clipboard.Text = "\nsee you\r\nat the\nharbour\r\n";
        Hand.Tap(Key.V, Key.LeftCtrl);
        // Breaks at the start and at the end vanish, and \r\n within the text gives one space, not
        // two.
        Assert.Equal("see you at the harbour", field.Text);
    }

    [Fact]
    public void A_forbidden_letter_is_refused_and_leaves_the_text_unchanged()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        (field.Text, field.Allows) = ("Ann", char.IsAsciiLetter);
        int refused = 0;
        field.Refused += () => refused++;
        GameLoop.Step(0.01f);
        Hand.Click(field); // chooses all of it
        Hand.Type("ж");
        // The refused letter must not delete the selected text first; it is still selected, so J
        // replaces it.
        Assert.Equal((1, "Ann"), (refused, field.Text));
        Hand.Type("J");
        Assert.Equal((1, "J"), (refused, field.Text));
        Hand.Type("ü");
        // ü is not allowed either, but it is written as u instead of being refused, so the count
        // stays at 1.
        Assert.Equal((1, "Ju"), (refused, field.Text));
    }

    [Fact]
    public void A_double_click_selects_a_fields_text_and_a_later_click_moves_the_caret()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        field.Text = "SonicHawk39";
        GameLoop.Step(0.01f);
        Hand.Click(field, x: 0.05f);
        Hand.Click(field, x: 0.05f);
        Hand.Type("Mia");
        Assert.Equal("Mia", field.Text);
        // Long enough that the next click is not taken as part of the double click and only places
        // the caret.
        GameLoop.Step(0.5f);
        Hand.Click(field, x: 0.01f);
        Assert.Equal(0, field.Caret);
    }

    [Theory]
    [InlineData(Key.Enter, null)]
    [InlineData(Key.Space, " ")]
    public void The_key_that_opens_a_field_does_not_type_into_it(Key key, string? letter)
    {
        screen.Object.Add<FocusPanel>();
        var field = New<InputField>(screen, 0, 0);
        field.Text = "Ann";
        bool wasSubmitted = false;
        field.Submitted += _ => wasSubmitted = true;
        GameLoop.Step(0.01f);
        // The space bar reports both a character and a key, and both arrive in the frame in which
        // the key opens the field. Enter reports no character here.
        if (letter is not null) Devices.ReportText(letter);
        Hand.Tap(key);
        Assert.Equal((true, "Ann"), (field.IsWriting, field.Text));
        // The old text is selected when the field opens, so Bob replaces Ann.
        Hand.Type("Bob");
        Hand.Tap(Key.Enter);
        Assert.Equal((true, "Bob"), (wasSubmitted, field.Text));
    }

    [Fact]
    public void Typing_fills_the_focused_field_and_Tab_moves_to_the_next()
    {
        var panel = screen.Child("panel").Fill();
        var (name, place, town) = (New<InputField>(panel, 0, 0), New<InputField>(panel, 0, 100), New<InputField>(panel, 300, 100));
        panel.Object.Add<FocusPanel>();
        GameLoop.Step(0.01f);
        Hand.Type("x"); // the focus is not visible yet
        // Shows the focus on the first field. From then on typing starts to write there without
        // Enter or a click.
        Hand.Tap(Key.Up);
        Hand.Type("Ann");
        Hand.Tap(Key.Tab);
        Hand.Type("Quay 7");
        Hand.Tap(Key.Tab);
        Hand.Type("Corvessa");
        Assert.Equal(("Ann", "Quay 7", "Corvessa"), (name.Text, place.Text, town.Text));
        // From the last field Tab goes round to the first, and with Shift it goes back to the
        // last.
        Hand.Tap(Key.Tab);
        Assert.True(name.IsWriting && !town.IsWriting);
        Hand.Tap(Key.Tab, Key.LeftShift);
        Assert.True(town.IsWriting);
    }

    [Fact]
    public void A_click_presses_a_button_that_is_rebuilt_when_the_field_loses_focus()
    {
        var field = New<InputField>(screen, 0, 0);
        int pressed = 0;
        var button = BuildButton();
        // The click on the button ends the writing, and this handler then replaces the button in
        // the middle of that click. The press must count for the new one at the same place.
        field.Ended += _ =>
        {
            button.Object.Destroy();
            button = BuildButton();
        };
        GameLoop.Step(0.01f);
        Hand.Click(field);
        Hand.Type("MIRA 7");
        Hand.Click(button);
        Assert.Equal(1, pressed);

        Button BuildButton()
        {
            var built = New<Button>(screen, 300, 0);
            built.Clicked += () => pressed++;
            // Such a button ignores presses for a while after it has appeared, but this click must
            // not be lost to that.
            built.IsFinal = true;
            return built;
        }
    }

    [Theory]
    [InlineData(PadButton.South)]
    [InlineData(PadButton.East)]
    [InlineData(PadButton.Down)]
    public void A_gamepad_button_leaves_an_input_field_and_does_nothing_else(PadButton way)
    {
        var panel = screen.Child("panel").Fill();
        var (field, below) = (New<InputField>(panel, 0, 0), New<Button>(panel, 0, 100));
        int pressed = 0;
        below.Clicked += () => pressed++;
        panel.Object.Add<FocusPanel>();
        GameLoop.Step(0.01f);
        Press(PadButton.South);
        Assert.True(field.IsWriting);

        Devices.ReportPad(way, true);
        GameLoop.Step(0.01f);
        // The field is closed, but for this frame the panel gets no input. South would otherwise
        // open the field again, and Down would move on to the button below.
        Assert.False(field.IsWriting || Focus.Reaches(panel.Object)); // nothing else reacts to the same press
        Devices.ReportPad(way, false);
        GameLoop.Step(0.01f);
        // A frame later the focus is still on the field, so the press did nothing but leave it.
        Assert.Equal((false, field), (field.IsWriting, Focus.Current));
        Press(PadButton.Down);
        Press(PadButton.South);
        Assert.Equal(1, pressed);

        static void Press(PadButton button)
        {
            // Down and up get a frame each, so the press is over before the next one begins.
            foreach (bool isDown in (bool[])[true, false])
            {
                Devices.ReportPad(button, isDown);
                GameLoop.Step(0.01f);
            }
        }
    }

    [Fact]
    public void All_text_typed_within_one_frame_arrives_in_order()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        field.BeginWriting();
        Devices.ReportText("drivt");
        for (int i = 0; i < 2; i++)
        {
            Devices.ReportKey(Key.Backspace, true);
            Devices.ReportKey(Key.Backspace, false);
        }
        // The third deletion: two taps and one repeat take the last three letters of "drivt". "dr"
        // remains, and "ift" makes it "drift".
        Devices.ReportKeyRepeat(Key.Backspace);
        Devices.ReportText("ift");
        // The text must not change again when the Backspace keys show up as presses in these
        // frames.
        for (int i = 0; i < 6; i++) GameLoop.Step(0.01f); // the keys themselves go up and down over several frames
        Assert.Equal("drift", field.Text);
    }

    [Fact]
    public void Holding_Enter_after_entering_a_field_does_not_submit_it()
    {
        var panel = screen.Child("panel").Fill();
        var field = New<InputField>(panel, 0, 0);
        panel.Object.Add<FocusPanel>();
        GameLoop.Step(0.01f);
        int sent = 0;
        field.Submitted += _ => sent++;
        Devices.ReportKey(Key.Enter, true);
        GameLoop.Step(0.01f);
        // The repeat comes from the press that opened the field, so it must not submit. A new
        // press after the release does.
        Devices.ReportKeyRepeat(Key.Enter);
        GameLoop.Step(0.01f);
        Assert.Equal((true, 0), (field.IsWriting, sent));
        Devices.ReportKey(Key.Enter, false);
        GameLoop.Step(0.01f);
        Hand.Tap(Key.Enter);
        Assert.Equal((false, 1), (field.IsWriting, sent));
    }

    [Fact]
    public void A_driving_key_held_while_entering_a_field_types_nothing()
    {
        var field = New<InputField>(screen, 0, 0);
        GameLoop.Step(0.01f);
        Devices.ReportKey(Key.W, true);
        GameLoop.Step(0.01f);
        field.BeginWriting();
        // W went down before the writing began, so its repeats and the letters they bring are
        // dropped.
        foreach (string letter in (string[])["w", "w"])
        {
            Devices.ReportKeyRepeat(Key.W);
            Devices.ReportText(letter);
        }
        Devices.ReportKey(Key.A, true);
        Devices.ReportText("a");
        // A went down inside the field, so its repeat types as usual, which makes two letters.
        Devices.ReportKeyRepeat(Key.A);
        Devices.ReportText("a");
        GameLoop.Step(0.01f);
        Assert.Equal("aa", field.Text);
    }

    [Fact]
    public void Text_can_be_corrected_at_once_after_it_was_refused_on_Enter()
    {
        var field = New<InputField>(screen, 0, 0);
        List<string> sent = [];
        field.Submitted += text =>
        {
            sent.Add(text);
            // Starts to write again from within the event that ended the writing, as a form does
            // that refuses the amount.
            if (sent.Count == 1) field.BeginWriting();
        };
        field.BeginWriting();
        foreach (string amount in (string[])["900", "20"])
        {
            Hand.Type(amount);
            Hand.Tap(Key.Enter);
        }
        // The second text is "20" and not "90020", because the refused amount was selected when
        // the writing began again.
        Assert.Equal(["900", "20"], sent);
        Assert.False(field.IsWriting);
    }

    [Fact]
    public void A_click_places_the_caret_correctly_in_right_to_left_text()
    {
        var field = New<InputField>(screen, 0, 0, 600);
        // before a figure the caret stands at the letters
        foreach (var (text, atLeft) in ((string, int)[])[("abc", 0), ("שלום", 4), ("שלום 12:34:56", 6), ("שלום 1.8/3", 6)])
        {
            field.SetWithoutNotifying(text);
            GameLoop.Step(0.01f);
            Hand.Click(field); // begins to write with everything selected
            GameLoop.Step(0.5f);
            // A click at the far left. After the pause it is a single click, which places the
            // caret.
            Hand.Click(field, x: 0.01f);
            // In Hebrew text the left edge is the end, hence 4 for the word alone. With a figure
            // after it, place 5 before the first digit is drawn at the letters, further right, so
            // the leftmost place is the one after that digit, 6.
            Assert.Equal(atLeft, field.Caret);
            // Without this the next round would start in a field that is already being written in,
            // and its first click would not select the text.
            field.EndWriting();
        }
    }
}
