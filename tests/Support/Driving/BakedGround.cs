using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.World;

namespace Kestrava.Tests.Driving;

/// <summary>The collision meshes of the island, read as the game reads them.</summary>
public static class BakedGround
{
    public static ChunkStreamingManifest Manifest => PackedFile.Read(Path.Combine(Storage.BakedFolder, "island", "manifest"), ChunkStreamingManifest.Read);

    /// <summary>Puts the meshes near some places into the scene, whose zero lies at <paramref name="origin"/>.</summary>
    public static void Lay(Vector3 origin, Vector3[] places, float reach)
    {
        foreach (var (corner, solid) in Near(places, reach))
        {
            var square = new SceneObject("ground");
            square.Transform.Position = corner - origin;
            square.Add<MeshCollider>(ground => ground.Mesh = solid);
        }
    }

    /// <summary>The chunks no further than some metres from any of the places, with their south-west corners.</summary>
    public static IEnumerable<(Vector3 Corner, CollisionMesh Solid)> Near(Vector3[] places, float reach)
    {
        var manifest = Manifest;
        float size = manifest.chunkSize;
        foreach (var (x, z, address) in manifest.chunks)
        {
            var corner = new Vector3(MathF.Floor(x / size), 0, MathF.Floor(z / size)) * size;
            if (!places.Any(IsNear)) continue;
            using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, address));
            yield return (corner, ChunkData.Read(file, manifest.bakeId).Solid!);

            bool IsNear(Vector3 place) => place.X > corner.X - reach && place.X < corner.X + size + reach
                && place.Z > corner.Z - reach && place.Z < corner.Z + size + reach;
        }
    }
}
