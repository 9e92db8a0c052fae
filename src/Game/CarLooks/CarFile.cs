/*
 * Stores cars and single parts in one binary layout: a length-prefixed JSON string, then the mesh
 * data. Both kinds share the generic Write and Load, which treat a single part as an array of one.
 * The description has to be read first, because its parts and lights determine how many meshes
 * follow.
 */
using System.Text.Json;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks;

/// <summary>The files of cars and their parts: first a description in JSON, then all meshes, in the order of the parts.</summary>
public static class CarFile
{
    static readonly JsonSerializerOptions options = new() { IncludeFields = true, IgnoreReadOnlyProperties = true };

    public static CarModel LoadCar(string path) => Load<CarModel>(path, car => car.Parts);

    /// <summary>Without any mesh: fast, when only the size of a car is needed.</summary>
    public static CarModel LoadDescription(string path)
    {
        using var file = new BinaryReader(File.OpenRead(path));
        return JsonSerializer.Deserialize<CarModel>(file.ReadString(), options)!;
    }

    public static CarPart LoadPart(string path) => Load<CarPart>(path, part => [part]);

    public static void Write(BinaryWriter file, CarModel car) => Write(file, car, car.Parts);
    public static void Write(BinaryWriter file, CarPart part) => Write(file, part, [part]);

    /// <summary>
    /// Load reads in this same order: a part's own levels, then those of each of its lights. No
    /// counts are written between them, so a change of order here needs the same change in Load,
    /// and every Levels array must hold exactly CarPart.LevelCount meshes.
    /// </summary>
    static void Write<T>(BinaryWriter file, T description, CarPart[] parts)
    {
        file.Write(JsonSerializer.Serialize(description, options));
        foreach (var part in parts)
        {
            foreach (var mesh in part.Levels) mesh.Write(file);
            foreach (var light in part.Lights)
                foreach (var mesh in light.Levels) mesh.Write(file);
        }
    }

    static T Load<T>(string path, Func<T, CarPart[]> partsOf)
    {
        using var file = new BinaryReader(new BufferedStream(File.OpenRead(path), 1 << 16));
        var description = JsonSerializer.Deserialize<T>(file.ReadString(), options)!;
        foreach (var part in partsOf(description))
        {
            part.Levels = ReadLevels(file);
            foreach (var light in part.Lights) light.Levels = ReadLevels(file);
        }
        return description;
    }

    static Mesh[] ReadLevels(BinaryReader file)
    {
        // The length comes from the constant, not from the file: a part with two lights takes up
        // three times LevelCount meshes.
        var levels = new Mesh[CarPart.LevelCount];
        for (int i = 0; i < levels.Length; i++) levels[i] = Mesh.Read(file);
        return levels;
    }
}
