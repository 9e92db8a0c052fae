using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.World;

/// <summary>Puts what a chunk holds under its object, in pieces that each take well under a millisecond or two.</summary>
static class ChunkAssembly
{
    public static IEnumerable<Action<SceneObject>> Pieces(ChunkData data, InstancedPropLibrary? library)
    {
        foreach (var solid in data.Solids) yield return chunk => chunk.Add<MeshCollider>(ground => ground.Mesh = solid);
        yield return chunk => chunk.Add<MeshRenderer>(ground => ground.Mesh = data.Ground);
        foreach (var lamp in data.Lamps) yield return chunk => AddLamp(chunk, lamp);
    }

    static void AddLamp(SceneObject chunk, LampPlace place)
    {
        var lamp = new SceneObject("lamp", chunk);
        lamp.Transform.SetLocalPose(place.Position, Engine.Numbers.Maths.LookRotation(place.Direction));
        lamp.Add<Lamp>(light =>
        {
            (light.Color, light.Strength, light.Range) = (place.Color, 1, place.Range);
            (light.Angle, light.Falloff, light.OnlyAtNight) = (place.Angle, place.Falloff, !place.IsAlwaysOn);
        });
    }
}
