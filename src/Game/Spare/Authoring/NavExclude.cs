using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>Keeps a road or an intersection out of the network.</summary>
public sealed class NavExclude : Component
{
    public bool includeChildren = true;
    public string reason = ""; // for readers of the bake's messages

    public static bool Covers(SceneObject target)
    {
        for (var at = target; at != null; at = at.Parent)
        {
            var exclude = at.Get<NavExclude>();
            if (exclude != null && (at == target || exclude.includeChildren)) return true;
        }
        return false;
    }
}
