/*
 * Maps store items, upgrade parts and currencies to the icon or colour that represents them. Every
 * switch ends in a default, so a null item or an unlisted enum value gets a general picture
 * instead of an exception. The argument's type selects the overload of Of, and the one for items
 * hands upgrades on to the one for upgrade parts.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Economy;

/// <summary>The icon and colour of everything that can be won or bought.</summary>
public static class ItemIcons
{
    /// <summary>
    /// For upgrades, tokenSpriteIndex is read as the number of an UpgradePartType, so renumbering
    /// that enum would change the icons of existing items.
    /// </summary>
    public static Icon Of(StoreItem? item) => item?.category switch
    {
        StoreCategory.BodyKit => Icons.BodyKit,
        StoreCategory.Rim => Icons.Wheel,
        StoreCategory.BrakeDisc or StoreCategory.BrakeCaliper => Icons.Brakes,
        StoreCategory.Spoiler => Icons.Spoiler,
        StoreCategory.StrobeLight or StoreCategory.Lightbar or StoreCategory.Neon => Icons.Headlight,
        StoreCategory.Vinyl => Icons.Vinyl,
        StoreCategory.Upgrade => Of((UpgradePartType)item.tokenSpriteIndex),
        StoreCategory.LicensePlate => Icons.Plate,
        StoreCategory.Car => Icons.Garage,
        StoreCategory.Flag => Icons.Events,
        StoreCategory.PaintTexture => Icons.Paint,
        StoreCategory.PaintFinish => Icons.Finish,
        _ => Icons.Parts,
    };

    /// <summary>
    /// A part type without a case here shows the steering icon.
    /// </summary>
    public static Icon Of(UpgradePartType part) => part switch
    {
        UpgradePartType.Intake => Icons.AirFilter,
        UpgradePartType.Turbo => Icons.Turbo,
        UpgradePartType.ECU => Icons.Engine,
        UpgradePartType.FuelSystem => Icons.Fuel,
        UpgradePartType.Exhaust => Icons.Audio,
        UpgradePartType.CoolingSystem => Icons.Heat,
        UpgradePartType.Brakes => Icons.Brakes,
        UpgradePartType.Tires => Icons.Wheel,
        UpgradePartType.WeightReduction => Icons.Weight,
        UpgradePartType.Downforce => Icons.Spoiler,
        UpgradePartType.Clutch => Icons.Gears,
        UpgradePartType.Differential => Icons.Settings,
        _ => Icons.Steering,
    };

    public static Icon Of(CurrencyType currency) => currency switch
    {
        CurrencyType.Gold => Icons.Gold,
        CurrencyType.Gem => Icons.Gem,
        _ => Icons.Cash,
    };

    /// <summary>
    /// Keep these cases in step with the icons above, so that a currency's icon and colour agree.
    /// </summary>
    public static SKColor ColorOf(CurrencyType currency) => currency switch
    {
        CurrencyType.Gold => Ink.Gold,
        CurrencyType.Gem => Ink.Gem,
        _ => Ink.Cash,
    };
}
