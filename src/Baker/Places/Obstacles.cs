using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Places.Street;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places;

/// <summary>
/// The collision shapes of things. Trunks are posts, houses and heavy things are boxes, other large things have the shape that is drawn from afar. Light
/// things in streets have none here: the game lets cars knock them over.
/// </summary>
static class Obstacles
{
    const float Deep = -2;      // metres below the foot, so that no gap opens on slopes
    const float HouseHeight = 8;

    static readonly string[] houses = ["old town", "boulevard", "high", "suburb", "fishing", "farm", "industrial"];
    static readonly string[] trunks = ["oak", "fir", "poplar", "palm", "pole", "flag", "traffic light"];
    static readonly string[] heavy = ["container", "tyres", "bale", "planter", "bench"];
    static readonly string[] large =
    [
        "lighthouse", "crane", "ship", "stand", "pits", "gantry", "tower", "hangar", "turbine", "church", "castle", "obelisk",
        "arena", "observatory", "cinema screen", "salt", "gravel", "hide", "stall", "tent", "crown", "organ", "start ramp",
        "fuel station", "workshop", "wash", "paint booth", "showroom",
        "wall", "sea wall", "kiosk", "truck", "column", "boat",
    ];

    public static void Add(string name, Level[] levels, Matrix4x4 pose, MeshBuilder barriers)
    {
        string family = name.TrimEnd("0123456789 ".ToCharArray()).Replace(" corner", "");
        if (trunks.Contains(family)) AddTrunk(pose, barriers);
        else if (family == "signpost")
            foreach (int side in MeshExtensions.Sides) AddTrunk(Matrix4x4.CreateTranslation(side * Signpost.PostAside, 0, 0) * pose, barriers, thick: 0.1f);
        else if (houses.Contains(family)) AddHouse(levels[^1].Mesh, pose, barriers);
        else if (family == "rock") barriers.Append(Kit.Mirrored(Fields.Rock(name[^1] - '0', detail: 1)), pose);
        else if (heavy.Contains(family)) AddBox(levels[^1].Mesh, pose, barriers);
        else if (large.Contains(family)) barriers.Append(levels[^1].Mesh, pose);
        else if (family.StartsWith("car ")) barriers.Box(new(-0.88f, 0.2f, -2.1f), new(0.88f, 1.3f, 2.1f), Surface.Steel, pose: pose);
        else if (family == "sitter") barriers.Box(new(-0.5f, 0, -0.3f), new(0.5f, 1.2f, 0.5f), Surface.Timber, pose: pose); // cars cannot drive through people
        else if (family == "wheel") barriers.Append(BigWheel.Stand(), pose);
        if (family == "workshop") barriers.Append(Kit.Mirrored(Halls.WorkshopFurniture()), pose); // the mesh for a distance is empty inside
    }

    /// <summary>A post with only three faces, because there are thousands of trees.</summary>
    static void AddTrunk(Matrix4x4 pose, MeshBuilder barriers, float thick = 0.25f)
    {
        float turn = MathF.Tau / 3 * MathF.Sign(pose.GetDeterminant()); // so that mirrored things are solid from outside, too
        Vector3 At(int i, float height) => Vector3.Transform(new(thick * MathF.Sin(i * turn), height, thick * MathF.Cos(i * turn)), pose);
        for (int i = 0; i < 3; i++) barriers.Quad(At(i, Deep), At(i, 2.5f), At(i + 1, 2.5f), At(i + 1, Deep), Surface.Bark);
    }

    /// <summary>A box round the walls and the plinth, otherwise cars could get stuck under the floor. Roofs are left out, because they stand over.</summary>
    static void AddHouse(MeshBuilder mesh, Matrix4x4 pose, MeshBuilder barriers)
    {
        var (low, high) = BoxAround(mesh, below: 2.5f);
        if (low.X < high.X) barriers.Box(low with { Y = -HouseBuilder.PlinthDepth }, high with { Y = HouseHeight }, Surface.Plaster, pose: pose);
    }

    static void AddBox(MeshBuilder mesh, Matrix4x4 pose, MeshBuilder barriers)
    {
        var (low, high) = BoxAround(mesh);
        barriers.Box(low, high, Surface.Painted, pose: pose);
    }

    static (Vector3 Low, Vector3 High) BoxAround(MeshBuilder mesh, float below = float.MaxValue)
    {
        Vector3 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (var vertex in mesh.Vertices)
            if (vertex.Position.Y <= below) (low, high) = (Vector3.Min(low, vertex.Position), Vector3.Max(high, vertex.Position));
        return (low, high);
    }
}
