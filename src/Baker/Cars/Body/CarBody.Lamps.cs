using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

// Lamps: a dark housing with lines of light, round eyes and square cells in it, under a clear cover. The lines in front also shine by day; everything else
// has a bright copy just above it, which is shown while the light is on.
sealed partial class CarBody
{
    const float Hair = 0.0008f;

    /// <summary>Metres by which distant lamps stand out of the skin; coarse levels of detail would otherwise cover them.</summary>
    float Proud => Level == 1 ? 0.004f : 0.02f;

    /// <summary>The glass of a tail lamp that is off. If it were brighter, it would look lit in the sun.</summary>
    internal static readonly uint DarkRed = Tint.Of(0.12f, 0.01f, 0.06f);

    void CutLamp(Light lamp)
    {
        bool rear = lamp.Sheet == Sheet.Rear;
        string name = lamp.Part != "" ? lamp.Part : rear ? PartName.RearLamps : PartName.FrontLamps;
        var edge = Region(lamp.Sheet, new Outline(Outline.Points(lamp.Shape)).Soft(lamp.Round));
        var open = lamp.Behind ? new Skin() : skin.Cut(edge);
        var lit = new LampGlows(parts, name, lamp, Level);
        if (Level > 0 && lamp.Behind)
        {
            DrawLines(lamp, name, lit, 0.004f);
            DrawEyesOnTop(lamp, name, lit);
            return;
        }
        if (Level == 2)
        {
            // far away a lamp is a bright patch
            if (open.IsEmpty) return;
            open.To(Part(name), rear ? Surface.Indicator : Surface.HeadGlow, 0, rear ? DarkRed : Tint.Grey(0.12f));
            lit.Add(0.22f, Hair * 8, (mesh, surface, tint, lift) => open.To(mesh, surface, lift, tint));
            return;
        }
        float deep = Level == 0 ? lamp.Depth : 0.004f;
        BuildHousing(open, edge, name, rear, deep);
        DrawLines(lamp, name, lit, deep);
        if (Level == 0) DrawEyesAndCells(lamp, name, lit, deep);
        else DrawEyesOnTop(lamp, name, lit);
    }

    /// <summary>From afar round eyes and cells are small plates on the lamp, or on the closed grille before it.</summary>
    void DrawEyesOnTop(Light lamp, string name, LampGlows lit)
    {
        bool rear = lamp.Sheet == Sheet.Rear;
        foreach (var (at, size) in Sized(lamp.Eyes).Concat(Sized(lamp.Cells)))
        {
            var half = size.Length == 1 ? new Vector2(size[0] * 0.75f) : new Vector2(size[0], size[1]) / 2;
            Vector2[] line = [at with { X = at.X - half.X }, at with { X = at.X + half.X }];
            void Plate(MeshBuilder mesh, Surface surface, uint tint, float lift) =>
                mesh.Strip(On(lamp.Sheet), line, new(half.Y, -0.01f, Proud + lift, surface, tint));
            Plate(Part(name), rear ? Surface.Indicator : Surface.Lens, rear ? DarkRed : Tint.White, 0);
            lit.Add(rear ? 0.5f : 0.28f, Hair * 4, Plate);
        }
    }

    static uint LensTint(bool rear) => rear ? Tint.Of(0.85f, 0.10f, 0.08f) : Tint.Grey(0.55f);

    void BuildHousing(Skin open, Skin.Distance edge, string name, bool rear, float deep)
    {
        uint lens = LensTint(rear);
        if (Level == 0 && !open.IsEmpty)
        {
            var seal = open;
            open = open.Cut((p, n) => edge(p, n) + 0.005f);
            seal.To(Part(name), Surface.Gap, -0.003f);
            open.To(Part(name), Surface.Cover, -0.001f);
            open.Thin().Walls(i => -open.Normals[i] * deep).To(Part(name), Surface.Lens, 0, lens);
            open.Lift((_, _) => -deep);
        }
        open.To(Part(name), Surface.Lens, 0, lens);
    }

    void DrawLines(Light lamp, string name, LampGlows lit, float deep)
    {
        const float SeenFromAfar = 0.02f; // metres on both sides of a line
        var on = On(lamp.Sheet);
        float front = Level == 0 ? -deep * 0.35f : Proud, step = Level == 0 ? 0.05f : 0.15f;
        float half = Level == 2 ? MathF.Max(lamp.Half, SeenFromAfar) : lamp.Half;
        void Line(Vector2[] points, bool closed)
        {
            Part(name).Strip(on, points, new(half, -deep, front, lit.ByDay, lit.DayTint), step, closed);
            lit.Add(0.8f, Hair, (mesh, surface, tint, lift) =>
                mesh.Strip(on, points, new(half, front - 0.002f, front + lift, surface, tint), step, closed), line: true);
        }
        if (lamp.Ring > 0) Line(RightHalf(new Outline(Outline.Points(lamp.Shape)).Inset(lamp.Ring).Soft(lamp.Round).Corners), closed: true);
        foreach (string line in lamp.Lines.Split(';', StringSplitOptions.RemoveEmptyEntries)) Line(Outline.Points(line), closed: false);
    }

