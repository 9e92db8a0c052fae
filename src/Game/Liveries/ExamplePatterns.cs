/*
 * Paints small pictures with Skia and puts two kinds of them into the scene. Each picture is
 * painted by a callback that the private Draw runs at once on a new surface, and comes back as an
 * image. The six square tiles are painted once, when the class is first used, and are then shared,
 * while the methods for flags, letters, tubes and plates paint anew on each call. ToTexture turns
 * an image into the kind of texture that Hang and Hoist need for their meshes.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Garage;
using Kestrava.Game.Social;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>Patterns that repeat on paint, and pictures of plates and flags.</summary>
static class ExamplePatterns
{
    /// <summary>
    /// The tiles repeat without a seam only because their steps of 32 and 64 divide this number.
    /// Several loops have their counts written out, such as 8 cells of 32, so they must change
    /// along with it.
    /// </summary>
    const int Pixels = 256;

    public static readonly SKImage
        Carbon = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFF14161C));
            for (int y = 0; y < 8; y++)
                for (int x = 0; x < 8; x++)
                {
                    // Gives a twill: two cells across, then two upright, moved one cell to the
                    // left in each row. In row 0 the cells 0 and 1 lie across, in row 1 the cells
                    // 0 and 3. The weave repeats after four cells, so eight fit the tile.
                    bool isAcross = (x + y) / 2 % 2 == 0;
                    var (from, to) = isAcross ? (new SKPoint(x * 32, 0), new SKPoint(x * 32 + 32, 0)) : (new SKPoint(0, y * 32), new SKPoint(0, y * 32 + 32));
                    // Gradient points are in canvas pixels, not relative to the cell, so every
                    // cell needs a shader of its own.
                    using var shade = SKShader.CreateLinearGradient(from, to, [new(0xFF0C0D11), new(0xFF3B404C), new(0xFF0C0D11)], SKShaderTileMode.Clamp);
                    paint.Shader = shade;
                    canvas.DrawRect(x * 32 + 1, y * 32 + 1, 30, 30, paint);
                }
            paint.Shader = null;
        }),
        Camouflage = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFF5E6B4A));
            // The fixed seed gives the same picture in every run. The numbers are drawn in
            // sequence, so one more call to Next changes all the blobs after it.
            var random = new Random(5);
            foreach (uint color in (uint[])[0xFF343D2C, 0xFFA39A72, 0xFF1F261D])
                for (int i = 0; i < 7; i++)
                {
                    paint.Color = new(color);
                    float x = random.Next(Pixels), y = random.Next(Pixels);
                    for (int blob = 0; blob < 5; blob++)
                    {
                        float dx = random.Next(-34, 34), dy = random.Next(-16, 16), r = random.Next(12, 28);
                        // Nine copies, a whole tile apart, bring back at the opposite edge what
                        // sticks out at one. An oval from 220 to 280 leaves 24 pixels outside, and
                        // its copy from -36 to 24 fills them in on the left.
                        foreach (int across in (ReadOnlySpan<int>)[-Pixels, 0, Pixels])
                            foreach (int up in (ReadOnlySpan<int>)[-Pixels, 0, Pixels]) canvas.DrawOval(x + dx + across, y + dy + up, r * 1.5f, r, paint);
                    }
                }
        }),
        Waves = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFF0B5563));
            (paint.Style, paint.StrokeWidth) = (SKPaintStyle.Stroke, 12);
            // Rows 0 and 8 are the same line at the upper and the lower edge, half of it visible
            // at each. Both numbers are even, so the colours match there.
            for (int row = -1; row < 9; row++)
            {
                paint.Color = new(row % 2 == 0 ? 0xFF1AA6A6 : 0xFFE9F3EA);
                using var wave = new SKPathBuilder();
                wave.MoveTo(-64, row * 32);
                // Each curve of 64 pixels is one full swing, so the line enters the tile at the
                // height at which it leaves. It starts and ends outside, where its cut ends stay
                // hidden.
                for (int x = -64; x < 320; x += 64) wave.CubicTo(x + 21, row * 32 - 26, x + 43, row * 32 + 26, x + 64, row * 32);
                canvas.DrawPath(wave.Detach(), paint);
            }
        }),
        Stripes = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFFB01322));
            (paint.Color, paint.StrokeWidth, paint.Style) = (new(0xFFF3EDDF), 18, SKPaintStyle.Stroke);
            // The lines rise at 45 degrees, 296 pixels both ways, so a step that fits the width
            // fits the height too. They start 20 pixels below the tile and end as far above it, to
            // keep their ends out of sight.
            for (int x = -Pixels; x < 2 * Pixels; x += 64) canvas.DrawLine(x, Pixels + 20, x + Pixels + 40, -20, paint);
        }),
        Dots = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFF1B2A6B));
            paint.Color = new(0xFFF3EDDF);
            // Eight rows of four, every other row moved by 32. Dot 5 is in column 1 of row 1, at
            // 112, 48. Centres stay 16 pixels from the edges, so a radius above 16 would be cut
            // off.
            for (int i = 0; i < 32; i++) canvas.DrawCircle(i % 4 * 64 + (i / 4 % 2 == 0 ? 16 : 48), i / 4 * 32 + 16, 10, paint);
        }),
        Checks = Draw((canvas, paint) =>
        {
            canvas.Clear(new(0xFFF1F1EC));
            paint.Color = new(0xFF14161C);
            // The remainder of i / 8 gives the column and the quotient a row 64 high. This loop
            // fills upper halves, the next one lower halves. For i = 9 the sum is 10, which puts a
            // square at 32, 64.
            for (int i = 0; i < 32; i++)
                if ((i + i / 8) % 2 == 0) canvas.DrawRect(i % 8 * 32, i / 8 * 64, 32, 32, paint);
            for (int i = 0; i < 32; i++)
                if ((i + i / 8) % 2 == 1) canvas.DrawRect(i % 8 * 32, i / 8 * 64 + 32, 32, 32, paint);
        });

    static SKImage Draw(Action<SKCanvas, SKPaint> draw, int width = Pixels, int height = Pixels)
    {
        using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var paint = new SKPaint { IsAntialias = true };
        // The one paint serves the whole callback, so style, shader and filter last until they are
        // changed. What the callback leaves unpainted stays transparent.
        draw(surface.Canvas, paint);
        return surface.Snapshot();
    }

    public static Texture ToTexture(this SKImage picture)
    {
        // Only the bitmap is released here. The image stays usable, which the shared tiles depend
        // on.
        using var pixels = SKBitmap.FromImage(picture);
        return Texture.FromBitmap(pixels);
    }

    /// <summary>Three stripes, upright or lying, or a cross.</summary>
    public static SKImage Flag(bool isUpright, params uint[] colors) => Draw((canvas, paint) =>
    {
        for (int i = 0; i < colors.Length; i++)
        {
            paint.Color = new(colors[i]);
            float part = 1f / colors.Length;
            // The extra pixel lies under the next stripe and hides the soft seam where edges fall
            // between pixels, as with three lying stripes of 42.67. The last one's is cut off by
            // the picture's edge.
            if (isUpright) canvas.DrawRect(i * part * 192, 0, part * 192 + 1, 128, paint);
            else canvas.DrawRect(0, i * part * 128, 192, part * 128 + 1, paint);
        }
    }, 192, 128);

    public static SKImage Letters(string text) => Draw((canvas, paint) =>
    {
        using var face = new SKFont(SKTypeface.FromFamilyName("Nimbus Sans", SKFontStyle.Bold), 84);
        paint.Color = new(0xFFF5F7FA);
        // The baseline is fixed and nothing is measured, so a text wider than 128 pixels is cut
        // off on both sides.
        canvas.DrawText(text, 64, 94, SKTextAlign.Center, face, paint);
    }, 128, 128);

    /// <summary>A lit tube in the dark.</summary>
    public static SKImage Tube(uint color) => Draw((canvas, paint) =>
    {
        using var soft = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 16);
        (paint.Color, paint.MaskFilter) = (new(color), soft);
        canvas.DrawRoundRect(34, 56, 188, 26, 13, 13, paint);
        // The blur is for the glow only; the tube and its white core need sharp edges. All three
        // share the middle line at 69, half the height.
        paint.MaskFilter = null;
        canvas.DrawRoundRect(34, 60, 188, 18, 9, 9, paint);
        paint.Color = SKColors.White.WithAlpha(225);
        canvas.DrawRoundRect(40, 65, 176, 8, 4, 4, paint);
    }, 256, 138);

    public static SKImage Cross(uint ground, uint cross) => Draw((canvas, paint) =>
    {
        canvas.Clear(new(ground));
        paint.Color = new(cross);
        canvas.DrawRect(56, 0, 24, 128, paint);
        canvas.DrawRect(0, 52, 192, 24, paint);
    }, 192, 128);

    /// <summary>A licence plate of 52 by 11 centimetres.</summary>
    public static SKImage Plate(string text, string country, uint band = 0xFF1C56C8, uint ground = 0xFFF2F3EE, uint ink = 0xFF14161C, string font = "Nimbus Sans Narrow") =>
        Draw((canvas, paint) =>
        {
            canvas.Clear(new(ground));
            paint.Color = new(band);
            if (country.Length > 0) canvas.DrawRect(0, 0, 88, 216, paint);
            paint.Color = new(ink);
            (paint.Style, paint.StrokeWidth) = (SKPaintStyle.Stroke, 7);
            // Drawn after the band, so that the rim covers its edge. The stroke reaches 3.5 pixels
            // to either side of its line, and the inset of 5 keeps it inside the picture.
            canvas.DrawRoundRect(5, 5, 1014, 206, 20, 20, paint);
            paint.Style = SKPaintStyle.Fill;
            using var face = new SKFont(SKTypeface.FromFamilyName(font, SKFontStyle.Bold), 172);
            face.MeasureText(text, out var box);
            // Centres the visible ink instead of the text's advance. With a band, the middle of
            // the free part is (88 + 1024) / 2 = 556. Capitals from -120 to 0 have their middle at
            // -60, which puts the baseline at 168. A long text is not shrunk.
            canvas.DrawText(text, (country.Length > 0 ? 556 : 512) - box.MidX, 108 - box.MidY, SKTextAlign.Left, face, paint);
            using var small = new SKFont(SKTypeface.FromFamilyName("Nimbus Sans", SKFontStyle.Bold), 58);
            paint.Color = SKColors.White;
            small.MeasureText(country, out var name);
            canvas.DrawText(country, 45 - name.MidX, 176, SKTextAlign.Left, small, paint);
            paint.Color = new(0xFFFFD34E);
            for (int i = 0; i < 12 && country.Length > 0; i++)
            {
                // Goes clockwise from the top, as y points down: dot 0 is at 45, 39 and dot 3 at
                // 72, 66.
                var (sin, cos) = MathF.SinCos(i * MathF.Tau / 12);
                canvas.DrawCircle(45 + 27 * sin, 66 - 27 * cos, 4.5f, paint);
            }
        }, 1024, 216);

    /// <summary>A picture that stands in the scene, seen from one side.</summary>
    public static void Hang(Texture picture, Vector2 half, Matrix4x4 place)
    {
        // Takes -1 or 1 for each side, so the picture is twice as large as half says. U falls as x
        // grows: the picture's left edge is at positive x.
        Vertex Corner(float x, float y) => new()
        {
            Position = new(x * half.X, y * half.Y, 0), Normal = Vector3.UnitZ, Uv = new((1 - x) / 2, (1 + y) / 2), Tint = uint.MaxValue, Surface = (int)Surface.Painted,
        };
        var mesh = new Mesh { Name = "picture", Vertices = [Corner(-1, -1), Corner(-1, 1), Corner(1, 1), Corner(1, -1)], Indices = [0, 2, 1, 0, 3, 2], SubMeshes = [new("", 0, 6)] };
        var material = new Material(Shader.Lit);
        material.SetTexture("_BaseMap", picture);
        material.SetFloat("_Smoothness", 0.6f);
        var hung = new Engine.Objects.SceneObject("Picture");
        // Scale in the matrix is dropped; only half sets the size.
        Matrix4x4.Decompose(place, out _, out var turn, out var at);
        hung.Transform.SetPose(at, turn);
        hung.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (mesh, [material]));
    }

    /// <summary>A cloth of 34 by 23 centimetres on a pole, blown backwards.</summary>
    public static void Hoist(Texture picture, Vector3 foot)
    {
        const int Steps = 12;
        const float Pole = 0.42f, Length = 0.34f, Height = 0.23f;
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        for (int i = 0; i <= Steps; i++)
        {
            // The swing grows with the distance from the pole, so the cloth stays attached at 0
            // and moves most at its free end.
            float along = i / (float)Steps, wave = MathF.Sin(along * 7) * 0.028f * along, slope = MathF.Cos(along * 7) * 0.5f * along;
            foreach (float up in (ReadOnlySpan<float>)[0, 1])
                vertices.Add(new()
                {
                    Position = new(wave, Pole - Height * (1 - up) - along * along * 0.03f, -along * Length), Normal = Vector3.Normalize(new(-1, 0, slope)),
                    Uv = new(along, up), Tint = uint.MaxValue, Surface = (int)Surface.Cloth,
                });
            // The last pair of vertices only closes the strip before it; another strip would point
            // past the end of the list.
            if (i == Steps) break;
            uint at = (uint)i * 2;
            // Even numbers are the lower edge, odd ones the upper. The second six repeat both
            // triangles in reverse order, so that the cloth shows from behind too. The last strip
            // starts at 22 and ends with vertex 25.
            indices.AddRange([at, at + 1, at + 3, at, at + 3, at + 2, at, at + 3, at + 1, at, at + 2, at + 3]);
        }
        var cloth = new Mesh { Name = "cloth", Vertices = [.. vertices], Indices = [.. indices], SubMeshes = [new("", 0, indices.Count)] };
        var material = new Material(Shader.Lit);
        material.SetTexture("_BaseMap", picture);
        var flag = new Engine.Objects.SceneObject("Flag");
        flag.Transform.Position = foot;
        flag.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (cloth, [material]));
        var pole = new Engine.Objects.SceneObject("Pole", flag);
        // Half the pole's height and half its thickness, relative to the flag's foot.
        pole.Transform.LocalPosition = new(0, Pole / 2, 0.004f);
        pole.Add<MeshRenderer>().Mesh = Solids.Box(new(0.008f, Pole, 0.008f), Surface.Steel);
    }
}
