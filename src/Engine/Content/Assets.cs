using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Content;

/// <summary>Content by address: data that is loaded once and shared by all its users, and templates that create a new object each time.</summary>
public static class Assets
{
    sealed class Shared
    {
        public required Task<object> Loading;
        public int Holders;
    }

    static readonly Dictionary<string, Func<Task<object>>> sources = [];
    readonly record struct Template(Func<SceneObject> Build, Action? Fetch);

    static readonly Dictionary<string, Template> templates = [];
    static readonly List<Func<string, Func<Task<object>>?>> finders = [];
    static readonly Dictionary<string, Shared> shared = [];
    static readonly List<AssetHandle> loading = [], telling = [];

    /// <summary>Registers data that is created or read on a worker thread, once for all its users.</summary>
    public static void Register<T>(string address, Func<T> load) where T : class => sources[address] = () => Worker.Run(() => (object)load());

    /// <summary>Registers a source for many addresses, such as a folder of files. It returns null for an address that it does not know.</summary>
    public static void RegisterFinder(Func<string, Func<Task<object>>?> find) => finders.Add(find);

    /// <summary>Registers a template that creates objects in code.</summary>
    /// <param name="fetch">loads the data that the template needs, on a worker thread before each object is built</param>
    public static void RegisterTemplate(string address, Func<SceneObject> build, Action? fetch = null) => templates[address] = new(build, fetch);

    public static bool Exists(string address) => templates.ContainsKey(address) || FindSource(address) is not null;

    public static AssetHandle<T> Load<T>(string address) where T : class
    {
        var handle = new AssetHandle<T>(address);
        if (!shared.TryGetValue(address, out var asset))
        {
            if (FindSource(address) is not { } source) return Refuse(handle);
            shared[address] = asset = new() { Loading = source() };
        }
        asset.Holders++;
        loading.Add(handle);
        return handle;
    }

    /// <summary>Builds an object from the template at an address, in a later frame. <paramref name="prepare"/> runs before its hooks.</summary>
    public static AssetHandle<SceneObject> Instantiate(string address, SceneObject? parent = null, Action<SceneObject>? prepare = null)
    {
        var handle = new AssetHandle<SceneObject>(address);
        if (!templates.TryGetValue(address, out var template)) return Refuse(handle);
        if (template.Fetch is null) MainThread.Run(Make);
        else Worker.Run(template.Fetch).ContinueWith(_ => MainThread.Run(Make)); // an error in there occurs again in the build, which reports it
        return handle;

        void Make()
        {
            if (!handle.IsValid) return;
            handle.Finish(Build(handle, template.Build, parent, prepare));
            TellLater(handle);
        }
    }

    static SceneObject? Build(AssetHandle handle, Func<SceneObject> build, SceneObject? parent, Action<SceneObject>? prepare)
    {
        try
        {
            return Templates.Build(() =>
            {
                var made = build();
                if (parent != null) made.SetParent(parent, keepWorldPose: false);
                prepare?.Invoke(made);
                return made;
            });
        }
        catch (Exception fault)
        {
            Log.Error($"\"{handle.Address}\" could not be built: {fault}");
            return null;
        }
    }

    /// <summary>Releases a handle. An object that it created is destroyed; shared data is unloaded with its last handle.</summary>
    public static void Release(AssetHandle? handle)
    {
        if (handle is not { IsValid: true }) return;
        handle.IsValid = false;
        if (handle is AssetHandle<SceneObject> { Result: var made } && made != null) made.Destroy();
        if (!shared.TryGetValue(handle.Address, out var asset) || --asset.Holders > 0) return;
        shared.Remove(handle.Address);
        if (asset.Loading is { IsCompletedSuccessfully: true, Result: IDisposable resource }) resource.Dispose();
    }

    static AssetHandle<T> Refuse<T>(AssetHandle<T> handle) where T : class
    {
        Log.Error($"There is no content at \"{handle.Address}\"");
        handle.Finish(null);
        return handle;
    }

    static Func<Task<object>>? FindSource(string address)
    {
        if (sources.TryGetValue(address, out var source)) return source;
        foreach (var find in finders)
            if (find(address) is { } found) return found;
        return null;
    }

    internal static void TellLater(AssetHandle handle)
    {
        if (!telling.Contains(handle)) telling.Add(handle);
    }

    /// <summary>Once per frame: reports the loads that have ended.</summary>
    internal static void TellCompleted()
    {
        for (int left = telling.Count; left > 0; left--)
        {
            var handle = telling[0];
            telling.RemoveAt(0);
            try
            {
                handle.Tell();
            }
            catch (Exception fault)
            {
                Log.Fault(null, fault);
            }
        }
        for (int i = 0; i < loading.Count; i++)
        {
            var handle = loading[i];
            if (handle.IsValid && !shared[handle.Address].Loading.IsCompleted) continue;
            loading.RemoveAt(i--);
            if (!handle.IsValid) continue;
            var work = shared[handle.Address].Loading;
            if (work.IsFaulted) Log.Error($"\"{handle.Address}\" could not be loaded: {work.Exception!.InnerException!.Message}");
            handle.Finish(work.IsCompletedSuccessfully ? work.Result : null);
            TellLater(handle);
        }
    }

    internal static void Reset()
    {
        sources.Clear();
        templates.Clear();
        finders.Clear();
        shared.Clear();
        loading.Clear();
        telling.Clear();
    }
}
