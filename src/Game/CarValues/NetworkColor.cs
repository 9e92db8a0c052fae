using System.Globalization;
using System.Numerics;

namespace Kestrava.Game.CarValues;

/// <summary>A colour of four bytes. As text it is "#" and RRGGBBAA.</summary>
public record struct NetworkColor(byte r, byte g, byte b, byte a)
{
    public static readonly NetworkColor White = new(255, 255, 255, 255);

    /// <summary>The four bytes in one number, red in the lowest.</summary>
    public NetworkColor(uint color32) : this((byte)color32, (byte)(color32 >> 8), (byte)(color32 >> 16), (byte)(color32 >> 24)) { }

    /// <summary>With or without "#" and alpha. Invalid text gives opaque white.</summary>
    public NetworkColor(string? text) : this(255, 255, 255, 255)
    {
        if (text is null || text.Length < 6) return;
        string digits = text.Replace("#", "");
        if (digits.Length > 8) digits = digits[..8];
        if (digits.Length is 6 or 7) digits = digits[..6] + "FF";
        if (digits.Length == 8 && uint.TryParse(digits, NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture, out uint rgba))
            (r, g, b, a) = ((byte)(rgba >> 24), (byte)(rgba >> 16), (byte)(rgba >> 8), (byte)rgba);
    }

    /// <summary>Channels from 0 to 1.</summary>
    public NetworkColor(Vector4 color) : this(Amounts.ToByte(color.X), Amounts.ToByte(color.Y), Amounts.ToByte(color.Z), Amounts.ToByte(color.W)) { }

    public readonly string ToHex() => $"#{r:X2}{g:X2}{b:X2}{a:X2}";
    public readonly Vector4 ToColor() => new(r / 255f, g / 255f, b / 255f, a / 255f);
    public readonly uint ToColor32() => r | (uint)g << 8 | (uint)b << 16 | (uint)a << 24;

    public override readonly int GetHashCode() => r << 24 | g << 16 | b << 8 | a;
}
