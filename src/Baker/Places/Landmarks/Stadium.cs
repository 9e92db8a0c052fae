using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>Twelve metres of a stadium: a covered stand that looks inwards, and the walls and pillars that the street sees.</summary>
static class Stadium
{
    public const float Piece = 12, Corner = 8.5f; // metres: of a stand, and what one across a corner takes of either side

    const float Half = Piece / 2, Back = -11, Foot = -2, Top = 9.4f;

    static readonly uint blue = Tint.Of(0.05f, 0.20f, 0.55f);

    public static MeshBuilder Build(bool fine)
    {
        var mesh = RaceTrack.Stand(fine);
        mesh.Box(-Half, Foot, Back, Half, 0, 0, Surface.Concrete, Tint.Of(0, 0.2f, 0.5f));
        mesh.Box(-Half, 0, Back, Half, 3.4f, Back + 0.5f, Surface.Concrete, Tint.Of(0, 0.2f, 0.5f));
        mesh.Box(-Half, 3.4f, Back + 0.2f, Half, 6.6f, Back + 0.5f, Surface.Window, Tint.Grey(1, 0.8f));
        mesh.Box(-Half, 6.6f, Back - 0.1f, Half, Top, Back + 0.5f, Surface.Enamel, blue);
        mesh.Box(-Half, 6.5f, Back - 0.15f, Half, 6.7f, Back + 0.5f, Surface.Wall);
        mesh.Box(-Half, Top, Back - 0.15f, Half, Top + 0.25f, Back + 0.5f, Surface.Wall);
        for (int i = 0; i < 4; i++)
        {
            float x = -Half + 1.5f + i * 3;
            mesh.Box(x - 0.25f, Foot, Back - 0.7f, x + 0.25f, 11, Back + 0.1f, Surface.Wall);
            if (fine) mesh.Box(x + 0.6f, 0, Back - 0.05f, x + 2.4f, 2.5f, Back + 0.1f, Surface.Enamel, Colours.Night); // gates
        }
        return mesh;
    }
}
