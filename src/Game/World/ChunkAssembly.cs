using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.World;

/// <summary>Puts what a chunk holds under its object, in pieces that each take well under a millisecond or two.</summary>
static class ChunkAssembly
{
    const float TunnelByDay = 2.4f; // times the strength of its lamps at night

    public static IEnumerable<Action<ChunkRuntimeBindings>> Pieces(ChunkData data, InstancedPropLibrary? library)
    {
        yield return chunk => chunk.Object.Add<MeshCollider>(ground => ground.Mesh = data.Solid);
        yield return chunk => chunk.Add(chunk.Object.Add<MeshRenderer>(ground => ground.Mesh = data.Ground));
        if (library is not null)
            foreach (var kind in data.Things.GroupBy(thing => thing.Kind))
                yield return chunk =>
                {
                    foreach (var copies in ThingPlace.Show(kind, library, chunk.Object)) chunk.Add(copies);
                    if (!ParkedCars.Knows(library.prototypes[kind.Key].name)) return;
                    foreach (var car in kind) ParkedCars.AddShadow(car, library.LevelsOf(kind.Key)[0].Mesh.Bounds, chunk.Object);
                };
        foreach (var lamp in data.Lamps) yield return chunk => AddLamp(chunk.Object, lamp);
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
        lamp.Tag = "Tunnel"; // only there lamps burn by day: under them everything echoes
        lamp.Add<SphereCollider>(tunnel => (tunnel.Radius, tunnel.IsTrigger) = (place.Range, true));
    }
}
