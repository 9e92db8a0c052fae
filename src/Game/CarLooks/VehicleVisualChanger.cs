/*
 * Switches a car between its outside and inside objects, or remembers the wish until the content
 * is there. ChangeVisual shows the view at once if CanShow allows it; otherwise it keeps it in
 * pending and asks the loader for the content, whose events lead to Retry, which shows it later. A
 * newer wish replaces the older one.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarLooks;

/// <summary>Shows a car either from outside or from inside, as soon as the content for that view is loaded.</summary>
public sealed class VehicleVisualChanger : Component
{
    public SceneObject? exteriorVisual, interiorVisual;
    public SceneObject[] extraExteriorVisuals = [];
    [Needed] public CarManager carManager = null!;

    bool? pending; // a view that waits for its content

    public bool IsInteriorView { get; private set; }

    /// <summary>The car has switched between the outside (false) and the inside (true).</summary>
    public event Action<bool>? OnVisualChanged;

    protected override void Created()
    {
        if (Loader == null) return;
        var loader = Loader;
        loader.OnExteriorLoaded += Retry;
        loader.OnExteriorUnloaded += Retry;
        loader.OnInteriorLoaded += Retry;
        loader.OnInteriorUnloaded += Retry;
        loader.OnVisualSuppressionReleased += Retry;
    }

    CarContentLoader? Loader => carManager != null ? carManager.carContentLoader : null;

    public void ChangeVisual(bool isInterior)
    {
        if (CanShow(isInterior))
        {
            pending = null;
            Show(isInterior);
            return;
        }
        // Asking again for the view that is already awaited does not start a second request.
        if (pending == isInterior) return;
        pending = isInterior;
        if (isInterior) Loader!.RequestOccupantInterior();
        else Loader!.LoadParts(CarContentLoader.CarContentParts.Core);
    }

    bool CanShow(bool isInterior) => Loader == null || !Loader.IsVisualSuppressed && (isInterior ? Loader.IsInteriorLoaded : Loader.IsContentLoaded);

    void Retry(CarContentLoader loader) => Retry();

    void Retry()
    {
        if (pending is not { } view || !CanShow(view)) return;
        // Cleared before Show, because a handler of OnVisualChanged may call ChangeVisual and set
        // a new wait, which must survive.
        pending = null;
        Show(view);
    }

    void Show(bool isInterior)
    {
        SetActive(exteriorVisual, !isInterior);
        foreach (var extra in extraExteriorVisuals) SetActive(extra, !isInterior);
        SetActive(interiorVisual, isInterior);
        // The objects are switched even if the view stays the same, but the event needs a change,
        // so a first call with false raises none.
        if (IsInteriorView == isInterior) return;
        IsInteriorView = isInterior;
        OnVisualChanged?.Invoke(isInterior);
    }

    static void SetActive(SceneObject? visual, bool active)
    {
        if (visual != null) visual.SetActive(active);
    }
}
