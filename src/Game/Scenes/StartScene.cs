using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;

namespace Kestrava.Game.Scenes;

/// <summary>The first thing that is there: a loading screen, and who brings up the rest behind it.</summary>
public static class StartScene
{
    public const string Name = "Start";

    public static void Build()
    {
        LoadingScreen.Build();
        new SceneObject("Bootstrap").Add<Bootstrap>();
    }
}
