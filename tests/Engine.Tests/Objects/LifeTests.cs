/*
 * Checks the life of objects and components: creation, hooks, activation, destruction, parents and
 * poses. Diary components write each hook into one static list while a test builds objects and
 * drives time with GameLoop.Step; Story then returns the list as one line and empties it. The list
 * and the running game are shared, so the constructor resets both before each test. The small
 * nested components declare how a second one is handled, throw, or move in physics steps.
 */
using System.Runtime.CompilerServices;

namespace Kestrava.Engine.Tests.Objects;

/// <summary>Writes down which hook ran on which object.</summary>
class Diary : Component
{
    /// <summary>
    /// One list for all diaries, because the tests compare the order of hooks across objects.
    /// </summary>
    public static readonly List<string> Lines = [];
    /// <summary>
    /// Outside Templates.Build, Add has already run Created and Enabled when it returns, so the
    /// first two can only be set in time inside a build.
    /// </summary>
    public Action<Diary>? WhenCreated, WhenEnabled, WhenDestroyed;

    void Write(string hook) => Lines.Add($"{Name}.{hook}");
    /// <summary>
    /// The hook is written down before the callback runs, so what the callback sets off comes after
    /// it in the list.
    /// </summary>
    protected override void Created() { Write("Created"); WhenCreated?.Invoke(this); }
    protected override void Enabled() { Write("Enabled"); WhenEnabled?.Invoke(this); }
    protected override void Started() => Write("Started");
    protected override void PhysicsStep() => Write("Step");
    protected override void Frame() => Write("Frame");
    protected override void LateFrame() => Write("Late");
    protected override void Disabled() => Write("Disabled");
    protected override void Destroyed() { Write("Destroyed"); WhenDestroyed?.Invoke(this); }
}

/// <summary>
/// Lower numbers run first: this is why b comes before its parent a below.
/// </summary>
[ExecutionOrder(-100)]
class EarlyDiary : Diary;

class Needy : Component
{
    /// <summary>
    /// While this is null, Templates.Build throws.
    /// </summary>
    [Needed] public Diary Friend = null!;
}

public class LifeTests
{
    public LifeTests()
    {
        GameLoop.Begin();
        // Cleared after Begin, so that nothing written while the old game ends is left.
        Diary.Lines.Clear();
    }

    /// <summary>
    /// Emptying the list means that each call tells only what happened since the last one.
    /// </summary>
    static string Story()
    {
        string story = string.Join(" ", Diary.Lines);
        Diary.Lines.Clear();
        return story;
    }

    /// <summary>
    /// The first one stays, and Add gives back a second one that already counts as destroyed.
    /// </summary>
    [OnlyOne]
    sealed class King : Component;

    /// <summary>
    /// The newest becomes the living one.
    /// </summary>
    [OnlyOne(Second.TakesOver)]
    sealed class Fashion : Component;

    /// <summary>
    /// The second component goes, but the object it was added to stays.
    /// </summary>
    [OnlyOne(Second.GoesAlone)]
    sealed class Guide : Component;

    /// <summary>
    /// The second one stays alive but disabled, so its Enabled hook does not run.
    /// </summary>
    [OnlyOne(Second.Rests)]
    sealed class Watchman : Component
    {
        protected override void Enabled() => Diary.Lines.Add($"{Name} watches");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_reference_to_a_destroyed_wheel_does_not_keep_the_whole_car_in_memory(bool withTheWholeGame)
    {
        var (wheel, engine) = Wreck(withTheWholeGame);
        GC.Collect();
        Assert.False(engine.IsAlive);
        // The variable still holds a reference; the engine's == reports the destroyed object as
        // null.
        Assert.True(wheel == null);
        // Keeps the wheel referenced until after the collection. Otherwise it could be collected
        // too, and the test would prove nothing.
        GC.KeepAlive(wheel);
    }

    [MethodImpl(MethodImplOptions.NoInlining)] // otherwise its variables would keep the objects in memory
    static (Diary Wheel, WeakReference Engine) Wreck(bool withTheWholeGame)
    {
        var car = new SceneObject("car");
        var (wheel, engine) = (new SceneObject("wheel", car).Add<Diary>(), new SceneObject("engine", car).Add<Diary>());
        // Lets the loop run once with both components, so that it has had the chance to hold on to
        // them.
        GameLoop.Step(0.02f);
        if (withTheWholeGame) GameLoop.Begin();
        else car.Destroy();
        // The weak reference watches the engine without keeping it in memory.
        return (wheel, new(engine));
    }

