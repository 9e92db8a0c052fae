/*
 * Drives the loading screen by hand, without the whole game: the constructor begins the loop and
 * builds the screen, and Run moves time on in small steps. Fill reads how much of the bar is
 * shown.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Spare;

namespace Kestrava.Game.Tests.Menus;

public class LoadingScreenTests
{
    readonly LoadingScreenSingleton loading;

    public LoadingScreenTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        loading = Templates.Build(LoadingScreen.Build).Get<LoadingScreenSingleton>()!;
        GameLoop.Step(0);
    }

    float Fill => loading.fillImage!.Part;

    void Run(float seconds)
    {
        // Stopping half a step early keeps rounding in the sum from adding a step: 0.13 seconds
        // give 13 steps.
        for (float t = 0; t < seconds - 0.005f; t += 0.01f) GameLoop.Step(0.01f);
    }

    [Fact]
    public void The_loading_bar_never_goes_back_and_the_screen_closes_when_complete()
    {
        Clock.TimeScale = 0; // loading goes on while the game stands still
        loading.Show();
        Assert.Equal((0.08f, true), (Fill, loading.canvas.IsActive));
        Run(6);
        Assert.InRange(Fill, 0.75f, 0.8f); // 0.08 + 6 × 0.12, a little behind
        // Lower than the bar already is, so it must not move back; nor may the second Show start
        // it again at 0.08.
        loading.SetProgress(0.5f);
        loading.Show();
        // Ten seconds would give 0.08 + 10 × 0.12 = 1.28, but the bar stops at 0.9 until more
        // progress is reported.
        Run(4);
        Assert.Equal(0.9f, Fill, 1e-3f);
        loading.SetProgress(0.95f);
        Run(2);
        Assert.Equal(0.95f, Fill, 1e-3f);

        loading.Complete();
        loading.Show(); // keeps it visible, and it still closes itself
        Run(0.13f);
        Assert.True(Fill > 0.995f && loading.isVisible);
        Run(0.2f);
        Assert.Equal((false, false), (loading.isVisible, loading.canvas.IsActive));
        loading.Show();
        Assert.Equal(0.08f, Fill);
        loading.Hide();
        loading.enableLoadingScreens = false;
        loading.Show();
        Assert.False(loading.isVisible);
    }

    [Fact]
    public void Only_one_loading_screen_and_one_persistent_object_of_each_name_can_exist()
    {
        var second = Templates.Build(LoadingScreen.Build);
        // A destroyed object equals null through its own operator although the reference is still
        // set, so Assert.Null would not do here.
        Assert.True(second == null && LoadingScreenSingleton.Instance == loading);
        DontDestroyOnLoadScript.ResetInstances();
        var first = new SceneObject("radio");
        first.Add<DontDestroyOnLoadScript>();
        var other = new SceneObject("radio");
        other.Add<DontDestroyOnLoadScript>();
        Assert.True(first != null && other == null);
        // Destroying the holder frees the name for the next radio.
        first.Destroy();
        other = new SceneObject("radio");
        other.Add<DontDestroyOnLoadScript>();
        Assert.True(other != null);
    }
}
