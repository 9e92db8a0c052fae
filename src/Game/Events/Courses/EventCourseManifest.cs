/*
 * Collects the checkpoints and bonus objects below the course root, or below its own object if no
 * root is set, and keeps them until RefreshImmediate searches again.
 */
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Events.Courses;

/// <summary>The gates and bonuses of a course, collected once.</summary>
public sealed class EventCourseManifest : Component
{
    public SceneObject? courseRoot;
    public int laps = 1;

    public SceneObject CourseRoot => courseRoot != null ? courseRoot : Object;
    public EventRaceCheckpoint[] Checkpoints { get; private set; } = [];
    public EventTriggerObject[] BonusObjects { get; private set; } = [];
    public int Laps => Math.Max(laps, 1);

    /// <summary>
    /// While both lists are empty, each call searches again.
    /// </summary>
    public void EnsureCachedElements()
    {
        if (Checkpoints.Length == 0 && BonusObjects.Length == 0) RefreshImmediate();
    }

    public void RefreshImmediate()
    {
        var (gates, bonuses) = (new List<EventRaceCheckpoint>(), new List<EventTriggerObject>());
        CourseRoot.FindInChildren(gates);
        CourseRoot.FindInChildren(bonuses);
        // False sorts before true, so orders 2, -1, 1 become 1, 2, -1.
        Checkpoints = [.. gates.OrderBy(static gate => gate.SortOrder < 0).ThenBy(static gate => gate.SortOrder)]; // gates without an order come last
        BonusObjects = [.. bonuses];
    }
}
