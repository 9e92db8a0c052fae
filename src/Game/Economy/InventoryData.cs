namespace Kestrava.Game.Economy;

/// <summary>What the player owns, saved with the user document.</summary>
public sealed class InventoryData
{
    public Dictionary<string, int> ItemCounts { get; set; } = new(StringComparer.Ordinal); // by store item id
    public HashSet<string> PreOwnedGlobalItemIds { get; set; } = new(StringComparer.Ordinal);
    public int Version { get; set; } = 2;
}
