using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Catalogues;

/// <summary>
/// Replaces parts that this version of the game does not know, because the car was last changed in an older or newer one. With an unknown rim, for example, it
/// would have no wheels. This only affects how the car is shown: it keeps its parts.
/// </summary>
static class KnownParts
{
    const int None = -1;

    /// <summary>Unknown parts are replaced by the model's own, or by none if a car can do without.</summary>
    public static VisualData Of(VisualData worn, CarScriptableData? model)
    {
        if (References.Content is not { } all || model is null) return worn;
        var looks = worn.Clone();
        looks.frontWheel = looks.frontWheel with { rimId = Known(looks.frontWheel.rimId, all.Rims.GetRimByNetId, model.rimId) };
        looks.rearWheel = looks.rearWheel with { rimId = Known(looks.rearWheel.rimId, all.Rims.GetRimByNetId, model.rimId) };
        looks.brakeDiscId = Known(looks.brakeDiscId, all.Brakes.GetDiscByNetId, model.brakeDiscId);
        looks.brakeCaliperId = Known(looks.brakeCaliperId, all.Brakes.GetCaliperByNetId, model.brakeCaliperId);
        if (looks.spoilerId >= all.Spoilers.customSpoilers.Count) looks.spoilerId = model.spoilerId;

        looks.exhaustId = Fitting(looks.exhaustId, CarPartType.Exhaust, model.exhaustId);
        looks.towbarId = Fitting(looks.towbarId, CarPartType.Towbar, None);
        looks.frontHoodId = Fitting(looks.frontHoodId, CarPartType.FrontHood, None);
        looks.headHoodId = Fitting(looks.headHoodId, CarPartType.HeadHood, None);

        looks.frontBumperId = Kit(looks.frontBumperId, BodyKitType.FrontBumper);
        looks.rearBumperId = Kit(looks.rearBumperId, BodyKitType.RearBumper);
        looks.sideSkirtId = Kit(looks.sideSkirtId, BodyKitType.SideSkirts);
        looks.fenderId = Kit(looks.fenderId, BodyKitType.Fender);

        looks.strobeLightId = Light(looks.strobeLightId, CarLightType.StrobeLight);
        looks.lightbarId = Light(looks.lightbarId, CarLightType.Lightbar);
        looks.neonLightId = Light(looks.neonLightId, CarLightType.Neon);
        looks.flagId = Known(looks.flagId, all.Flags.GetFlagByNetId, None);
        return looks;

        int Fitting(int id, CarPartType type, int own) => Known(id, id => all.CarParts.GetPartByNetIdAndType(id, type), own);
        int Kit(int id, BodyKitType type) => Known(id, id => model.bodyKitDatabase?.GetBodyKitByNetIdAndType(id, type), 0);
        int Light(int id, CarLightType type) => Known(id, id => all.CarLights.GetLightByNetIdAndType(id, type), None);
    }

    static int Known(int id, Func<int, object?> find, int own) => find(id) is null ? own : id;
}
