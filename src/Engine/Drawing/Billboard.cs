using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>A flat picture that always faces the camera.</summary>
public sealed class Billboard : Drawable
{
    /// <summary>One metre wide and high, facing backwards: its forward axis points away from the viewer.</summary>
    internal static readonly Mesh Quad = MakeQuad();

    public Vector2 Size = Vector2.One; // metres

    /// <summary>Turns about the vertical axis only, as a signpost does.</summary>
    public bool StaysUpright;

    public Billboard() => CastsShadows = false;

    public override Box Bounds
    {
        get
        {
            var half = new Vector3(Size.Length() / 2) * Transform.Scale;
            return new(Transform.Position - half, Transform.Position + half);
        }
    }

    internal override void Collect(View view)
    {
        var bounds = Bounds;
        if (!view.Sees(bounds)) return;
        var ahead = StaysUpright ? Maths.SafeNormalize((Transform.Position - view.Eye) with { Y = 0 }, Vector3.UnitZ) : view.Forward;
        var up = StaysUpright ? Vector3.UnitY : view.Up;
        var size = Size * new Vector2(Transform.Scale.X, Transform.Scale.Y);
        view.Add(Quad, Materials, new(Facing(Transform.Position, ahead, up, size), Tint), bounds.Center, CastsShadows);
    }

    /// <summary>The matrix that places the quad with its back towards <paramref name="ahead"/>.</summary>
    internal static Matrix4x4 Facing(Vector3 at, Vector3 ahead, Vector3 up, Vector2 size)
    {
        var right = Vector3.Cross(up, ahead) * size.X;
        up *= size.Y;
        return new(right.X, right.Y, right.Z, 0, up.X, up.Y, up.Z, 0, ahead.X, ahead.Y, ahead.Z, 0, at.X, at.Y, at.Z, 1);
    }

    static Mesh MakeQuad()
    {
        Vertex Corner(float x, float y) =>
            new() { Position = new(x - 0.5f, y - 0.5f, 0), Normal = -Vector3.UnitZ, Uv = new(x, y), Tint = uint.MaxValue };
        return new() { Name = "quad", Vertices = [Corner(0, 0), Corner(0, 1), Corner(1, 1), Corner(1, 0)], Indices = [0, 1, 2, 0, 2, 3] };
    }
}
