/*
 * Gives access to the event bindings and scene roots of the active map layout, and switches those
 * objects on and off. When the layout changes, HandleLayoutChanged rebuilds the key lookup and
 * puts the world into its everyday state, with normal objects shown and event objects hidden.
 * Roots and bindings are read afresh from MapRegistry on access, while the lookup by key is as old
 * as the last RebuildLookup. A Binding also hands out start points and keeps the reward definition
 * found under its group.
 */
using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Events.Frame;

/// <summary>Knows which objects of the loaded map belong to which event, and shows or hides them.</summary>
[ExecutionOrder(-60)] // before the components that query it
[OnlyOne(Second.GoesAlone, "[EventSceneRegistry] Duplicate instance detected on '{0}'. Destroying.")]
public sealed class EventSceneRegistry : Component
{
    readonly Dictionary<string, Binding> _bindingsByKey = new(StringComparer.OrdinalIgnoreCase);

    public bool verboseLogging;

    public static EventSceneRegistry? Instance => Only<EventSceneRegistry>.Living;

    static MapLayoutData? Layout => MapRegistry.ActiveLayout;
    public static SceneObject? NormalObjectsRoot => Layout is var layout && layout != null ? layout.NormalObjectsRoot?.Object : null;
    public static SceneObject? EventObjectsRoot => Layout is var layout && layout != null ? layout.EventObjectsRoot?.Object : null;
    public static IReadOnlyList<Binding> Bindings => Layout is var layout && layout != null ? layout.Bindings : [];

    // ---- life

    protected override void Created()
    {
        // A layout that became active before this component subscribed raises no event for it, so
        // the current one is handled here.
        HandleLayoutChanged(Layout);
    }

    protected override void Enabled() => MapRegistry.ActiveLayoutChanged += HandleLayoutChanged;
    protected override void Disabled() => MapRegistry.ActiveLayoutChanged -= HandleLayoutChanged;

    void HandleLayoutChanged(MapLayoutData? layout)
    {
        // Runs before the null check, so that the keys of an unloaded map are dropped. It reads
        // MapRegistry.ActiveLayout and not the parameter, so that property must already hold the
        // new layout when the event is raised.
        RebuildLookup();
        if (layout == null) return;
        SetNormalObjectsActive(true);
        SetEventObjectsRootActive(false);
    }

    // ---- finding

    public void RebuildLookup()
    {
        _bindingsByKey.Clear();
        foreach (var binding in Bindings)
        {
            // Comes before the key check, so a binding without a key still gets its reward
            // definition.
            binding.RefreshCachedDefinitions(force: false);
            if (string.IsNullOrWhiteSpace(binding.EventKey)) continue;
            // Keys are trimmed here and compared without case, so "Drift1" and " drift1 " are one
            // key; TryGetBinding has to trim in the same way.
            string key = binding.EventKey.Trim();
            if (!_bindingsByKey.TryAdd(key, binding)) GameLog.Warn($"[EventSceneRegistry] Duplicate event key '{key}' detected. Keeping first binding.");
        }
    }

    public bool TryGetBinding(string? eventKey, [NotNullWhen(true)] out Binding? binding)
    {
        binding = null;
        if (string.IsNullOrWhiteSpace(eventKey)) return false;
        string key = eventKey.Trim();
        if (_bindingsByKey.TryGetValue(key, out binding)) return true;
        if (verboseLogging) GameLog.Info($"[EventSceneRegistry] TryGetBinding failed for key='{key}'. KnownKeys={_bindingsByKey.Count}");
        return false;
    }

    public IEnumerable<Binding> EnumerateByMode(EventMode mode) => Bindings.Where(binding => binding.Mode == mode);

    /// <summary>The next event of the same kind.</summary>
    public Binding? FindNextBinding(Binding? current, bool wrapAround)
    {
        var all = Bindings;
        int at = current is null ? -1 : all.ToList().IndexOf(current);
        if (at < 0) return null;
        // With four bindings and current at 2, wrapping gives last = 6, so i takes 3, 4 and 5 and
        // reads positions 3, 0 and 1. Without wrapping it reads only 3. An empty list has already
        // returned above, so the modulo never divides by zero.
        int last = wrapAround ? at + all.Count : all.Count;
        for (int i = at + 1; i < last; i++)
            if (all[i % all.Count] is var next && next != current && next.Mode == current!.Mode) return next;
        return null;
    }

    // ---- showing

    public void SetNormalObjectsActive(bool active) => Switch(NormalObjectsRoot, active);
    public void SetEventObjectsRootActive(bool active) => Switch(EventObjectsRoot, active);

    /// <summary>Shows an event's objects together with all their parents, or hides only the objects.</summary>
    public void SetEventGroupActive(Binding? binding, bool active)
    {
        if (binding is null || binding.GroupRoot == null) return;
        if (!active)
        {
            // The parents stay on, since another running event may have its group under the same
            // ones.
            binding.GroupRoot.SetActive(false);
            return;
        }
        SetEventObjectsRootActive(true);
        // The walk goes up from the group and ends after EventObjectsRoot, or at the top if that
        // is not an ancestor. The stack reverses it, so the outermost parent is switched on first
        // and the group last.
        var above = new Stack<SceneObject>();
        for (var at = binding.GroupRoot.Parent; at != null; at = at == EventObjectsRoot ? null : at.Parent) above.Push(at);
        foreach (var group in above) group.SetActive(true);
        binding.GroupRoot.SetActive(true);
    }

    static void Switch(SceneObject? root, bool active)
    {
        if (root != null) root.SetActive(active);
    }

    /// <summary>Links an event to its objects in a map.</summary>
    public sealed class Binding
    {
        readonly List<SceneObject> defaultStartPoints = [];

        public string EventKey { get; init; } = "";
        public EventMode Mode { get; init; }

        /// <summary>The course as players know it; events may share one.</summary>
        public string TrackKey { get => field.Length > 0 ? field : EventKey; init; } = "";

        /// <summary>Parent of everything that is shown only during the event.</summary>
        public SceneObject? GroupRoot { get; init; }

        /// <summary>What each star pays.</summary>
        public OfflineRewardDefinition? OfflineRewardDefinition { get; private set; }

        public List<SceneObject> DefaultStartPoints
        {
            get
            {
                // Removing entries moves later points down, so an index may mean another point
                // afterwards. Callers get the list itself, not a copy.
                defaultStartPoints.RemoveAll(static point => point == null);
                return defaultStartPoints;
            }
        }

        public SceneObject? DefaultStartPoint => GetStartPointForIndex(0);

        public void RefreshCachedDefinitions(bool force)
        {
            if (GroupRoot == null || !Mode.IsOffline()) OfflineRewardDefinition = null;
            else if (force || OfflineRewardDefinition == null) OfflineRewardDefinition = GroupRoot.FindInChildren<OfflineRewardDefinition>();
        }

        /// <summary>Wraps around when there are more cars than start points.</summary>
        public SceneObject? GetStartPointForIndex(int index) =>
            DefaultStartPoints is { Count: > 0 } points ? points[Math.Max(index, 0) % points.Count] : null;

        public bool TryGetStartWorldPoseForIndex(int index, out Vector3 worldPosition, out Quaternion worldRotation)
        {
            (worldPosition, worldRotation) = (Vector3.Zero, Quaternion.Identity);
            // With four points, index 5 takes point 5 % 4 = 1, and a negative index takes point 0.
            var point = GetStartPointForIndex(index);
            if (point == null) return false;
            MapLayoutData.GetWorldPose(point.Transform, out worldPosition, out worldRotation);
            return true;
        }
    }
}
