using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Menus;

/// <summary>The template of a whole screen: a canvas of its own, closed, that keys and pad can reach once it opens.</summary>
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

    /// <summary>Something that lies over screens: it is there at once, and keys reach it from each of them when it is a <see cref="FocusFrame"/>.</summary>
    public static SceneObject BuildFrame(string name, int order, Action<Area> build)
    {
        var canvas = Canvas.New(name, order);
        build(canvas.Area);
        return canvas.Object;
    }
}
