using Kestrava.Engine.Numbers;

namespace Kestrava.Game.CarValues;

/// <summary>Fractions from 0 to 1 are sent and saved as bytes.</summary>
public static class Amounts
{
    /// <summary>Halves go to the even number: 0.5 gives 128. NaN counts as 0.</summary>
    public static byte ToByte(float share) => float.IsNaN(share) ? (byte)0 : (byte)Maths.RoundToInt(Maths.Clamp01(share) * 255);

    public static float FromByte(byte amount) => amount * 0.003921569f;
}
