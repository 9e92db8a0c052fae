using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Shows a car only when it is complete. Its body, its interior and its parts load independently; the whole car stays hidden as long as any of
/// them holds the gate.
/// </summary>
public sealed class CarContentLoader : Component
{
    [Flags]
    public enum CarContentParts { None, Exterior = 1, ExteriorReadWrite = 2, Core = 3, Interior = 4, All = 7 }

    [Needed] public CarManager carManager = null!;
    [Needed] public Transform exteriorRoot = null!, interiorRoot = null!;
    public JoinedRenderer? joined; // draws the parts that arrive together

    public event Action<CarContentLoader>? OnExteriorLoaded, OnExteriorUnloaded, OnInteriorLoaded, OnInteriorUnloaded;
    public event Action? OnVisualSuppressionStarted, OnVisualSuppressionReleased;

    readonly List<Drawable> hidden = [], found = [];
    CarContentParts loadedParts;
    int pendingInitCount;

    public bool IsContentLoaded => loadedParts.HasFlag(CarContentParts.Core);
    public bool IsInteriorLoaded => loadedParts.HasFlag(CarContentParts.Interior);
    public bool IsLoading { get; private set; }
    public bool IsVisualSuppressed => pendingInitCount > 0;

    /// <summary>Keeps the car hidden until its first frame has begun.</summary>
    protected override void Created()
    {
        BeginInitGate();
        Hide(Object);
    }

    protected override void Started()
    {
        StartRoutine(WaitForValues());
        LoadParts(ResolveStartingParts());
    }

    CarContentParts ResolveStartingParts() => ShouldKeepInteriorLoadedWhenUnoccupied ? CarContentParts.All : CarContentParts.Core;

    /// <summary>Keeps the car hidden until its values are known: without them it is white and has no wheels.</summary>
    IEnumerator<Wait> WaitForValues()
    {
        const double Patience = 5; // s
        double end = Clock.SinceStart + Patience;
        try
        {
            yield return Wait.Until(() => carManager.carValuesManager.IsReadyForConsumers || Clock.SinceStart >= end);
        }
        finally
        {
            EndInitGate();
        }
    }

    // ---- what is asked for

    public void LoadContent() => LoadParts(CarContentParts.All);
    public void UnloadContent() => UnloadParts(CarContentParts.All);
    public void RequestOccupantInterior() => LoadParts(CarContentParts.All); // including the body around the seat

    public void ReleaseOccupantInterior()
    {
        if (!ShouldKeepInteriorLoadedWhenUnoccupied) UnloadParts(CarContentParts.Interior);
    }

    /// <summary>Cars in the menu and cars that this peer simulates keep their full interior. For others, the cabin as seen from outside is enough.</summary>
    public bool ShouldKeepInteriorLoadedWhenUnoccupied => GameState.IsInMenu || carManager.HasRuntimeStateAuthority;

    public void LoadParts(CarContentParts parts)
    {
        var missing = parts & ~loadedParts;
        if (missing == CarContentParts.None) return;
        bool hadCore = IsContentLoaded, hadInterior = IsInteriorLoaded;
        IsLoading = true;
        BeginInitGate();
        loadedParts |= missing;
        ShowRoots();
        foreach (var root in (Transform[])[exteriorRoot, interiorRoot]) Hide(root.Object);
        IsLoading = false;
        if (IsContentLoaded && !hadCore) OnExteriorLoaded?.Invoke(this);
        if (IsInteriorLoaded && !hadInterior) OnInteriorLoaded?.Invoke(this);
        EndInitGate();
    }

    public void UnloadParts(CarContentParts parts)
    {
        var gone = parts & loadedParts;
        if (gone == CarContentParts.None) return;
        bool hadCore = IsContentLoaded, hadInterior = IsInteriorLoaded;
        loadedParts &= ~gone;
        ShowRoots();
        if (hadCore && !IsContentLoaded) OnExteriorUnloaded?.Invoke(this);
        if (hadInterior && !IsInteriorLoaded) OnInteriorUnloaded?.Invoke(this);
    }

    void ShowRoots() => exteriorRoot.Object.SetActive(IsContentLoaded);

    // ---- the gate: every BeginInitGate needs an EndInitGate, even if the part could not be loaded

    public void BeginInitGate()
    {
        if (pendingInitCount++ == 0) OnVisualSuppressionStarted?.Invoke();
    }

    public void EndInitGate()
    {
        pendingInitCount = Math.Max(0, pendingInitCount - 1);
        if (pendingInitCount > 0) return;
        foreach (var drawable in hidden)
            if (drawable != null) drawable.ForceOff = false;
        hidden.Clear();
        if (joined != null) joined.Renew();
        OnVisualSuppressionReleased?.Invoke();
    }

    /// <summary>Call this for every object that was just added to the car, so that it is hidden or drawn with the rest.</summary>
    public void RegisterSpawnedObject(SceneObject? root)
    {
        if (root == null) return;
        if (IsVisualSuppressed) Hide(root);
        else if (joined != null) joined.Renew();
    }

    void Hide(SceneObject root)
    {
        found.Clear();
        root.FindInChildren(found);
        foreach (var drawable in found)
        {
            if (drawable.ForceOff) continue;
            drawable.ForceOff = true;
            hidden.Add(drawable);
        }
    }
}
