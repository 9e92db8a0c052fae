/*
 * Checks how mouse, wheel, touch and key input finds its way to interface elements, on screen
 * canvases and on canvases in the world. Tests build boxes that catch touches, act through Hand or
 * Devices, and look at recorded events or click counters. Device reports are followed by a
 * GameLoop.Step, which has them handled. Time matters too: some steps are long on purpose, to get
 * past the guard against double clicks or to let a list settle.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;

namespace Kestrava.Engine.Tests.Interface;

public class PointerTests
{
    readonly Area screen;
    readonly List<string> events = [];

    public PointerTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
    }

    /// <summary>
    /// Writes the events it receives into a list in the order of their arrival, so a test can
    /// compare the whole sequence. Events has to be set while the component is added, before any
    /// input arrives.
    /// </summary>
    sealed class Ear : Component, IPointerDown, IPointerUp, IPointerClick, IPointerDrag, IPointerHover, IPointerScroll
    {
        public List<string> Events = null!;

        public void PointerDown(PointerEvent e) => Events.Add("down");
        public void PointerUp(PointerEvent e) => Events.Add("up");
        /// <summary>
        /// IsDragging is still set when a click follows a drag, which lets a receiver tell the two
        /// apart.
        /// </summary>
        public void PointerClicked(PointerEvent e) => Events.Add(e.IsDragging ? "click after drag" : "click");
        public void DragBegan(PointerEvent e) => Events.Add("drag");
        public void Dragged(PointerEvent e) { }
        public void DragEnded(PointerEvent e) => Events.Add("drag ended");
        public void PointerEntered(PointerEvent e) => Events.Add("enter");
        public void PointerLeft(PointerEvent e) => Events.Add("leave");
        public void Scrolled(PointerEvent e) => Events.Add($"scroll {e.Wheel}");
    }

    Area Box(Area parent, string name, float x, float y, float width, float height)
    {
        var box = parent.Child(name).Hang(At.TopLeft, width, height, x, y);
        // The image makes the box a target for the pointer.
        box.Object.Add<Image>().CatchesTouches = true;
        return box;
    }

    [Fact]
    public void Pointer_events_of_a_child_reach_its_parent()
    {
        var panel = Box(screen, "panel", 0, 0, 400, 400);
        panel.Object.Add<Ear>(ear => ear.Events = events);
        Box(panel, "child", 50, 50, 100, 100);
        Hand.Click(new Vector2(100, 100));
        // Leaves the child but stays on the panel, so neither "leave" nor a second "enter" is
        // expected.
        Hand.Move(new(300, 300));
        Devices.ReportWheel(-2);
        GameLoop.Step(0.01f);
        // Press and release hit the same child, so a click comes even after a drag, between "up"
        // and "drag ended".
        Hand.Drag(new(100, 100), new(150, 100));
        Hand.Move(new(600, 600));
        Assert.Equal(["enter", "down", "up", "click", "scroll -2", "down", "drag", "up", "click after drag", "drag ended", "leave"], events);
        Assert.False(Canvases.IsOver(new(600, 600)));
        Assert.True(Canvases.IsOver(new(300, 300)));
    }

    [Fact]
    public void Losing_window_focus_releases_a_held_button_without_a_click()
    {
        Box(screen, "buy", 0, 0, 100, 100).Object.Add<Ear>(ear => ear.Events = events);
        Hand.Press(new(50, 50));
        Devices.ReportFocus(false);
        // The lost focus alone brings the "up"; the real release afterwards must not add a second
        // one or a click.
        GameLoop.Step(0);
        Hand.Release();
        Assert.Equal(["enter", "down", "up"], events);
        Hand.Click(new Vector2(50, 50));
        Assert.Equal("click", events[^1]);
    }

    [Fact]
    public void A_double_click_does_not_hit_what_the_first_click_uncovered()
    {
        var below = Box(screen, "buy", 0, 0, 100, 100);
        below.Object.Add<Ear>(ear => ear.Events = events);
        var above = Box(screen, "close", 0, 0, 100, 100);
        above.Object.Add<Button>().Clicked += () => above.Object.SetActive(false);
        // The first click hides the upper box. The other two follow at the same place within a few
        // frames of 1/60 s and would hit the lower one, but are swallowed.
        for (int click = 1; click <= 3; click++) Hand.Click(new Vector2(50, 50));
        Assert.DoesNotContain("down", events);
        // After 0.3 s the place counts again. The two quick clicks that follow both arrive, since
        // the first of them uncovers nothing.
        GameLoop.Step(0.3f);
        Hand.Click(new Vector2(50, 50));
        Hand.Click(new Vector2(50, 50));
        Assert.Equal(2, events.Count("click".Equals));

        above.Object.SetActive(true);
        GameLoop.Step(0.3f);
        Hand.Click(new Vector2(50, 50));
        Hand.Click(new Vector2(60, 60)); // aimed at another place
        Assert.Equal(3, events.Count("click".Equals));
    }

    [Fact]
    public void Clicks_hit_the_top_element_unless_it_lets_them_through()
    {
        int clicks = 0;
        var button = Box(screen, "button", 0, 0, 100, 100).Object.Add<Button>();
        button.Clicked += () => clicks++;
        var cover = Box(screen, "cover", 0, 0, 200, 200);
        Hand.Click(new Vector2(50, 50));
        Assert.Equal(0, clicks);
        var group = cover.Object.Add<Group>();
        // The cover still lies on top, but its group now lets the pointer through to the button
        // behind.
        group.CatchesTouches = false;
        Hand.Click(new Vector2(50, 50));
        Assert.Equal(1, clicks);
        group.StopsTouches = true;
        group.CatchesTouches = true;
        // This button shares the counter, so a count that stays at 1 rules out both it and the one
        // behind.
        cover.Object.Add<Button>().Clicked += () => clicks++;
        Hand.Click(new Vector2(50, 50));
        Assert.Equal(1, clicks); // neither reaches it nor what lies behind
        cover.Object.Destroy();
        Hand.Press(new(50, 50));
        Hand.Move(new(300, 50)); // taken away before letting go
        Hand.Release();
        Assert.Equal(1, clicks);
        button.IsInteractable = false;
        Hand.Click(new Vector2(50, 50));
        Assert.Equal((1, ControlState.Off), (clicks, button.State));
    }

    [Fact]
    public void Dragging_a_list_presses_nothing_and_it_glides_on_and_springs_back()
    {
        int clicks = 0;
        var window = Box(screen, "window", 0, 0, 200, 200);
        window.Object.Add<Clip>();
        var content = window.Child("content").Band(1);
        content.Object.Add<Column>();
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        for (int i = 0; i < 50; i++)
        {
            var row = content.Child<Button>();
            row.Area.SizeDelta = new(0, 40);
            row.Object.Add<Image>().CatchesTouches = true;
            row.Clicked += () => clicks++;
        }
        GameLoop.Step(0.01f);
        // 50 rows of 40 make 2000, and 1 is the upper end of the list. With a window of 200, the
        // position can go from 0 to 1800.
        Assert.Equal((2000, 1), (content.Height, list.NormalizedPosition.Y));

        Hand.Drag(new(100, 150), new(100, 50));
        float pulled = content.AnchoredPosition.Y;
        // The finger's way is 100; the range leaves room for the start of the drag and for gliding
        // in the release frame.
        Assert.InRange(pulled, 90, 130);
        for (int i = 0; i < 10; i++) GameLoop.Step(1 / 60f);
        Assert.True(content.AnchoredPosition.Y > pulled + 20);
        Assert.Equal(0, clicks);

        // 0 is the lower end, so the drag of 130 pulls the content past 1800. The 90 frames, 1.5
        // s, give it time to spring back.
        list.NormalizedPosition = new(0, 0);
        Hand.Drag(new(100, 150), new(100, 20)); // beyond the end
        for (int i = 0; i < 90; i++) GameLoop.Step(1 / 60f);
        Assert.Equal(1800, content.AnchoredPosition.Y, 0.5f);
        // A plain click counts once the list rests, so the zero above was due to the drags and not
        // to dead buttons.
        Hand.Click(new Vector2(100, 100));
        Assert.Equal(1, clicks);
        Assert.False(Canvases.IsOver(new(100, 300))); // rows outside the window are not there
    }

    /// <summary>Rows beyond the next page are not laid out, which must not be noticeable.</summary>
    [Fact]
    public void Keys_and_clicks_reach_every_button_of_a_long_list()
    {
        const int rows = 60;
        var pressed = new List<int>();
        screen.Object.Add<FocusPanel>();
        var window = Box(screen, "window", 0, 0, 200, 200);
        window.Object.Add<Clip>();
        var content = window.Child("content").Band(1);
        content.Object.Add<Column>();
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        for (int i = 0; i < rows; i++)
        {
            // A copy for each round: the lambda would otherwise share the loop's i and add its
            // final value.
            int number = i;
            var row = content.Child("row");
            row.Object.Add<Row>();
            var button = row.Child<Button>();
            button.Area.SizeDelta = new(100, 20 + i % 3 * 10); // rows are as high as what stands in them
            button.Object.Add<Image>().CatchesTouches = true;
            button.Clicked += () => pressed.Add(number);
        }
        GameLoop.Step(0.01f);
        // Heights repeat as 20, 30 and 40, which is 30 on average; 60 rows divide evenly into
        // threes.
        Assert.Equal(rows * 30, content.Height);
        Hand.Tap(Key.Down); // shows the focus
        for (int i = 0; i < rows; i++)
        {
            Hand.Tap(Key.Enter);
            Hand.Tap(Key.Down);
        }
        // Equal to the whole range, so focus reached each button once and in order, including rows
        // that were far outside the window at the start.
        Assert.Equal(Enumerable.Range(0, rows), pressed);

        pressed.Clear();
        foreach (float place in (float[])[1, 0, 0.5f])
        {
            list.NormalizedPosition = new(0, place);
            // Ends any movement of the list, so that it stays at the chosen place during the step.
            // The step also keeps clicks at the same point 0.3 s apart.
            list.Stop();
            GameLoop.Step(0.3f);
            Hand.Click(new Vector2(50, 5));
        }
        // The content can move by 1800 - 200 = 1600. At the lower end the click hits 1605: 17
        // groups of 90 make 1530, and the remaining 75 lie in the third row of the next group,
        // number 53. Halfway it is 805 = 8 × 90 + 85, number 26.
        Assert.Equal([0, 53, 26], pressed);
    }

    [Fact]
    public void A_canvas_in_the_world_is_painted_and_can_be_pressed()
    {
        new SceneObject("camera").Add<Camera>();
        var sign = new SceneObject("sign");
        sign.Transform.Position = new(1, 0, 5);
        var canvas = sign.Add<WorldCanvas>(canvas => canvas.Size = new(200, 100));
        int clicks = 0;
        var area = Box(canvas.Area, "button", 0, 0, 100, 100);
        area.Object.Add<Button>().Clicked += () => clicks++;
        // The picture may arrive some frames later, so the loop steps until it is there and gives
        // up after 20 seconds.
        Assert.True(SpinWait.SpinUntil(() =>
        {
            GameLoop.Step(0.01f);
            return canvas.Picture != null;
        }, TimeSpan.FromSeconds(20)), "nobody painted it");
        // The picture has two pixels per unit and four bytes per pixel. The button fills the left
        // half, so pixel 100 of a row is painted and pixel 300 is still empty.
        Assert.Equal((400, 200, 255, 0), (canvas.Picture!.Width, canvas.Picture.Height, canvas.Picture.Pixels[4 * 100], canvas.Picture.Pixels[4 * 300]));

        // one metre to the right at five metres, with half a height of tan 30° × 5
        float pixelsPerMetre = 360 / (MathF.Tan(MathF.PI / 6) * 5), middle = 640 + pixelsPerMetre;
        // One metre is about 125 pixels here, so the sign's middle is near 765. The clicks go to
        // 702, on the button, and 827, on the empty half.
        Hand.Click(new Vector2(middle - pixelsPerMetre * 0.5f, 360));
        Hand.Click(new Vector2(middle + pixelsPerMetre * 0.5f, 360));
        Assert.Equal(1, clicks);
        // Turned around, the sign has its button on the right as seen by the camera, so the next
        // click would hit it if backs could be pressed.
        sign.Transform.Rotation = Numbers.Maths.Euler(0, 180, 0);
        GameLoop.Step(0.01f);
        area.Pivot = At.Middle;
        GameLoop.Step(0.01f);
        Hand.Click(new Vector2(middle + pixelsPerMetre * 0.5f, 360)); // its back
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void A_canvas_in_the_world_has_a_picture_only_while_it_is_shown()
    {
        new SceneObject("camera").Add<Camera>();
        var canvas = new SceneObject("sign").Add<WorldCanvas>(canvas => canvas.PaintsEvery = WorldCanvas.Once);
        // The second round shows that a canvas set to paint once is painted again after it was
        // hidden and shown.
        for (int i = 0; i < 2; i++)
        {
            Assert.True(SpinWait.SpinUntil(() =>
            {
                GameLoop.Step(0.01f);
                return canvas.Picture != null;
            }, TimeSpan.FromSeconds(20)), "nobody painted it");
            var picture = canvas.Picture!;
            canvas.Object.SetActive(false);
            // Hiding drops the picture at once, without a step. The local variable still refers to
            // the old object, so the second check relies on the picture's own == treating a
            // released one as null.
            Assert.Equal((true, true), (canvas.Picture == null, picture == null));
            canvas.Object.SetActive(true);
        }
    }

    [Fact]
    public void Each_finger_presses_its_own_button()
    {
        var pressed = new List<string>();
        // Unlike a for loop, foreach has a fresh x in each round, so each button adds its own
        // number.
        foreach (float x in (float[])[0, 200])
            Box(screen, "pedal", x, 0, 100, 100).Object.Add<Button>().Clicked += () => pressed.Add($"{x}");
        GameLoop.Step(0.01f);
        Devices.ReportTouch(1, TouchPhase.Began, new(50, 50));
        Devices.ReportTouch(2, TouchPhase.Began, new(250, 50));
        GameLoop.Step(0.01f);
        Devices.ReportTouch(2, TouchPhase.Ended, new(250, 50));
        GameLoop.Step(0.01f);
        // A cancelled touch ends without a click, even though it is still on its button; finger 2
        // ended properly and alone counts.
        Devices.ReportTouch(1, TouchPhase.Cancelled, new(50, 50));
        GameLoop.Step(0.01f);
        Assert.Equal(["200"], pressed);
    }
}
