/*
 * Follows a point of the livery texture to the body of the car. The constructor notes the index
 * range of one material, and Find searches its triangles by texture coordinates and carries the
 * position over into the world.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.Liveries;

/// <summary>Finds places of the livery on the car.</summary>
public sealed class PaintedSkin(Mesh mesh, Matrix4x4 place, string material)
{
    readonly (int First, int End) skin = PartOf(mesh, material);

    static (int, int) PartOf(Mesh mesh, string material)
    {
        var part = mesh.SubMeshes.First(part => part.Name == material);
        return (part.FirstIndex, part.End);
    }

    /// <summary>Where a place of the livery, in metres, lies in the world. In a gap of the body, the nearest skin goes on.</summary>
    public Vector3 Find(Vector2 metres)
    {
        // Metres count from the corner where Uv is 0, not from the middle as decal positions do.
        var at = metres / PaintSheets.Side;
        float nearest = float.MaxValue;
        var found = Vector3.Zero;
        for (int i = skin.First; i < skin.End; i += 3)
        {
            ref readonly var a = ref mesh.Vertices[mesh.Indices[i]];
            ref readonly var b = ref mesh.Vertices[mesh.Indices[i + 1]];
            ref readonly var c = ref mesh.Vertices[mesh.Indices[i + 2]];
            Vector2 ab = b.Uv - a.Uv, ac = c.Uv - a.Uv, ap = at - a.Uv;
            float area = ab.X * ac.Y - ab.Y * ac.X;
            if (MathF.Abs(area) < 1e-10f) continue;
            // The shares of b and c in the point; a has the rest. Inside the triangle none of the
            // three is negative.
            float toB = (ap.X * ac.Y - ap.Y * ac.X) / area, toC = (ab.X * ap.Y - ab.Y * ap.X) / area;
            float outside = MathF.Max(0, -MathF.Min(MathF.Min(toB, toC), 1 - toB - toC));
            // A lowest share of -0.2 is 0.2 outside. Times the longer edge this estimates a
            // distance, so that large and small triangles can be compared.
            float away = outside * MathF.Max(ab.Length(), ac.Length());
            if (away >= nearest) continue;
            nearest = away;
            // The shares are not clamped, so beside a triangle its plane is continued.
            found = a.Position + (b.Position - a.Position) * toB + (c.Position - a.Position) * toC;
            if (away == 0) break;
        }
        return Vector3.Transform(found, place);
    }
}
