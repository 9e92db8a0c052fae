using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;

namespace Kestrava.Engine;

/// <summary>Runs one frame, with everything in its order. It needs no window, screen or sound card, and can be stepped by hand with any frame time.</summary>
public static class GameLoop
{
    const int MostStepsAFrame = 8; // after a hitch the world slows down rather than falling ever further behind

    static double stepDebt; // seconds of game time that physics has not simulated yet
    static readonly List<Task> runningWork = [];

    internal static bool IsEndOfFrame { get; private set; }
    public static bool IsQuitting { get; private set; }

    /// <summary>Resets the whole engine: no scenes, no objects, time zero.</summary>
    public static void Begin()
    {
        IsQuitting = false;
        stepDebt = 0;
        lock (runningWork) runningWork.Clear(); // their continuations are dropped with the main thread's queue
        MainThread.Reset();
        Clock.Reset();
        Activation.Reset();
        Routine.Reset();
        PoseBlend.Reset();
        Devices.Reset();
        PhysicsWorld.Reset();
        RoomRunner.Reset();
        Audio.Reset();
        Canvases.Reset();
        Renderer.Reset();
        Assets.Reset();
        SceneLoader.Reset();
        Statics.Reset();
    }

    public static void Step(float frameTime)
    {
        MainThread.Enter();
        Worker.Await();
        double began = Clock.SinceStart;
        FrameWatch.Begin();
        Clock.BeginFrame(frameTime, longest: MostStepsAFrame * Clock.FixedStep);
        Devices.BeginFrame();
        Activation.StartWaiting();
        RoomRunner.ReceiveMessages();
        FrameWatch.Mark("messages");
        RunDueSteps();
        FrameWatch.Mark("steps");
        Canvases.RaisePointerEvents();
        Hooks.Frame.Run();
        FrameWatch.Mark("frame");
        Routine.AdvanceAll();
        FrameWatch.Mark("routines");
        Assets.TellCompleted();
        FrameWatch.Mark("loads");
        SceneLoader.AdvanceLoads();
        FrameWatch.Mark("scenes");
        MainThread.Queue.RunQueued();
        FrameWatch.Mark("tasks");
        RoomRunner.ReportChanges();
        Hooks.LateFrame.Run();
        FrameWatch.Mark("late frame");
        Audio.Update();
        FrameWatch.Mark("sound");
        Canvases.Layout();
        FrameWatch.Mark("layout");
        Renderer.Draw();
        FrameWatch.Mark("drawing");
        IsEndOfFrame = true;
        Routine.AdvanceEndOfFrame();
        IsEndOfFrame = false;
        FrameWatch.End();
        FrameTiming.Cpu = (float)(Clock.SinceStart - began) * 1000;
    }

    static void RunDueSteps()
    {
        stepDebt += Clock.FrameTime;
        int due = (int)Math.Min(stepDebt / Clock.FixedStep + 1e-4, MostStepsAFrame);
        if (due > 0) PoseBlend.ShowTrue();
        for (int i = 0; i < due; i++)
        {
            Clock.BeginStep();
            PoseBlend.NextStep();
            Hooks.PhysicsStep.Run();
            FrameWatch.Mark("step hooks");
            PhysicsWorld.Simulate();
            FrameWatch.Mark("physics");
            RoomRunner.Tick();
            FrameWatch.Mark("room");
            Clock.InPhysicsStep = false;
        }
        stepDebt = Math.Clamp(stepDebt - due * (double)Clock.FixedStep, 0, Clock.FixedStep);
        PoseBlend.ShowBlended((float)(stepDebt / Clock.FixedStep));
    }

    /// <summary>The application went to the background or came back.</summary>
    public static void Pause(bool paused) => CallAll(component => component.Paused(paused));

    /// <summary>Work that must not be cut off, such as a save: quitting waits for it.</summary>
    public static void KeepAliveFor(Task work)
    {
        lock (runningWork) runningWork.Add(work);
        work.ContinueWith(done => { lock (runningWork) runningWork.Remove(done); }, TaskScheduler.Default);
    }

    /// <summary>
    /// Tells all components, then waits for running work, which may need the main thread to finish. It is called again after the frame in which the game quits,
    /// because the rest of that frame may have started more work.
    /// </summary>
    public static void Quit()
    {
        MainThread.Enter();
        if (!IsQuitting)
        {
            IsQuitting = true;
            CallAll(component => component.Quitting());
            RoomRunner.HangUp();
        }
        while (IsWorkRunning())
        {
            MainThread.Queue.RunQueued();
            Thread.Sleep(1);
        }
        Preferences.Flush();
        Storage.Release();
    }

    static bool IsWorkRunning()
    {
        lock (runningWork) return runningWork.Count > 0;
    }

    static void CallAll(Action<Component> hook)
    {
        var components = Activation.Borrow();
        SceneLoader.CollectComponents(components);
        foreach (var component in components)
            if (component.IsCreated && !component.IsGone) Activation.Call(component, hook);
        Activation.Return(components);
    }
}
