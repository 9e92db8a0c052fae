/*
 * Finds the first entry with the given name and switches its objects on or off, skipping empty
 * places; a name that is not in the list changes nothing.
 */
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare;

/// <summary>Switches groups of objects on and off by name.</summary>
public sealed class ScriptStatusController : Component
{
    public List<ScriptStatusItem> states = [];

    public void SetState(string stateName, bool isActive)
    {
        foreach (var target in states.Find(state => state.stateName == stateName)?.targets ?? [])
            if (target != null) target.SetActive(isActive);
    }
}

public sealed class ScriptStatusItem
{
    public string stateName = "";
    public List<SceneObject?> targets = [];
}
