using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.Liveries;

/// <summary>
/// The decals that stay in place while others are dragged. They are painted once, into one texture below and one above the dragged ones, so that dragging
/// stays fast with any number of decals.
/// </summary>
sealed class RestingDecals
{
    readonly Texture below, above;
    readonly PaintWay[] ways;
    readonly List<VinylPainter.Cut> low, high;
    bool isPainted;

    public RestingDecals(int pixels, List<VinylRuntimeEntry> all, VinylRuntimeEntry[] pulled, VinylDatabase catalogue, PaintWay[] ways)
    {
        this.ways = ways;
        (below, above) = (new(pixels, pixels), new(pixels, pixels));
        int first = all.FindIndex(pulled.Contains);
        low = VinylPainter.Prepare(all.Take(first).Select(static entry => entry.data), catalogue);
        high = VinylPainter.Prepare(all.Skip(first).Where(entry => !pulled.Contains(entry)).Select(static entry => entry.data), catalogue);
    }

    public void Paint(Texture picture, List<VinylPainter.Cut> moving)
    {
        if (!isPainted)
        {
            VinylPainter.Paint(below, low, ways);
            VinylPainter.Paint(above, high, ways);
            isPainted = true;
        }
        VinylPainter.Paint(picture, moving, ways, below: below, above: high.Count > 0 ? above : null);
    }
}
