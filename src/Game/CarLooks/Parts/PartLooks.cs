using System.Numerics;
using System.Runtime.CompilerServices;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Creates objects for the parts of cars. Their meshes are shared by all cars.</summary>
public static class PartLooks
{
    static readonly ConditionalWeakTable<CarPart, Mesh[]> mirrored = [];

    /// <summary>Creates the part as a child of another object, at its origin.</summary>
    /// <param name="materialOf">the material for each of the names in <see cref="CarMaterial"/></param>
    public static SceneObject Build(CarPart part, Transform on, Func<string, Material> materialOf)
    {
        var made = new SceneObject(part.Name, on.Object) { Layer = on.Object.Layer };
        Show(made, part.Levels, materialOf);
        return made;
    }

    public static List<MeshRenderer> Show(SceneObject on, IReadOnlyList<Mesh> meshes, Func<string, Material> materialOf)
    {
        var shown = new List<MeshRenderer>(meshes.Count);
        var levels = new LevelsOfDetail.Level[meshes.Count];
        for (int i = 0; i < levels.Length; i++)
        {
            if (meshes[i].Indices.Length == 0)
            {
                levels[i] = new(ShowCar.Reaches[i]);
                continue;
            }
            var mesh = meshes[i];
            shown.Add(on.Add<MeshRenderer>(looks => (looks.Materials, looks.Mesh) = ([.. mesh.SubMeshes.Select(part => materialOf(part.Name))], mesh)));
            levels[i] = new(ShowCar.Reaches[i], shown[^1]);
        }
        on.Add<LevelsOfDetail>(all => (all.Levels, all.KeepsNearest) = (levels, true));
        return shown;
    }

    /// <summary>The same part for the other side of the car.</summary>
    public static Mesh[] Mirror(CarPart part) => mirrored.GetValue(part, static part =>
        [.. part.Levels.Select(mesh => MeshJoin.Join(part.Name, (mesh, Matrix4x4.CreateScale(-1, 1, 1))))]);
}
