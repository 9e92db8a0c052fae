using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Hides other players' cars where the world around them is not loaded, so that none hangs in the air. Also hides cars that overlap the player's own one,
/// for example when several customers stand in the same workshop, or when cars without collisions drive through each other.
/// </summary>
public sealed class CarChunkPresentationController : Component
{
    const float CheckInterval = 0.05f; // real seconds
    const float InOneAnother = 1.5f; // metres between their centres: less than the width of any car
    const float LowestRoof = 0.8f;   // metres; the height of the lowest roof, dented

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

    /// <summary>True if this car overlaps the other one. A car that landed on the other's roof does not.</summary>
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
                looks.RegisterSpawnedObject(Object); // hides everything that exists already
            }
        }
        OnPresentationActiveChanged?.Invoke(active);
    }
}
