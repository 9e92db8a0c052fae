using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets.Scrolling;

/// <summary>Hundreds of cards in rows, of which only those exist that are in sight or nearly so.</summary>
public sealed class LongGrid : Component
{
    const int Beyond = 2; // rows above and below what one sees, so that arrows and pad find them

    [Needed] public ScrollView view = null!;
    [Needed] public Grid cells = null!; // whose height is given

    Padding edges; // without the rows that are left out
    Action<int> add = null!;
    int count, from, to; // of the cards, those that exist

    protected override void Created() => edges = cells.Padding;

    /// <param name="addCard">puts one at the end of the grid</param>
    public void Fill(int count, Action<int> addCard)
    {
        view.Content.Clear();
        (this.count, add, from, to) = (count, addCard, 0, 0);
        cells.Padding = edges;
        Canvases.Layout(); // nobody knows before how many stand side by side
        Follow();
    }

    protected override void Frame() => Follow();

    void Follow()
    {
        int columns = cells.ColumnsAt(view.Content.Width), rows = (count + columns - 1) / columns;
        float row = cells.CellHeight + cells.Gap, above = view.Hidden.Y * (1 - view.NormalizedPosition.Y);
        int first = Math.Clamp((int)(above / row) - Beyond, 0, rows), last = Math.Min((int)((above + view.Window.Height) / row) + 1 + Beyond, rows);
        int begin = first * columns, end = Math.Min(last * columns, count);
        if ((begin, end) == (from, to)) return;

        var cards = view.Content.Object.Children;
        for (int i = to - 1; i >= from; i--)
            if (i < begin || i >= end) cards[i - from].Destroy();
        (from, to) = from < end && begin < to ? (Math.Max(from, begin), Math.Min(to, end)) : (begin, begin);
        while (from > begin)
        {
            add(--from);
            cards[^1].SiblingIndex = 0;
        }
        while (to < end) add(to++);
        cells.Padding = edges with { Top = edges.Top + first * row, Bottom = edges.Bottom + (rows - last) * row };
    }
}
