/*
 * Keeps the first object of each name alive across scenes, using a static table of instances by
 * name.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;

namespace Kestrava.Game.Spare;

/// <summary>Keeps its object across scene changes. A second object with the same name is destroyed.</summary>
public sealed class DontDestroyOnLoadScript : Component
{
    static readonly Dictionary<string, DontDestroyOnLoadScript> InstancesByName = [];

    string registeredName = "";

    public static void ResetInstances() => InstancesByName.Clear();

    protected override void Created()
    {
        // Stored so that Destroyed finds the same entry even if the object is renamed.
        registeredName = Object.Name;
        if (InstancesByName.TryGetValue(registeredName, out var other) && other != null && other != this)
        {
            Object.Destroy();
            return;
        }
        InstancesByName[registeredName] = this;
        SceneLoader.KeepAlive(Object);
    }

    protected override void Destroyed()
    {
        // A rejected duplicate shares the name, and without the comparison its end would remove
        // the survivor's entry.
        if (InstancesByName.TryGetValue(registeredName, out var registered) && registered == this) InstancesByName.Remove(registeredName);
    }
}
