/*
 * Builds what lines a race track as separate meshes: a covered stand, a pit building, a gantry
 * with start lights and a tyre wall. Stand and Pits fill x from -6 to 6, so that pieces set 12 m
 * apart join, and their fine flag decides how many people and furnishings go in. Their helpers add
 * to the builder they are handed and share measures through the constants. The crowd comes from
 * generators with fixed seeds, so a rebuild gives the same one. Stadium also starts from Stand and
 * adds its own walls to that builder.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>
/// What stands at the race track: grandstand, pits, start lights and walls of tyres. Stand and pits come in pieces of 12 m.
/// </summary>
static class RaceTrack
{
    const float Half = 6; // metres, of a piece

    static readonly uint red = Tint.Of(0.80f, 0.07f, 0.05f), blue = Tint.Of(0.08f, 0.22f, 0.50f);

    // ---- the grandstand

    const int Rows = 11;
    /// <summary>
    /// Row i has its floor at FirstRow + i * RowRise and its front edge at z = -i * RowDepth. The
    /// eleventh is thus 6.4 m up and ends at z = -9.35, just before the roof's posts at -10.
    /// </summary>
    const float RowDepth = 0.85f, RowRise = 0.48f, FirstRow = 1.6f; // metres

    public static MeshBuilder Stand(bool fine)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(9);
        for (int i = 0; i < Rows; i++)
            mesh.Box(-Half, 0, -i * RowDepth - RowDepth, Half, FirstRow + i * RowRise, -i * RowDepth, Surface.Concrete, Tint.Of(0, 0,
                0.5f));
        for (int i = 0; i < Rows; i++)
        {
            float y = FirstRow + i * RowRise, z = -i * RowDepth - 0.55f;
            mesh.Box(-5.9f, y, z - 0.18f, 5.9f, y + 0.38f, z - 0.12f, Surface.Wall, i % 4 == 3 ? Tint.White : blue);
            // Skipped rows draw no numbers either, so the coarse crowd differs from the fine one
            // from row 2 on.
            if (!fine && i % 2 == 1) continue;
            foreach (int side in Sides)
                if (dice.Next(9) > 0) SeatPeople(mesh, new(side * 3 + 0.2f * dice.NextSingle(), y - 0.05f, z), dice.Next(4));
        }
        CoverStand(mesh);
        mesh.Box(-Half, 0.3f, 0.02f, Half, 1.3f, 0.10f, Surface.Wall); // boards with names, towards the track
        for (int i = 0; i < 3; i++)
            mesh.Picture(new(-4 + i * 4, 0.82f, 0.11f), new(1.95f, 0, 0), new(0, 0.38f, 0), Surface.Name, (i * 3 + 1) % 8, 1, 8);
        return mesh;
    }

    static void CoverStand(MeshBuilder mesh)
    {
        foreach (float x in (ReadOnlySpan<float>)[-Half, Half])
        {
            mesh.Beam(x, 0, -10, x, 10.4f, -10, 0.16f, Surface.Wall);
            mesh.Beam(x, 10.4f, -10.2f, x, 11.6f, 1.5f, 0.13f, Surface.Wall);
            mesh.Beam(x, 7, -10, x, 11, -4, 0.09f, Surface.Wall);
        }
        mesh.Box(-Half, 10.5f, -10.5f, Half, 10.6f, -10.3f, Surface.Wall);
        mesh.Quad(new(-Half, 11.75f, 1.8f), new(Half, 11.75f, 1.8f), new(Half, 10.5f, -10.6f), new(-Half, 10.5f, -10.6f), Surface.Sheet,
            Tint.Grey(1.6f));
        // The opposite order of corners makes this face look down; it hangs 5 cm under the sheet
        // to keep out of its plane.
        mesh.Quad(new(Half, 11.7f, 1.8f), new(-Half, 11.7f, 1.8f), new(-Half, 10.45f, -10.6f), new(Half, 10.45f, -10.6f), Surface.Wall,
            Tint.Grey(0.9f, 0.6f)); // from below
    }

    /// <summary>A row of people, six metres wide: one card with one of four pictures.</summary>
    static void SeatPeople(MeshBuilder mesh, Vector3 at, int picture)
    {
        const float half = 3, height = 1.32f; // metres
        // The picture must be 0 to 3. It takes a quarter of the sheet's height, less 0.004 at both
        // ends to keep its neighbours from bleeding in: picture 2 runs from 0.504 to 0.746.
        float top = picture / 4f + 0.004f, bottom = picture / 4f + 0.246f;
        uint shaded = Tint.Grey(1, 0.8f); // by the row in front
        // The four corners must be added with nothing between them, because the triangles count on
        // from first. The normals point up, not out of the card, so it is lit like level ground.
        uint first = mesh.Add(at + new Vector3(-half, 0, 0), Vector3.UnitY, new(0, bottom), Surface.Crowd, shaded);
        mesh.Add(at + new Vector3(half, 0, 0), Vector3.UnitY, new(1, bottom), Surface.Crowd, shaded);
        mesh.Add(at + new Vector3(half, height, 0), Vector3.UnitY, new(1, top), Surface.Crowd);
        mesh.Add(at + new Vector3(-half, height, 0), Vector3.UnitY, new(0, top), Surface.Crowd);
        mesh.Triangle(first, first + 1, first + 2);
        mesh.Triangle(first, first + 2, first + 3);
    }

    // ---- the pits: two garages, a glazed floor above, a terrace on top

    const float Back = -10, Ceiling = 3.6f, UpperFloor = 4.3f, UpperCeiling = 7.3f, Terrace = 7.7f; // metres
    /// <summary>
    /// Three walls of 0.3 m and two garages share the 12 m: (12 - 0.3) / 2 = 5.85. The walls then
    /// start at -6, -0.15 and 5.7, and the last ends flush with the piece at 6.
    /// </summary>
    const float Garage = 5.85f; // metres from one to the next

    public static MeshBuilder Pits(bool fine)
    {
        var mesh = new MeshBuilder();
        AddSlabs(mesh);
        AddGarageWalls(mesh);
        AddBack(mesh);
        mesh.Quad(new(-Half, 0.02f, 0), new(Half, 0.02f, 0), new(Half, 0.02f, -9.7f), new(-Half, 0.02f, -9.7f), Surface.Concrete,
            Tint.Of(0, 0.2f, 0.5f));
        AddGlazing(mesh);
        mesh.Box(-Half, 8.65f, 2.1f, Half, 8.7f, 2.15f, Surface.Steel); // the terrace's rail
        for (int i = 0; i < 2; i++)
        {
            mesh.Picture(new(-3 + i * 5.9f, 3.95f, 0.82f), new(2.4f, 0, 0), new(0, 0.30f, 0), Surface.Name, i * 4 + 2, 1, 8);
            mesh.Box(-5.5f + i * Garage, 3.45f, -5, -0.3f + i * Garage, 3.55f, -4.8f, Surface.LampGlow);
        }
        // The coarse mesh keeps the terrace's rail but goes without its posts, the people and the
        // garage furniture.
        if (!fine) return mesh;
        FillTerrace(mesh);
        for (int i = 0; i < 2; i++) FurnishGarage(mesh, i * Garage, i == 0 ? red : Tint.Of(0.1f, 0.3f, 0.6f));
        return mesh;
    }

    static void AddSlabs(MeshBuilder mesh)
    {
        mesh.Box(-Half, Ceiling, -9.7f, Half, UpperFloor, 0.8f, Surface.Wall);
        mesh.Box(-Half, UpperCeiling, Back - 0.1f, Half, Terrace, 2.2f, Surface.Wall);
        mesh.Box(-Half, 0, Back, Half, UpperCeiling, -9.7f, Surface.Wall, Tint.Of(0.22f, 0.24f, 0.28f, 0.5f));
        // The garages' dark ceiling lies 2 cm below the slab, with its corners in the order that
        // makes it face down.
        mesh.Quad(new(-Half, 3.58f, -9.7f), new(Half, 3.58f, -9.7f), new(Half, 3.58f, 0.7f), new(-Half, 3.58f, 0.7f), Surface.Wall,
            Tint.Grey(0.3f, 0.3f));
    }

    /// <summary>What drivers see from the far side of the track: light walls, windows above, and a gate to each garage.</summary>
    static void AddBack(MeshBuilder mesh)
    {
        // Layers step outwards: the wall ends at z = -10.08, frames and blue band at -10.12, panes
        // and gates at -10.14. An addition needs a depth of its own, or it would flicker against
        // what it covers.
        const float wall = Back - 0.08f, front = wall - 0.04f; // metres; the back looks towards -z
        uint frame = Tint.Of(0.12f, 0.13f, 0.15f);
        mesh.Box(-Half, 0, wall, Half, UpperCeiling, Back, Surface.Wall);
        foreach (float x in (ReadOnlySpan<float>)[-Half - 0.03f, Half]) // inside the next piece's wall, if there is one
            mesh.Box(x, 0, wall, x + 0.03f, UpperCeiling, -0.05f, Surface.Wall);
        mesh.Box(-Half, Ceiling + 0.1f, front, Half, UpperFloor - 0.1f, wall, Surface.Wall, blue);
        for (int i = 0; i < 4; i++)
        {
            // Windows start at -5.6, -2.6, 0.4 and 3.4, so the step of 3 m runs on into the next
            // piece.
            float x = -Half + 0.4f + i * 3;
            mesh.Box(x - 0.06f, 4.94f, front, x + 2.26f, 6.66f, wall, Surface.Wall, frame);
            mesh.Box(x, 5, front - 0.02f, x + 2.2f, 6.6f, front, Surface.Window, Tint.Grey(1, 0.7f));
        }
        for (int i = 0; i < 2; i++)
        {
            float x = -4.6f + i * Garage;
            mesh.Box(x - 0.1f, 0, front, x + 3.5f, 3, wall, Surface.Wall, frame);
            mesh.Box(x, 0, front - 0.02f, x + 3.4f, 2.9f, front, Surface.Sheet, Tint.Grey(1.3f));
        }
    }

    static void AddGarageWalls(MeshBuilder mesh)
    {
        for (int i = 0; i < 3; i++)
        {
            float x = -Half + i * Garage;
            mesh.Box(x, 0, -9.8f, x + 0.3f, Ceiling, -0.05f, Surface.Wall, Tint.Grey(0.4f, 0.45f));
            mesh.Box(x - 0.02f, 0, -0.05f, x + 0.32f, Ceiling, 0.1f, Surface.Wall);
        }
    }

    static void AddGlazing(MeshBuilder mesh)
    {
        mesh.Box(-Half, UpperFloor, -0.4f, Half, UpperCeiling, -0.35f, Surface.Window, Tint.Grey(1, 0.7f));
        // Nine bars hold eight panes: the outer two stand on the piece's edges, where half of
        // their 8 cm reaches into the neighbouring piece.
        for (int i = 0; i <= 8; i++)
            mesh.Box(-Half + i * 1.5f - 0.04f, UpperFloor, -0.36f, -Half + i * 1.5f + 0.04f, UpperCeiling, -0.28f, Surface.Wall,
                Tint.Of(0.12f, 0.13f, 0.15f));
    }

    static void FillTerrace(MeshBuilder mesh)
    {
        var dice = new Random(2);
        for (int i = 0; i < 9; i++)
        {
            mesh.Beam(-Half + i * 1.5f, Terrace, 2.1f, -Half + i * 1.5f, 8.7f, 2.1f, 0.02f, Surface.Steel);
            if (i % 4 == 0) SeatPeople(mesh, new(-3 + i * 0.75f, 7.6f, 1.5f), dice.Next(4));
        }
    }

    /// <summary>A bench at the back wall and a stack of tyres.</summary>
    static void FurnishGarage(MeshBuilder mesh, float x, uint colour)
    {
        // The coordinates are those of the left garage and x shifts them: 5.85 puts the second
        // bench at 0.55 to 4.85.
        mesh.Box(-5.3f + x, 0, -9.4f, -1f + x, 1, -8.8f, Surface.Wall, colour);
        for (int i = 0; i < 4; i++)
            mesh.Tube(new(-5.2f + x, 0.33f + i * 0.24f, -3), new(-5.2f + x, 0.55f + i * 0.24f, -3), 0.33f, Surface.Rubber, 12);
    }

    // ---- along the track

    /// <summary>Start lights over the track; the road runs along z.</summary>
    public static MeshBuilder Gantry()
    {
        var mesh = new MeshBuilder();
        foreach (int side in Sides) mesh.Truss(new(side * 7, 0, 0), new(side * 7, 6.6f, 0), 0.35f, 6, Surface.Wall, bar: 0.06f);
        mesh.Truss(new(-7.4f, 6.9f, 0), new(7.4f, 6.9f, 0), 0.42f, 12, Surface.Wall, bar: 0.06f);
        mesh.Box(-4.2f, 6.1f, -0.62f, 4.2f, 7.7f, -0.5f, Surface.Wall, Tint.Of(0.05f, 0.06f, 0.07f));
        // The board is read from the side of -z, where x grows to the left; the negative right
        // vector turns both face and text that way.
        mesh.Picture(new(0, 7.0f, -0.64f), new(-1.5f, 0, 0), new(0, 0.7f, 0), Surface.Board, 7, 2, 4);
        for (int i = 0; i < 5; i++)
            foreach (int side in Sides)
            {
                // Lamps stand 2 to 3.68 m from the middle, clear of the picture's edge at 1.5 and
                // within the board's at 4.2.
                float x = side * (2 + i * 0.42f);
                mesh.Tube(new(x, 7.1f, -0.60f), new(x, 7.1f, -0.66f), 0.15f, Surface.TailGlow, 12);
            }
        for (int i = 0; i < 2; i++)
            mesh.Picture(new(-5.9f + i * 11.8f, 6.9f, -0.5f), new(-1.1f, 0, 0), new(0, 0.5f, 0), Surface.Board, 6, 2, 4);
        return mesh;
    }

    /// <summary>A tyre wall, 3 m long, painted red and white.</summary>
    public static MeshBuilder Tyres()
    {
        var mesh = new MeshBuilder();
        // A tyre is 0.24 m thick and the next sits 0.25 higher, which leaves a line between them.
        // Upright must stay on the left of the product, since that matrix acts first; otherwise
        // the shift would be turned as well.
        for (int stack = 0; stack < 5; stack++)
            for (int i = 0; i < 4; i++)
                mesh.Lathe([new(0, 0.2f), new(0.02f, 0.29f), new(0.12f, 0.31f), new(0.22f, 0.29f), new(0.24f, 0.2f)], 9, Surface.Wall,
                    Upright * Matrix4x4.CreateTranslation(-1.2f + stack * 0.6f, i * 0.25f, 0), tint: stack % 2 == 0 ? red : Tint.White);
        return mesh;
    }
}
