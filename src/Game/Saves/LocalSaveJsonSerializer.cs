using System.Globalization;
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Kestrava.Game.Saves;

/// <summary>
/// The text form of saves. Missing keys leave what the record's constructor set, unknown ones are ignored, and lists in the text replace
/// those of the constructor.
/// </summary>
public static class LocalSaveJsonSerializer
{
    internal static readonly JsonSerializerOptions Options = new()
    {
        IncludeFields = true,
        NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals, // one bad number must not keep the rest from being saved
        Converters = { new StringHashSetConverter(), new FloatConverter() },
    };

    public static string Serialize<T>(T value) => JsonSerializer.Serialize(value, Options);
    public static T? Deserialize<T>(string json) => JsonSerializer.Deserialize<T>(json, Options);

    /// <summary>Reads sets of texts; empty texts and whatever is nested in the array are left out.</summary>
    internal sealed class StringHashSetConverter : JsonConverter<HashSet<string>>
    {
        public override bool HandleNull => true;

        public override HashSet<string> Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            var texts = new HashSet<string>(StringComparer.Ordinal);
            if (reader.TokenType == JsonTokenType.Null) return texts;
            if (reader.TokenType != JsonTokenType.StartArray) throw new JsonException("Expected array while reading HashSet<string>.");
            while (reader.Read() && reader.TokenType != JsonTokenType.EndArray)
            {
                if (reader.TokenType is JsonTokenType.StartArray or JsonTokenType.StartObject) reader.Skip();
                else if (reader.TokenType == JsonTokenType.String) texts.Add(reader.GetString()!);
                else if (reader.TokenType != JsonTokenType.Null) throw new JsonException("Expected string while reading HashSet<string>.");
            }
            texts.Remove("");
            return texts;
        }

        public override void Write(Utf8JsonWriter writer, HashSet<string>? texts, JsonSerializerOptions options)
        {
            writer.WriteStartArray();
            foreach (string text in texts ?? []) writer.WriteStringValue(text);
            writer.WriteEndArray();
        }
    }

    /// <summary>Writes whole numbers as 12.0, so that measures can be told from counts.</summary>
    internal sealed class FloatConverter : JsonConverter<float>
    {
        public override float Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            if (reader.TokenType != JsonTokenType.String) return reader.GetSingle();
            return float.TryParse(reader.GetString(), CultureInfo.InvariantCulture, out float number) ? number : throw new JsonException("Expected a number.");
        }

        public override void Write(Utf8JsonWriter writer, float value, JsonSerializerOptions options)
        {
            Span<byte> text = stackalloc byte[32];
            value.TryFormat(text, out int length, default, CultureInfo.InvariantCulture);
            if (!float.IsFinite(value)) writer.WriteStringValue(text[..length]);
            else if (text[..length].ContainsAny(".E"u8)) writer.WriteRawValue(text[..length], skipInputValidation: true);
            else
            {
                ".0"u8.CopyTo(text[length..]);
                writer.WriteRawValue(text[..(length + 2)], skipInputValidation: true);
            }
        }
    }
}
