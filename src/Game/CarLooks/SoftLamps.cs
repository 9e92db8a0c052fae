using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Studio lamps around a car: a broad soft one overhead, which outlines its roof and shoulders, and one along each side.
/// They are only visible as reflections in the paint.
/// </summary>
public static class SoftLamps
{
    const int Cells = 16; // of a lamp, on each side
    const float Length = 20; // metres

    public static SceneObject Build()
    {
        var lamps = new SceneObject("Soft lamps");
        lamps.Add<ReflectionProbe>();
        Hang(lamps, new(0, 5.5f, 0), roll: 180, width: 4.5f, strength: 0.9f);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) Hang(lamps, new(side * 9, 3.7f, 0), roll: side * 90, width: 3.5f, strength: 0.6f);
        return lamps;
    }

    /// <summary>Fades out towards the edge, which a flat bonnet would otherwise reflect like a painted stripe.</summary>
    static void Hang(SceneObject lamps, Vector3 at, float roll, float width, float strength)
    {
        var mesh = Solids.Terrain(1, Cells, static (_, _) => 0, Surface.HeadGlow);
        foreach (ref var vertex in mesh.Vertices.AsSpan())
            vertex.Tint = Vertex.Pack(new(new Vector3(strength * Fade(vertex.Position.X) * Fade(vertex.Position.Z)), 1));
        var lamp = new SceneObject("Soft lamp", lamps);
        lamp.Transform.SetLocalPose(at, Maths.Euler(0, 0, roll));
        lamp.Transform.LocalScale = new(width, 1, Length);
        lamp.Add<MeshRenderer>(looks => (looks.Mesh, looks.OnlyMirrored, looks.CastsShadows) = (mesh, true, false));

        static float Fade(float part) => 0.5f + 0.5f * MathF.Cos(part * MathF.Tau);
    }
}
