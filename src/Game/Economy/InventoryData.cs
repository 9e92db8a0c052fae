namespace Kestrava.Game.Economy;

/// <summary>What the player owns, saved with the user document.</summary>
public sealed class InventoryData
{
    /// <summary>Prefix of the ids that count permissions to buy an item. Several crates may give the same permission.</summary>
    public const string Found = "found/";

    public Dictionary<string, int> ItemCounts { get; set; } = new(StringComparer.Ordinal); // by store item id
    public HashSet<string> PreOwnedGlobalItemIds { get; set; } = new(StringComparer.Ordinal); // items for which the player has at least one permission
    public int Version { get; set; } = 2;

    public void AllowFound(string permission)
    {
        string item = permission[Found.Length..];
        if (ItemCounts.GetValueOrDefault(permission) > 0) PreOwnedGlobalItemIds.Add(item);
        else PreOwnedGlobalItemIds.Remove(item);
    }
}
