using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>Free space inside an element's edges.</summary>
public record struct Padding(float Left, float Top, float Right, float Bottom)
{
    public Padding(float all) : this(all, all, all, all) { }
    public Padding(float sides, float ends) : this(sides, ends, sides, ends) { }

    public readonly float Across => Left + Right;
    public readonly float Down => Top + Bottom;
}

/// <summary>Arranges the elements below its own, in their order.</summary>
public abstract class LayoutGroup : Component, IContent
{
    public Padding Padding;
    public float Gap;

    private protected readonly List<Item> Items = [];

    private protected record struct Item(Area Area, float Width, float Height);

    public abstract float NaturalWidth { get; }
    public abstract float HeightAt(float width);
    internal abstract void Place(Area area);

    private protected void Gather()
    {
        Items.Clear();
        foreach (var element in Object.ChildList)
            if (element.IsActiveSelf && element.Get<Area>() is Area area && !area.IgnoresLayout) Items.Add(new(area, 0, 0));
    }

    private protected float Gaps => Gap * Math.Max(0, Items.Count - 1);

    /// <summary>Puts an item where its upper left corner is that far from the group's own.</summary>
    private protected static void Put(Area group, in Item item, float left, float top) =>
        item.Area.TakeFrom(group, new(left, group.Height - top - item.Height), new(item.Width, item.Height));
}

/// <summary>How elements use the space across a row or column.</summary>
public enum Across { Stretch, Start, Middle, End }
