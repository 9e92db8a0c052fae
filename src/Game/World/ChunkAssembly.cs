using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.World;

/// <summary>Builds a chunk's scene objects in small steps that take a millisecond or two at most.</summary>
static class ChunkAssembly
{
    const float TunnelByDay = 2.4f; // lamp strength by day, as a multiple of the strength at night

    /// <param name="data">its things must be sorted by kind</param>
    public static IEnumerable<Action<ChunkRuntimeBindings>> Pieces(ChunkData data, InstancedPropLibrary? library)
    {
        yield return chunk => chunk.Object.Add<MeshCollider>(ground => ground.Mesh = data.Solid);
        yield return chunk => chunk.Add(chunk.Object.Add<MeshRenderer>(ground => ground.Mesh = data.Ground));
        if (library is not null)
            for (int first = 0, end; first < data.Things.Length; first = end)
            {
                int kind = data.Things[first].Kind;
                for (end = first + 1; end < data.Things.Length && data.Things[end].Kind == kind;) end++;
                var things = new ArraySegment<ThingPlace>(data.Things, first, end - first);
                yield return chunk => AddThings(chunk, kind, things, library);
            }
        foreach (var lamp in data.Lamps) yield return chunk => AddLamp(chunk.Object, lamp);
    }

    static void AddThings(ChunkRuntimeBindings chunk, int kind, ArraySegment<ThingPlace> things, InstancedPropLibrary library)
    {
        var levels = library.LevelsOf(kind);
        chunk.Add(chunk.Object.Add<InstancedMesh>(copies =>
        {
            copies.Levels = levels;
            copies.Expect(things.Count);
            foreach (var thing in things) copies.Add(new InstancedMesh.Copy(thing.Pose, new(thing.Tint, 1)));
        }));
        if (!ParkedCars.Knows(library.prototypes[kind].name)) return;
        foreach (var car in things) ParkedCars.AddShadow(car, levels[0].Mesh.Bounds, chunk.Object);
    }

    static void AddLamp(SceneObject chunk, LampPlace place)
    {
        var lamp = new SceneObject("lamp", chunk);
        lamp.Transform.SetLocalPose(place.Position, Engine.Numbers.Maths.LookRotation(place.Direction));
        lamp.Add<Lamp>(light =>
        {
            (light.Color, light.Strength, light.Range) = (place.Color, 1, place.Range);
            (light.Angle, light.Falloff, light.OnlyAtNight) = (place.Angle, place.Falloff, !place.IsAlwaysOn);
            light.ByDay = TunnelByDay;
        });
        if (!place.IsAlwaysOn) return;
        lamp.Tag = "Tunnel"; // only tunnel lamps burn by day; this tag turns on the echo beneath them
        lamp.Add<SphereCollider>(tunnel => (tunnel.Radius, tunnel.IsTrigger) = (place.Range, true));
    }
}
