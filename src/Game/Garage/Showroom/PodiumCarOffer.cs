using System.Diagnostics.CodeAnalysis;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Garage.Showroom;

/// <summary>A car in the showroom. It is sold as shown, with everything that was changed on it.</summary>
public sealed record PodiumCarOffer
{
    public string modelCarId = "";
    public bool useStorePrice = true;
    public CurrencyAmount price = new(5000, CurrencyType.Cash); // used if useStorePrice is off
    public VisualData? visual; // null for stock looks
    public UpgradesData? upgrades;
    public SuspensionSettings? suspension;

    public bool TryGetRegistryCar([NotNullWhen(true)] out CarScriptableData? car) =>
        CarRegistryHolder.TryGetCarById(modelCarId, out car) && car.store is not null;

    public CurrencyAmount ResolvePrice(CarScriptableData car) => useStorePrice ? car.store!.GetPrice() : price;
}
