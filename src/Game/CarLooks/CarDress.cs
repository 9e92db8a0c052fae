using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.CarLooks;

/// <summary>The parts and the paint of a car. Numbers are catalogue ids; −1 is the factory's part, or none.</summary>
public sealed record CarDress
{
    public static readonly CarDress Factory = new();

    public int Rim = -1, Disc = 1, Caliper = 2;
    public int Spoiler = -1, Exhaust, Towbar = -1, FrontHood = -1, HeadHood = -1;
    public int Strobe = -1, Lightbar = -1, Neon = -1;
    public string Flag = "", Plate = ""; // names of their pictures: "DE_flag", "LicensePlate_EU_written"

    public NetworkColor? Body, Rims, Calipers; // null: the factory's
    public NetworkColor StrobeColor = NetworkColor.White, NeonColor = new("#20A0FF");

    public int FrontBumper, RearBumper, SideSkirts, Fenders;
    public MaterialType Finish; // of the body
    public string Pattern = ""; // under the paint
    public Livery? Livery;

    /// <summary>The parts and the paint of a player's car or an offer, as far as they are visible from outside.</summary>
    public static CarDress Of(VisualData worn, string carId)
    {
        CarRegistryHolder.TryGetCarById(carId, out var model);
        var visual = KnownParts.Of(worn, model);
        return new()
        {
            Rim = visual.frontWheel.rimId, Disc = visual.brakeDiscId, Caliper = visual.brakeCaliperId,
            Spoiler = visual.spoilerId, Exhaust = visual.exhaustId, Towbar = visual.towbarId, FrontHood = visual.frontHoodId, HeadHood = visual.headHoodId,
            FrontBumper = visual.frontBumperId, RearBumper = visual.rearBumperId, SideSkirts = visual.sideSkirtId, Fenders = visual.fenderId,
            Strobe = visual.strobeLightId, Lightbar = visual.lightbarId, Neon = visual.neonLightId,
            StrobeColor = new(visual.strobeLightColorHex), NeonColor = new(visual.neonLightColorHex),
            Flag = References.FlagsDatabase?.GetFlagByNetId(visual.flagId)?.flagTexture ?? "",
            Body = Paint(visual, 0), Rims = Paint(visual, 1), Calipers = Paint(visual, 2), Finish = visual.paints?.ElementAtOrDefault(0)?.material ?? default,
            Pattern = visual.paints?.ElementAtOrDefault(0)?.customMaterialId ?? "", Livery = visual.vinyls is { Length: > 0 } decals ? new(decals) : null,
        };
    }

    static NetworkColor? Paint(VisualData visual, int group) => visual.paints?.ElementAtOrDefault(group)?.colorHex is { } color ? new(color) : null;

    internal int KitOf(string slot) => slot switch
    {
        PartName.FrontBumper => FrontBumper,
        PartName.RearBumper => RearBumper,
        PartName.SideSkirts => SideSkirts,
        PartName.Fenders => Fenders,
        _ => 0,
    };

    /// <summary>The part on a socket; null leaves it empty.</summary>
    public CarPart? On(string socket) => socket switch
    {
        "socket_licenseplate" => Plate.Length > 0 ? null : CarContent.Shared("licenseplate_0"), // a plate with a picture is a separate object
        "socket_spoiler_handle" => Part("spoiler_", Spoiler),
        "socket_towbar" => Part("towbar_", Towbar),
        "socket_fronthood" => Part("fronthood_", FrontHood),
        "socket_headhood" => Part("headhood_", HeadHood),
        "socket_lightbar" => Part("lightbar_", Lightbar),
        "socket_flag" => Flag.Length > 0 ? CarContent.Shared("FlagPrefab") : null,
        _ when socket.StartsWith("socket_exhaust", StringComparison.Ordinal) => CarContent.Shared($"exhaust_{Exhaust + 1:000}"),
        _ when socket.StartsWith("socket_strobelight", StringComparison.Ordinal) => Part("strobe_", Strobe),
        _ => null,
    };

    static CarPart? Part(string name, int number) => number < 0 ? null : CarContent.Shared(name + number);
}
