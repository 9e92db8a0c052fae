/*
 * Turns player actions into device reports followed by steps of the game loop, so that a press and
 * its release fall into different frames. The larger gestures are built from Move, Press and
 * Release, which share the last mouse position. Tests must have called GameLoop.Begin and set up
 * their canvases before.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;

namespace Kestrava.Engine.Tests.Interface;

/// <summary>Acts with mouse, fingers and keys as a player would, one frame after the other.</summary>
static class Hand
{
    const float Frame = 1 / 60f;

    /// <summary>
    /// Static, so it outlives a single test; the next Move reports its delta from wherever the
    /// mouse was left.
    /// </summary>
    static Vector2 mouse;

    public static void Move(Vector2 to)
    {
        Devices.ReportMouse(to, to - mouse);
        mouse = to;
        GameLoop.Step(Frame);
    }

    public static void Press(Vector2 at)
    {
        Move(at);
        Devices.ReportMouse(MouseButton.Left, true);
        GameLoop.Step(Frame);
    }

    public static void Release()
    {
        Devices.ReportMouse(MouseButton.Left, false);
        GameLoop.Step(Frame);
    }

    public static void Click(Vector2 at)
    {
        Press(at);
        Release();
    }

    public static void Click(Component component, float x = 0.5f, float y = 0.5f) => Click(Area.Of(component).ScreenPoint(new(x, y)));

    public static void Drag(Vector2 from, Vector2 to, int frames = 6)
    {
        Press(from);
        // Starts at 1 because Press already stands at the start; the last step has i / frames = 1
        // and lands exactly on the target.
        for (int i = 1; i <= frames; i++) Move(Vector2.Lerp(from, to, i / (float)frames));
        Release();
    }

    public static void Tap(Key key, params Key[] with)
    {
        // The held keys go down before the main key, so they already count when it arrives.
        foreach (var held in with) Devices.ReportKey(held, true);
        Devices.ReportKey(key, true);
        GameLoop.Step(Frame);
        Devices.ReportKey(key, false);
        foreach (var held in with) Devices.ReportKey(held, false);
        GameLoop.Step(Frame);
    }

    /// <summary>With a finger.</summary>
    public static void Tap(Vector2 at)
    {
        foreach (var phase in (TouchPhase[])[TouchPhase.Began, TouchPhase.Ended])
        {
            Devices.ReportTouch(0, phase, at);
            GameLoop.Step(Frame);
        }
    }

    public static void Type(string text)
    {
        Devices.ReportText(text);
        GameLoop.Step(Frame);
    }
}
