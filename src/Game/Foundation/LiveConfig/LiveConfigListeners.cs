/*
 * Re-reads config values on request and starts async handlers for those that changed. A listener
 * set keeps one observed value per key, shared by the subscriptions to that key. RefreshAll makes
 * each value call its getter again; a changed one raises Changed, on which a subscription cancels
 * its previous run and starts another. Nothing here polls, so a change goes unnoticed until a
 * refresh.
 */
using Kestrava.Engine;

namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>The token is cancelled when a newer value arrives.</summary>
public delegate Task LiveConfigHandler<in T>(T value, CancellationToken token);

/// <summary>A value that raises an event when it changes.</summary>
public sealed class LiveConfigValue<T>
{
    readonly Func<T> getter;

    public T Value { get; private set; }
    public event Action<T>? Changed;

    public LiveConfigValue(Func<T> getter)
    {
        this.getter = getter;
        Value = getter();
    }

    public void Refresh()
    {
        var read = getter();
        // With Value at 5, reading 5 ends here. Reading 8 stores 8 before the event is raised, so
        // a handler that looks at Value already sees 8.
        if (EqualityComparer<T>.Default.Equals(read, Value)) return;
        Value = read;
        Changed?.Invoke(read);
    }
}

/// <summary>The observed values of one type, by key.</summary>
public sealed class LiveConfigListenerSet<T>(Func<string, T> getter)
{
    readonly Dictionary<string, LiveConfigValue<T>> values = new(StringComparer.Ordinal);

    public LiveConfigAsyncSubscription<T> ListenAsync(string key, LiveConfigHandler<T> handler, bool invokeImmediately, Action<Exception>? onError)
    {
        if (string.IsNullOrWhiteSpace(key)) throw new ArgumentException("Config key is required.", nameof(key));
        // The new value calls the getter at once, so if that throws, nothing is stored under the
        // key.
        if (!values.TryGetValue(key, out var value)) values[key] = value = new(() => getter(key));
        return new(value, handler, invokeImmediately, onError);
    }

    public void RefreshAll()
    {
        // Loops over a copy, because a handler can start inside Refresh and listen to a new key,
        // and adding to the dictionary would break the enumeration.
        foreach (var value in values.Values.ToArray()) value.Refresh();
    }
}

/// <summary>Runs a handler for every new value. A newer value cancels the token of the previous run; disposing ends the subscription.</summary>
public sealed class LiveConfigAsyncSubscription<T> : IDisposable
{
    readonly LiveConfigValue<T> value;
    readonly LiveConfigHandler<T> handler;
    readonly Action<Exception>? onError;
    CancellationTokenSource? cancellationSource;

    public LiveConfigAsyncSubscription(LiveConfigValue<T> value, LiveConfigHandler<T> handler, bool invokeImmediately, Action<Exception>? onError)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(handler);
        (this.value, this.handler, this.onError) = (value, handler, onError);
        value.Changed += HandleChanged;
        if (invokeImmediately) HandleChanged(value.Value);
    }

    /// <summary>
    /// The task can be dropped because RunAsync catches what the handler throws. Once the startup
    /// load is complete, the handler runs inside this call up to its first unfinished await.
    /// </summary>
    void HandleChanged(T changed) => _ = RunAsync(changed);

    async Task RunAsync(T changed)
    {
        CancelPending();
        // Kept in a local, because a newer run replaces the field, while the catch filter below
        // must test the token of this run. A cancellation from elsewhere is reported as a fault.
        var token = (cancellationSource = new()).Token;
        try
        {
            await LiveConfigService.WaitForStartupLoadAsync();
            await handler(changed, token);
        }
        catch (OperationCanceledException) when (token.IsCancellationRequested) { }
        catch (Exception fault)
        {
            Log.Report(fault);
            onError?.Invoke(fault);
        }
    }

    void CancelPending()
    {
        cancellationSource?.Cancel();
        cancellationSource = null;
    }

    public void Dispose()
    {
        value.Changed -= HandleChanged;
        CancelPending();
    }
}
