using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Scenes;

/// <summary>Objects that were loaded together and are destroyed together.</summary>
public sealed class Scene(string name)
{
    internal readonly List<SceneObject> RootList = [];

    public string Name { get; } = name;
    public IReadOnlyList<SceneObject> Roots => RootList;
    public override string ToString() => Name;
}

/// <summary>How far a scene has loaded. Wait for it in a routine with <c>Wait.Until(() => load.IsDone)</c>.</summary>
public sealed class SceneLoad
{
    public const float ReadyToActivate = 0.9f;

    internal readonly string Name;
    internal readonly bool Adds;
    internal Task? Preparation;

    internal SceneLoad(string name, bool adds) => (Name, Adds) = (name, adds);

    /// <summary>0 to 0.9 while the scene prepares, 1 when it is there.</summary>
    public float Progress { get; internal set; }
    public bool IsDone { get; internal set; }
    public bool HasFailed => Failure is not null;
    /// <summary>Why loading failed; null if it did not.</summary>
    public string? Failure { get; internal set; }
    /// <summary>While false, the load stops at 0.9 and waits.</summary>
    public bool MayActivate { get; set; } = true;
    public Scene? Scene { get; internal set; }

    /// <summary>Stops a load that is no longer needed. A scene that is already loaded stays.</summary>
    public void Cancel() => IsCancelled = !IsDone;
    internal bool IsCancelled { get; private set; }
}
