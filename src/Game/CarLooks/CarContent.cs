using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks;

/// <summary>The baked cars and parts. Each file is read once and shared, and can be requested on any thread.</summary>
public static class CarContent
{
    static readonly Shelf<string, CarModel> cars = new(static id => CarFile.LoadCar(PathOf(id)));
    static readonly Shelf<string, CarPart> parts = new(static file => CarFile.LoadPart(Path.Combine(Storage.BakedFolder, file)));
    static readonly Shelf<string, Texture> pictures = new(static name =>
    {
        using var file = File.OpenRead(PathOfPicture(name));
        return Texture.FromFile(file, Path.GetFileName(name));
    });

    public static CarModel Car(string id) => cars[id];

    /// <summary>Only the car's description, without its meshes.</summary>
    public static CarModel Describe(string id) => CarFile.LoadDescription(PathOf(id));

    public static bool HasCar(string id) => File.Exists(PathOf(id));

    static string PathOf(string id) => Path.Combine(Storage.BakedFolder, "cars", id + ".car");

    /// <summary>A part that fits every car: "rim_3", "Tire", "disc_1".</summary>
    public static CarPart Shared(string name) => Part(Path.Combine("parts", name + ".part"));

    /// <summary>One of the parts that a player can change on a car, such as its front bumper; variant 0 is the standard one.</summary>
    public static CarPart Kit(string carId, string slot, int variant) =>
        Part(AddressOfKit(carId, slot, variant) + ".part");

    public static string AddressOfKit(string carId, string slot, int variant) => $"cars/{carId}/{slot.Replace(' ', '_')}_{variant}";

    /// <summary>Parts load by their addresses in the catalogues, pictures by name: "rim_3", "cars/hatch/fenders_1", "flags/DE_flag".</summary>
    public static void RegisterContent() => Assets.RegisterFinder(static address =>
    {
        string folder = address.StartsWith("cars/", StringComparison.Ordinal) ? "" : "parts";
        if (HasFile(folder, address + ".part", out string part)) return () => Worker.Run(() => Part(part) as object);
        return HasFile("parts", address + ".png", out _) ? () => Worker.Run(() => Picture(address) as object) : null;
    });

    static bool HasFile(string folder, string file, out string path) => File.Exists(Path.Combine(Storage.BakedFolder, path = Path.Combine(folder, file)));

    /// <summary>What is printed on a flag or a plate: "flags/DE_flag", "plates/LicensePlate_EU".</summary>
    public static Texture Picture(string name) => pictures[name];

    public static string PathOfPicture(string name) => Path.Combine(Storage.BakedFolder, "parts", name + ".png");

    static CarPart Part(string file) => parts[file];
}
