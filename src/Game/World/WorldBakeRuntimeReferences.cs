/*
 * Carries one world's data without any logic; the nullable parts start out as null.
 */
using Kestrava.Game.Navigation;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.World;

/// <summary>The parts of one baked world.</summary>
public sealed class WorldBakeRuntimeReferences
{
    public string bakeSetName = "Default";
    public ChunkStreamingManifest? chunkStreamingManifest;
    public NavNetwork? navNetwork;
    public ShaderDowngradeConfig? shaderDowngradeConfig;
    /// <summary>
    /// Needed because 0 is a valid height for waterLevelY too.
    /// </summary>
    public bool hasWaterLevel;
    public float waterLevelY; // metres
}
