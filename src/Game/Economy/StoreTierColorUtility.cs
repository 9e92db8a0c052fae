using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Economy;

/// <summary>The colour that goes with a tier, by its number.</summary>
public static class StoreTierColorUtility
{
    public static SKColor GetColor(int tier) => ColorSheet.Instance.GetTierColor((StoreTier)tier);
}
