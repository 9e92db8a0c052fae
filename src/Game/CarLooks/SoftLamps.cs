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
    const float StripWidth = 0.22f, Length = 16; // metres

    public static SceneObject Build()
    {
        var lamps = new SceneObject("Soft lamps");
        lamps.Add<ReflectionProbe>();
        for (int i = 0; i < Strips; i++)
        {
            float x = (i - Strips / 2) * StripWidth; // bright in the middle, soft at the rim
            Hang(lamps, new(x, 5.5f, 0), new(StripWidth, 0.05f, Length), 0.8f * MathF.Cos(x));
        }
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) Hang(lamps, new(side * 9, 3.7f, 0), new(0.1f, 1.4f, Length), 0.4f);
        return lamps;
    }

    static void Hang(SceneObject lamps, Vector3 at, Vector3 size, float strength)
    {
        var mesh = Solids.Box(size, Surface.HeadGlow);
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(strength, strength, strength, 1));
        var lamp = new SceneObject("Soft lamp", lamps);
        lamp.Transform.LocalPosition = at;
        lamp.Add<MeshRenderer>(looks => (looks.Mesh, looks.OnlyMirrored, looks.CastsShadows) = (mesh, true, false));
    }
}
