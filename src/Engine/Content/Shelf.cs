using System.Collections.Concurrent;

namespace Kestrava.Engine.Content;

/// <summary>What is read or made once for all who ask, on any thread. It stays until <see cref="Shelf.Tidy"/> finds that nobody uses it.</summary>
public sealed class Shelf<TKey, T>(Func<TKey, T> make) : Shelf where TKey : notnull where T : class
{
    readonly ConcurrentDictionary<TKey, Lazy<T>> things = new();
    readonly List<(TKey Key, WeakReference<T> Thing)> loose = [];

    public T this[TKey key] => things.GetOrAdd(key, key => new(() => Make(key))).Value;

    /// <summary>What could not be read is tried again by whoever asks next.</summary>
    T Make(TKey key)
    {
        try
        {
            return make(key);
        }
        catch
        {
            things.TryRemove(key, out _);
            throw;
        }
    }

    protected override void LetGo()
    {
        foreach (var thing in things)
            if (thing.Value.IsValueCreated && things.TryRemove(thing)) loose.Add((thing.Key, new(thing.Value.Value)));
    }

    protected override void TakeBack()
    {
        foreach (var (key, thing) in loose)
            if (thing.TryGetTarget(out var used)) things.TryAdd(key, new(used));
        loose.Clear();
    }
}

/// <summary>All of them.</summary>
public abstract class Shelf
{
    static readonly List<Shelf> all = [];

    protected Shelf()
    {
        lock (all) all.Add(this);
    }

    /// <summary>Takes away what nobody uses. Only cleaning the whole memory tells what that is, so <paramref name="cleanMemory"/> must do it.</summary>
    public static void Tidy(Action cleanMemory)
    {
        lock (all)
        {
            foreach (var shelf in all) shelf.LetGo();
            cleanMemory();
            foreach (var shelf in all) shelf.TakeBack();
        }
    }

    protected abstract void LetGo();
    protected abstract void TakeBack();
}
