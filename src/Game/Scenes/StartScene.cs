using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;

namespace Kestrava.Game.Scenes;

/// <summary>The first scene: a loading screen, and the component that loads everything else behind it.</summary>
public static class StartScene
{
    public const string Name = "Start";

    public static void Build()
    {
        LoadingScreen.Build();
        new SceneObject("Bootstrap").Add<Bootstrap>();
    }
}
