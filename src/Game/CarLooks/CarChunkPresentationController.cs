using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Other people's cars are shown only where the world around them is there: none hangs in the air. Nor does anybody see two cars in one another around
/// himself, where several customers stand in one hall or ghosts drive through him.
/// </summary>
public sealed class CarChunkPresentationController : Component
{
    const float CheckInterval = 0.05f; // real seconds
    const float InOneAnother = 1.5f; // metres between their middles: less than any car is wide
    const float LowestRoof = 0.8f;   // metres, dented

    [Needed] public CarManager carManager = null!;

    double nextCheckTime;

    public bool IsPresentationActive { get; private set; } = true;
    public event Action<bool>? OnPresentationActiveChanged;

    protected override void Started() => RefreshPresentationState();

    protected override void Frame()
    {
        if (Clock.UnscaledTime < nextCheckTime) return;
        nextCheckTime = Clock.UnscaledTime + CheckInterval;
        RefreshPresentationState();
    }

    protected override void Disabled() => SetPresentationActive(true);

    public void RefreshPresentationState() => SetPresentationActive(ShouldKeepPresentationActive());

    public bool ShouldKeepPresentationActive()
    {
        if (GameState.IsInMenu || carManager.IsDrivenHere) return true;
        var own = References.CurrentVehicle.CarManager;
        if (own != null && own == carManager) return true;
        if (own != null && !carManager.HasRuntimeStateAuthority && IsIn(own.Transform.Position)) return false;
        var world = References.WorldChunkStreamingManager;
        return !References.HasBakedWorld || world == null || world.IsChunkLoadedWorld(WorldOriginManager.WorldFromLocal(Transform.Position));
    }

    /// <summary>Whoever has landed on a roof is on it, not in it.</summary>
    bool IsIn(Vector3 other)
    {
        var way = Transform.Position - other;
        return MathF.Abs(way.Y) < LowestRoof && way.Length() < InOneAnother;
    }

    public void SetPresentationActive(bool active)
    {
        if (active == IsPresentationActive) return;
        IsPresentationActive = active;
        if (carManager.carContentLoader is var looks && looks != null)
        {
            if (active) looks.EndInitGate();
            else
            {
                looks.BeginInitGate();
                looks.RegisterSpawnedObject(Object); // all that is there already
            }
        }
        OnPresentationActiveChanged?.Invoke(active);
    }
}
