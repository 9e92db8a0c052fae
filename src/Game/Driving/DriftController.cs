using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>The switch for drift mode: less grip at the rear, and a car that helps to hold the slide.</summary>
public sealed class DriftController : Component
{
    CarValuesApplier? carValuesApplier;

    public bool IsDriftModeEnabled { get; private set; }

    protected override void Created()
    {
        carValuesApplier = Object.FindInParents<CarValuesApplier>();
        if (carValuesApplier == null) GameLog.Error($"[DriftController] CarValuesApplier not found on {Name}!");
    }

    protected override void Started() => Apply();

    public void SetDriftMode(bool enabled)
    {
        if (enabled == IsDriftModeEnabled) return;
        IsDriftModeEnabled = enabled;
        Apply();
    }

    void Apply()
    {
        if (carValuesApplier != null) carValuesApplier.SetDriftMode(IsDriftModeEnabled);
    }
}
