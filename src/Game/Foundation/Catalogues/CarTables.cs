using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Foundation.Catalogues;

/// <summary>Reads the car models from <c>content/cars</c>: one table for each, with the field names of <see cref="CarScriptableData"/>.</summary>
public static class CarTables
{
    static readonly JsonSerializerOptions options = new() { IncludeFields = true, Converters = { new JsonStringEnumConverter() } };

    public static CarRegistry Load() => new()
    {
        cars = [.. Directory.GetFiles(Path.Combine(Storage.TablesFolder, "cars"), "*.json").Order(StringComparer.Ordinal).Select(LoadModel)],
    };

    static CarScriptableData LoadModel(string path) => JsonSerializer.Deserialize<CarScriptableData>(File.ReadAllText(path), options)!;
}
