/*
 * Drives a Rounds object with work that the test finishes by hand: each begun round adds a Signal
 * to begun, so the list's count tells how many rounds have started. Requests only note a wish;
 * GameLoop.Step is what begins a round and takes up the end of one.
 */
namespace Kestrava.Engine.Tests.Time;

public sealed class RoundsTests : IDisposable
{
    readonly Rounds rounds = new();
    readonly List<Signal> begun = [];

    public RoundsTests() => GameLoop.Begin();
    public void Dispose() => GameLoop.Begin();

    Task Ask() => rounds.Ask(() =>
    {
        begun.Add(new());
        return begun[^1].Task;
    });

    [Fact]
    public void Requests_during_a_round_share_the_next_one_even_if_it_fails()
    {
        var all = Ask();
        Assert.Same(all, Ask());
        GameLoop.Step(0.1f);
        Assert.Single(begun); // both requests came before it began
        Assert.True(rounds.IsRunning && !rounds.IsAskedAgain);

        Ask();
        Ask();
        GameLoop.Step(0.1f);
        Assert.Single(begun);
        // The two requests made meanwhile must survive this failure and still lead to one round,
        // not two.
        begun[0].SetException(new InvalidOperationException("the first round has failed"));
        GameLoop.Step(0.1f);
        Assert.Equal(2, begun.Count);

        begun[1].SetResult();
        GameLoop.Step(0.1f);
        // The task of the very first request outlasts the failed round and succeeds with the
        // second one.
        Assert.True(all.IsCompletedSuccessfully && !rounds.IsRunning);
        Ask();
        GameLoop.Step(0.1f);
        Assert.Equal(3, begun.Count);
    }
}
