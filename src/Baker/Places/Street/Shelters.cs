/*
 * Builds the meshes of a kiosk and a bus stop from boxes, flat pictures and a few other shapes, in
 * metres with the ground at y = 0. Each public method fills a MeshBuilder of its own and returns
 * it, so the two can be called in any order. Both keep their open side towards +z, and their
 * pictures stand about a centimetre or two clear of the surface behind, or the two would flicker.
 */
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>A kiosk with fruit and papers, and a bus stop.</summary>
static class Shelters
{
    static readonly uint green = Tint.Of(0.13f, 0.27f, 0.24f), cream = Tint.Of(0.96f, 0.90f, 0.76f);
    static readonly uint[] fruit = [Tint.Of(0.9f, 0.45f, 0.05f), Tint.Of(0.7f, 0.08f, 0.05f), Tint.Of(0.5f, 0.65f, 0.1f)];

    public static MeshBuilder Kiosk()
    {
        const float half = 1.4f, counter = 1.05f, eaves = 2.5f; // metres
        var mesh = new MeshBuilder();
        mesh.Box(-half, 0, -1, half, counter, 1, Surface.Wall, green);
        // Each post is 0.12 wide, so the steps are the base's 2.8 by 2 less 0.12: x runs from -1.4
        // to -1.28, then from 1.28 to 1.4.
        for (int i = 0; i < 2; i++) // four posts
            for (int j = 0; j < 2; j++)
                mesh.Box(-half + i * 2.68f, 1, -1 + j * 1.88f, -1.28f + i * 2.68f, eaves, -0.88f + j * 1.88f, Surface.Wall, green);
        mesh.Box(-half, counter, -1, half, eaves, -0.7f, Surface.Wall, cream);
        mesh.Box(-1.6f, 1.03f, 0.9f, 1.6f, 1.10f, 1.35f, Surface.Wall, StreetFurniture.Wood);
        mesh.Prism([new(-1.75f, eaves), new(1.75f, eaves), new(1.2f, 3.0f), new(-1.2f, 3.0f)], -1.35f, 1.35f, Surface.Painted,
            Tint.Of(0.45f, 0.2f, 0.14f));
        mesh.Picture(new(0, 2.36f, 1.02f), new(1.3f, 0, 0), new(0, 0.2f, 0), Surface.Name, 6, 1, 8);

        // The seventh paper repeats the first picture, since i % 6 keeps to cells 0 to 5.
        for (int i = 0; i < 7; i++) // papers hang at the back, fruit lies on the counter
            mesh.Picture(new(-1.15f + i * 0.38f, 1.95f, -0.68f), new(0.16f, 0, 0), new(0, 0.23f, 0), Surface.Poster, i % 6, 4, 2);
        // i / 3 gives three fruits of each colour; a tenth would index past the end of the array.
        for (int i = 0; i < 9; i++)
            mesh.RoundBox(new(-1.2f + i * 0.3f, 1.2f, 1.08f), new(0.10f, 0.08f, 0.08f), 0.07f, Surface.Wall, null, 1, fruit[i / 3]);
        foreach (int side in Sides)
        {
            mesh.Box(side * 1.38f - 0.02f, 1, -0.9f, side * 1.38f + 0.02f, eaves, 0.56f, Surface.Wall, cream);
            // The width axis flips with the side, so that width cross up points away from the
            // kiosk on both.
            mesh.Picture(new(side * 1.41f, 1.4f, 0), new(0, 0, -side * 0.5f), new(0, 0.9f, 0), Surface.Poster, side > 0 ? 0 : 4, 4, 2);
        }
        mesh.Box(-1.2f, 2.42f, 0.2f, 1.2f, 2.46f, 0.5f, Surface.LampGlow);
        return mesh;
    }

    public static MeshBuilder BusStop()
    {
        const float roof = 2.4f, poster = 1.97f, sign = 2.7f; // metres: its height, and how far to the side these two stand
        var mesh = new MeshBuilder();
        for (int i = 0; i < 3; i++) mesh.Box(-2 + i * 1.96f, 0, -0.8f, -1.92f + i * 1.96f, roof, -0.72f, Surface.Gap);
        mesh.Box(-2.1f, roof, -0.95f, 2.1f, 2.48f, 0.75f, Surface.Gap);
        mesh.Box(-1.9f, 2.38f, -0.2f, 1.9f, roof, -0.1f, Surface.LampGlow);
        mesh.Box(-1.92f, 0.25f, -0.775f, 1.92f, 2.2f, -0.765f, Surface.Glass);

        mesh.Box(-1.7f, 0.44f, -0.6f, 0.9f, 0.49f, -0.2f, Surface.Wall, StreetFurniture.Wood); // the bench and its legs
        for (int i = 0; i < 2; i++) mesh.Box(-1.4f + i * 2, 0, -0.5f, -1.34f + i * 2, 0.44f, -0.3f, Surface.Gap);

        mesh.Box(1.92f, 0.2f, -0.8f, 2.02f, 2.25f, 0.55f, Surface.Gap);
        // The panel spans x = 1.92 to 2.02, so 0.06 from its middle puts each poster 0.01 outside
        // a face.
        foreach (int side in Sides)
            mesh.Picture(new(poster + side * 0.06f, 1.25f, -0.12f), new(0, 0, -side * 0.58f), new(0, 0.95f, 0), Surface.Poster,
                side > 0 ? 1 : 2, 4, 2);
        mesh.Tube(new(sign, 0, 0.4f), new(sign, 2.9f, 0.4f), 0.035f, Surface.Steel, 7);
        foreach (int side in Sides)
            mesh.Picture(new(sign + 0.01f * side, 2.65f, 0.4f), new(0, 0, -side * 0.26f), new(0, 0.26f, 0), Surface.Sign, 12, 4, 4);
        return mesh;
    }
}
