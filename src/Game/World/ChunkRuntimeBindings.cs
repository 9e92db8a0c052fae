using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World;

/// <summary>The drawable parts of a chunk.</summary>
public sealed class ChunkRuntimeBindings : Component
{
    readonly List<Drawable> drawables = [];

    public void Add(Drawable drawable)
    {
        drawable.Share = 0; // hidden until the distant world fades it in
        drawables.Add(drawable);
    }

    /// <param name="share">from 0 (hidden) to 1 (fully visible)</param>
    public void Show(float share)
    {
        foreach (var drawable in drawables) drawable.Share = share;
    }
}
