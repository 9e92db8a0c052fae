using System.Numerics;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// The growing meshes of a car's parts. Most are made as a right half and mirrored at the end; doors become two parts. What differs between
/// the sides goes into the whole mesh.
/// </summary>
sealed class PartMeshes
{
    /// <summary>Halves that become two parts, one for each side.</summary>
    public const string FrontDoor = "front door", RearDoor = "rear door";

    static readonly Matrix4x4 mirror = Matrix4x4.CreateScale(-1, 1, 1);

    readonly Dictionary<string, MeshBuilder> halves = [], wholes = [];
    readonly Dictionary<(string Part, CarLightRole Role), MeshBuilder> glows = [];

    /// <summary>Sockets in the cabin for what the game moves or draws there, such as the map.</summary>
    public readonly List<CarSocket> PlacesInside = [];

    public MeshBuilder Half(string part) => halves.TryGetValue(part, out var mesh) ? mesh : halves[part] = new();
    public MeshBuilder Whole(string part) => wholes.TryGetValue(part, out var mesh) ? mesh : wholes[part] = new();

    /// <summary>The mesh that glows on the right half while a light is on. For turn signals, pass the right one.</summary>
    public MeshBuilder Glow(string part, CarLightRole role) =>
        glows.TryGetValue((part, role), out var mesh) ? mesh : glows[(part, role)] = new();

    /// <summary>The finished parts with both sides.</summary>
    public SortedDictionary<string, MeshBuilder> Join()
    {
        var joined = new SortedDictionary<string, MeshBuilder>(StringComparer.Ordinal);
        MeshBuilder Named(string name) => joined.TryGetValue(name, out var mesh) ? mesh : joined[name] = new();
        foreach (var (name, half) in halves)
        {
            bool sided = name is FrontDoor or RearDoor;
            Named(sided ? $"{name} right" : name).Append(half);
            Named(sided ? $"{name} left" : name).Append(half, mirror);
        }
        foreach (var (name, whole) in wholes) Named(name).Append(whole);
        return joined;
    }

    /// <summary>The glowing meshes, one for each side.</summary>
    public IEnumerable<(string Part, CarLightRole Role, int Side, MeshBuilder Mesh)> JoinGlows()
    {
        foreach (var ((part, role), half) in glows.OrderBy(glow => glow.Key.Part, StringComparer.Ordinal).ThenBy(glow => glow.Key.Role))
        {
            if (half.Indices.Count == 0) continue;
            var left = new MeshBuilder();
            left.Append(half, mirror);
            yield return (part, role == CarLightRole.RightSignal ? CarLightRole.LeftSignal : role, -1, left);
            yield return (part, role, 1, half);
        }
    }
}
