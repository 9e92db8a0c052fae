using System.Numerics;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Economy;

/// <summary>The colour that goes with a tier.</summary>
public static class StoreTierColorUtility
{
    static readonly NetworkColor[] colors = [new("2D2D2D"), new("007ACC"), new("D4AF37"), new("009650"), new("DC7828"), new("C82828"), new("8C28C8")];

    /// <summary>White for a number that is no tier.</summary>
    public static Vector4 GetColor(int tier) => (uint)tier < (uint)colors.Length ? colors[tier].ToColor() : Vector4.One;
}
