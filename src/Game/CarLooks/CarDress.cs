using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>What a car wears. Numbers are those of the catalogues; −1 is what the factory fits, or nothing.</summary>
public sealed record CarDress
{
    public static readonly CarDress Factory = new();

    public int Rim = -1, Disc = 1, Caliper = 2;
    public int Spoiler = -1, Exhaust, Towbar = -1, FrontHood = -1, HeadHood = -1;
    public int Strobe = -1, Lightbar = -1, Neon = -1;
    public string Flag = "", Plate = ""; // their pictures: "DE_flag", "LicensePlate_EU_written"

    public NetworkColor? Body, Rims, Calipers; // none: the factory's
    public NetworkColor StrobeColor = NetworkColor.White, NeonColor = new("#20A0FF");

    /// <summary>What is fixed to a socket; none leaves it empty.</summary>
    public CarPart? On(string socket) => socket switch
    {
        "socket_licenseplate" => Plate.Length > 0 ? null : CarContent.Shared("licenseplate_0"), // one with a picture stands for itself
        "socket_spoiler_handle" => Part("spoiler_", Spoiler),
        "socket_towbar" => Part("towbar_", Towbar),
        "socket_fronthood" => Part("fronthood_", FrontHood),
        "socket_headhood" => Part("headhood_", HeadHood),
        "socket_lightbar" => Part("lightbar_", Lightbar),
        "socket_flag" => Flag.Length > 0 ? CarContent.Shared("flagpole") : null,
        _ when socket.StartsWith("socket_exhaust", StringComparison.Ordinal) => CarContent.Shared($"exhaust_{Exhaust + 1:000}"),
        _ when socket.StartsWith("socket_strobelight", StringComparison.Ordinal) => Part("strobe_", Strobe),
        _ => null,
    };

    static CarPart? Part(string name, int number) => number < 0 ? null : CarContent.Shared(name + number);
}
