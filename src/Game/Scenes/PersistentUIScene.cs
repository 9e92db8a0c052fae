using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation.DeveloperTools;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Scenes;

/// <summary>The part of the interface that lies over every scene.</summary>
public static class PersistentUIScene
{
    public const string Name = "PersistentUI";
    const int OverMenus = 500;

    public static void Build()
    {
        var shell = new SceneObject("Lasting interface");
        var canvas = Canvas.New("Frame rate", OverMenus, shell);
        var frameRate = canvas.Area.Text("", Letters.LabelBold);
        frameRate.Area.Hang(At.TopLeft, 90, 20, x: 12, y: 8);
        frameRate.Object.Add<FpsText>(counter => counter.fpsText = frameRate);
        shell.Add<PersistentReferenceHolder>(holder => holder.fpsTextObject = canvas.Object);
        SceneLoader.KeepAlive(shell);
    }
}
