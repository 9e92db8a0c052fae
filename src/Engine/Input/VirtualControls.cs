namespace Kestrava.Engine.Input;

/// <summary>
/// Named axes and buttons that can have several sources: on-screen pedals and wheels, keys, a gamepad. The strongest value of an axis counts.
/// </summary>
public static class VirtualControls
{
    static readonly Dictionary<string, Dictionary<object, float>> axes = [];
    static readonly Dictionary<string, HashSet<object>> buttons = [];
    static readonly Dictionary<string, long> pressedIn = [];

    /// <summary>Sets the value of an axis for one source, until that source sets another one.</summary>
    public static void SetAxis(string name, object source, float value)
    {
        if (!axes.TryGetValue(name, out var values)) axes[name] = values = [];
        if (value == 0) values.Remove(source);
        else values[source] = value;
    }

    public static float Axis(string name)
    {
        float strongest = 0;
        if (axes.TryGetValue(name, out var values))
            foreach (float value in values.Values)
                if (MathF.Abs(value) > MathF.Abs(strongest)) strongest = value;
        return strongest;
    }

    public static void SetButton(string name, object source, bool down)
    {
        if (!buttons.TryGetValue(name, out var holders)) buttons[name] = holders = [];
        if (down && holders.Add(source) && holders.Count == 1) pressedIn[name] = Time.Clock.Frame;
        else if (!down) holders.Remove(source);
    }

    public static bool IsHeld(string name) => buttons.TryGetValue(name, out var holders) && holders.Count > 0;

    /// <summary>True in the frame in which the button went down. Sources report before the Frame hooks.</summary>
    public static bool WasPressed(string name) => pressedIn.TryGetValue(name, out long frame) && frame == Time.Clock.Frame;

    internal static void Reset()
    {
        axes.Clear();
        buttons.Clear();
        pressedIn.Clear();
    }
}
