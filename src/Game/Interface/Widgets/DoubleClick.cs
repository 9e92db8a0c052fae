using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Many people click twice. The second click hits nothing that stands where the first has taken something away; this is for the rest: what changes only
/// later, or a button that means something else now.
/// </summary>
public static class DoubleClick
{
    public const float Lasts = 0.3f; // seconds; longer, and it would stop whoever knows his way
    public const float Unread = 0.6f; // seconds in which nobody has read what came up by itself

    /// <summary>Keeps the pointer off a list or a page until something is done, and until a second click has passed.</summary>
    public static Task ShieldWhile(this SceneObject place, Task deed)
    {
        var group = place.Get<Group>() is Group known ? known : place.Add<Group>();
        var shield = place.Get<PointerShield>() is PointerShield raised ? raised : place.Add<PointerShield>();
        group.StopsTouches = true;
        (shield.Group, shield.Deed, shield.FallsAt) = (group, deed, Clock.UnscaledTime + Lasts);
        return deed;
    }

    /// <summary>For a page that has just come up, or says something else.</summary>
    public static void Shield(this SceneObject page, float seconds = Lasts)
    {
        _ = page.ShieldWhile(Task.CompletedTask);
        page.Get<PointerShield>()!.FallsAt = Clock.UnscaledTime + seconds;
    }

    /// <summary>For what comes up by itself: whoever presses just then means what lies behind it.</summary>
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
