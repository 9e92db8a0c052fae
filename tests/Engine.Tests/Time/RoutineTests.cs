/*
 * Exercises routines, which are iterators that yield Wait values, and tasks whose awaiting code
 * continues on the main thread. Starting a routine runs it up to its first wait, and GameLoop.Step
 * carries it on from there. The iterators write to the shared story list, from which the tests
 * read what has run and in which order. Their finally blocks add the last entry, which shows that
 * an iterator was closed even if it never reached its end.
 */
using System.Runtime.CompilerServices;

namespace Kestrava.Engine.Tests.Time;

public class RoutineTests
{
    class Actor : Component;

    readonly List<string> story = [];
    readonly Actor actor;

    public RoutineTests()
    {
        GameLoop.Begin();
        actor = new SceneObject("actor").Add<Actor>();
    }

    IEnumerator<Wait> Tell()
    {
        try
        {
            story.Add("now");
            yield return Wait.NextFrame;
            story.Add("next frame");
            yield return Wait.Seconds(0.1f);
            story.Add("later");
            yield return Wait.EndOfFrame;
            story.Add("drawn");
            yield return Wait.RealSeconds(1);
            story.Add("end");
        }
        finally
        {
            story.Add("closed");
        }
    }

    [Fact]
    public void Routine_waits_follow_game_time_or_real_time_as_requested()
    {
        var routine = actor.StartRoutine(Tell());
        Assert.Equal(["now"], story);
        GameLoop.Step(0.05f);
        Assert.Equal("next frame", story[^1]);
        // The wait of 0.1 seconds began in the previous step, so 0.06 is too short and 0.12 is
        // enough. That last step also reaches the end of its frame, which is why it adds both
        // "later" and "drawn".
        GameLoop.Step(0.06f);
        Assert.Equal("next frame", story[^1]);
        GameLoop.Step(0.06f);
        Assert.Equal(["now", "next frame", "later", "drawn"], story);
        // Game time stands still from here, so only the wait in real seconds can end: 0.9 is short
        // of 1, and 0.2 more makes 1.1.
        Clock.TimeScale = 0;
        GameLoop.Step(0.9f);
        Assert.Equal("drawn", story[^1]);
        GameLoop.Step(0.2f);
        Assert.Equal(["end", "closed"], story[^2..]);
        Assert.True(routine!.IsDone);
    }

    [Theory]
    [InlineData("component off", false)]
    [InlineData("object off", true)]
    [InlineData("destroyed", true)]
    [InlineData("stopped", true)]
    public void A_routine_ends_with_its_object_but_not_when_its_component_is_disabled(string deed, bool ends)
    {
        var routine = actor.StartRoutine(Tell());
        switch (deed)
        {
            case "component off": actor.IsEnabled = false; break;
            case "object off": actor.Object.SetActive(false); break;
            case "destroyed": actor.Object.Destroy(); break;
            default: actor.StopRoutine(routine); break;
        }
        // Checked before the next step, because a routine that ends must be closed by the deed
        // itself.
        Assert.Equal(ends, story.Contains("closed"));
        GameLoop.Step(0.01f);
        Assert.Equal(!ends, story.Contains("next frame"));
    }

    IEnumerator<Wait> DestroyItself()
    {
        try
        {
            // An iterator cannot be disposed while it is running, so the closing has to wait for
            // the yield below. It still happens before StartRoutine returns.
            actor.Object.Destroy();
            story.Add("still running");
            yield return Wait.NextFrame;
            story.Add("never");
        }
        finally
        {
            story.Add("closed");
        }
    }

    [Fact]
    public void A_routine_that_destroys_its_object_runs_to_its_next_wait()
    {
        actor.StartRoutine(DestroyItself());
        Assert.Equal(["still running", "closed"], story);
        Assert.Null(actor.StartRoutine(Tell())); // refused: the object is gone
        Assert.Equal(2, story.Count);
    }

    [Fact]
    public void A_throwing_wait_condition_ends_only_its_own_routine()
    {
        // Started before Tell, whose progress in the same step shows that the exception was
        // contained.
        var broken = actor.StartRoutine(Ask());
        actor.StartRoutine(Tell());
        GameLoop.Step(0.01f);
        Assert.True(broken!.IsDone);
        Assert.Contains("asked no more", story);
        Assert.Contains("next frame", story);
    }

    IEnumerator<Wait> Ask()
    {
        try
        {
            yield return Wait.Until(static () => throw new InvalidOperationException("gone"));
        }
        finally
        {
            story.Add("asked no more");
        }
    }

    [Fact]
    public void Code_awaiting_a_signal_resumes_later_on_the_main_thread()
    {
        GameLoop.Begin();
        var signal = new Signal();
        // Means "not resumed yet", as no running thread has the managed id 0.
        int thread = 0;
        async void Wait()
        {
            await signal.Task;
            thread = Environment.CurrentManagedThreadId;
        }
        Wait();
        // Completing the signal must not run the waiting code inside this call; it is left for the
        // next step, even one of zero length.
        signal.SetResult();
        Assert.Equal(0, thread);
        GameLoop.Step(0);
        Assert.Equal(Environment.CurrentManagedThreadId, thread);
    }

    [Fact]
    public void An_exception_in_an_unawaited_task_is_reported()
    {
        var heard = new List<string>();
        void Hear(Exception fault) => heard.Add(fault.Message);
        MainThread.HearLostFaults();
        Log.Faulted += Hear;
        Lose();
        // .NET reports an unobserved task exception only when the finalizer runs, so collection
        // and finalizers come before the step, and the handler stays attached until after it.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GameLoop.Step(0);
        Log.Faulted -= Hear;
        Assert.Contains("lost", heard); // among those of other tests

        [MethodImpl(MethodImplOptions.NoInlining)] // otherwise this method would still hold the task
        static void Lose() => _ = Task.FromException(new InvalidOperationException("lost"));
    }

    /// <summary>Otherwise xunit would wait for ever for tasks that only another frame continues.</summary>
    [Fact]
    public void A_test_runs_in_the_context_of_its_game() => Assert.IsType<MainThread>(SynchronizationContext.Current);
}
