/*
 * Looks up the part ids in a car's VisualData and passes the matching store items to a callback,
 * so that callers need not know the databases. Visit goes through wheels, parts, lights and body
 * kits in that order; VisitWithPaints runs Visit and then adds the paints, and PriceOf sums over
 * the result. The visitor is called synchronously and must accept null, which it gets when a part
 * is not found or has no store item.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy;

/// <summary>Visits the store item of everything that is fitted to a car; null for parts without one.</summary>
public static class InstalledCosmeticParts
{
    public static void Visit(VisualData visual, CarScriptableData? car, Action<StoreItem?> visitor)
    {
        VisitWheels(visual, visitor);
        VisitParts(visual, visitor);
        VisitLights(visual, visitor);
        // Body kits are looked up in the car's own database, so without one these four are
        // skipped, not visited as null.
        if (car?.bodyKitDatabase is not { } kits) return;
        visitor(kits.GetBodyKitByNetIdAndType(visual.frontBumperId, BodyKitType.FrontBumper)?.store);
        visitor(kits.GetBodyKitByNetIdAndType(visual.rearBumperId, BodyKitType.RearBumper)?.store);
        visitor(kits.GetBodyKitByNetIdAndType(visual.sideSkirtId, BodyKitType.SideSkirts)?.store);
        visitor(kits.GetBodyKitByNetIdAndType(visual.fenderId, BodyKitType.Fender)?.store);
    }

    /// <summary>Also visits the finishes and patterns of the car's paints, each as often as it was bought for this car.</summary>
    public static void VisitWithPaints(VisualData visual, CarScriptableData? car, Action<StoreItem?> visitor)
    {
        Visit(visual, car, visitor);
        // Distinct compares the slot kind and the id together. A finish used in two slots of the
        // same kind is visited once, but in two slots of different kinds it is visited twice.
        var paints = (visual.paints ?? []).SelectMany(static (paint, slot) => paint is null ? [] : new[]
        {
            (PaintSlots.KindOf(slot), Id: $"{StoreCategory.PaintFinish}/{paint.material}"),
            (PaintSlots.KindOf(slot), Id: paint.customMaterialId ?? ""),
        });
        foreach (var (_, id) in paints.Distinct()) visitor(References.StoreItemDatabase?.GetById(id));
    }

    /// <summary>Total price, in cash, of the parts and paints on a car that can be reused.</summary>
    public static long PriceOf(VisualData looks, CarScriptableData car)
    {
        long sum = 0;
        VisitWithPaints(looks, car, item =>
        {
            // Null items fail this pattern and add nothing. Prices in gold or gems are left out,
            // not converted.
            if (item is { currency: CurrencyType.Cash, ownership: OwnershipModel.ReusablePart }) sum += item.price;
        });
        return sum;
    }

    static void VisitWheels(VisualData visual, Action<StoreItem?> visitor)
    {
        int front = visual.frontWheel.rimId, rear = visual.rearWheel.rimId;
        visitor(References.RimDatabase?.GetRimByNetId(front)?.store);
        // The same rim on both axles is visited once, so PriceOf counts its price once; two
        // different rims are both counted.
        if (rear != front) visitor(References.RimDatabase?.GetRimByNetId(rear)?.store);
        visitor(References.BrakeDatabase?.GetDiscByNetId(visual.brakeDiscId)?.store);
        visitor(References.BrakeDatabase?.GetCaliperByNetId(visual.brakeCaliperId)?.store);
    }

    static void VisitParts(VisualData visual, Action<StoreItem?> visitor)
    {
        visitor(FindPart(visual.exhaustId, CarPartType.Exhaust));
        // From here on a negative id means that nothing is fitted and the visitor is not called,
        // unlike the exhaust, which is looked up whatever its id.
        if (visual.towbarId >= 0) visitor(FindPart(visual.towbarId, CarPartType.Towbar));
        if (visual.frontHoodId >= 0) visitor(FindPart(visual.frontHoodId, CarPartType.FrontHood));
        if (visual.headHoodId >= 0) visitor(FindPart(visual.headHoodId, CarPartType.HeadHood));
        // The spoiler id is an index into the list, so it has to be in range. As a uint, -1
        // becomes 4,294,967,295, which lets one comparison reject both negative and too large ids.
        if (References.SpoilerDatabase?.customSpoilers is { } spoilers && (uint)visual.spoilerId < (uint)spoilers.Count)
            visitor(spoilers[visual.spoilerId]?.store);
        if (visual.flagId >= 0) visitor(References.FlagsDatabase?.GetFlagByNetId(visual.flagId)?.store);
    }

    static void VisitLights(VisualData visual, Action<StoreItem?> visitor)
    {
        if (visual.strobeLightId >= 0) visitor(FindLight(visual.strobeLightId, CarLightType.StrobeLight));
        if (visual.lightbarId >= 0) visitor(FindLight(visual.lightbarId, CarLightType.Lightbar));
        if (visual.neonLightId >= 0) visitor(FindLight(visual.neonLightId, CarLightType.Neon));
    }

    static StoreItem? FindPart(int id, CarPartType type) => References.CarPartsDatabase?.GetPartByNetIdAndType(id, type)?.store;
    static StoreItem? FindLight(int id, CarLightType type) => References.CarLightsDatabase?.GetLightByNetIdAndType(id, type)?.store;
}