    void DrawEyesAndCells(Light lamp, string name, LampGlows lit, float deep)
    {
        bool rear = lamp.Sheet == Sheet.Rear;
        var mesh = Part(name);
        foreach (var (at, size) in Sized(lamp.Eyes))
        {
            var spot = On(lamp.Sheet, at);
            // a negative depth: the lamp stands out of the body
            if (deep < 0) mesh.Tube(spot.Position, spot.Above(-deep * 0.45f), size[0] * 0.6f, Surface.Plastic, 12, size[0] * 0.95f);
            spot = spot with { Position = spot.Above(-deep * 0.45f) };
            mesh.Cup(spot, size[0]);
            mesh.Dome(spot, size[0], rear ? Surface.Indicator : Surface.Lens, rear ? DarkRed : Tint.Grey(0.9f));
            lit.Add(rear ? 0.5f : 0.30f, Hair, (glow, surface, tint, lift) =>
                glow.Dome(spot with { Position = spot.Above(lift) }, size[0], surface, tint));
        }
        foreach (var (at, size) in Sized(lamp.Cells))
        {
            Cell(rear ? Surface.Lens : Surface.Chrome, rear ? LensTint(true) : Tint.Grey(0.6f), at, size);
            CellLight(mesh, rear ? Surface.Indicator : Surface.Lens, rear ? DarkRed : Tint.Grey(0.9f), at, size, 0);
            lit.Add(rear ? 0.8f : 0.45f, Hair, (glow, surface, tint, lift) => CellLight(glow, surface, tint, at, size, lift));
        }
        foreach (var (at, size) in Sized(lamp.Amber))
        {
            Cell(Surface.Lens, LensTint(rear), at, size);
            CellLight(mesh, Surface.Indicator, Tint.Of(0.42f, 0.30f, 0.3f), at, size, 0);
            CellLight(parts.Glow(name, CarLightRole.RightSignal), Surface.SignalGlow, Tint.White, at, size, Hair);
        }

        // the cells follow the skin round the corner of the car
        const float frame = 0.004f;
        void Plate(MeshBuilder into, Vector2 at, float[] size, float grown, float front, Surface surface, uint tint)
        {
            var half = new Vector2(size[0] / 2 + grown, 0);
            into.Strip(On(lamp.Sheet), [at - half, at + half], new(size[1] / 2 + grown, -deep * 0.85f, front, surface, tint), 0.03f, caps: true);
        }
        void Cell(Surface surface, uint tint, Vector2 at, float[] size) => Plate(mesh, at, size, frame, -deep * 0.25f, surface, tint);
        void CellLight(MeshBuilder into, Surface surface, uint tint, Vector2 at, float[] size, float lift) =>
            Plate(into, at, size, -frame, lift - deep * 0.18f, surface, tint);
    }
}

/// <summary>Draws the bright copies of a lamp, one for each light that it serves.</summary>
sealed class LampGlows(PartMeshes parts, string part, Light lamp, int level)
{
    public delegate void Draw(MeshBuilder mesh, Surface surface, uint tint, float lift);

    readonly bool rear = lamp.Sheet == Sheet.Rear, hasLines = (level < 2 || lamp.Behind) && (lamp.Lines != "" || lamp.Ring > 0),
        hasEyes = lamp.Eyes != "" || lamp.Cells != "", hasAmber = level == 0 && lamp.Amber != ""; // from afar some of it is left out

    /// <summary>What the lines look like while no light is on.</summary>
    public Surface ByDay => rear ? Surface.Indicator : Surface.HeadGlow;
    public uint DayTint => rear ? CarBody.DarkRed : Tint.Grey(0.7f);

    /// <param name="tone">How bright it is when fully on.</param>
    /// <param name="lift">Metres between one copy and the next.</param>
    /// <param name="draw">Draws the copy.</param>
    /// <param name="line">Whether it is a line. Lines in front are daytime lights, and headlights only in lamps that have nothing else.</param>
    public void Add(float tone, float lift, Draw draw, bool line = false)
    {
        if (rear)
        {
            draw(parts.Glow(part, CarLightRole.Rear), Surface.TailGlow, Tint.Grey(tone * 0.6f), lift);
            draw(parts.Glow(part, CarLightRole.Stop), Surface.TailGlow, Tint.Grey(MathF.Min(1, tone * 1.25f)), lift * 2);
        }
        else if (!line || !hasEyes)
        {
            draw(parts.Glow(part, CarLightRole.Head), Surface.HeadGlow, Tint.Grey(tone), lift);
        }
        // without an amber light of its own, the lamp turns its lines amber, or else its cells; fog lamps don't
        if (!hasAmber && lamp.Part == "" && line == hasLines)
            draw(parts.Glow(part, CarLightRole.RightSignal), Surface.SignalGlow, Tint.White, lift * 3);
    }
}
