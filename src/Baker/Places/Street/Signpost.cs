using System.Globalization;
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.Surfaces;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Street;

/// <summary>A board on two posts that says where the roads ahead lead: arrow, place, kilometres. Motorways have a blue frame.</summary>
static class Signpost
{
    public const float Half = 1.8f; // metres: of the board's width
    const float Foot = 2.1f, Frame = 0.07f; // metres: where the board begins, and what it has around it
    public const float PostAside = Half * 0.7f;
    const float LineHeight = 0.35f, NameWidth = 2.5f, DigitWidth = LineHeight * Signs.DigitWidth / Signs.NameHeight; // metres

    public static MeshBuilder Build(Direction[] lines, bool isMotorway)
    {
        float top = Foot + lines.Length * LineHeight;
        uint frame = isMotorway ? Tint.Of(0.03f, 0.10f, 0.42f) : Tint.Grey(0.05f);
        var mesh = new MeshBuilder();
        foreach (int side in Sides) mesh.Tube(new(side * PostAside, 0, 0.05f), new(side * PostAside, Foot, 0.05f), 0.045f, Surface.Steel, 7);
        mesh.Box(-Half - Frame, Foot - Frame, 0, Half + Frame, top + Frame, 0.1f, Surface.Enamel, frame);
        mesh.Box(-Half - Frame, Foot - Frame, -0.005f, Half + Frame, top + Frame, 0, Surface.Steel, Tint.Grey(0.2f)); // the back, which oncoming drivers see
        foreach (float rail in (ReadOnlySpan<float>)[0.2f, 0.8f])
            mesh.Beam(new(-Half, float.Lerp(Foot, top, rail), -0.02f), new(Half, float.Lerp(Foot, top, rail), -0.02f), 0.025f, Surface.Steel, Tint.Grey(0.5f));
        mesh.Box(-Half, Foot, 0.09f, Half, top, 0.104f, Surface.Enamel);
        for (int i = 0; i < lines.Length; i++) AddLine(mesh, lines[i], top - (i + 0.5f) * LineHeight);
        return mesh;
    }

    static void AddLine(MeshBuilder mesh, Direction line, float middle)
    {
        AddArrow(mesh, new(-Half + 0.22f, middle, 0), line.Turn);
        Write(mesh, new(-Half + 0.42f + NameWidth / 2, middle), NameWidth, Signs.NameAt(line.Place), Signs.NameWidth);
        string number = line.Kilometres.ToString(CultureInfo.InvariantCulture);
        for (int i = 0; i < number.Length; i++)
            Write(mesh, new(Half - 0.1f - (number.Length - i - 0.5f) * DigitWidth, middle), DigitWidth, Signs.DigitAt(number[i] - '0'), Signs.DigitWidth);
    }

    /// <summary>Puts a piece of the picture with all words on the board.</summary>
    static void Write(MeshBuilder mesh, Vector2 at, float width, Vector2 corner, int pixels)
    {
        uint first = (uint)mesh.Vertices.Count;
        foreach (var (across, up) in ((int, int)[])[(-1, -1), (1, -1), (1, 1), (-1, 1)])
        {
            var pixel = corner + new Vector2(across > 0 ? pixels : 0, up > 0 ? 0 : Signs.NameHeight);
            mesh.Add(new(at.X + across * width / 2, at.Y + up * LineHeight * 0.47f, 0.108f), Vector3.UnitZ, pixel / GrainTexture.Size, Surface.Board);
        }
        mesh.Fan(first);
    }

    /// <summary>It points up, and turns to the right by eighths of a circle.</summary>
    static void AddArrow(MeshBuilder mesh, Vector3 at, int turn)
    {
        var pose = Matrix4x4.CreateRotationZ(-turn * MathF.PI / 4) * Matrix4x4.CreateTranslation(at);
        mesh.Prism([new(-0.022f, -0.13f), new(0.022f, -0.13f), new(0.022f, 0.03f), new(-0.022f, 0.03f)], 0.1f, 0.109f, Surface.Rubber, pose: pose);
        mesh.Prism([new(-0.085f, 0.02f), new(0.085f, 0.02f), new(0, 0.14f)], 0.1f, 0.109f, Surface.Rubber, pose: pose);
    }
}