    [Fact]
    public void OnlyOne_components_exist_once_and_handle_a_second_one_as_declared()
    {
        Assert.Null(Only<King>.Living);
        var (first, second) = (new SceneObject("first").Add<King>(), new SceneObject("second").Add<King>());
        Assert.True(second == null && first == Only<King>.Living);
        first.Destroy();
        Assert.Null(Only<King>.Living);
        Assert.Same(new SceneObject("third").Add<King>(), Only<King>.Living);

        var (office, guide) = (new SceneObject("office"), new SceneObject("guide").Add<Guide>());
        Assert.True(office.Add<Guide>() == null && office != null && guide == Only<Guide>.Living);

        var watchman = new SceneObject("first").Add<Watchman>();
        var resting = new SceneObject("second").Add<Watchman>();
        Assert.True(resting != null && !resting.IsEnabled && watchman == Only<Watchman>.Living);
        Assert.Equal("first watches", Story());

        var old = new SceneObject("old").Add<Fashion>();
        var latest = new SceneObject("latest").Add<Fashion>();
        // The old one has been replaced already, so its end must not clear Living.
        old.Destroy();
        Assert.Same(latest, Only<Fashion>.Living);
        GameLoop.Begin();
        Assert.Null(Only<Fashion>.Living);
    }

    [Fact]
    public void Hooks_run_by_execution_order_then_hierarchy_and_Started_in_the_next_frame()
    {
        // Inside Build the hooks wait: afterwards Created runs for all the objects, then Enabled
        // for all.
        var top = Templates.Build(() =>
        {
            var a = new SceneObject("a");
            a.Add<Diary>();
            new SceneObject("b", a).Add<EarlyDiary>();
            Assert.Empty(Diary.Lines);
            return a;
        });
        Assert.Equal("b.Created a.Created b.Enabled a.Enabled", Story());

        // 1/60 of a second is one whole physics step, so each diary writes "Step" once.
        GameLoop.Step(1f / 60);
        Assert.Equal("b.Started a.Started b.Step a.Step b.Frame a.Frame b.Late a.Late", Story());

        // Outside a build the first two hooks run at once, but Started waits for the next frame.
        new SceneObject("late", top).Add<Diary>();
        Assert.Equal("late.Created late.Enabled", Story());

        top.SetActive(false);
        // Disabling goes from parent to child and ignores the execution order; enabling below
        // follows it again.
        Assert.Equal("a.Disabled b.Disabled late.Disabled", Story());
        GameLoop.Step(1f / 60);
        Assert.Empty(Diary.Lines);
        top.SetActive(true);
        // A step of no time runs a frame without a physics step. Started appears only for late, as
        // a and b had theirs before.
        GameLoop.Step(0);
        Assert.Equal("b.Enabled a.Enabled late.Enabled late.Started b.Frame a.Frame late.Frame b.Late a.Late late.Late", Story());
    }

    [Fact]
    public void Objects_are_destroyed_at_once_and_count_as_alive_during_their_Destroyed_hook()
    {
        var top = new SceneObject("top");
        var child = new SceneObject("child", top);
        var diary = child.Add<Diary>();
        bool wasAlive = false;
        // Evaluated inside the hook, while parent, child and component must all still compare as
        // not null.
        diary.WhenDestroyed = _ => wasAlive = top != null && child != null && diary != null;
        top.Destroy();
        Assert.True(wasAlive);
        Assert.All<EngineObject>([top, child, diary], thing => Assert.True(thing == null));
        Assert.False(Alive.IsAlive(diary));
        Assert.Equal("child.Created child.Enabled child.Disabled child.Destroyed", Story());
        Assert.True(diary.Lifetime.IsCancellationRequested);
    }

    [Fact]
    public void Components_may_deactivate_or_destroy_themselves_in_their_own_hooks()
    {
        Templates.Build(() =>
        {
            var thing = new SceneObject("off");
            // Deactivating the object in the first diary's Enabled means that the second diary on
            // it is never enabled, so it gets no Disabled either.
            thing.Add<Diary>().WhenEnabled = diary => diary.Object.SetActive(false);
            thing.Add<Diary>();
            // Destroyed in Created, the twin skips Enabled and Disabled.
            new SceneObject("twin").Add<Diary>().WhenCreated = diary => diary.Destroy();
            return thing;
        });
        Assert.Equal("off.Created off.Created twin.Created twin.Destroyed off.Enabled off.Disabled", Story());
    }

