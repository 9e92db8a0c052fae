using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Roadside;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Game.Roadside;
using Kestrava.Game.World;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Baker.Places;

/// <summary>Collects all things of which many copies stand on the island, by chunk.</summary>
public sealed class Stock(Chunks chunks)
{
    const float SeenFromAfar = 450; // metres; things visible from further away belong to the distant island, not to the chunk around the player

    readonly Dictionary<string, int> kinds = [];
    readonly List<Level[]> levels = [];
    readonly Dictionary<Chunk, List<ThingPlace>> near = [], far = [];
    readonly Dictionary<Chunk, List<LampPlace>> lamps = [];
    readonly List<string> loose = [];
    readonly List<ThingPlace> loosePlaces = [];

    /// <summary>Beyond their last level of detail, trees are shapes in the mesh of their chunk.</summary>
    static bool IsTree(string name) => name.StartsWith("oak") || name.StartsWith("fir") || name.StartsWith("poplar");

    public IEnumerable<(string Name, Level[] Levels)> Kinds => kinds.Select(kind => (kind.Key, levels[kind.Value]));
    public IReadOnlyList<ThingPlace> Near(Chunk chunk) => near.GetValueOrDefault(chunk) ?? [];
    public IReadOnlyList<ThingPlace> Far(Chunk chunk) => far.GetValueOrDefault(chunk) ?? [];
    public IReadOnlyList<LampPlace> Lamps(Chunk chunk) => lamps.GetValueOrDefault(chunk) ?? [];

    /// <summary>Puts a thing into the world. Its front looks towards <paramref name="facing"/>; the scale is (wide, tall, deep).</summary>
    public void Stand(string name, Vector2 at, float height, Vector2 facing, Vector3? tint = null, Vector3? scale = null, float pitch = 0)
    {
        var chunk = chunks.At(at);
        var place = new ThingPlace(0, new(at.X, height, at.Y), MathF.Atan2(facing.X, facing.Y), pitch, scale ?? Vector3.One,
            tint ?? UsualTint(name, at));
        if (Kit.Lights.TryGetValue(name, out var light)) Shine(light, place.Pose, chunk);
        if (RoadsideBake.Makes(name))
        {
            if (!loose.Contains(name)) loose.Add(name);
            loosePlaces.Add(place.From(-Plan.Origin) with { Kind = loose.IndexOf(name) });
            return;
        }
        int kind = place.Kind = KindOf(name);
        bool isFar = levels[kind] is [.., { Reach: > SeenFromAfar }] && !IsTree(name);
        Listed(isFar ? far : near, chunk).Add(place);
        Obstacles.Add(name, levels[kind], place.Pose, chunk.Solid);
        if (name == "turbine")
        {
            var hub = Vector3.Transform(WindTurbine.Hub, place.Pose);
            Stand("rotor", new(hub.X, hub.Z), hub.Y, facing, tint, scale);
        }
    }

    static Vector3 UsualTint(string name, Vector2 at) => IsTree(name) || name.StartsWith("bush") ? Greens.At(at)
        : name.StartsWith("car ") ? Colours.LacquerAt(at) : Vector3.One;

    /// <summary>Things that the game places itself, because cars can knock them over or their picture changes.</summary>
    public RoadsidePlaces Loose => new([.. loose], [.. loosePlaces]);

    /// <summary>Adds a thing to the library without placing it; the game does that itself.</summary>
    public void Know(string name) => KindOf(name);

    /// <summary>Adds a thing that exists in only one place, with its mesh.</summary>
    public void Know(string name, float reach, MeshBuilder mesh)
    {
        kinds[name] = levels.Count;
        levels.Add([new(reach, Kit.Mirrored(mesh))]);
    }

    int KindOf(string name)
    {
        if (kinds.TryGetValue(name, out int kind)) return kind;
        levels.Add(name.StartsWith("car ") || Sitters.Knows(name) ? [] : Kit.Make(name)); // cars and people are drawn by the game itself
        return kinds[name] = levels.Count - 1;
    }

    void Shine(Light light, Matrix4x4 pose, Chunk chunk)
    {
        var at = Vector3.Transform(light.At * new Vector3(-1, 1, 1), pose); // mirrored like the thing itself
        var direction = Vector3.Normalize(Vector3.TransformNormal(light.Direction * new Vector3(-1, 1, 1), pose));
        Shine(chunk, new(at, direction, light.Colour, light.Range, 2 * MathF.Acos(light.Edge) * 180 / MathF.PI, light.Falloff, false));
    }

    public void Shine(Chunk chunk, LampPlace lamp) => Listed(lamps, chunk).Add(lamp);

    static List<T> Listed<T>(Dictionary<Chunk, List<T>> lists, Chunk chunk)
    {
        if (!lists.TryGetValue(chunk, out var list)) lists[chunk] = list = [];
        return list;
    }
}
