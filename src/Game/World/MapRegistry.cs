/*
 * Keeps a list of map layouts in order of registration and derives the active one from its end.
 * Layouts come in through the static methods, which hand them to the living registry or park them
 * in a static list that the registry takes over in Created. Registering, unregistering and
 * unloading a scene then lead through SelectActiveLayout to SetActiveLayout, which stores the
 * result and tells the listeners.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

/// <summary>Tracks the loaded map layouts. The active one is the usable layout that was registered last.</summary>
[OnlyOne(Second.GoesAlone, "[MapRegistry] Duplicate instance detected on '{0}'. Destroying.")]
public sealed class MapRegistry : Component
{
    static readonly List<MapLayoutData> s_pendingLayouts = new(4); // registered before the registry existed

    readonly List<MapLayoutData> _registeredLayouts = new(4);

    public bool verboseLogging;
    public MapLayoutData? CurrentLayout;

    public static MapRegistry? Instance => Only<MapRegistry>.Living;
    public static MapLayoutData? ActiveLayout => Instance?.CurrentLayout;

    /// <summary>Raised after every change, with the new layout or null.</summary>
    public static event Action<MapLayoutData?>? ActiveLayoutChanged;

    static MapRegistry() => Statics.ResetWith(Reset);

    public static void Reset()
    {
        // Listeners are dropped too, so they must subscribe again after a reset.
        s_pendingLayouts.Clear();
        ActiveLayoutChanged = null;
    }

    public static void RegisterLayoutInstance(MapLayoutData? layout)
    {
        if (layout == null) return;
        var live = Instance;
        if (live != null) live.RegisterLayout(layout);
        else if (!s_pendingLayouts.Contains(layout)) s_pendingLayouts.Add(layout);
    }

    public static void UnregisterLayoutInstance(MapLayoutData? layout)
    {
        if (layout == null) return;
        // Removed here as well, so that a registry created later does not take up a layout that
        // has already gone.
        s_pendingLayouts.Remove(layout);
        var live = Instance;
        if (live != null && live._registeredLayouts.Remove(layout)) live.SelectActiveLayout();
    }

    protected override void Created()
    {
        SceneLoader.SceneUnloaded += ForgetScene;
        foreach (var layout in s_pendingLayouts) RegisterLayout(layout);
        s_pendingLayouts.Clear();
    }

    protected override void Destroyed()
    {
        SceneLoader.SceneUnloaded -= ForgetScene;
        _registeredLayouts.Clear();
        SetActiveLayout(null);
    }

    static bool IsUsable(MapLayoutData layout) => layout != null && layout.IsReadyForMapRegistry && layout.IsActiveAndEnabled;

    void RegisterLayout(MapLayoutData layout)
    {
        // A layout that is not usable at this moment is ignored, not remembered, even when it
        // comes from the pending list; it has to be registered again once it is ready.
        if (!IsUsable(layout)) return;
        // Registering a layout again keeps its old place: with A, B in the list, another call for
        // A leaves B active.
        if (!_registeredLayouts.Contains(layout)) _registeredLayouts.Add(layout);
        SelectActiveLayout();
    }

    void ForgetScene(Scene scene)
    {
        // The null test must come first, because the scene is read through the layout.
        _registeredLayouts.RemoveAll(layout => layout == null || layout.Object.Scene == scene);
        SelectActiveLayout();
    }

    void SelectActiveLayout()
    {
        while (_registeredLayouts.Count > 0 && !IsUsable(_registeredLayouts[^1])) _registeredLayouts.RemoveAt(_registeredLayouts.Count - 1);
        // With A, B, C where C is disabled, C is dropped and B becomes active. An unusable A stays
        // listed until it reaches the end.
        SetActiveLayout(_registeredLayouts.Count > 0 ? _registeredLayouts[^1] : null);
    }

    void SetActiveLayout(MapLayoutData? layout)
    {
        if (layout == CurrentLayout) return;
        var old = CurrentLayout;
        // Stored before the event is raised, so that listeners reading ActiveLayout already see
        // the new value.
        CurrentLayout = layout;
        if (old != null && layout != null) GameLog.Warn($"[MapRegistry] Replacing active layout '{old.Name}' with '{layout.Name}'.");
        if (verboseLogging) GameLog.Info($"[MapRegistry] Active layout changed to '{(layout != null ? layout.Name : "<none>")}'.");
        ActiveLayoutChanged?.Invoke(layout);
    }
}
