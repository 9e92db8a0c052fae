using Kestrava.Game.Economy;

namespace Kestrava.Game.Catalogues;

/// <summary>The compact table <c>content/parts/bodykits.json</c>, which describes the body kits of all cars.</summary>
sealed class BodyKitTable
{
    public const string File = "parts/bodykits.json";

    public List<Kit> kits = [];

    public sealed class Kit
    {
        public required string name;
        public float priceShare;
        public int tiersAbove; // by how many tiers a part is better than its car
    }

    /// <summary>Creates the body kits of one car and adds them to the store. The first kit is the car's own.</summary>
    public BodyKitDatabase Dress(CarScriptableData car, GameContent content)
    {
        var database = new BodyKitDatabase();
        for (var type = BodyKitType.FrontBumper; type <= BodyKitType.Fender; type++)
            for (int i = 0; i < kits.Count; i++)
            {
                var (kit, item) = (kits[i], new StoreItem());
                item.displayName = $"{kit.name} {NameOf(type)}";
                item.price = (int)(car.store!.price * kit.priceShare / 10) * 10;
                item.tier = (StoreTier)Math.Min((int)car.store.tier + kit.tiersAbove, (int)StoreTier.S);
                var ownership = i == 0 ? OwnershipModel.StockDefault : OwnershipModel.ReusablePart;
                string prefab = $"cars/{car.carId}/{NameOf(type).Replace(' ', '_')}_{i}";
                content.Sell(File, item, StoreCategory.BodyKit, $"{car.carId}-{type}{i}", ownership, prefab);
                item.scope = StoreScope.CarSpecific;
                database.GetBodyKitsByType(type).Add(new()
                {
                    netId = i, bodyKitType = type, kit = kit.name, store = item, prefab = prefab,
                });
            }
        return database;
    }

    static string NameOf(BodyKitType type) => type switch
    {
        BodyKitType.FrontBumper => "front bumper",
        BodyKitType.RearBumper => "rear bumper",
        BodyKitType.SideSkirts => "side skirts",
        _ => "fenders",
    };
}
