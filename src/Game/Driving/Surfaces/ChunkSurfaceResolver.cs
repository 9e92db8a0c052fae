using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>A coarse map of the types of ground in one chunk of the world: a grid of cells over its x and z, each with an entry of a palette.</summary>
public sealed class ChunkSurfaceResolver : Component
{
    public Vector2 LocalMin { get; private set; }
    public Vector2 LocalSize { get; private set; }
    public int ResolutionX { get; private set; }
    public int ResolutionZ { get; private set; }
    public string FallbackTag { get; private set; } = GroundTags.Terrain;
    public string?[]? SurfaceTags { get; private set; }
    public byte[]? SurfaceIndices { get; private set; } // rows along x, one after the other by z

    public void Configure(
        Vector2 localMin, Vector2 localSize, int resolutionX, int resolutionZ, string? fallbackTag, string?[] surfaceTags, byte[] surfaceIndices)
    {
        (LocalMin, LocalSize, ResolutionX, ResolutionZ) = (localMin, localSize, resolutionX, resolutionZ);
        FallbackTag = string.IsNullOrEmpty(fallbackTag) ? GroundTags.Untagged : fallbackTag;
        (SurfaceTags, SurfaceIndices) = (surfaceTags, surfaceIndices);
    }

    public string GetSurfaceTag(Vector3 worldPosition) => TryGetSurfaceTag(worldPosition, out string tag) ? tag : FallbackTag;

    /// <summary>Outside the map, the nearest cell counts. False for a cell without a tag.</summary>
    public bool TryGetSurfaceTag(Vector3 worldPosition, out string tag)
    {
        tag = FallbackTag;
        if (ResolutionX < 1 || ResolutionZ < 1 || LocalSize.X <= 0 || LocalSize.Y <= 0) return false;
        if (SurfaceTags is null || SurfaceIndices is null || SurfaceIndices.Length != ResolutionX * ResolutionZ) return false;
        var place = Transform.InverseTransformPoint(worldPosition);
        int x = Cell((place.X - LocalMin.X) / LocalSize.X, ResolutionX), z = Cell((place.Z - LocalMin.Y) / LocalSize.Y, ResolutionZ);
        int index = SurfaceIndices[z * ResolutionX + x];
        if (index >= SurfaceTags.Length || string.IsNullOrEmpty(SurfaceTags[index])) return false;
        tag = SurfaceTags[index]!;
        return true;

        static int Cell(float share, int count) => Math.Clamp(Maths.FloorToInt(share * count), 0, count - 1);
    }
}
