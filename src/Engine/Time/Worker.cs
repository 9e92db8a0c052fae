namespace Kestrava.Engine.Time;

/// <summary>Runs work on other threads while the game goes on, such as reading files and painting.</summary>
public static class Worker
{
    static readonly TimeSpan longest = TimeSpan.FromMinutes(1);
    static readonly ManualResetEventSlim idle = new(true);
    static int running;

    /// <summary>
    /// Makes each frame wait until all such work is done. Needed when the game is stepped faster than real time: disks get no faster, and a timeout of one game
    /// second would be over before a file is read.
    /// </summary>
    public static bool IsAwaited { get; set; }

    public static Task Run(Action work) => Run(() =>
    {
        work();
        return true;
    });

    public static Task<T> Run<T>(Func<T> work)
    {
        lock (idle)
            if (running++ == 0) idle.Reset();
        var answer = new TaskCompletionSource<T>();
        Task.Run(() =>
        {
            try
            {
                answer.SetResult(work());
            }
            catch (Exception fault)
            {
                answer.SetException(fault);
            }
            finally // by now, the code that awaits it is in the main thread's queue
            {
                lock (idle)
                    if (--running == 0) idle.Set();
            }
        });
        return answer.Task;
    }

    internal static void Await()
    {
        if (IsAwaited) idle.Wait(longest);
    }
}
