/*
 * Holds a quality value as a float together with the type that decides how it is read. Tuples
 * convert to it implicitly, and the C# type of the second item sets the value type. Overrides
 * return from the saved data as Float.
 */
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Settings.Quality;

public enum GraphicsQualityValueType { Float, Int, Bool }

/// <summary>One value of a preset, with its type; a switch is 1 or 0.</summary>
public readonly record struct GraphicsQualityValue(string Key, GraphicsQualityValueType ValueType, float StoredValue)
{
    public const float On = 0.5f; // switches are on above this value

    public static implicit operator GraphicsQualityValue((string Key, float Value) value) => new(value.Key, GraphicsQualityValueType.Float, value.Value);
    public static implicit operator GraphicsQualityValue((string Key, int Value) value) => new(value.Key, GraphicsQualityValueType.Int, value.Value);
    public static implicit operator GraphicsQualityValue((string Key, bool Value) value) => new(value.Key, GraphicsQualityValueType.Bool, value.Value ? 1 : 0);

    public float AsFloat => ValueType switch { GraphicsQualityValueType.Bool => AsBool ? 1 : 0, GraphicsQualityValueType.Int => AsInt, _ => StoredValue };
    public int AsInt => ValueType == GraphicsQualityValueType.Bool ? AsBool ? 1 : 0 : Maths.RoundToInt(StoredValue);
    /// <summary>
    /// An Int is on when it rounds to anything but 0, so 2 is on; other types must exceed the
    /// threshold, so 0.5 is off.
    /// </summary>
    public bool AsBool => ValueType == GraphicsQualityValueType.Int ? Maths.RoundToInt(StoredValue) != 0 : StoredValue > On;
}
