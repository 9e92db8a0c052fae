using System.Numerics;
using System.Runtime.CompilerServices;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>
/// Finds the type of ground at a contact: by the material of the triangle on baked ground, by the surface map of a chunk if there is one, otherwise by the
/// tag of the object.
/// </summary>
public static class SurfaceTagResolver
{
    public enum Source { Fallback, ColliderTag, ChunkSurfaceResolver }

    sealed class Entry(ChunkSurfaceResolver? resolver, string tag)
    {
        public readonly ChunkSurfaceResolver? Resolver = resolver;
        public readonly string Tag = tag;
    }

    static readonly ConditionalWeakTable<Collider, Entry> known = []; // an entry is collected with its collider

    const float BeachHeight = 2; // metres above the sea up to which grass counts as sand, because it looks like sand there

    /// <summary>For the ground under a wheel; called on every physics step.</summary>
    public static string ResolveTag(Wheel wheel, string fallbackTag) =>
        ResolveTag(wheel.HitCollider, (Surface)wheel.HitSurface, wheel.HitPoint, fallbackTag);

    /// <summary>Uses the material of the triangle that was hit, if it is known.</summary>
    public static string ResolveTag(Collider? hitCollider, Surface hitSurface, Vector3 hitPoint, string fallbackTag)
    {
        if (!SurfaceTagMap.HasTagForTerrainLayer(hitSurface)) return ResolveTag(hitCollider, hitPoint, fallbackTag);
        string tag = SurfaceTagMap.GetTagForTerrainLayer(hitSurface);
        bool isBeach = tag == GroundTags.Grass && References.HasWaterLevel && hitPoint.Y < References.WaterLevelY + BeachHeight;
        return isBeach ? GroundTags.Sand : tag;
    }

    public static string ResolveTag(Collider? hitCollider, Vector3 hitPoint, string fallbackTag) =>
        ResolveTag(hitCollider, hitPoint, fallbackTag, out _);

    public static string ResolveTag(Collider? hitCollider, Vector3 hitPoint, string fallbackTag, out Source source)
    {
        source = Source.Fallback;
        if (hitCollider == null) return fallbackTag;
        var entry = known.GetValue(hitCollider, LookUp);
        if (entry.Resolver != null && entry.Resolver.TryGetSurfaceTag(hitPoint, out string tag))
        {
            source = Source.ChunkSurfaceResolver;
            return tag;
        }
        if (entry.Tag.Length == 0) return fallbackTag;
        source = Source.ColliderTag;
        return entry.Tag;
    }

    public static ChunkSurfaceResolver? GetResolver(Collider hitCollider) => known.GetValue(hitCollider, LookUp).Resolver;
    public static string GetColliderTag(Collider hitCollider) => known.GetValue(hitCollider, LookUp).Tag;

    static Entry LookUp(Collider collider) => new(collider.Object.FindInParents<ChunkSurfaceResolver>(), collider.Object.Tag);
}
