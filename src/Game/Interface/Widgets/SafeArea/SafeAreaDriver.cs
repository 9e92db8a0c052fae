/*
 * Compares the display with its last known state each frame and calls Apply on the registered
 * paddings when something differs. Paddings register when enabled and unregister when disabled.
 * The first registration creates the driver's object, so no scene has to contain one.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;

namespace Kestrava.Game.Interface.Widgets.SafeArea;

/// <summary>Updates every padding when the screen is rotated or resized.</summary>
public sealed class SafeAreaDriver : Component
{
    static SafeAreaDriver? instance;
    static readonly List<SafeAreaPadding> targets = [];

    Vector4 lastSafeArea;
    /// <summary>
    /// No screen has a width of −1, so the first frame counts as a change.
    /// </summary>
    int lastScreenWidth = -1, lastScreenHeight;
    ScreenOrientation lastOrientation;

    public static void Register(SafeAreaPadding padding)
    {
        if (instance == null)
        {
            targets.Clear(); // left over from a previous game
            instance = new SceneObject("SafeAreaDriver").Add<SafeAreaDriver>();
            SceneLoader.KeepAlive(instance.Object);
        }
        targets.Add(padding);
    }

    /// <summary>
    /// Does nothing if the padding is not in the list.
    /// </summary>
    public static void Unregister(SafeAreaPadding padding) => targets.Remove(padding);

    protected override void Frame()
    {
        var (width, height) = ((int)Display.Size.X, (int)Display.Size.Y);
        if (Display.SafeArea == lastSafeArea && width == lastScreenWidth && height == lastScreenHeight && Display.Orientation == lastOrientation) return;
        (lastSafeArea, lastScreenWidth, lastScreenHeight, lastOrientation) = (Display.SafeArea, width, height, Display.Orientation);
        for (int i = 0; i < targets.Count; i++) targets[i].Apply();
    }
}
