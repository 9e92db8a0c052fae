namespace Kestrava.Engine.Tests.Time;

public class ClockTests
{
    class Watch : Component
    {
        public double Frames, LastStep;

        protected override void PhysicsStep() => LastStep = Clock.Time;
        protected override void Frame() => Frames += Clock.FrameTime;
    }

    /// <summary>Times that are noted in a physics step are compared in frames, and the other way round.</summary>
    [Theory]
    [InlineData(1 / 144f)]
    [InlineData(0.02f)]
    [InlineData(0.25f)]
    [InlineData(2f)]
    public void Physics_steps_and_frames_agree_on_the_time(float frame)
    {
        GameLoop.Begin();
        var watch = new SceneObject("watch").Add<Watch>();
        for (int i = 0; i < 300; i++) GameLoop.Step(frame);
        Assert.InRange(Clock.Time - watch.LastStep, -0.001, Clock.FixedStep);
        Assert.Equal(Clock.Time, watch.Frames, 0.01);
        Assert.Equal(300 * frame, Clock.UnscaledTime, 0.01);
    }
}
