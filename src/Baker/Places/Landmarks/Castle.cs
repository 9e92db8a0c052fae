using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>Broken walls between four round towers, on a hill.</summary>
static class Castle
{
    const float Foot = -12; // metres; it reaches into the slope
    const int Keep = 1; // the tower that is wider and higher than the rest

    static readonly Vector3[] corners = [new(-16, 0, 10), new(18, 0, 6), new(6, 0, -20), new(-14, 0, -14)];
    static readonly uint stone = Tint.Of(1.0f, 0.95f, 0.86f);

    public static MeshBuilder Build(bool fine)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(12);
        for (int i = 0; i < corners.Length; i++)
        {
            AddWall(mesh, dice, corners[i], corners[(i + 1) % corners.Length], hasGate: i == 0, fine);
            AddTower(mesh, dice, i, fine);
        }
        return mesh;
    }

    /// <summary>Blocks whose height wanders, as if the wall had crumbled; the high ones still carry battlements.</summary>
    static void AddWall(MeshBuilder mesh, Random dice, Vector3 from, Vector3 to, bool hasGate, bool fine)
    {
        const float block = 1.4f, thick = 0.7f; // metres
        int each = fine ? 1 : 3; // from afar one block stands for three
        var along = Vector3.Normalize(to - from);
        int blocks = (int)(Vector3.Distance(from, to) / block / each);
        float height = 7;
        for (int i = 0; i < blocks; i++)
        {
            height = Math.Clamp(height + (dice.NextSingle() - 0.52f) * 2.6f * each, 1.5f, 8.5f);
            if (hasGate && i == blocks / 2) continue;
            var pose = Matrix4x4.CreateRotationY(MathF.Atan2(-along.Z, along.X))
                * Matrix4x4.CreateTranslation(Vector3.Lerp(from, to, (i + 0.5f) / blocks));
            mesh.Box(-0.72f * each, Foot, -thick, 0.72f * each, height, thick, Surface.Stone, stone, pose);
            if (fine && i % 2 == 0 && height > 5)
                mesh.Box(-0.45f, height, -thick, 0.45f, height + 0.9f, -0.2f, Surface.Stone, stone, pose);
        }
    }

    /// <summary>A hollow ring, broken off lower on one side.</summary>
    static void AddTower(MeshBuilder mesh, Random dice, int number, bool fine)
    {
        int around = fine ? 22 : 9;
        bool isKeep = number == Keep;
        float radius = isKeep ? 4.6f : 3.2f, outer = radius * 0.94f, inner = radius * 0.72f; // metres; it narrows a little
        float height = isKeep ? 19 : 10 + number, broken = isKeep ? 3.5f : 6;
        for (int i = 0; i < around; i++)
        {
            float a = i * MathF.Tau / around, b = (i + 1) * MathF.Tau / around;
            float top = height - broken * MathF.Max(0, MathF.Sin(a + number)) - dice.NextSingle() * 1.1f;
            Vector3 outerA = At(a, outer, top), outerB = At(b, outer, top), innerA = At(a, inner, top), innerB = At(b, inner, top);
            mesh.Quad(At(b, radius, Foot), At(a, radius, Foot), outerA, outerB, Surface.Stone, stone);
            mesh.Quad(At(a, inner, 0), At(b, inner, 0), innerB, innerA, Surface.Stone, Tint.Grey(0.7f, 0.6f));
            mesh.Quad(outerA, innerA, innerB, outerB, Surface.Stone, stone);
            Vector3 lowInner = At(a, inner, top - 2), lowOuter = At(a, outer, top - 2); // the step to its neighbour, from both sides
            mesh.Quad(outerA, innerA, lowInner, lowOuter, Surface.Stone, stone);
            mesh.Quad(innerA, outerA, lowOuter, lowInner, Surface.Stone, stone);
        }

        Vector3 At(float angle, float away, float y) =>
            corners[number] + new Vector3(MathF.Cos(angle) * away, y, MathF.Sin(angle) * away);
    }
}
