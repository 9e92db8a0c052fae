using Kestrava.Engine;
using Kestrava.Engine.Scenes;

namespace Kestrava.Tests;

static class Leave
{
    /// <summary>Their objects say goodbye. A game that is only forgotten keeps listening, and with it stays all that it held.</summary>
    public static void AllScenes()
    {
        SceneLoader.Register("Nothing", static () => { });
        SceneLoader.Load("Nothing");
        for (int i = 0; i < 3; i++) GameLoop.Step(1f / 60);
    }
}
