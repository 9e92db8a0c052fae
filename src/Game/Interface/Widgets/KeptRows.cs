using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// The rows of a list that changes while the player looks at it. Every item keeps its own row, so that a press does not hit another item that has just
/// moved under the finger.
/// </summary>
public sealed class KeptRows<TRow>(Func<Area, TRow> make) where TRow : Component
{
    readonly Dictionary<string, TRow> rows = [];

    /// <param name="inOrder">otherwise new rows are added at the end</param>
    public void Show<TItem>(Area list, IReadOnlyList<TItem> items, Func<TItem, string> keyOf, Action<TRow, TItem> fill, bool inOrder = false)
    {
        foreach (string gone in rows.Keys.Except(items.Select(keyOf)).ToArray())
        {
            rows[gone].Object.Destroy();
            rows.Remove(gone);
        }
        for (int i = 0; i < items.Count; i++)
        {
            string key = keyOf(items[i]);
            if (!rows.TryGetValue(key, out var row)) row = rows[key] = make(list);
            fill(row, items[i]);
            if (inOrder) row.Object.SiblingIndex = i;
        }
    }
}
