using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Catalogues;

namespace Kestrava.Baker.Cars.Body;

/// <summary>The makers' marks, the names of the models, and letters that belong to a face.</summary>
static class Badges
{
    public static void Add(CarDesign design, CarBody body, PartMeshes parts)
    {
        AddMark(design, body, parts.Whole(design.BadgeFront < design.BumperFront ? PartName.FrontBumper : PartName.Body), Sheet.Front,
            design.BadgeFront);
        AddMark(design, body, parts.Whole(PartName.Boot), Sheet.Rear, design.BadgeRear);
        foreach (var text in design.Drawings.OfType<Letters>())
        {
            string part = text.Sheet == Sheet.Front ? PartName.FrontBumper : PartName.Boot;
            parts.Whole(part).Write(Reading(body, text.Sheet), text.Text, Outline.Points(text.Shape)[0], text.Height, text.Wide,
                new(text.Height * text.Bold, -0.001f, text.Raised, text.Surface, Tint.Grey(text.Tone)));
        }
        if (design.Bed) return;
        // the model's name, low on the right of the lid
        var place = new Vector2(design.Width * 0.27f, design.NameRear > 0 ? design.NameRear : design.BumperRear + 0.035f);
        parts.Whole(PartName.Boot).Write(Reading(body, Sheet.Rear), design.Model, place, 0.026f, 1.5f,
            new(0.0026f, -0.001f, 0.003f, Surface.Chrome));
    }

    /// <summary>Mirrors the front sheet for writing: seen from ahead, the left side of a car is on the right.</summary>
    static Func<Vector2, Spot> Reading(CarBody body, Sheet sheet) => at =>
        body.On(sheet, sheet == Sheet.Front ? at with { X = -at.X } : at);

    /// <summary>The maker's logo: flat, and raised from the skin.</summary>
    static void AddMark(CarDesign design, CarBody body, MeshBuilder mesh, Sheet sheet, float height)
    {
        if (height <= 0) return;
        var at = body.On(sheet, new(0, height));
        var frame = (at with { Normal = Vector3.Normalize(at.Normal with { X = 0 }) }).Frame(0.002f);
        Spot On(Vector2 point) => new(Vector3.Transform(new(-point.X, point.Y, 0), frame), Vector3.TransformNormal(Vector3.UnitZ, frame));
        foreach (string line in MakerLogos.Lines[design.Maker].Split(';'))
            mesh.Strip(On, Outline.Points(line), new(0.0045f, -0.004f, 0.007f, Surface.Chrome), 0.1f, caps: true);
    }
}