    [Fact]
    public void A_missing_needed_reference_throws_with_the_names_of_field_and_object()
    {
        var fault = Assert.Throws<InvalidOperationException>(() => Templates.Build(() =>
        {
            var thing = new SceneObject("engine", new SceneObject("car"));
            thing.Add<Needy>();
            return thing;
        }));
        Assert.Contains("Needy.Friend", fault.Message);
        Assert.Contains("car/engine", fault.Message);
        Templates.Build(() => new SceneObject("fine")); // nothing is left of the failed one
    }

    class Thrower : Component
    {
        protected override void Frame() => throw new InvalidOperationException("broken");
    }

    [Fact]
    public void An_exception_in_a_hook_is_logged_with_its_object_and_the_frame_continues()
    {
        var lines = new List<string>();
        void Listen(LogLevel level, string line) => lines.Add(line);
        Log.Written += Listen;
        // Added before "next", so the exception comes first and the later hook has to run in spite
        // of it.
        new SceneObject("culprit").Add<Thrower>();
        new SceneObject("next").Add<Diary>();
        GameLoop.Step(0);
        Log.Written -= Listen;
        Assert.Contains(lines, line => line.Contains("culprit") && line.Contains("broken"));
        Assert.Contains("next.Frame", Diary.Lines);
    }

    [Fact]
    public void A_new_child_starts_at_the_position_of_its_parent()
    {
        var parent = new SceneObject("parent");
        parent.Transform.Position = new(3, 0, 0);
        Assert.Equal(new(3, 0, 0), new SceneObject("child", parent).Transform.Position);
    }

    [Fact]
    public void Reparenting_keeps_the_world_or_local_pose_and_adopts_the_parents_active_state()
    {
        var parent = new SceneObject("parent");
        parent.Transform.SetPose(new(10, 0, 0), Quaternion.CreateFromAxisAngle(Vector3.UnitY, MathF.PI / 2));
        var child = new SceneObject("child");
        child.Transform.Position = new(1, 2, 3);
        // Keeps the world pose by default, although the parent is moved and turned.
        child.SetParent(parent);
        AssertNear(new(1, 2, 3), child.Transform.Position);
        child.SetParent(null);
        child.Transform.Position = new(0, 0, 1);
        child.SetParent(parent, keepWorldPose: false);
        // The local (0, 0, 1) is turned to (1, 0, 0) and added to the parent's 10.
        AssertNear(new(11, 0, 0), child.Transform.Position); // a quarter turn to the right takes forward to the right
        parent.SetActive(false);
        Assert.False(child.IsActive);
        child.SetParent(null);
        // The child was inactive only through its parent, so leaving it is enough to be active
        // again.
        Assert.True(child.IsActive);
        // The second call would close a circle of parents.
        Assert.Throws<InvalidOperationException>(() => { parent.SetParent(child); child.SetParent(parent); });
    }

    class Stepper : Component
    {
        protected override void PhysicsStep() => Transform.Position += Vector3.UnitX;
    }

    [Fact]
    public void Poses_set_in_physics_steps_are_interpolated_and_others_apply_at_once()
    {
        var thing = new SceneObject("thing");
        thing.Add<Stepper>();
        GameLoop.Step(1f / 60);
        GameLoop.Step(1f / 60);
        // Two steps have moved the thing to 2, but what is shown runs from the previous pose to
        // the latest.
        Assert.Equal(1, thing.Transform.Position.X, 1e-3); // shown one whole step late
        GameLoop.Step(0.5f / 60);
        Assert.Equal(1.5f, thing.Transform.Position.X, 1e-3);
        // Set outside a physics step, the position applies at once, and the frames that follow
        // must not blend it with the old poses.
        thing.Transform.Position = new(100, 0, 0);
        Assert.Equal(100, thing.Transform.Position.X);
        GameLoop.Step(0.25f / 60);
        Assert.Equal(100, thing.Transform.Position.X, 1e-3);
        // The half and the two quarters complete the third step. Its move to 101 is again shown
        // one step late.
        GameLoop.Step(0.25f / 60);
        Assert.Equal(100, thing.Transform.Position.X, 1e-3);
        GameLoop.Step(1f / 60);
        Assert.Equal(101, thing.Transform.Position.X, 1e-3);
    }

    /// <summary>
    /// Also used by NumbersTests. A distance that is NaN fails as well, since it is not &lt;=
    /// anything.
    /// </summary>
    internal static void AssertNear(Vector3 expected, Vector3 actual, float most = 1e-4f) =>
        Assert.True(Vector3.Distance(expected, actual) <= most, $"{actual} is not {expected}");
}
