namespace Kestrava.Server;

/// <summary>
/// Background work that repeats at a fixed interval. An error is logged once, and the next round tries again: a full disk or a restarting database must not end
/// the server with all its rooms.
/// </summary>
abstract class Rounds(TimeSpan beat, ILogger log) : BackgroundService
{
    protected abstract Task Round();

    protected sealed override async Task ExecuteAsync(CancellationToken stopping)
    {
        string? known = null;
        while (!stopping.IsCancellationRequested)
        {
            try
            {
                await Round();
                known = null;
            }
            catch (Exception trouble)
            {
                if (trouble.Message != known) log.LogError("{Work} goes on later: {Trouble}", GetType().Name, trouble);
                known = trouble.Message;
            }
            await Task.Delay(beat, stopping).ContinueWith(static _ => { }, CancellationToken.None);
        }
    }
}
