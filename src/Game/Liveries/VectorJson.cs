/*
 * Converts vectors to JSON objects and back. The base class reads and writes the numbers by name,
 * and the subclasses supply the names and move the numbers in and out of their vector type. The
 * names must stand in the order of the vector's components, because only the index connects them.
 */
using System.Numerics;
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Kestrava.Game.Liveries;

sealed class XyJson() : VectorJson<Vector2>("x", "y")
{
    protected override Vector2 FromNumbers(ReadOnlySpan<float> n) => new(n);
    protected override void ToNumbers(Vector2 vector, Span<float> n) => vector.CopyTo(n);
}

sealed class XyzJson() : VectorJson<Vector3>("x", "y", "z")
{
    protected override Vector3 FromNumbers(ReadOnlySpan<float> n) => new(n);
    protected override void ToNumbers(Vector3 vector, Span<float> n) => vector.CopyTo(n);
}

sealed class RgbaJson() : VectorJson<Vector4>("r", "g", "b", "a")
{
    protected override Vector4 FromNumbers(ReadOnlySpan<float> n) => new(n);
    protected override void ToNumbers(Vector4 vector, Span<float> n) => vector.CopyTo(n);
}

/// <summary>Writes a vector as an object with a named number for each part. Missing parts are 0.</summary>
abstract class VectorJson<T>(params string[] names) : JsonConverter<T> where T : struct
{
    protected abstract T FromNumbers(ReadOnlySpan<float> n);
    protected abstract void ToNumbers(T vector, Span<float> n);

    public override T Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
    {
        if (reader.TokenType != JsonTokenType.StartObject) throw new JsonException();
        Span<float> numbers = stackalloc float[names.Length];
        // Stops at the end of the object, which is where a converter has to leave the reader.
        while (reader.Read() && reader.TokenType == JsonTokenType.PropertyName)
        {
            int part = Array.IndexOf(names, reader.GetString());
            reader.Read();
            // An unknown name is passed over with its whole value, even a nested object. If a name
            // is repeated, the last number counts.
            if (part >= 0) numbers[part] = reader.GetSingle();
            else reader.Skip();
        }
        return FromNumbers(numbers);
    }

    public override void Write(Utf8JsonWriter writer, T vector, JsonSerializerOptions options)
    {
        Span<float> numbers = stackalloc float[names.Length];
        ToNumbers(vector, numbers);
        writer.WriteStartObject();
        // WriteNumber throws on NaN and infinity, which JSON numbers cannot express.
        for (int part = 0; part < names.Length; part++) writer.WriteNumber(names[part], numbers[part]);
        writer.WriteEndObject();
    }
}
