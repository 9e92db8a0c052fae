/*
 * Places the gathered items side by side and reports the size they need. ShareWidth gathers them,
 * cuts or stretches their widths to the given width and returns what remains. HeightAt and Place
 * both call it first, because an item's wanted height depends on its final width.
 */
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Interface;

/// <summary>Arranges the elements below its own from left to right.</summary>
public sealed class Row : LayoutGroup
{
    /// <summary>Where the items are placed when there is space left: 0 at the left, 1 at the right.</summary>
    public float Align;
    public Across Across = Across.Middle;

    public override float NaturalWidth
    {
        get
        {
            Gather();
            float width = Padding.Across + Gaps;
            foreach (var item in Items) width += item.Area.WantedWidth;
            return width;
        }
    }

    public override float HeightAt(float width)
    {
        ShareWidth(width);
        float height = 0;
        foreach (var item in Items) height = MathF.Max(height, item.Area.WantedHeight(item.Width));
        return height + Padding.Down;
    }

    internal override void Place(Area area)
    {
        // Align only matters when no item grows, because ShareWidth returns 0 once growing items
        // have taken the rest.
        float room = area.Height - Padding.Down, left = Padding.Left + MathF.Max(0, ShareWidth(area.Width)) * Align;
        foreach (ref var item in CollectionsMarshal.AsSpan(Items))
        {
            item.Height = Across == Across.Stretch ? room : item.Area.WantedHeight(item.Width);
            // An item higher than the room gets a negative offset: in the middle it sticks out
            // equally at both ends, at the end only at the top.
            float top = Across switch { Across.Middle => (room - item.Height) / 2, Across.End => room - item.Height, _ => 0 };
            Put(area, item, left, Padding.Top + top);
            left += item.Width + Gap;
        }
    }

    /// <summary>Sets the width of each item, and returns the space that is left.</summary>
    float ShareWidth(float width)
    {
        Gather();
        float left = width - Padding.Across - Gaps, growth = 0;
        var items = CollectionsMarshal.AsSpan(Items);
        foreach (ref var item in items)
        {
            item.Width = item.Area.WantedWidth;
            left -= item.Width;
            growth += item.Area.Grow;
        }
        // Cuts go from left to right, each item down to zero before the next one is touched. The
        // ref loop writes into the list's own structs; a plain copy would lose the new width.
        foreach (ref var item in items)
            if (left < 0 && item.Area.GivesWay)
            {
                float cut = MathF.Min(item.Width, -left);
                item.Width -= cut;
                left += cut;
            }
        if (growth <= 0) return left;
        // Growth adds to the wanted width: with 60 left and Grow values of 1 and 2, the items gain
        // 20 and 40.
        foreach (ref var item in items) item.Width = MathF.Max(0, item.Width + left * item.Area.Grow / growth);
        return 0;
    }
}
