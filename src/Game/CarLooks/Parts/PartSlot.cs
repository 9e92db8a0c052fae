using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>
/// One place of a car that wears a part. Of several wishes the newest wins, and what is worn stays until its successor is there: nobody sees two parts,
/// or none.
/// </summary>
/// <param name="put">makes the part's objects where they belong</param>
/// <param name="takeOff">says goodbye to one of them before it goes</param>
public sealed class PartSlot(CarContentLoader loader, Func<CarPart, IEnumerable<SceneObject>> put, Action<SceneObject>? takeOff = null)
{
    AssetHandle<CarPart>? handle;
    string? wanted;
    bool holdsGate;

    public List<SceneObject> Worn { get; private set; } = [];

    /// <summary>The present wish has been fulfilled, or cannot be.</summary>
    public event Action? Settled;

    /// <summary>The part at an address; none takes off what is there.</summary>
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

    /// <summary>The same part again: the places where it belongs have changed, or its size.</summary>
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
            if (made == null) continue; // it went with whatever it was fixed to
            takeOff?.Invoke(made);
            made.Destroy();
        }
    }

    /// <summary>The car is going, or its body.</summary>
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
