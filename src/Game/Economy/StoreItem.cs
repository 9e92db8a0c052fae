namespace Kestrava.Game.Economy;

public enum CurrencyType { Cash, Gold, Gem, Token }

/// <summary>How rare and good a car or an item is. The name is the letter that players see.</summary>
public enum StoreTier { F, E, D, C, B, A, S }

public enum StoreScope { Global, CarSpecific }

public enum StoreAcquisition { Default, Crate, Event }

public enum StoreCategory
{
    Unknown, BodyKit, Rim, BrakeDisc, BrakeCaliper, Spoiler, StrobeLight, Lightbar, Vinyl, Upgrade, CarPart, LicensePlate, Car, Flag, PaintTexture,
    Neon, Emote, PaintFinish,
}

/// <summary>What owning an item means.</summary>
public enum OwnershipModel { ReusablePart, StockDefault, Consumable, Permanent, UpgradeToken, Car, Licensed }

/// <summary>Anything a player can own besides money. Catalogue entries refer to their item by identity.</summary>
public class StoreItem
{
    public const int AutoItemValue = -1;

    public string id = "";
    public string displayName = "";
    public string? icon; // address of the model or picture that shows it
    public int price; // 0 is not sold for money
    public CurrencyType currency;
    public int itemValue = AutoItemValue; // in cash, for the economy; by default it follows from price or tier
    public StoreTier tier;
    public StoreScope scope = StoreScope.CarSpecific;
    public StoreAcquisition acquisition;
    public StoreCategory category;
    public OwnershipModel ownership;
    public int requiredLevel; // of the player
    public string onlyForCar = ""; // the one model that it fits
    public bool requiresPreOwnership; // a global item that must first be granted
    public bool allowRewardedPurchase;
    public bool hideTierInfo;
    public int tokenSpriteIndex = -1;

    public CurrencyAmount GetPrice() => new(price, currency);
    public int GetItemValue() => EconomyUtility.GetItemValue(this);
    public int GetCalculatedItemValue() => EconomyUtility.GetCalculatedItemValue(this);
}
