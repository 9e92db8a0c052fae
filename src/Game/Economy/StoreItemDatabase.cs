namespace Kestrava.Game.Economy;

/// <summary>Every store item of the game, by id.</summary>
public sealed class StoreItemDatabase
{
    public List<StoreItem?> items = [];
    Dictionary<string, StoreItem>? idToItemIndex;

    public IReadOnlyList<StoreItem?> Items => items;

    public StoreItem? GetById(string? id) => TryGetById(id, out var item) ? item : null;

    public bool TryGetById(string? id, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out StoreItem? item)
    {
        if (idToItemIndex is not { Count: > 0 }) RebuildIndex();
        return idToItemIndex!.TryGetValue(id ?? "", out item);
    }

    /// <summary>Of two items with one id the later counts.</summary>
    public void RebuildIndex()
    {
        idToItemIndex = new(StringComparer.Ordinal);
        foreach (var item in items)
            if (item is { id.Length: > 0 }) idToItemIndex[item.id] = item;
    }
}
