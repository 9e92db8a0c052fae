namespace Kestrava.Engine.Time;

/// <summary>
/// What an awaited flow waits for, as a routine does with <see cref="Wait"/>. It asks at once, then once a frame. Taking too long is an answer and no
/// error; the flow of somebody who is gone ends there, as a cancelled one.
/// </summary>
public static class Until
{
    /// <summary>False when it takes longer. Real seconds pass in a pause too, and whatever the device's own clock is set to.</summary>
    /// <param name="life">of whoever waits, such as a component's <see cref="Objects.Component.Lifetime"/></param>
    public static Task<bool> So(Func<bool> isSo, double realSeconds = double.PositiveInfinity, CancellationToken life = default) =>
        Ask(isSo, static () => Clock.SinceStart, realSeconds, life);

    /// <summary>False when it takes longer. Game seconds stand still in a pause.</summary>
    public static Task<bool> SoInGame(Func<bool> isSo, double gameSeconds = double.PositiveInfinity) =>
        Ask(isSo, static () => Clock.Time, gameSeconds, default);

    public static Task Passed(double realSeconds, CancellationToken life = default) => So(static () => false, realSeconds, life);
    public static Task PassedInGame(double gameSeconds) => SoInGame(static () => false, gameSeconds);

    static async Task<bool> Ask(Func<bool> isSo, Func<double> now, double seconds, CancellationToken life)
    {
        for (double end = now() + seconds; !isSo();)
        {
            if (now() >= end) return false;
            await Task.Yield(); // the main thread takes up in the next frame what is queued now
            life.ThrowIfCancellationRequested();
        }
        return true;
    }
}
