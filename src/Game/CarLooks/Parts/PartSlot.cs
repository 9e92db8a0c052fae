using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>
/// One place on a car that holds a part. The latest request wins, and the old part stays until the new one is loaded, so that there are never two parts or
/// none.
/// </summary>
/// <param name="put">creates the part's objects at their places</param>
/// <param name="takeOff">called for each of these objects before it is removed</param>
public sealed class PartSlot(CarContentLoader loader, Func<CarPart, IEnumerable<SceneObject>> put, Action<SceneObject>? takeOff = null)
{
    AssetHandle<CarPart>? handle;
    string? wanted;
    bool holdsGate;

    public List<SceneObject> Worn { get; private set; } = [];

    /// <summary>The latest request has been completed, or has failed.</summary>
    public event Action? Settled;

    /// <summary>Requests the part at an address; null removes the current one.</summary>
    public void Wear(string? address)
    {
        if (address == wanted) return;
        wanted = address;
        Assets.Release(handle);
        handle = null;
        if (address is null)
        {
            Change(null);
            return;
        }
        if (!holdsGate && loader.IsVisualSuppressed)
        {
            holdsGate = true;
            loader.BeginInitGate();
        }
        handle = Assets.Load<CarPart>(address);
        handle.Completed += loaded => Change(loaded.Result);
    }

    /// <summary>Builds the same part again, because its sockets or its size have changed.</summary>
    public void Refit()
    {
        if (handle is { Result: { } part }) Change(part);
    }

    void Change(CarPart? part)
    {
        var old = Worn;
        Worn = [];
        try
        {
            if (part is null) return;
            Worn.AddRange(put(part));
            foreach (var made in Worn) loader.RegisterSpawnedObject(made);
        }
        finally
        {
            Remove(old);
            if (holdsGate) loader.EndInitGate();
            holdsGate = false;
            Settled?.Invoke();
        }
    }

    void Remove(List<SceneObject> old)
    {
        foreach (var made in old)
        {
            if (made == null) continue; // already destroyed together with its parent
            takeOff?.Invoke(made);
            made.Destroy();
        }
    }

    /// <summary>Called when the car or its body is removed.</summary>
    public void Clear()
    {
        Assets.Release(handle);
        (handle, wanted) = (null, null);
        var old = Worn;
        Worn = [];
        Remove(old);
        if (holdsGate) loader.EndInitGate();
        holdsGate = false;
    }
}
