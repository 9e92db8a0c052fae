/*
 * Checks the timing of tweens, their easing curves and events, and the animations of interface
 * elements built on them. New registers a tween that logs its values in written and its events in
 * told, and Step then runs one frame for each given length. Options such as loops or a delay are
 * set after the registration, which works because no frame runs in between.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Widgets.Tweens;
using Kestrava.Game.Spare;

namespace Kestrava.Game.Tests.Interface;

public class TweenTests
{
    readonly List<float> written = [];
    readonly List<string> told = [];

    public TweenTests()
    {
        GameLoop.Begin();
        Clock.FixedStep = 1; // allows long frames
    }

    MiniTween New(float duration) => MiniTweenRunner.Instance.Register(
        new MiniTween(duration, written.Add).OnStepComplete(() => told.Add("loop")).OnComplete(() => told.Add("end")));

    static void Step(params float[] frames)
    {
        foreach (float frame in frames) GameLoop.Step(frame);
    }

    /// <summary>
    /// The values follow from the usual formulas, such as 2 * 0.25² = 0.125 for InOutQuad. OutBack
    /// lies above 1 on its way, so values must not be clamped.
    /// </summary>
    [Theory]
    [InlineData(Ease.Linear, 0.5, 0.5)]
    [InlineData(Ease.InQuad, 0.5, 0.25)]
    [InlineData(Ease.OutQuad, 0.5, 0.75)]
    [InlineData(Ease.InOutQuad, 0.25, 0.125)]
    [InlineData(Ease.InCubic, 0.5, 0.125)]
    [InlineData(Ease.OutCubic, 0.5, 0.875)]
    [InlineData(Ease.InOutCubic, 0.75, 0.9375)]
    [InlineData(Ease.OutBack, 0.5, 1.0876975)]
    [InlineData(Ease.OutElastic, 0.075, 1)]
    [InlineData(Ease.OutBounce, 0.5, 0.765625)]
    public void Easing_curves_run_from_0_to_1_with_the_expected_value_between(Ease ease, float at, float value)
    {
        Assert.Equal((0, 1), (MathF.Round(Easing.Evaluate(ease, 0), 5), MathF.Round(Easing.Evaluate(ease, 1), 5)));
        Assert.Equal(value, Easing.Evaluate(ease, at), 1e-5f);
    }

    [Fact]
    public void The_rest_of_a_frame_after_a_delay_counts_for_the_tween()
    {
        Step(0);
        New(1).SetDelay(0.5f);
        // The frames add up to 0.6 s; the delay takes 0.5 and the tween gets 0.1. Nothing may be
        // written during the delay.
        Step(0.3f, 0.3f);
        Assert.Equal(0.1f, Assert.Single(written), 1e-5f);
    }

    [Fact]
    public void A_long_frame_completes_one_loop_and_a_yoyo_returns_on_the_same_curve()
    {
        Step(0);
        New(1).SetLoops(3).SetEase(Ease.OutQuad);
        // The frame is long enough for all three loops, but a frame completes one at most. The
        // time left over is kept, so frames of length 0 complete the others.
        Step(3);
        Assert.Equal(["loop"], told);
        Step(0, 0);
        Assert.Equal(["loop", "loop", "loop", "end"], told);

        written.Clear();
        New(1).SetLoops(2, LoopType.Yoyo).SetEase(Ease.OutQuad);
        Step(1, 0.25f);
        // A quarter of the way back, the curve is read at 0.75: 1 - 0.25² = 0.9375. Easing the way
        // back anew would give 0.5625.
        Assert.Equal([1, 0.9375f], written);
    }

    [Fact]
    public void Killing_a_tween_raises_no_event_and_can_write_the_end_value()
    {
        Step(0);
        var tween = New(1).SetEase(Ease.OutBack);
        Step(0.5f);
        tween.Kill(complete: true);
        tween.Kill(complete: true);
        Step(1);
        // One value comes from the frame and one from the first Kill; the second Kill and the
        // later frame write nothing.
        Assert.Equal((2, 1), (written.Count, written[1]));
        Assert.Empty(told);
    }

    [Fact]
    public void A_tween_started_when_another_completes_waits_for_the_next_frame()
    {
        Step(0);
        New(0).OnComplete(() => New(1));
        Step(0.5f);
        // The tween of length 0 writes its end value at once. If the new tween ran in the same
        // frame, 0.5 would already follow here.
        Assert.Equal([1], written);
        Step(0.5f);
        Assert.Equal([1, 0.5f], written);
    }

    [Fact]
    public void Animated_elements_return_to_their_original_look()
    {
        var element = Canvas.New("screen").Area.Child("blinker");
        var animator = element.Object.Add<UIAnimator>(animator => (animator.idle, animator.amount) = (UIAnimator.IdleAnim.Blink, 0.2f));
        Step(0, 1.1f);
        var group = element.Object.Get<Group>()!;
        Assert.Equal(0.2f, group.Alpha, 1e-4f);
        animator.IsEnabled = false;
        Step(0.5f);
        Assert.Equal(1, group.Alpha);

        element.Transform.PunchScale(0.5f, 1);
        Step(0.5f);
        Assert.Equal(1.25f, element.Transform.LocalScale.X, 1e-4f);
        Step(0.5f);
        // Compared without tolerance: the punch must restore the exact scale, or repeated punches
        // would slowly change the element's size.
        Assert.Equal(Vector3.One, element.Transform.LocalScale);
        element.TweenAnchorPos(new(100, 0), 1);
        element.Object.Destroy(); // its tween ends quietly
        Step(0.5f);
    }
}
