/*
 * Feeds key, mouse, gamepad and touch reports into Devices and checks what a frame then reads from
 * it. Reports become visible through GameLoop.Step, so the tests report first, step, and then
 * assert. Several changes of one input within one gap are spread over the following frames, in
 * order. Devices, Keycaps and Padcaps are static, and the constructor begins the loop before each
 * case. The last two tests need no frame: they check how names of keys and buttons become the
 * labels shown to the player.
 */
using Kestrava.Engine.Input;

namespace Kestrava.Engine.Tests.Input;

public class DeviceTests
{
    /// <summary>
    /// xUnit creates a new instance for each test case, so the loop begins anew even for each row
    /// of a Theory.
    /// </summary>
    public DeviceTests() => GameLoop.Begin();

    [Fact]
    public void A_key_tapped_between_two_frames_is_reported_as_pressed_and_released()
    {
        Devices.ReportKey(Key.Enter, true);
        Devices.ReportKey(Key.Enter, false);
        Devices.ReportKey(Key.Enter, true);
        var seen = new List<(bool, bool, bool)>();
        // Down, up, down take one frame each; the fourth frame brings no change and only shows
        // that the key is still held.
        for (int i = 0; i < 4; i++)
        {
            GameLoop.Step(0);
            seen.Add((Devices.WasPressed(Key.Enter), Devices.IsHeld(Key.Enter), Devices.WasReleased(Key.Enter)));
        }
        Assert.Equal([(true, true, false), (false, false, true), (true, true, false), (false, true, false)], seen);
    }

    [Fact]
    public void Clicks_within_one_slow_frame_keep_their_positions()
    {
        foreach (int x in (int[])[10, 20])
        {
            Devices.ReportMouse(new Vector2(x, 0), Vector2.One);
            Devices.ReportMouse(MouseButton.Left, true);
            Devices.ReportMouse(MouseButton.Left, false);
        }
        Devices.ReportMouse(new Vector2(30, 0), Vector2.One);
        var seen = new List<(bool, bool, float)>();
        // The position waits for the clicks: it stays 10 until the first release has been seen,
        // and the last move to 30 shows only in the fifth frame.
        for (int i = 0; i < 5; i++)
        {
            GameLoop.Step(0);
            seen.Add((Devices.WasPressed(MouseButton.Left), Devices.WasReleased(MouseButton.Left), Devices.MousePosition.X));
        }
        Assert.Equal([(true, false, 10), (false, true, 10), (true, false, 20), (false, true, 20), (false, false, 30)], seen);
    }

    [Fact]
    public void Driving_keys_are_ignored_while_typing_and_released_when_focus_is_lost()
    {
        Devices.ReportKey(Key.W, true);
        GameLoop.Step(0);
        Assert.True(Devices.IsHeld(Key.W));
        // This takes effect without a step, unlike the reports.
        Devices.IsTyping = true;
        Assert.False(Devices.IsHeld(Key.W));
        Devices.IsTyping = false;
        Devices.ReportFocus(false);
        // W was never reported as up, so the release must come from the loss of focus.
        GameLoop.Step(0);
        Assert.False(Devices.IsHeld(Key.W));
        Assert.True(Devices.WasReleased(Key.W));
        Devices.ReportFocus(true);
        GameLoop.Step(0);
        Assert.True(Devices.GotFocus);
        GameLoop.Step(0);
        Assert.False(Devices.GotFocus);
    }

    [Fact]
    public void Lost_focus_releases_gamepad_buttons_and_small_stick_drift_is_ignored()
    {
        Devices.ReportPad(PadButton.South, true);
        Devices.ReportPad(PadAxis.LeftY, 0.08f);
        Devices.ReportPad(PadAxis.RightTrigger, 1);
        GameLoop.Step(0);
        // The drift of 0.08 reads as 0, while the full trigger keeps its 1.
        Assert.Equal((0, 1), (Devices.Axis(PadAxis.LeftY), Devices.Axis(PadAxis.RightTrigger)));
        Devices.ReportFocus(false);
        Devices.ReportPad(PadButton.South, false); // input without the focus of the window changes nothing
        GameLoop.Step(0);
        Assert.True(Devices.WasReleased(PadButton.South));
        Assert.Equal(DeviceKind.Pad, Devices.LastUsed);
        Devices.ReportPadsGone();
        GameLoop.Step(0);
        Assert.Equal(DeviceKind.Keyboard, Devices.LastUsed);
    }

    [Fact]
    public void Letters_typed_in_a_slow_frame_are_not_read_as_keys_after_typing_ends()
    {
        Devices.IsTyping = true;
        foreach (bool down in (bool[])[true, false, true, false]) Devices.ReportKey(Key.O, down);
        GameLoop.Step(0);
        Assert.Equal(2, Devices.Typed.Count);
        Devices.IsTyping = false;
        // Typed got both letters in one frame, but the second tap would only now appear as a key
        // press.
        GameLoop.Step(0);
        Assert.False(Devices.WasPressed(Key.O));
    }

    [Fact]
    public void AltGr_types_a_character_and_triggers_no_shortcut()
    {
        foreach (var key in (Key[])[Key.LeftCtrl, Key.RightAlt, Key.Q]) Devices.ReportKey(key, true); // as Windows reports it
        Devices.ReportText("@");
        GameLoop.Step(0);
        // The character comes as a stroke of its own, without a key and without Ctrl, although
        // LeftCtrl is down.
        Assert.Equal(new(Key.None, "@", WithCtrl: false, WithShift: false), Devices.Typed[^1]);
        Assert.DoesNotContain(Devices.Typed, stroke => stroke.Key == Key.Q && stroke.WithCtrl);
    }

    [Fact]
    public void A_quick_touch_is_reported_as_begun_and_then_ended()
    {
        Devices.ReportTouch(7, TouchPhase.Began, new(10, 10));
        Devices.ReportTouch(7, TouchPhase.Ended, new(10, 10));
        GameLoop.Step(0);
        Assert.Equal(TouchPhase.Began, Devices.Touches.Single().Phase);
        GameLoop.Step(0);
        Assert.Equal(TouchPhase.Ended, Devices.Touches.Single().Phase);
        GameLoop.Step(0);
        Assert.Empty(Devices.Touches);
    }

    [Fact]
    public void Key_hints_and_shortcuts_follow_a_French_keyboard_layout()
    {
        foreach (var (place, letter) in new[] { (Key.A, "Q"), (Key.Q, "A"), (Key.W, "z"), (Key.M, ","), (Key.Period, "v") }) Keycaps.Report(place, letter);
        // D was not reported and keeps its own name, as does SHIFT.
        Assert.Equal(("Z", "Q D", ",", "SHIFT"), (Keycaps.Of("W"), Keycaps.Of("A D"), Keycaps.Of("M"), Keycaps.Of("SHIFT")));
        // The other direction: the letter Q is found at the place A.
        Assert.Equal((Key.A, Key.M, Key.V), (Keycaps.ByLetter(Key.Q), Keycaps.ByLetter(Key.M), Keycaps.ByLetter(Key.Period)));
    }

    [Theory]
    [InlineData(PadFace.Letters, "A", "LB RB")]
    [InlineData(PadFace.MirroredLetters, "B", "L R")]
    [InlineData(PadFace.Shapes, "✕", "L1 R1")]
    public void Button_hints_match_the_labels_of_the_gamepad(PadFace face, string lower, string shoulders)
    {
        Padcaps.Face = face;
        Assert.Equal((lower, shoulders, "↑"), (Padcaps.Of("A"), Padcaps.Of("LB RB"), Padcaps.Of("↑")));
    }
}
