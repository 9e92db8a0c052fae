/*
 * Lays items out in equal cells, row by row, and reports the size this takes. Measure gathers the
 * items and settles column count, cell width and cell height in that order, since each depends on
 * the one before. HeightAt and Place both go through it, so they agree for the same width.
 * ColumnsAt and WidestCell read Items without gathering, so their result depends on the last
 * Gather.
 */
namespace Kestrava.Engine.Interface;

/// <summary>Rows of equal cells, filled from the upper left.</summary>
public sealed class Grid : LayoutGroup
{
    /// <summary>0: as many as fit.</summary>
    public int Columns;

    /// <summary>0: the columns share the width.</summary>
    public float CellWidth;

    /// <summary>0: as high as the highest content.</summary>
    public float CellHeight;

    public override float NaturalWidth
    {
        get
        {
            Gather();
            // Without a fixed count all items are taken to stand in one row.
            int columns = Columns > 0 ? Columns : Math.Max(1, Items.Count);
            return columns * WidestCell() + Gap * (columns - 1) + Padding.Across;
        }
    }

    public override float HeightAt(float width)
    {
        var (columns, _, height) = Measure(width);
        // Rounds up, so a started row counts in full: 7 items in 3 columns give 9 / 3 = 3 rows.
        int rows = (Items.Count + columns - 1) / columns;
        return rows * height + Gap * Math.Max(0, rows - 1) + Padding.Down;
    }

    internal override void Place(Area area)
    {
        var (columns, width, height) = Measure(area.Width);
        for (int i = 0; i < Items.Count; i++)
        {
            var (row, column) = Math.DivRem(i, columns);
            Put(area, Items[i] with { Width = width, Height = height }, Padding.Left + column * (width + Gap), Padding.Top + row * (height + Gap));
        }
    }

    /// <summary>The number of columns that fit into a width.</summary>
    public int ColumnsAt(float width) => Columns > 0 ? Columns : Math.Max(1, (int)((width - Padding.Across + Gap) / (WidestCell() + Gap)));

    (int Columns, float Width, float Height) Measure(float width)
    {
        Gather();
        float room = width - Padding.Across;
        // The last column has no gap after it, so ColumnsAt adds one to the room: 320 units with
        // cells of 100 and a gap of 10 give 330 / 110 = 3.
        int columns = ColumnsAt(width);
        float cell = CellWidth > 0 ? CellWidth : (room - Gap * (columns - 1)) / columns, height = CellHeight;
        if (height > 0) return (columns, cell, height);
        foreach (var item in Items) height = MathF.Max(height, item.Area.WantedHeight(cell));
        return (columns, cell, height);
    }

    float WidestCell()
    {
        if (CellWidth > 0) return CellWidth;
        // Starting at 1 keeps the divisor in ColumnsAt above zero when the items want no width and
        // Gap is 0.
        float widest = 1;
        foreach (var item in Items) widest = MathF.Max(widest, item.Area.WantedWidth);
        return widest;
    }
}
