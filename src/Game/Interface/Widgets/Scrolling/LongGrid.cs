using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets.Scrolling;

/// <summary>A grid for hundreds of cards. Only those in view, and a few rows beyond, exist.</summary>
public sealed class LongGrid : Component
{
    const int Beyond = 2; // extra rows above and below the view, so that arrows and pad can reach them

    [Needed] public ScrollView view = null!;
    [Needed] public Grid cells = null!; // must have a fixed cell height

    Padding edges; // without the room for cards that do not exist
    Action<Area, int> add = null!;
    int count, from, to; // number of cards, and the range of those that exist

    protected override void Created() => edges = cells.Padding;

    /// <summary>Replaces all cards. The scroll position stays the same.</summary>
    /// <param name="addCard">adds the card with that index at the end of the grid</param>
    public void Fill(int count, Action<Area, int> addCard)
    {
        view.Content.Clear();
        (this.count, add, from, to) = (count, addCard, 0, 0);
        cells.Padding = edges with { Bottom = edges.Bottom + MathF.Max(0, Rows * RowHeight - cells.Gap) };
        Canvases.Layout(); // only then is the number of columns known
        Follow();
    }

    /// <summary>Scrolls a card into the middle, unless it is already in view.</summary>
    public void Reveal(int card)
    {
        float middle = edges.Top + card / Columns * RowHeight + cells.CellHeight / 2;
        if (middle >= Above && middle < Above + view.Window.Height) return;
        view.Stop();
        view.NormalizedPosition = new(0, 1 - (middle - view.Window.Height / 2) / view.Hidden.Y);
        Follow();
    }

    int Columns => cells.ColumnsAt(view.Content.Width);
    int Rows => (count + Columns - 1) / Columns;
    float RowHeight => cells.CellHeight + cells.Gap;
    float Above => view.Hidden.Y * (1 - view.NormalizedPosition.Y); // hidden above the view

    protected override void Frame() => Follow();

    void Follow()
    {
        int columns = Columns, rows = Rows;
        float row = RowHeight, above = Above;
        int first = Math.Clamp((int)(above / row) - Beyond, 0, rows), last = Math.Min((int)((above + view.Window.Height) / row) + 1 + Beyond, rows);
        int begin = first * columns, end = Math.Min(last * columns, count);
        if ((begin, end) == (from, to)) return;

        var cards = view.Content.Object.Children;
        for (int i = to - 1; i >= from; i--)
            if (i < begin || i >= end) cards[i - from].Destroy();
        (from, to) = from < end && begin < to ? (Math.Max(from, begin), Math.Min(to, end)) : (begin, begin);
        while (from > begin)
        {
            add(view.Content, --from);
            cards[^1].SiblingIndex = 0;
        }
        while (to < end) add(view.Content, to++);
        cells.Padding = edges with { Top = edges.Top + first * row, Bottom = edges.Bottom + (rows - last) * row };
    }
}
