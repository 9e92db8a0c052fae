using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Blocks presses on a whole page or panel. A single button needs none of this: it ignores presses by itself until the player can have seen it.
/// </summary>
public static class Shields
{
    /// <summary>Blocks presses on a list or page until a task is done, and until a second click has passed.</summary>
    public static Task ShieldWhile(this SceneObject place, Task deed)
    {
        var group = place.Get<Group>() is Group known ? known : place.Add<Group>();
        var shield = place.Get<PointerShield>() is PointerShield raised ? raised : place.Add<PointerShield>();
        group.StopsTouches = true;
        (shield.Group, shield.Deed, shield.FallsAt) = (group, deed, Clock.UnscaledTime + Button.SecondPress);
        return deed;
    }

    /// <summary>For elements that appear by themselves: for a moment, presses go through to what lies behind.</summary>
    public static void ShieldUnread(this SceneObject news)
    {
        _ = news.ShieldWhile(Task.CompletedTask);
        news.Get<PointerShield>()!.FallsAt = Clock.UnscaledTime + Button.Unread;
        news.Get<Group>()!.CatchesTouches = false;
    }

    sealed class PointerShield : Component
    {
        public Group? Group;
        public Task Deed = Task.CompletedTask;
        public double FallsAt;

        protected override void Frame()
        {
            if (!Deed.IsCompleted) FallsAt = Clock.UnscaledTime + Button.SecondPress;
            else if (Clock.UnscaledTime >= FallsAt && Group != null) (Group.CatchesTouches, Group.StopsTouches) = (true, false);
        }
    }
}
