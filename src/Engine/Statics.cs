namespace Kestrava.Engine;

/// <summary>
/// Resets static fields when a new game begins in the same process, see <see cref="GameLoop.Begin"/>. Each type registers its own reset in its static
/// constructor, so a type that was never used needs none.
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
