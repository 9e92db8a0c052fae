using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// What a photographer hangs round a car: a broad soft lamp overhead, which draws its roof and shoulders, and a narrow one along each side.
/// They are seen in the paint, not in the picture.
/// </summary>
public static class SoftLamps
{
    const int Strips = 13;
    const float StripWidth = MathF.PI / Strips, Length = 16; // metres

    public static SceneObject Build()
    {
        var lamps = new SceneObject("Soft lamps");
        lamps.Add<ReflectionProbe>();
        for (int i = 0; i < Strips; i++)
        {
            float middle = (i - Strips / 2) * StripWidth;
            Hang(lamps, new(middle, 5.5f, 0), new(StripWidth, 0.05f, Length), x => 0.8f * MathF.Cos(middle + x)); // bright in the middle, gone at the rim
        }
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) Hang(lamps, new(side * 9, 3.7f, 0), new(0.1f, 1.4f, Length), static _ => 0.4f);
        return lamps;
    }

    /// <param name="strengthAt">by the metres to the right of its middle: glass shows every step</param>
    static void Hang(SceneObject lamps, Vector3 at, Vector3 size, Func<float, float> strengthAt)
    {
        var mesh = Solids.Box(size, Surface.HeadGlow);
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(new Vector3(strengthAt(vertex.Position.X)), 1));
        var lamp = new SceneObject("Soft lamp", lamps);
        lamp.Transform.LocalPosition = at;
        lamp.Add<MeshRenderer>(looks => (looks.Mesh, looks.OnlyMirrored, looks.CastsShadows) = (mesh, true, false));
    }
}
