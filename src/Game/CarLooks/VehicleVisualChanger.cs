using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>Shows a car either from outside or from its driver's seat.</summary>
public sealed class VehicleVisualChanger : Component
{
    public SceneObject? exteriorVisual, interiorVisual;
    public SceneObject[] extraExteriorVisuals = [];

    public bool IsInteriorView { get; private set; }

    /// <summary>The car shows its other side now.</summary>
    public event Action<bool>? OnVisualChanged;

    public void ChangeVisual(bool isInterior)
    {
        if (exteriorVisual != null) exteriorVisual.SetActive(!isInterior);
        foreach (var extra in extraExteriorVisuals)
            if (extra != null) extra.SetActive(!isInterior);
        if (interiorVisual != null) interiorVisual.SetActive(isInterior);
        if (IsInteriorView == isInterior) return;
        IsInteriorView = isInterior;
        OnVisualChanged?.Invoke(isInterior);
    }
}
