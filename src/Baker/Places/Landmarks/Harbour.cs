using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>What a container port needs: boxes, and cranes that lift them. Painted steel takes the colour of the instance.</summary>
static class Harbour
{
    /// <summary>6.1 m long, along x.</summary>
    public static MeshBuilder Container()
    {
        const float half = 3.05f, wide = 1.22f, top = 2.61f; // metres
        uint edge = Tint.Grey(0.75f);
        var mesh = new MeshBuilder();
        mesh.Box(-half, 0.02f, -wide, half, 2.59f, wide, Surface.Sheet);
        foreach (int side in Sides)
        {
            foreach (int hand in Sides) // corner posts
                mesh.Box(side * 3.0f - 0.08f, 0, hand * 1.17f - 0.08f, side * 3.0f + 0.08f, top, hand * 1.17f + 0.08f, Surface.Painted,
                    edge);
            mesh.Box(-half, 2.47f, side * wide - 0.02f, half, top, side * wide + 0.02f, Surface.Painted, edge);
        }
        return mesh;
    }

    // ---- the quay crane

    const float Deck = 30, Portal = 13, Peak = Deck + 18; // metres: where its boom lies, its lower beams, and its top
    const float Track = 8; // metres: half its width along the quay
    internal const float LandLeg = -9, SeaLeg = 6; // metres: where its legs stand

    /// <summary>A quay crane, 38 m high; its boom reaches over the water along +z. The rails run along x.</summary>
    public static MeshBuilder Crane(bool fine)
    {
        var mesh = new MeshBuilder();
        foreach (int side in Sides)
        {
            AddLegs(mesh, side);
            AddBoom(mesh, side, fine);
        }
        foreach (float z in (ReadOnlySpan<float>)[LandLeg, SeaLeg])
        {
            mesh.Beam(-Track, Portal, z, Track, Portal, z, 0.6f, Surface.Painted);
            mesh.Beam(-Track, Deck + 3, z, Track, Deck + 3, z, 0.6f, Surface.Painted);
        }
        mesh.Box(-3.5f, Deck + 2, -22, 3.5f, Deck + 7, -11, Surface.Sheet, Tint.Grey(1.6f)); // engine house
        mesh.Box(-1.4f, Deck - 4.4f, 24, 1.4f, Deck - 1.6f, 27.5f, Surface.Wall); // the driver's cabin
        mesh.Box(-1.3f, Deck - 3.8f, 27.4f, 1.3f, Deck - 2.2f, 27.6f, Surface.Window, Tint.Grey(1, 0.3f));
        HangContainer(mesh, 20);
        return mesh;
    }

    static void AddLegs(MeshBuilder mesh, int side)
    {
        float x = side * Track;
        foreach (float z in (ReadOnlySpan<float>)[LandLeg, SeaLeg])
        {
            mesh.Beam(x, 0.8f, z, x, Deck + 4, z, 0.75f, Surface.Painted);
            mesh.Box(x - 2.2f, 0, z - 0.5f, x + 2.2f, 1.2f, z + 0.5f, Surface.Gap); // the wheels on their rail
        }
        mesh.Beam(x, Portal, LandLeg, x, Portal, SeaLeg, 0.55f, Surface.Painted);
        mesh.Beam(x, Portal, LandLeg, x, Deck, SeaLeg, 0.32f, Surface.Painted);
        mesh.Beam(x, Deck, LandLeg, x, Deck, SeaLeg, 0.55f, Surface.Painted);
    }

    /// <summary>One of the two girders, with the mast and the stays that carry it.</summary>
    static void AddBoom(MeshBuilder mesh, int side, bool fine)
    {
        const float landEnd = -24, seaEnd = 46; // metres
        float x = side * 2.2f;
        Vector3 peak = new(side * 1.2f, Peak, 2);
        if (fine) mesh.Truss(new(x, Deck + 1, landEnd), new(x, Deck + 1, seaEnd), 0.7f, 18, Surface.Painted, bar: 0.16f);
        else mesh.Beam(x, Deck + 1, landEnd, x, Deck + 1, seaEnd, 0.8f, Surface.Painted);
        mesh.Beam(new(side * Track, Deck + 4, SeaLeg), peak, 0.45f, Surface.Painted);
        mesh.Beam(new(side * Track, Deck + 4, LandLeg), peak, 0.3f, Surface.Painted);
        foreach (float z in (ReadOnlySpan<float>)[22, 42, -22]) mesh.Beam(peak, new(x, Deck + 1.8f, z), 0.13f, Surface.Painted);
    }

    static void HangContainer(MeshBuilder mesh, float z)
    {
        const float spreader = 14; // metres above the quay
        foreach (int side in Sides) mesh.Beam(side * 1.5f, Deck, z, side * 1.5f, spreader, z, 0.05f, Surface.Gap);
        mesh.Box(-3.1f, 13.4f, z - 1.2f, 3.1f, spreader, z + 1.2f, Surface.Wall, Tint.Of(0.9f, 0.6f, 0.05f));
        mesh.Append(Container(), Matrix4x4.CreateTranslation(0, 10.8f, z));
    }
}
