namespace Kestrava.Engine.Time;

/// <summary>
/// Conditions for async code to await, as routines do with <see cref="Wait"/>. They are checked at once, then once per frame. A timeout returns false and is no
/// error; when the waiting component is destroyed, the task is cancelled.
/// </summary>
public static class Until
{
    /// <summary>False after a timeout in real seconds. These also pass during a pause, and do not depend on the device's clock.</summary>
    /// <param name="life">cancels the wait, such as a component's <see cref="Objects.Component.Lifetime"/></param>
    public static Task<bool> So(Func<bool> isSo, double realSeconds = double.PositiveInfinity, CancellationToken life = default) =>
        Ask(isSo, static () => Clock.SinceStart, realSeconds, life);

    /// <summary>False after a timeout in game seconds, which do not pass during a pause.</summary>
    public static Task<bool> SoInGame(Func<bool> isSo, double gameSeconds = double.PositiveInfinity) =>
        Ask(isSo, static () => Clock.Time, gameSeconds, default);

    public static Task Passed(double realSeconds, CancellationToken life = default) => So(static () => false, realSeconds, life);
    public static Task PassedInGame(double gameSeconds) => SoInGame(static () => false, gameSeconds);

    static async Task<bool> Ask(Func<bool> isSo, Func<double> now, double seconds, CancellationToken life)
    {
        for (double end = now() + seconds; !isSo();)
        {
            if (now() >= end) return false;
            await Task.Yield(); // the main thread continues in the next frame with what is queued now
            life.ThrowIfCancellationRequested();
        }
        return true;
    }
}
