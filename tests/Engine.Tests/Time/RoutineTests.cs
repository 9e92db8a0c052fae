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
    public void Waits_follow_the_clock_they_name()
    {
        var routine = actor.StartRoutine(Tell());
        Assert.Equal(["now"], story);
        GameLoop.Step(0.05f);
        Assert.Equal("next frame", story[^1]);
        GameLoop.Step(0.06f);
        Assert.Equal("next frame", story[^1]);
        GameLoop.Step(0.06f);
        Assert.Equal(["now", "next frame", "later", "drawn"], story);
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
    public void It_ends_with_its_object_not_with_the_components_switch(string deed, bool ends)
    {
        var routine = actor.StartRoutine(Tell());
        switch (deed)
        {
            case "component off": actor.IsEnabled = false; break;
            case "object off": actor.Object.SetActive(false); break;
            case "destroyed": actor.Object.Destroy(); break;
            default: actor.StopRoutine(routine); break;
        }
        Assert.Equal(ends, story.Contains("closed"));
        GameLoop.Step(0.01f);
        Assert.Equal(!ends, story.Contains("next frame"));
    }

    IEnumerator<Wait> DestroyItself()
    {
        try
        {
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
    public void One_that_ends_itself_runs_to_its_next_wait()
    {
        actor.StartRoutine(DestroyItself());
        Assert.Equal(["still running", "closed"], story);
        Assert.Null(actor.StartRoutine(Tell())); // refused: the object is gone
        Assert.Equal(2, story.Count);
    }

    [Fact]
    public void A_condition_that_throws_ends_its_routine_alone()
    {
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
    public void Awaited_signals_resume_in_a_later_pump_on_the_main_thread()
    {
        GameLoop.Begin();
        var signal = new Signal();
        int thread = 0;
        async void Wait()
        {
            await signal.Task;
            thread = Environment.CurrentManagedThreadId;
        }
        Wait();
        signal.SetResult();
        Assert.Equal(0, thread);
        GameLoop.Step(0);
        Assert.Equal(Environment.CurrentManagedThreadId, thread);
    }

    [Fact]
    public void A_fault_that_nobody_awaits_is_heard()
    {
        var heard = new List<string>();
        void Hear(Exception fault) => heard.Add(fault.Message);
        MainThread.HearLostFaults();
        Log.Faulted += Hear;
        Lose();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GameLoop.Step(0);
        Log.Faulted -= Hear;
        Assert.Contains("lost", heard); // among those of other tests

        [MethodImpl(MethodImplOptions.NoInlining)] // otherwise this method would still hold the task
        static void Lose() => _ = Task.FromException(new InvalidOperationException("lost"));
    }
}
