/*
 * Fills a settings list with two columns of road actions, each with its key and its pad button.
 * Add splits RoadKeys.All between the columns, AddColumn makes one row per action, and KeyName
 * draws the sign. The signs are functions that are asked again at each drawing, so they follow a
 * change without the list being rebuilt.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Settings;

/// <summary>Lists the keys and pad buttons for the road side by side, whichever device is in use.</summary>
static class KeyList
{
    const float RowHeight = 30, Gap = 40, ButtonRoom = 52;

    public static void Add(Area list)
    {
        var title = list.Text("Keys and buttons", Letters.Lead);
        title.Area.SizeDelta = new(0, 56);
        var columns = list.Row(Gap, name: "Keys");
        columns.Get<Row>()!.Across = Across.Start; // one of them may be shorter
        // Rounded up, so that 7 actions give 4 on the left and 3 on the right.
        int half = (RoadKeys.All.Length + 1) / 2;
        AddColumn(columns, RoadKeys.All.AsSpan(0, half));
        AddColumn(columns, RoadKeys.All.AsSpan(half));
    }

    static void AddColumn(Area columns, ReadOnlySpan<(string Does, Hint Hint)> keys)
    {
        var column = columns.Column(0);
        (column.Grow, column.SizeDelta) = (1, new(10, 0));
        foreach (var (does, hint) in keys)
        {
            var row = column.Row(8, name: does);
            row.SizeDelta = new(0, RowHeight);
            var name = row.Text(does, Letters.Label, Ink.Soft);
            (name.SmallestSize, name.Area.Grow) = (10, 1);
            row.Child<KeyName>("Key", key => key.Sign = () => hint.Printed);
            var button = row.Row(0, 1);
            // A fixed width keeps the keys to its left in line, even where the pad sign is empty.
            button.SizeDelta = new(ButtonRoom, RowHeight);
            button.Child<KeyName>("Button", key => key.Sign = () => RoadKeys.IsDoorLent(hint) ? "" : hint.OnPad);
        }
    }

    sealed class KeyName : Graphic, IContent
    {
        public Func<string> Sign = static () => "";

        /// <summary>
        /// An empty sign takes no width, and Draw then leaves it out too.
        /// </summary>
        public float NaturalWidth => Sign() is { Length: > 0 } sign ? Surfaces.KeyWidth(sign) : 0;
        public float HeightAt(float width) => 20;

        protected override void Draw(Pen pen)
        {
            if (Sign() is { Length: > 0 } sign) pen.Key(sign, 0, pen.Height / 2, Ink.Text);
        }
    }
}
