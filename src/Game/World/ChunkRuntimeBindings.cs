using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World;

/// <summary>What of a chunk is drawn.</summary>
public sealed class ChunkRuntimeBindings : Component
{
    readonly List<Drawable> drawables = [];

    public void Add(Drawable drawable)
    {
        drawable.Share = 0; // until the distant world lets it appear
        drawables.Add(drawable);
    }

    /// <param name="share">0 hides it, 1 shows it whole</param>
    public void Show(float share)
    {
        foreach (var drawable in drawables) drawable.Share = share;
    }
}
