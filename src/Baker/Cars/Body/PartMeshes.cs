using System.Numerics;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// The growing meshes of a car's parts. Most are made as a right half and mirrored at the end; doors become two parts. What is not alike on
/// both sides goes into the whole mesh.
/// </summary>
sealed class PartMeshes
{
    /// <summary>Halves that become a part for each side.</summary>
    public const string FrontDoor = "front door", RearDoor = "rear door";

    static readonly Matrix4x4 mirror = Matrix4x4.CreateScale(-1, 1, 1);

    readonly Dictionary<string, MeshBuilder> halves = [], wholes = [];
    readonly Dictionary<(string Part, CarLightRole Role), MeshBuilder> glows = [];

    /// <summary>Where something moves in the cabin.</summary>
    public readonly List<CarSocket> PlacesInside = [];

    public MeshBuilder Half(string part) => halves.TryGetValue(part, out var mesh) ? mesh : halves[part] = new();
    public MeshBuilder Whole(string part) => wholes.TryGetValue(part, out var mesh) ? mesh : wholes[part] = new();

    /// <summary>What shines on the right half while a light is on. For signals, name the right one.</summary>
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

    /// <summary>The shining meshes, one for each side.</summary>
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
