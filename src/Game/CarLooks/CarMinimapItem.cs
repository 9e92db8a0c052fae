using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;

namespace Kestrava.Game.CarLooks;

/// <summary>A car's marker on the map, which shows its tier. The map draws all markers that are enabled.</summary>
public sealed class CarMinimapItem : Component
{
    static CarMinimapItem() => Statics.ResetWith(static () => shown.Clear());

    static readonly List<CarMinimapItem> shown = [];

    public static IReadOnlyList<CarMinimapItem> Shown => shown;

    public StoreTier Tier { get; private set; }

    public void SetTier(StoreTier tier) => Tier = tier;
    public void Hide() => IsEnabled = false;

    protected override void Enabled() => shown.Add(this);
    protected override void Disabled() => shown.Remove(this);
}
