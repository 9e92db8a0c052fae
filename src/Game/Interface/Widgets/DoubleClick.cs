using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Many people click twice. Where the first click has removed something, the second one hits nothing; this class covers the other cases: changes that come
/// later, and buttons that have changed their meaning.
/// </summary>
public static class DoubleClick
{
    public const float Lasts = 0.3f; // seconds; longer would annoy experienced players
    public const float Unread = 0.6f; // seconds; nobody can read faster what has appeared by itself

    /// <summary>Blocks presses on a list or page until a task is done, and until a second click has passed.</summary>
    public static Task ShieldWhile(this SceneObject place, Task deed)
    {
        var group = place.Get<Group>() is Group known ? known : place.Add<Group>();
        var shield = place.Get<PointerShield>() is PointerShield raised ? raised : place.Add<PointerShield>();
        group.StopsTouches = true;
        (shield.Group, shield.Deed, shield.FallsAt) = (group, deed, Clock.UnscaledTime + Lasts);
        return deed;
    }

    /// <summary>For a page that has just appeared or changed.</summary>
    public static void Shield(this SceneObject page, float seconds = Lasts)
    {
        _ = page.ShieldWhile(Task.CompletedTask);
        page.Get<PointerShield>()!.FallsAt = Clock.UnscaledTime + seconds;
    }

    /// <summary>For elements that appear by themselves: for a moment, presses go through to what lies behind.</summary>
    public static void ShieldUnread(this SceneObject news)
    {
        news.Shield(Unread);
        news.Get<Group>()!.CatchesTouches = false;
    }

    sealed class PointerShield : Component
    {
        public Group? Group;
        public Task Deed = Task.CompletedTask;
        public double FallsAt;

        protected override void Frame()
        {
            if (!Deed.IsCompleted) FallsAt = Clock.UnscaledTime + Lasts;
            else if (Clock.UnscaledTime >= FallsAt && Group != null) (Group.CatchesTouches, Group.StopsTouches) = (true, false);
        }
    }
}
