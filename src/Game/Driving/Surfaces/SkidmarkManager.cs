using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>Knows the skid marks and the smoke for every type of ground. The first entry is used for ground without an entry.</summary>
[ExecutionOrder(120)]
public sealed partial class SkidmarkManager : Component
{
    static readonly Vector4 Dust = new(0.62f, 0.53f, 0.4f, 0.35f), Earth = new(0.2f, 0.15f, 0.1f, 1);

    public List<SurfaceType>? surfaces =
    [
        new() { tag = GroundTags.Asphalt, smokeThreshold = 0.15f, smokeColor = new(0.8f, 0.8f, 0.8f, 0.28f) },
        Soft(GroundTags.Ground, Earth, Dust, marks: 0.6f, smokesFrom: 0.03f),
        Soft(GroundTags.Terrain, Earth, Dust, marks: 0.5f, smokesFrom: 0.05f),
        Soft(GroundTags.Grass, Earth, Dust with { W = 0.15f }, marks: 0.5f, smokesFrom: 0.15f),
        Soft(GroundTags.Sand, new(0.26f, 0.19f, 0.12f, 1), new(0.8f, 0.7f, 0.5f, 0.4f), marks: 1, smokesFrom: 0.02f),
        new() { tag = GroundTags.Rock, intensityMultiplier = 0.7f, smokeEmissionMultiplier = 0.7f },
    ];

    /// <summary>Ground into which a wheel presses its track even while it rolls.</summary>
    static SurfaceType Soft(string tag, Vector4 track, Vector4 dust, float marks, float smokesFrom) => new()
    {
        tag = tag, markColor = track, skidmarkSource = ResponseSource.WheelLoad, intensityMultiplier = marks,
        skidmarkThreshold = 0.03f, skidmarkFullResponse = 0.4f, // a car at rest loads its springs by a sixth
        smokeColor = dust, smokeThreshold = smokesFrom, smokeLifetimeMultiplier = 1.3f,
    };

    Dictionary<string, SurfaceType>? _surfaceLookup;
    SurfaceType _defaultSurface = new();

    /// <summary>Call this after changing the list. If two entries have the same tag, the first one counts.</summary>
    public void RebuildSurfaceLookup()
    {
        surfaces ??= [];
        _surfaceLookup = new(surfaces.Count, StringComparer.Ordinal);
        foreach (var surface in surfaces)
            if (!string.IsNullOrEmpty(surface.tag)) _surfaceLookup.TryAdd(surface.tag, surface);
        if (surfaces.Count == 0) GameLog.Warn("SkidmarkManager has no surfaces defined. Using a fallback default.");
        _defaultSurface = surfaces.Count > 0 ? surfaces[0] : new();
    }

    public SurfaceType GetSurfaceType(string? groundTag)
    {
        if (_surfaceLookup is null) RebuildSurfaceLookup();
        return _surfaceLookup!.GetValueOrDefault(groundTag ?? "", _defaultSurface);
    }

    public SurfaceType GetSurfaceType(Collider? hitCollider, Vector3 hitPoint, out string groundTag) =>
        GetSurfaceType(groundTag = SurfaceTagResolver.ResolveTag(hitCollider, hitPoint, GroundTags.Untagged));
}
