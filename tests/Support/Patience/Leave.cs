using Kestrava.Engine;
using Kestrava.Engine.Scenes;

namespace Kestrava.Tests;

static class Leave
{
    /// <summary>Unloads all scenes, so that their objects unsubscribe from events, which would otherwise keep the whole game in memory.</summary>
    public static void AllScenes()
    {
        SceneLoader.Register("Nothing", static () => { });
        SceneLoader.Load("Nothing");
        for (int i = 0; i < 3; i++) GameLoop.Step(1f / 60);
    }
}
