/*
 * Turns names into scenes: builders are registered in advance, and Load only starts a preparation
 * and queues the request. AdvanceLoads, which has to be called again and again, moves each queued
 * load forward and passes it to Build once it is prepared and may activate. Build empties the old
 * scenes unless the new one is added to them, and points Building at the new scene while its
 * builder runs. Objects given to KeepAlive move to a scene outside the loaded list, so a
 * replacement passes them by. The lists have no locks, so calls belong on the main thread.
 */
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Scenes;

/// <summary>
/// Scenes by name. A scene is a builder in code: it may prepare on other threads first, then builds its objects on the main thread in one go.
/// </summary>
public static class SceneLoader
{
    record Recipe(Action Build, Func<Task>? Prepare);

    static readonly Dictionary<string, Recipe> recipes = [];
    static readonly List<Scene> loaded = [];
    static readonly List<SceneLoad> loads = [];
    static Scene survivors = new("Survivors");

    /// <summary>
    /// Has to stay above Building, whose initializer reads it; static initializers run in the order
    /// of the text.
    /// </summary>
    public static Scene Active { get; private set; } = new("");
    public static IReadOnlyList<Scene> Loaded => loaded;

    /// <summary>Where new objects without a parent go.</summary>
    internal static Scene Building { get; private set; } = Active;

    public static event Action<Scene, bool>? SceneLoaded;  // the scene, and whether it was added to others
    public static event Action<Scene>? SceneUnloaded;
    public static event Action<Scene, Scene>? ActiveChanged; // old, new

    public static void Register(string name, Action build, Func<Task>? prepare = null) => recipes[name] = new(build, prepare);
    public static IReadOnlyCollection<string> Names => recipes.Keys;
    public static bool Knows(string name) => recipes.ContainsKey(name);

    /// <summary>Begins to load; the scene appears in this frame or a later one, never inside the call.</summary>
    public static SceneLoad Load(string name, bool add = false)
    {
        var load = new SceneLoad(name, add);
        if (recipes.TryGetValue(name, out var recipe))
        {
            // Runs on the caller's thread until its first real wait. Without a preparation the
            // task stays null, which AdvanceLoads treats as ready.
            load.Preparation = recipe.Prepare?.Invoke();
            loads.Add(load);
        }
        else Fail(load, $"There is no scene \"{name}\"");
        // For an unknown name, this load is already done and failed, and was never queued.
        return load;
    }

    /// <summary>Moves an object to the top level, where it survives when scenes replace each other.</summary>
    public static void KeepAlive(SceneObject sceneObject)
    {
        sceneObject.SetParent(null);
        sceneObject.Scene.RootList.Remove(sceneObject);
        survivors.RootList.Add(sceneObject);
        sceneObject.MoveToScene(survivors);
    }

    /// <summary>The first of a type or with an interface on an active object in the loaded scenes.</summary>
    public static T? FindFirst<T>(bool inactiveToo = false) where T : class
    {
        foreach (var scene in AllScenes())
            foreach (var root in scene.RootList)
                if (Find<T>(root, inactiveToo) is T found) return found;
        return null;
    }

    public static void FindAll<T>(List<T> into) where T : class
    {
        foreach (var scene in AllScenes())
            foreach (var root in scene.RootList) root.FindInChildren(into);
    }

    static T? Find<T>(SceneObject at, bool inactiveToo) where T : class
    {
        // An inactive object hides its whole branch, including children that have what is sought.
        if (!at.IsActive && !inactiveToo) return null;
        if (at.Get<T>() is T found) return found;
        foreach (var child in at.ChildList)
            if (Find<T>(child, inactiveToo) is T below) return below;
        return null;
    }

    /// <summary>
    /// Active is missing from the loaded list before the first load, while a replacing scene is
    /// being set up, and after its builder failed. It is appended then, so that its objects are
    /// still found.
    /// </summary>
    static IEnumerable<Scene> AllScenes() => loaded.Contains(Active) ? loaded.Append(survivors) : loaded.Append(Active).Append(survivors);

    internal static void CollectComponents(List<Component> into)
    {
        foreach (var scene in AllScenes())
            foreach (var root in scene.RootList) Activation.CollectAll(root, into);
    }

