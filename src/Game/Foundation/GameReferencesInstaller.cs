using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Foundation;

/// <summary>Must be in every scene of a world. Makes that world's data available in <see cref="References"/>.</summary>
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
