using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Foundation;

/// <summary>Stands in every scene of a world and puts what belongs to that world where everybody finds it.</summary>
public sealed class GameReferencesInstaller : Component
{
    public WorldBakeRuntimeReferences? worldBakeRuntimeReferences;
    public WorldStartupCoordinator? worldStartupCoordinator;

    protected override void Created()
    {
        References.SetWorldBakeRuntimeReferences(worldBakeRuntimeReferences);
        References.WorldStartupCoordinator = worldStartupCoordinator;
        if (WorldOriginManager.Instance == null) Object.Add<WorldOriginManager>(); // after the references, which say how large its cells are
    }
}
