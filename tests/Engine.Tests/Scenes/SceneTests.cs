/*
 * Checks how SceneLoader replaces, adds, prepares and fails scenes. Load only asks for a scene,
 * and the tests step the game loop before they expect a result. The constructor begins a new loop,
 * registers three scenes and turns the loader's events into short notices, whose order one test
 * compares.
 */
using Kestrava.Engine.Scenes;

namespace Kestrava.Engine.Tests.Scenes;

public class SceneTests
{
    readonly List<string> notices = [];

    public SceneTests()
    {
        GameLoop.Begin();
        SceneLoader.SceneLoaded += (scene, added) => notices.Add($"+{scene}{(added ? " added" : "")}");
        SceneLoader.SceneUnloaded += scene => notices.Add($"-{scene}");
        SceneLoader.ActiveChanged += (_, scene) => notices.Add($"={scene}");
        foreach (string name in (string[])["menu", "services", "world"])
            SceneLoader.Register(name, () => new SceneObject(name + " root"));
    }

    [Fact]
    public void Loading_a_scene_replaces_the_others_except_objects_kept_alive()
    {
        var menu = SceneLoader.Load("menu");
        Assert.False(menu.IsDone);
        GameLoop.Step(0);
        Assert.True(menu.IsDone);
        var keeper = new SceneObject("keeper", menu.Scene!.Roots[0]);
        SceneLoader.KeepAlive(keeper);
        SceneLoader.Load("services", add: true);
        GameLoop.Step(0);
        var root = menu.Scene.Roots[0];
        SceneLoader.Load("world");
        GameLoop.Step(0);
        // The variable still refers to the object, so == null can only be true because
        // SceneObject's own operator reports a destroyed object as null; Assert.Null would not do
        // here.
        Assert.True(root == null);
        Assert.True(keeper != null);
        // Adding services does not change the active scene, so it has no notice with = in front.
        Assert.Equal(["=menu", "+menu", "+services added", "-menu", "-services", "=world", "+world"], notices);
    }

    [Fact]
    public void A_scene_activates_only_after_preparation_and_when_allowed()
    {
        var work = new TaskCompletionSource();
        SceneLoader.Register("slow", () => { }, () => work.Task);
        var load = SceneLoader.Load("slow");
        load.MayActivate = false;
        GameLoop.Step(0);
        Assert.InRange(load.Progress, 0, 0.89f);
        work.SetResult();
        GameLoop.Step(0);
        // Preparation is complete but MayActivate is false: 0.9 is where the load waits until it
        // is allowed.
        Assert.Equal(0.9f, load.Progress);
        Assert.False(load.IsDone);
        load.MayActivate = true;
        GameLoop.Step(0);
        Assert.Equal(1, load.Progress);
    }

    [Fact]
    public void A_missing_or_broken_scene_is_logged_and_its_load_fails()
    {
        var lines = new List<string>();
        void Listen(LogLevel level, string line) => lines.Add(line);
        Log.Written += Listen;
        var missing = SceneLoader.Load("nowhere");
        SceneLoader.Register("broken", () => throw new InvalidOperationException("no floor"));
        var broken = SceneLoader.Load("broken");
        GameLoop.Step(0);
        Log.Written -= Listen;
        // A failed load also counts as done, so IsDone alone does not mean success.
        Assert.True(missing is { IsDone: true, HasFailed: true } && broken is { IsDone: true, HasFailed: true });
        Assert.Contains(lines, line => line.Contains("nowhere"));
        Assert.Contains(lines, line => line.Contains("broken") && line.Contains("no floor"));
    }
}
