using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Many people click twice. Where the first click changes what stands under the pointer, the second one would hit something that they never meant.
/// </summary>
public static class DoubleClick
{
    const int Lasts = 300; // ms; longer, and it would stop whoever knows his way

    /// <summary>Keeps the pointer off a list or a page until something is done, and until a second click has passed.</summary>
    public static async Task ShieldWhile(this SceneObject place, Task deed)
    {
        var group = place.Get<Group>() is Group known ? known : place.Add<Group>();
        group.CatchesTouches = false;
        try
        {
            await deed;
            await Task.Delay(Lasts);
        }
        finally
        {
            if (group != null) group.CatchesTouches = true;
        }
    }

    /// <summary>For a page that has just come up.</summary>
    public static void Shield(this SceneObject page) => _ = page.ShieldWhile(Task.CompletedTask);
}
