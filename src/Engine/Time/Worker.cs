namespace Kestrava.Engine.Time;

/// <summary>Reading, joining and painting on other threads, while the game goes on.</summary>
public static class Worker
{
    static readonly TimeSpan longest = TimeSpan.FromMinutes(1);
    static readonly ManualResetEventSlim idle = new(true);
    static int running;

    /// <summary>
    /// Each frame waits until all such work is done. For whoever steps the game faster than time: a disk is no faster for him, and a second of the
    /// game's patience would be over before a file is read.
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
            finally // by now whoever awaits it stands in the queue of the main thread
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
