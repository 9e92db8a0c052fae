/*
 * Checks small interface parts one by one: score tiers, counters, prices, steppers, toggles, tap
 * targets, drop-down lists and the padding for a screen's safe area. The constructor starts a game
 * loop with a screen of 1280 x 720, on which a test places its part. Click reports a mouse press
 * and release through the input devices, so it reaches whatever lies on top at that point. A frame
 * runs before such clicks, as their targets need a layout first.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.SafeArea;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Spare;

namespace Kestrava.Game.Tests.Interface;

public class WidgetTests
{
    readonly Area screen;

    public WidgetTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
    }

    /// <summary>
    /// Press and release need a frame each, or the game would see only the last state. A click
    /// therefore takes 0.02 s of game time, which matters where quick second clicks are ignored.
    /// </summary>
    static void Click(Vector2 at)
    {
        Devices.ReportMouse(at, Vector2.One);
        Devices.ReportMouse(MouseButton.Left, true);
        GameLoop.Step(0.01f);
        Devices.ReportMouse(MouseButton.Left, false);
        GameLoop.Step(0.01f);
    }

    [Theory]
    [InlineData(-5, "F")]
    [InlineData(99, "F")]
    [InlineData(100, "E")]
    [InlineData(199, "E")]
    [InlineData(599, "A")]
    [InlineData(600, "S")]
    public void A_score_gets_its_tier_letter(int score, string tier) => Assert.Equal(tier, TierCalculator.CalculateTier(score).Tier);

    [Fact]
    public void A_counter_groups_digits_as_the_language_does()
    {
        var counter = screen.Child<Counter>("Cash", static counter => counter.Value = 100_000);
        float width = counter.NaturalWidth;
        Wording.Speak(Words.In("hi"), LanguageManager.CultureOf("hi"));
        // The Indian grouping has one more separator, 1,00,000 instead of 100,000, and that alone
        // makes the text wider. The counter must follow the language without a new value.
        float wider = counter.NaturalWidth - width;
        // The language is shared by the whole program, so it is reset before the assertion, which
        // would skip the reset if it failed.
        Wording.Speak(null);
        Assert.True(wider > 1, "It is 1,00,000 in India.");
    }

    [Fact]
    public void A_price_is_red_only_while_the_player_cannot_afford_it()
    {
        int purse = 500;
        // The condition is passed as a function and asked again while the price is shown; a plain
        // bool would keep the first answer.
        var price = screen.Price("900", () => purse >= 900);
        Assert.Equal(Ink.Falling, price.Color);
        purse = 1000; // money arrives while the price is shown
        GameLoop.Step(0);
        Assert.Equal(Ink.Text, price.Color);
    }

    [Fact]
    public void A_stepper_stays_in_its_range_and_reports_only_real_changes()
    {
        var told = new List<float>();
        var row = screen.Row().Hang(At.TopLeft, 300, 40);
        var stepper = Templates.Build(() =>
        {
            var stepper = row.Object.Add<StepperSlider>();
            (stepper.decrementButton, stepper.slider, stepper.incrementButton) = (row.IconButton(Icons.Minus), row.Slider(0, 1, 0), row.IconButton(Icons.Plus));
            stepper.valueText = row.Text("");
            return row.Object;
        }).Get<StepperSlider>()!;
        stepper.onValueChanged += told.Add;
        stepper.Initialize(0, 10, 12, "cm");
        // The start value of 12 is cut to the maximum of 10, and setting it up counts as no
        // change, so no event is raised.
        Assert.Equal(("10cm", 0), (stepper.valueText!.Content, told.Count));
        GameLoop.Step(0);
        // The value is already at its maximum, so this click changes nothing and must not be
        // reported. The next one leads from 10 to 9.
        Click(stepper.incrementButton.Area.ScreenPoint(At.Middle));
        Click(stepper.decrementButton.Area.ScreenPoint(At.Middle));
        Assert.Equal([9], told);
        Assert.Equal("9cm", stepper.valueText.Content);
    }

    [Fact]
    public void A_slide_toggle_raises_its_event_when_clicked_but_not_when_set_in_code()
    {
        var told = new List<bool>();
        var track = screen.Child("toggle").Hang(At.TopLeft, 60, 30);
        track.Object.Add<RaycastReceiver>();
        var knob = track.Child("knob").Hang(At.Middle, 30, 30);
        var toggle = track.Object.Add<CustomSlideToggle>(toggle => toggle.checkmark = knob);
        toggle.OnValueChanged += told.Add;
        // The track is 60 wide and the knob 30, so the knob's middle moves between -15 and 15. At
        // 0 it is halfway through its slide.
        Assert.Equal(-15, knob.AnchoredPosition.X);
        toggle.IsOn = true;
        GameLoop.Step(0);
        GameLoop.Step(0.1f);
        Assert.Equal(0, knob.AnchoredPosition.X, 1e-3f);
        GameLoop.Step(1);
        Assert.Equal((15, 0), (knob.AnchoredPosition.X, told.Count));
        Click(new(30, 15));
        Assert.Equal([false], told);
    }

    [Fact]
    public void Small_buttons_accept_clicks_slightly_outside_their_edge()
    {
        int clicks = 0;
        var button = screen.Button("");
        button.Area.Hang(At.TopLeft, 60, 20, 200, 200);
        button.Clicked += () => clicks++;
        var target = button.Object.Add<ExpandedTapTarget>();
        GameLoop.Step(0);
        GameLoop.Step(0);
        GameLoop.Step(0);
        // The button covers 200 to 260 across and 200 to 220 down. The larger area adds 24 on the
        // left and right and 38 above and below, so it starts at (176, 162): a click at x = 180
        // counts, one at 170 does not.
        Assert.Equal(new(60 + 48, 20 + 76), target.proxyRect!.Size);
        Click(new(180, 165));
        Click(new(170, 165));
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void A_drop_down_opens_on_top_and_closes_on_a_choice_or_a_click_outside()
    {
        var choice = screen.DropDown(0, "one", "two", "three");
        choice.Area.Hang(At.BottomLeft, 200, 40, 100, 20); // no room below, so the list opens upwards
        GameLoop.Step(0);
        // The open list has a canvas of its own, so the number of canvases tells whether it is
        // open.
        int canvases = CountCanvases();
        Click(choice.Area.ScreenPoint(At.Middle));
        Assert.Equal(canvases + 1, CountCanvases());
        // A click outside closes the list and leaves the choice at 0.
        Click(new(900, 300));
        Assert.Equal((canvases, 0), (CountCanvases(), choice.Chosen));
        Click(choice.Area.ScreenPoint(At.Middle));
        Click(choice.Area.ScreenPoint(At.Top) - new Vector2(0, 6 + 4 + 60)); // the second from below
        Assert.Equal((canvases, 1), (CountCanvases(), choice.Chosen));

        static int CountCanvases()
        {
            var found = new List<Canvas>();
            Engine.Scenes.SceneLoader.FindAll(found);
            return found.Count;
        }
    }

    [Fact]
    public void A_double_click_on_a_drop_down_option_presses_nothing_under_the_list()
    {
        int pressed = 0;
        var choice = screen.DropDown(0, "one", "two");
        choice.Area.Hang(At.TopLeft, 200, 40, 100, 20);
        var below = screen.Button("Play now");
        below.Area.Hang(At.TopLeft, 200, 200, 100, 60);
        below.Clicked += () => pressed++;
        GameLoop.Step(0);
        Click(choice.Area.ScreenPoint(At.Middle));
        // This point, 70 below the drop-down's edge, lies on the second option and also on the
        // button under the list. The first click chooses and closes the list, so the second would
        // hit the button.
        var second = choice.Area.ScreenPoint(At.Bottom) + new Vector2(0, 6 + 4 + 60);
        Click(second);
        Click(second);
        Assert.Equal((1, 0), (choice.Chosen, pressed));
        // The protection must end: after half a second a click at the same place reaches the
        // button again.
        GameLoop.Step(0.5f);
        Click(second);
        Assert.Equal(1, pressed);
    }

    [Theory]
    [InlineData(0, 0, 1280, 720, false, false, 0, 0)]
    [InlineData(90, 0, 1190, 690, true, true, 65, -5)]   // a camera on the left, 30 pixels at the top
    [InlineData(90, 0, 1190, 700, false, false, 0, 0)]   // the camera is on the other side; 20 pixels are too few
    [InlineData(0, 40, 1280, 680, false, false, 0, 15)]
    public void Safe_area_padding_keeps_panels_out_of_unsafe_edges(float x, float y, float width, float height, bool isLeft, bool hasTop, float left, float up)
    {
        // An unsafe edge is padded by its width less 25, and by nothing if that is negative: 90
        // gives 65, 40 gives 15 and 20 gives 0. The safe area's y counts from the bottom, so a
        // height of 690 with y = 0 leaves 30 free at the top.
        Display.SafeArea = new(x, y, width, height);
        Display.Orientation = isLeft ? ScreenOrientation.LandscapeLeft : ScreenOrientation.LandscapeRight;
        var panel = screen.Child("panel").Fill();
        var padding = panel.Object.Add<SafeAreaPadding>(padding => padding.left = padding.right = padding.top = padding.bottom = true);
        var ground = panel.Child("ground").Fill();
        ground.Object.Add<IgnoreSafeAreaPadding>(ignore => ignore.safeAreaPadding = padding);
        var badge = screen.Child("badge").Hang(At.TopLeft, 50, 50);
        badge.Object.Add<SafeAreaPadding>(padding => padding.left = padding.top = padding.bottom = true);
        GameLoop.Step(0);
        // A positive "up" is padding at the bottom and a negative one padding at the top; no case
        // has both.
        Assert.Equal(new(left, up > 0 ? up : 0), panel.OffsetMin);
        Assert.Equal(new(0, hasTop ? up : 0), panel.OffsetMax);
        // The ground undoes its parent's padding and still fills the screen, so no bare strip
        // shows at the edges.
        Assert.Equal(screen.Size, ground.Size);
        Assert.Equal((new(left, up), new(50, 50)), (badge.AnchoredPosition, badge.Size)); // moves and keeps its size

        Display.SafeArea = new(0, 0, 1280, 720);
        GameLoop.Step(0);
        Assert.Equal(screen.Size, panel.Size);
    }
}
