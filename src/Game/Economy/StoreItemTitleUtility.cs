/*
 * Gives a store item a short label by its category. GetTitle answers with a fixed word where the
 * category says enough. Body kits and car parts need a lookup of the exact type, which the two
 * helpers do, each with a fallback when the lookup finds nothing.
 */
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy;

/// <summary>What kind of thing an item is, in a word or two.</summary>
public static class StoreItemTitleUtility
{
    /// <summary>
    /// Unknown, Upgrade and Car have no word here and show the item's own name.
    /// </summary>
    public static string GetTitle(StoreItem item) => item.category switch
    {
        StoreCategory.BodyKit => TitleOfBodyKit(item),
        StoreCategory.Rim => "Rim",
        StoreCategory.BrakeDisc => "Disc",
        StoreCategory.BrakeCaliper => "Caliper",
        StoreCategory.Spoiler => "Spoiler",
        StoreCategory.StrobeLight => "Strobe",
        StoreCategory.Lightbar => "Lightbar",
        StoreCategory.Vinyl => "Vinyl",
        StoreCategory.CarPart => TitleOfCarPart(item),
        StoreCategory.LicensePlate => "Plate",
        StoreCategory.Flag => "Flag",
        StoreCategory.PaintTexture => "Texture",
        StoreCategory.Neon => "Neon",
        StoreCategory.Emote => "Emote",
        StoreCategory.PaintFinish => "Finish",
        _ => item.displayName,
    };

    static string TitleOfBodyKit(StoreItem item)
    {
        // The type is stored with the car, so the owning car has to be found first.
        if (!CarSpecificCosmeticIndex.TryGetOwningCar(item, out string? carId) || !CarRegistryHolder.TryGetCarById(carId, out var car)) return "Body Kit";
        // Comparing with true also catches a car without a body kit database.
        if (car.bodyKitDatabase?.TryGetBodyKitType(item, out var type) != true) return "Body Kit";
        return type switch
        {
            BodyKitType.FrontBumper => "Front Bumper",
            BodyKitType.RearBumper => "Rear Bumper",
            BodyKitType.SideSkirts => "Side Skirts",
            _ => "Fender",
        };
    }

    static string TitleOfCarPart(StoreItem item)
    {
        // A missing database and an unlisted part both end in the item's own name.
        if (References.CarPartsDatabase?.TryGetPartType(item, out var type) != true) return item.displayName;
        return type switch
        {
            CarPartType.Exhaust => "Exhaust",
            CarPartType.Towbar => "Towbar",
            CarPartType.FrontHood => "Front Hood",
            _ => "Head Hood",
        };
    }
}
