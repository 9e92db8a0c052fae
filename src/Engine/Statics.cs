namespace Kestrava.Engine;

/// <summary>
/// What static fields forget when a game begins anew in the same process, see <see cref="GameLoop.Begin"/>. Each type registers its own reset in
/// its static constructor: one that was never used has nothing to forget.
/// </summary>
public static class Statics
{
    static readonly List<Action> resets = [];

    public static void ResetWith(Action reset)
    {
        lock (resets) resets.Add(reset);
    }

    internal static void Reset()
    {
        for (int i = 0; i < resets.Count; i++) resets[i](); // one reset may be the first to use another type
    }
}
