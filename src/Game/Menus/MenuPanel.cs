using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Menus;

/// <summary>Builds whole screens: each has a canvas of its own, is closed at first, and can be reached by keys and pad once it opens.</summary>
public static class MenuPanel
{
    public static SceneObject Build(string name, int order, Action<Area> build, SceneObject? parent = null) => Build(name, order, build, parent, isOpen: true);

    /// <summary>A window over a screen: keys and pad stay in it until it is closed.</summary>
    public static SceneObject BuildDialog(string name, int order, Action<Area> build) => Build(name, order, build, null, isOpen: false);

    static SceneObject Build(string name, int order, Action<Area> build, SceneObject? parent, bool isOpen)
    {
        var canvas = Canvas.New(name, order, parent);
        canvas.Object.Add<FocusPanel>(panel => panel.IsOpen = isOpen);
        build(canvas.Area);
        canvas.Object.SetActive(false);
        return canvas.Object;
    }

    /// <summary>Builds something that lies over other screens, visible at once. With a <see cref="FocusFrame"/>, keys can reach it from any screen.</summary>
    public static SceneObject BuildFrame(string name, int order, Action<Area> build)
    {
        var canvas = Canvas.New(name, order);
        build(canvas.Area);
        return canvas.Object;
    }
}
