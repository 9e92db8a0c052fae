using Kestrava.Game.Navigation;

namespace Kestrava.Game.World;

/// <summary>What belongs together in one baked world.</summary>
public sealed class WorldBakeRuntimeReferences
{
    public string bakeSetName = "Default";
    public ChunkStreamingManifest? chunkStreamingManifest;
    public NavNetwork? navNetwork;
    public bool hasWaterLevel;
    public float waterLevelY; // metres
}
