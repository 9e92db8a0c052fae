namespace Kestrava.Game.Economy;

/// <summary>What the player owns, saved with the user document.</summary>
public sealed class InventoryData
{
    /// <summary>Begins the name of a permission to buy something, which is counted like the things themselves: each crate can give it.</summary>
    public const string Found = "found/";

    public Dictionary<string, int> ItemCounts { get; set; } = new(StringComparer.Ordinal); // by store item id
    public HashSet<string> PreOwnedGlobalItemIds { get; set; } = new(StringComparer.Ordinal); // those of which at least one permission is there
    public int Version { get; set; } = 2;

    public void AllowFound(string permission)
    {
        string item = permission[Found.Length..];
        if (ItemCounts.GetValueOrDefault(permission) > 0) PreOwnedGlobalItemIds.Add(item);
        else PreOwnedGlobalItemIds.Remove(item);
    }
}
