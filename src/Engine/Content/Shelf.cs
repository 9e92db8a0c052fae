using System.Collections.Concurrent;

namespace Kestrava.Engine.Content;

/// <summary>A thread-safe cache: things are read or created once for all their users, and stay until <see cref="Shelf.Tidy"/> finds them unused.</summary>
public sealed class Shelf<TKey, T>(Func<TKey, T> make) : Shelf where TKey : notnull where T : class
{
    readonly ConcurrentDictionary<TKey, Lazy<T>> things = new();
    readonly List<(TKey Key, WeakReference<T> Thing)> loose = [];

    public T this[TKey key] => things.GetOrAdd(key, key => new(() => Make(key))).Value;

    /// <summary>After a failure, the next request tries again.</summary>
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

/// <summary>What all caches have in common.</summary>
public abstract class Shelf
{
    static readonly List<Shelf> all = [];

    protected Shelf()
    {
        lock (all) all.Add(this);
    }

    /// <summary>Removes everything that is unused. Only a full garbage collection shows what that is, so <paramref name="cleanMemory"/> must run one.</summary>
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
