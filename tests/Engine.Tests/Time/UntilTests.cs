/*
 * Checks waits that end by a condition, by passed time or by the end of a component. The Watch
 * replaces the clock's time source, so real time moves only when Run moves it, and the tests need
 * no actual waiting. The constructor sets the source after GameLoop.Begin, and Dispose begins
 * again for the tests that follow.
 */
namespace Kestrava.Engine.Tests.Time;

public sealed class UntilTests : IDisposable
{
    class Actor : Component;

    sealed class Watch : TimeProvider
    {
        public double Passed;
        /// <summary>
        /// At 1000 ticks a second, 0.5 seconds passed gives the timestamp 500.
        /// </summary>
        public override long GetTimestamp() => (long)(Passed * TimestampFrequency);
        public override long TimestampFrequency => 1000;
    }

    readonly Watch watch = new();

    public UntilTests()
    {
        GameLoop.Begin();
        Clock.Source = watch;
    }

    public void Dispose() => GameLoop.Begin();

    void Run(double seconds)
    {
        // Real time moves first, so that the step already sees it.
        watch.Passed += seconds;
        GameLoop.Step((float)seconds);
    }

    [Fact]
    public async Task Until_checks_at_once_and_returns_false_on_timeout()
    {
        bool isSo = true;
        Assert.True(Until.So(() => isSo, 0).IsCompletedSuccessfully);
        isSo = false;
        Assert.False(await Until.So(() => isSo, 0));
        var (soon, late) = (Until.So(() => isSo, 1), Until.So(static () => false, 1));
        Run(0.5);
        Assert.False(soon.IsCompleted || late.IsCompleted);
        isSo = true;
        // This makes 0.9 seconds, so only the condition can have ended the first wait; the second
        // needs the 0.2 below to pass its limit of 1.
        Run(0.4);
        Assert.True(soon.IsCompleted && await soon && !late.IsCompleted);
        Run(0.2);
        Assert.True(late.IsCompleted && !await late);
    }

    [Fact]
    public void A_wait_in_game_time_stops_while_the_game_is_paused()
    {
        var (real, game) = (Until.Passed(1), Until.PassedInGame(1));
        Clock.TimeScale = 0;
        for (int second = 0; second < 3; second++) Run(1);
        Assert.True(real.IsCompleted && !game.IsCompleted);
        Clock.TimeScale = 1;
        // 30 steps of 0.05 make 1.5 seconds of game time, enough for the wait of 1.
        for (int part = 0; part < 30; part++) Run(0.05);
        Assert.True(game.IsCompleted);
    }

    [Fact]
    public void A_wait_is_cancelled_when_its_component_is_destroyed()
    {
        var actor = new SceneObject("actor").Add<Actor>();
        var wait = Until.So(static () => false, life: actor.Lifetime);
        Run(0.1);
        actor.Object.Destroy();
        Run(0.1);
        Assert.True(wait.IsCanceled);
    }
}