    internal static void AdvanceLoads()
    {
        for (int i = 0; i < loads.Count; i++)
        {
            var load = loads[i];
            if (load.IsCancelled)
            {
                loads.RemoveAt(i--);
                End(load, $"Scene \"{load.Name}\" is not wanted any more");
                continue;
            }
            if (load.Preparation is { IsCompleted: false })
            {
                // The true progress is unknown, so this creeps up by 0.02 per call and stops at
                // 0.85, after about 43 calls. The step to 0.9 thus always means that the
                // preparation has ended.
                load.Progress = Math.Min(load.Progress + 0.02f, SceneLoad.ReadyToActivate - 0.05f);
                continue;
            }
            load.Progress = SceneLoad.ReadyToActivate;
            if (!load.MayActivate) continue;
            // Removed before building, because handlers may call Load. What they add goes to the
            // end of the list, and this same loop still reaches it.
            loads.RemoveAt(i--);
            if (load.Preparation is { IsFaulted: true } broken) Fail(load, $"Scene \"{load.Name}\" could not be prepared", broken.Exception!.InnerException);
            else Build(load);
        }
    }

    static void Build(SceneLoad load)
    {
        var scene = new Scene(load.Name);
        // A copy, since Empty shortens the loaded list during the loop below.
        var replaced = load.Adds ? [] : loaded.ToArray();
        if (!load.Adds)
        {
            foreach (var root in Active.RootList.ToArray()) root.Destroy(); // including what was created before any scene
            foreach (var old in replaced) Empty(old);
            // Comes after the old scenes are emptied, so SceneUnloaded handlers still see the old
            // Active, and ActiveChanged handlers see a scene without objects.
            Activate(scene);
        }
        loaded.Add(scene);
        Building = scene;
        try
        {
            Templates.Build(recipes[load.Name].Build);
        }
        catch (Exception fault)
        {
            // The replaced scenes are already gone by now, so after a failed replacement the
            // partly built scene stays Active, though not in the loaded list.
            Fail(load, $"Scene \"{load.Name}\" could not be built", fault);
            loaded.Remove(scene);
            return;
        }
        finally
        {
            // An added scene does not become Active by itself, so later objects without a parent
            // go to the Active scene again.
            Building = Active;
        }
        // Set before the event, so that handlers find the load complete.
        load.Scene = scene;
        load.Progress = 1;
        load.IsDone = true;
        SceneLoaded?.Invoke(scene, load.Adds);
    }

    static void Empty(Scene scene)
    {
        loaded.Remove(scene);
        foreach (var root in scene.RootList.ToArray()) root.Destroy();
        SceneUnloaded?.Invoke(scene);
    }

    public static void Activate(Scene scene)
    {
        if (Active == scene) return;
        var old = Active;
        Active = Building = scene;
        ActiveChanged?.Invoke(old, scene);
    }

    static void Fail(SceneLoad load, string what, Exception? fault = null)
    {
        Log.Error(fault is null ? what : $"{what}: {fault}");
        // The log gets the whole exception, the load only a short text: for a missing file just
        // the exception's message, for other faults the message after the description.
        End(load, fault?.GetBaseException() switch
        {
            null => what,
            IOException said => said.Message, // about files, so the player can do something about it
            var broken => $"{what}: {broken.Message}",
        });
    }

    /// <summary>
    /// Failed and cancelled loads also count as done, so that waiting routines continue; they have
    /// to check HasFailed.
    /// </summary>
    static void End(SceneLoad load, string failure)
    {
        load.Failure = failure;
        load.IsDone = true;
    }

    /// <summary>
    /// Registered recipes stay, so scenes can be loaded again afterwards without registering them
    /// anew.
    /// </summary>
    internal static void Reset()
    {
        foreach (var scene in AllScenes())
            foreach (var root in scene.RootList) root.Vanish();
        loaded.Clear();
        loads.Clear();
        survivors = new("Survivors");
        Active = Building = new("");
        SceneLoaded = null;
        SceneUnloaded = null;
        ActiveChanged = null;
    }
}
