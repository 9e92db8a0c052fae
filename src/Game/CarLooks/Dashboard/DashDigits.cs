/*
 * Draws a short number or text as textured rectangles in a single mesh. Created builds the mesh
 * and must run before either Write, which fills the character buffer and calls Lay. Lay then
 * rewrites the corners in place, while the triangles stay as they are.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>Up to three glowing characters on a dial, centred.</summary>
public sealed class DashDigits : Component
{
    /// <summary>
    /// The order must match the columns of the picture, because Lay turns the index into a texture
    /// coordinate: '7' spans 7/12 to 8/12 of its width.
    /// </summary>
    public const string Signs = "0123456789RN";

    const int Places = 3;
    const float Width = 0.0082f, Height = 0.0123f, Step = 0.0074f; // metres

    /// <summary>
    /// Created once and then shared by all instances.
    /// </summary>
    static Material? glowing;

    readonly char[] signs = new char[Places];
    Mesh mesh = null!;

    protected override void Created()
    {
        mesh = new()
        {
            Name = "digits", Vertices = new Vertex[Places * 4], SubMeshes = [new("", 0, Places * 6)], IsRewritten = true, KeepsTriangles = true,
            Indices = [.. Enumerable.Range(0, Places)
                .SelectMany(static place => (uint[])[0, 1, 2, 0, 2, 3], static (place, corner) => (uint)place * 4 + corner)],
        };
        if (glowing == null)
        {
            glowing = new(Shader.Unlit, "digits");
            glowing.SetFloat("_Additive", 1);
            glowing.SetColor("_BaseColor", new(0.8f, 0.86f, 0.92f, 1));
            glowing.SetTexture("_BaseMap", CarContent.Picture("dash/digits"));
        }
        var looks = Object.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials, looks.CastsShadows) = (mesh, [glowing], false));
        Object.Add<LevelsOfDetail>(all => all.Levels = [new(DriversDials.Near, looks)]);
        Write(0);
    }

    public void Write(int number)
    {
        // Keeps the number within three digits: -5 shows 0, and 1200 shows 999.
        number = Math.Clamp(number, 0, 999);
        int count = number > 99 ? 3 : number > 9 ? 2 : 1;
        // Fills from the last digit back: 47 puts '7' in place 1, then '4' in place 0.
        for (int place = count - 1; place >= 0; place--, number /= 10) signs[place] = (char)('0' + number % 10);
        Lay(count);
    }

    public void Write(string text)
    {
        int count = Math.Min(text.Length, Places);
        text.AsSpan(0, count).CopyTo(signs);
        Lay(count);
    }

    void Lay(int count)
    {
        for (int place = 0; place < Places; place++)
        {
            // Places beyond the count may still hold characters of a longer text, so they are
            // ignored. A character missing from Signs leaves a gap.
            int sign = place < count ? Signs.IndexOf(signs[place]) : -1;
            // Centres the row on x = 0: two characters sit at -0.0037 and 0.0037.
            float middle = (place - (count - 1) / 2f) * Step, half = sign < 0 ? 0 : 0.5f; // unused characters have no size
            for (int corner = 0; corner < 4; corner++)
            {
                // Corners run bottom left, top left, top right, bottom right, as the indices in
                // Created expect.
                bool isRight = corner > 1, isTop = corner is 1 or 2;
                mesh.Vertices[place * 4 + corner] = new()
                {
                    Position = new(middle + (isRight ? half : -half) * Width, (isTop ? half : -half) * Height, 0), Normal = -Vector3.UnitZ,
                    Uv = new((sign + (isRight ? 1 : 0)) / (float)Signs.Length, isTop ? 1 : 0), Tint = uint.MaxValue, Surface = (int)Surface.Gap,
                };
            }
        }
        mesh.MeasureBounds();
        mesh.Touch();
    }
}
