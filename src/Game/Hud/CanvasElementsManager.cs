using Kestrava.Engine.Objects;

namespace Kestrava.Game.Hud;

/// <summary>What is open over the road, one thing at a time.</summary>
public sealed class CanvasElementsManager : Component
{
    public enum GameplayOverlay { None, Drone, SpeedCheck, Minimap, Friends, OfflineEvents, Progress, Store, Suspension, Settings }

    public static CanvasElementsManager? Instance { get; private set; }

    protected override void Enabled() => Instance = this;

    /// <summary>The back button was pressed while this was open.</summary>
    public void HandleGameplayBack(GameplayOverlay overlay) { }
}
