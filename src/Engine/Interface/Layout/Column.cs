/*
 * Stacks the gathered items vertically and reports the size the stack needs. Measure refills Items
 * and sets widths before heights, because a wanted height depends on the width. HeightAt and Place
 * both begin with it, and Place then fits the heights to the real area before it puts the items
 * down one after the other.
 */
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Interface;

/// <summary>Arranges the elements below its own from top to bottom.</summary>
public sealed class Column : LayoutGroup
{
    /// <summary>Where the items are placed when there is space left: 0 at the top, 1 at the bottom.</summary>
    public float Align;
    public Across Across = Across.Stretch;

    public override float NaturalWidth
    {
        get
        {
            Gather();
            float width = 0;
            foreach (var item in Items) width = MathF.Max(width, item.Area.WantedWidth);
            return width + Padding.Across;
        }
    }

    /// <summary>
    /// Gaps counts Items, so Measure, which gathers them, has to be evaluated first.
    /// </summary>
    public override float HeightAt(float width) => Measure(width - Padding.Across) + Gaps + Padding.Down;

    internal override void Place(Area area)
    {
        float room = area.Width - Padding.Across, left = area.Height - Padding.Down - Measure(room) - Gaps, growth = 0;
        foreach (var item in Items) growth += item.Area.Grow;
        // Items that give way are cut in order, each down to zero before the next: with left at
        // -50, heights 30 and 40 become 0 and 20.
        foreach (ref var item in CollectionsMarshal.AsSpan(Items))
            if (left < 0 && item.Area.GivesWay)
            {
                float cut = MathF.Min(item.Height, -left);
                item.Height -= cut;
                left += cut;
            }
        float top = Padding.Top + (growth > 0 ? 0 : MathF.Max(0, left) * Align);
        foreach (ref var item in CollectionsMarshal.AsSpan(Items))
        {
            // If the cuts did not suffice, left is still negative and growing items lose height by
            // their share, hence the floor of 0.
            if (growth > 0) item.Height = MathF.Max(0, item.Height + left * item.Area.Grow / growth);
            float x = Across switch { Across.Middle => (room - item.Width) / 2, Across.End => room - item.Width, _ => 0 };
            Put(area, item, Padding.Left + x, top);
            top += item.Height + Gap;
        }
    }

    /// <summary>Sets the size of each item, and returns the sum of their heights.</summary>
    float Measure(float room)
    {
        Gather();
        float sum = 0;
        foreach (ref var item in CollectionsMarshal.AsSpan(Items))
        {
            item.Width = Across == Across.Stretch && item.Area.SizeDelta.X <= 0 ? room : MathF.Min(item.Area.WantedWidth, room);
            item.Height = item.Area.WantedHeight(item.Width);
            sum += item.Height;
        }
        return sum;
    }
}
