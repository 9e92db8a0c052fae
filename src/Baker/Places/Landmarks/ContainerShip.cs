using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>118 m long, bow along +x, waterline at the origin.</summary>
static class ContainerShip
{
    const float Half = 59, Deck = 7.5f, Beam = 9.2f; // metres: half its length, the deck above the water, half its width
    const float Floor = 2.7f; // metres from one to the next
    const int Ribs = 13;

    static readonly uint keel = Tint.Of(0.42f, 0.10f, 0.07f), deckPaint = Tint.Of(0.30f, 0.12f, 0.09f);

    public static MeshBuilder Build(bool fine)
    {
        var mesh = new MeshBuilder();
        AddHull(mesh);
        for (int floor = 0; floor < 5; floor++) AddFloor(mesh, floor * Floor, fine, isLit: floor % 2 == 0);
        AddBridge(mesh, 5 * Floor);
        mesh.Box(-56, Deck, -2.5f, -52, 27, 2.5f, Surface.Painted); // funnel and mast
        mesh.Tube(new(-46, 23, 0), new(-46, 31, 0), 0.2f, Surface.Wall, 6);
        LoadContainers(mesh);
        if (!fine) return mesh;
        foreach (int side in Sides)
            for (int i = 0; i < 30; i++) // railing
                mesh.Beam(-58 + i * 3.4f, Deck, side * 9.1f, -58 + i * 3.4f, 8.6f, side * 9.1f, 0.05f, Surface.Wall);
        return mesh;
    }

    static void AddHull(MeshBuilder mesh)
    {
        var ribs = new Vector3[Ribs][];
        for (int i = 0; i < Ribs; i++) ribs[i] = Rib(i / (Ribs - 1f));
        mesh.Loft(ribs, Surface.Painted, other: (_, i) => i switch
        {
            0 or 6 => (Surface.Wall, keel),
            1 or 5 => (Surface.Wall, Tint.White), // the waterline
            3 => (Surface.Wall, deckPaint),
            _ => null,
        });
        var stern = ribs[0];
        mesh.Quad(stern[0], stern[7], stern[4], stern[3], Surface.Painted);
    }

    /// <summary>A cut through the hull, from 0 at the stern to 1 at the bow, which is sharp, high and leans forward.</summary>
    static Vector3[] Rib(float along)
    {
        float x = -Half + 2 * Half * along;
        float bow = MathF.Max(0, (along - 0.72f) / 0.28f), tip = MathF.Max(0, along - 0.8f);
        float half = Beam * MathF.Min(1, 0.72f + along * 3) * MathF.Pow(MathF.Max(0, 1 - MathF.Pow(bow, 2.2f)), 0.7f);
        float rail = Deck + 3.2f * MathF.Pow(tip / 0.2f, 1.5f), rake = tip * 20;
        return
        [
            new(x, -3, -half * 0.7f), new(x + rake * 0.2f, 0.9f, -half * 0.94f), new(x + rake * 0.3f, 1.3f, -half * 0.95f),
            new(x + rake, rail, -half), new(x + rake, rail, half),
            new(x + rake * 0.3f, 1.3f, half * 0.95f), new(x + rake * 0.2f, 0.9f, half * 0.94f), new(x, -3, half * 0.7f),
        ];
    }

    static void AddFloor(MeshBuilder mesh, float up, bool fine, bool isLit)
    {
        mesh.Box(-52, Deck + up, -8, -42, 10.1f + up, 8, Surface.Wall);
        if (fine) mesh.Box(-41.98f, 8.5f + up, -7, -41.94f, 9.5f + up, 7, Surface.Window, Tint.Grey(1, isLit ? 1 : 0.3f));
    }

    /// <summary>The topmost floor reaches out to both sides and forward.</summary>
    static void AddBridge(MeshBuilder mesh, float up)
    {
        mesh.Box(-52, Deck + up, -9.8f, -41, 10.1f + up, 9.8f, Surface.Wall);
        mesh.Box(-40.98f, 8.5f + up, -7, -40.94f, 9.5f + up, 7, Surface.Window, Tint.Grey(1, 0.3f));
    }

    /// <summary>Twelve rows of six stacks, three to five high. Boxes that nobody can see are left out.</summary>
    static void LoadContainers(MeshBuilder mesh)
    {
        const int rows = 12, stacks = 6;
        const float row = 6.7f, box = 2.62f; // metres from one to the next
        var dice = new Random(5);
        for (int x = 0; x < rows; x++)
            for (int z = 0; z < stacks; z++)
                for (int y = 0, high = 3 + dice.Next(3); y < high; y++)
                {
                    var colour = Colours.Boxes[dice.Next(Colours.Boxes.Length)];
                    if (y < high - 1 && z is > 0 and < stacks - 1 && x is > 0 and < rows - 1) continue;
                    Vector3 at = new(-36 + x * row, 8 + y * box, (z - 2.5f) * box);
                    mesh.Box(at + new Vector3(-3.05f, 0, -1.22f), at + new Vector3(3.05f, 2.59f, 1.22f), Surface.Sheet, Tint.Of(colour));
                }
    }
}
