using Kestrava.Engine.Objects;

namespace Kestrava.Game.Driving;

/// <summary>The nitro of a car.</summary>
public sealed class NitroSystem : Component
{
    public event Action<bool>? OnNitroActiveChanged;

    /// <summary>Nitro began or stopped to fire, here or at the peer that drives the car.</summary>
    public void NotifyNitroChanged(bool isActive) => OnNitroActiveChanged?.Invoke(isActive);
}
