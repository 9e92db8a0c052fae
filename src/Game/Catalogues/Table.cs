using System.Text;
using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Engine.Content;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Catalogues;

/// <summary>A mistake in a table that people edit. The message names the file and the entry.</summary>
public sealed class TableException(string file, string problem) : Exception($"content/{file}: {problem}");

/// <summary>
/// Reads the tables in <c>content</c>: JSON with comments, whose keys are the fields of the records. A key without such a field is a mistake.
/// </summary>
static class Table
{
    static readonly JsonSerializerOptions rules = new()
    {
        IncludeFields = true,
        AllowTrailingCommas = true,
        ReadCommentHandling = JsonCommentHandling.Skip,
        UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow,
        Converters = { new JsonStringEnumConverter(), new ColorText() },
    };

    static readonly UTF8Encoding strictUtf8 = new(false, throwOnInvalidBytes: true);

    public static T Read<T>(string file) where T : class
    {
        try
        {
            string text = File.ReadAllText(Path.Combine(Storage.TablesFolder, file), strictUtf8); // other encodings are recognised by their byte order mark
            object? table = JsonSerializer.Deserialize<T>(text, rules);
            return (T)(table ?? throw new TableException(file, "holds nothing"));
        }
        catch (JsonException fault)
        {
            string problem = (fault.InnerException?.Message ?? fault.Message).Split([" Path: ", " LineNumber: "], StringSplitOptions.None)[0];
            throw new TableException(file, $"{fault.Path} in line {fault.LineNumber + 1}: {problem}");
        }
        catch (DecoderFallbackException)
        {
            throw new TableException(file, "must be saved as UTF-8");
        }
        catch (IOException fault)
        {
            throw new TableException(file, fault.Message);
        }
    }

    /// <summary>The tables of one folder, in the order of their names.</summary>
    public static IEnumerable<string> FilesIn(string folder) =>
        Directory.GetFiles(Path.Combine(Storage.TablesFolder, folder), "*.json").Order(StringComparer.Ordinal)
            .Select(path => $"{folder}/{Path.GetFileName(path)}");

    sealed class ColorText : JsonConverter<NetworkColor>
    {
        public override NetworkColor Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            string text = reader.GetString() ?? "";
            bool isColor = text.Length is 7 or 9 && text[0] == '#' && text.Skip(1).All(char.IsAsciiHexDigit);
            return isColor ? new(text) : throw new JsonException($"\"{text}\" is no colour like #20A0FF");
        }

        public override void Write(Utf8JsonWriter writer, NetworkColor color, JsonSerializerOptions options) =>
            writer.WriteStringValue(color.ToHex());
    }
}
