/*
 * Adds a block to an area that counts towards a guaranteed car: a title in the tier's colour, the
 * count, and a lane below them.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

public static class CrateWidgets
{
    /// <summary>How near the certain good reward is.</summary>
    public static void Pity(this Area parent, StoreTier tier, int count, int threshold)
    {
        var pity = parent.Column(9, "Pity");
        var words = pity.Row();
        var color = Ink.Mix(ColorSheet.Instance.GetTierColor(tier), Ink.Light, 0.25f);
        string hex = $"{color.Red:X2}{color.Green:X2}{color.Blue:X2}";
        var title = words.Text($"GUARANTEED <color=#{hex}>{tier}-TIER CAR <color=white>IN", Letters.Label);
        (title.SmallestSize, title.Area.Grow, title.Area.SizeDelta) = (9, 1, new(10, 0));
        words.Text($"{count}/{threshold}", Letters.LabelBold);
        // The cast keeps the fraction: 7 of 10 fills 0.7 of the lane, where whole numbers would
        // give 0.
        var lane = pity.Lane(count / (float)threshold, color);
        lane.Dash = 24;
    }
}

