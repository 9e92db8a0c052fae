/*
 * Builds a suspension bridge for each link whose road is marked for one. Build walks the link in
 * bays of 9 m counted from its start, makes a Piece for each bay and level of detail, and gives it
 * to LayDeck and then to HangCables or AddPillar; lamps and towers follow in passes of their own.
 * The point nearest the fairway centres towers and cables, and edge, the outer side of the walks,
 * places nearly everything across the road. Carries repeats the same grid of bays, so the two must
 * change together.
 */
using System.Numerics;
using Kestrava.Baker.Places;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.World.Meshes;

/// <summary>The big bridge over the mouth of the bay: a truss, two towers, two cables with hangers, and lights to see from the town.</summary>
public sealed class HarbourBridge(Island island, Chunks chunks, Stock stock)
{
    public const float Front = Walk - 0.1f; // metres from the asphalt to where its railings stop cars
    const float HalfSpan = 190, SideSpan = 165, TowerHeight = 62, Walk = 1.9f; // metres; the towers stand on the deck
    const float Bay = 9;                                                       // between two hangers
    const int BaysToLamp = 4;

    static readonly uint paint = Tint.Of(0.62f, 0.16f, 0.10f);

    /// <summary>Whether the bridge carries the road here. Its deck consists of whole bays, so it reaches a little way on to the land.</summary>
    public static bool Carries(Ribbon road, float s)
    {
        // Rounds down to the start of a bay, as Build steps: if the bridge begins at 20 m, the
        // whole bay from 18 to 27 m counts.
        float from = MathF.Floor(s / Bay) * Bay;
        return road.SpanAt(from) == Span.Bridge || road.SpanAt(from + Bay) == Span.Bridge;
    }

    public void Build()
    {
        // Each link gets its own middle and its own pair of towers, so a bridge has to lie within
        // one link.
        foreach (var link in island.Roads.Links.Where(l => l.Road.Bridge)) Build(new Ribbon(link));
    }

    void Build(Ribbon road)
    {
        float length = road.Link.Length, middle = 0, edge = road.Link.Road.HalfWidth + Walk;
        float FromFairway(float s) => Vector2.Distance(road[s].OnPlan, Plan.Fairway);
        // Samples every 4 m, so the middle need not fall on the edge of a bay.
        for (float s = 0; s < length; s += 4)
            if (FromFairway(s) < FromFairway(middle)) middle = s;

        for (float s = 0; s < length - 4; s += Bay)
        {
            float end = MathF.Min(s + Bay, length);
            // A bay with one end on land is still built whole and gets a sloping walk there; with
            // both ends on land it is skipped.
            bool begins = road.SpanAt(s) != Span.Bridge, ends = road.SpanAt(end) != Span.Bridge;
            if (begins && ends) continue;
            if (begins) EndWalk(road[s], -1, edge);
            if (ends) EndWalk(road[end], 1, edge);
            foreach (var detail in Chunk.Details)
            {
                var piece = new Piece(road[s], road[end], chunks.At(road[s].OnPlan), detail);
                LayDeck(piece, edge);
                // Cables end 355 m from the middle. Beyond that, a pillar stands at the start of
                // each bay that reaches a new multiple of 45 m, such as 36 to 45 or 81 to 90:
                // every fifth bay.
                if (MathF.Abs(s - middle) < HalfSpan + SideSpan) HangCables(piece, edge, s - middle, end - middle);
                else if ((int)(s / 45) != (int)(end / 45)) AddPillar(piece, edge);
            }
        }
        // Lamps come at 18, 54, 90 m and on, and change sides because i / 4 gives 0, 1, 2. They
        // are placed once, not for each level of detail.
        for (int i = 2; i * Bay < length - 4; i += BaysToLamp)
            if (road.SpanAt(i * Bay) == Span.Bridge) StandLamp(road[i * Bay], i / BaysToLamp % 2 == 0 ? 1 : -1, edge - 0.45f);
        foreach (float tower in (ReadOnlySpan<float>)[middle - HalfSpan, middle + HalfSpan])
            foreach (var detail in Chunk.Details) AddTower(road[tower], edge, detail);
    }

    void StandLamp(Slice at, int side, float away)
    {
        var foot = at.At(side * away, 0.16f);
        stock.Stand("lamp", new(foot.X, foot.Z), foot.Y, new Vector2(at.Right.X, at.Right.Z) * -side);
    }

    /// <summary>On land the walks slope down to the verge.</summary>
    void EndWalk(Slice end, int way, float edge)
    {
        const float length = 1.5f, drop = 0.4f; // metres
        var foot = end with { Middle = end.Middle + end.Along * (way * length) - Vector3.UnitY * drop, S = end.S + way * length };
        // The piece must run the same way as the road, so the foot comes first where the bridge
        // begins and last where it ends.
        var piece = way > 0 ? new Piece(end, foot, chunks.At(end.OnPlan), Detail.Near) : new(foot, end, chunks.At(end.OnPlan), Detail.Near);
        foreach (int side in Piece.Sides)
            piece.Sweep(side, Surface.Concrete, Tint.Of(0, 0.2f, 0.6f), new(edge - Walk, 0.16f), new(edge, 0.16f));
    }

    static void LayDeck(Piece piece, float edge)
    {
        bool fine = piece.Detail == Detail.Near;
        foreach (int side in Piece.Sides)
        {
            if (fine) piece.Sweep(side, Surface.Kerb, Tint.White, new(edge - Walk, -0.05f), new(edge - Walk, 0.16f));
            piece.Sweep(side, Surface.Concrete, Tint.Of(0, 0.2f, 0.6f), new(edge - Walk, 0.16f), new(edge, 0.16f));
            piece.Sweep(side, Surface.Wall, paint, new(edge + 0.15f, 0.2f), new(edge + 0.15f, -0.5f));
            piece.Sweep(side, Surface.Wall, paint, new(edge + 0.15f, -2.3f), new(edge + 0.15f, -2.7f));
            if (fine) AddRailing(piece, side, edge);
        }
        // Only the start of a bay gets a cross beam, because its end is the start of the next; the
        // railing posts keep the same rule.
        if (fine) piece.Mesh.Beam(piece.A.At(-edge, -2.5f), piece.A.At(edge, -2.5f), 0.15f, Surface.Wall, paint);
        piece.Strip(Surface.Wall, new(edge, -0.5f), new(-edge, -0.5f), Tint.Grey(0.4f, 0.6f));
    }

    static void AddRailing(Piece piece, int side, float edge)
    {
        foreach (float y in (ReadOnlySpan<float>)[0.55f, 0.9f, 1.25f])
            piece.Sweep(side, Surface.Wall, paint, new(edge - 0.04f, y), new(edge - 0.04f, y + 0.07f), new(edge + 0.04f, y + 0.07f),
                new(edge + 0.04f, y));
        // Slants from the upper girder at the start of the bay to the lower one at its end, which
        // makes the truss.
        piece.Mesh.Beam(piece.A.At(side * edge, -0.4f), piece.B.At(side * edge, -2.5f), 0.12f, Surface.Wall, paint);
        piece.Mesh.Beam(piece.A.At(side * edge, -2.5f), piece.A.At(side * edge, 1.3f), 0.08f, Surface.Wall, paint);
    }

    /// <summary>The height of the cable over the deck: low in the middle, up to the towers, then down to the deck.</summary>
    static float CableHeight(float fromMiddle)
    {
        float away = MathF.Abs(fromMiddle);
        // Both curves give 60 m at a tower, so the cable has no jump there. At 95 m from the
        // middle it hangs 3.4 + 56.6 / 4 = 17.55 m up. A bay may end past the cable's end, and the
        // maximum then keeps the base at 0, since a negative one to the power 1.25 is not a
        // number.
        return away < HalfSpan ? 3.4f + (TowerHeight - 5.4f) * away * away / (HalfSpan * HalfSpan)
            : 1.2f + (TowerHeight - 3.2f) * MathF.Pow(MathF.Max(0, 1 - (away - HalfSpan) / SideSpan), 1.25f);
    }

    static void HangCables(Piece piece, float edge, float from, float to)
    {
        float thick = piece.Detail switch { Detail.Near => 0.26f, Detail.Middle => 0.35f, _ => 0.6f };
        foreach (int side in Piece.Sides)
        {
            piece.Mesh.Beam(piece.A.At(side * edge, CableHeight(from)), piece.B.At(side * edge, CableHeight(to)), thick, Surface.Wall,
                paint);
            // one string of lights from shore to shore, larger from afar to stay visible
            float bulb = piece.Detail switch { Detail.Near => 0.13f, Detail.Middle => 0.24f, _ => 0.5f };
            float above = CableHeight(from) + thick;
            piece.Mesh.Beam(piece.A.At(side * edge, above), piece.A.At(side * edge, above + 2 * bulb), bulb, Surface.LampGlow);
            // The main span stays at 3.4 m or higher, so the limit of 3 m only leaves out hangers
            // in about the last 10 m at the outer ends.
            if (piece.Detail == Detail.Far || CableHeight(from) <= 3) continue;
            piece.Mesh.Beam(piece.A.At(side * edge, 0.2f), piece.A.At(side * edge, CableHeight(from)), piece.Detail == Detail.Near ? 0.05f
                : 0.09f, Surface.Wall, paint);
        }
    }

    void AddTower(Slice at, float edge, Detail detail)
    {
        var mesh = chunks.At(at.OnPlan)[detail];
        var turn = Matrix4x4.CreateRotationY(MathF.Atan2(at.Along.X, at.Along.Z));
        foreach (int side in Piece.Sides)
        {
            // At counts heights from the deck, so taking off the deck's own height puts the foot
            // of the leg at -4 m in the world, inside the footing, which spans -8 to 3 m.
            mesh.Beam(at.At(side * (edge + 2.2f), -at.Middle.Y - 4), at.At(side * (edge + 0.3f), TowerHeight), 1.15f, Surface.Wall, paint);
            mesh.Beam(at.At(side * (edge + 0.3f), TowerHeight), at.At(side * (edge + 0.3f), TowerHeight + 1.2f), 0.45f, Surface.TailGlow); // for aircraft
            var foot = at.At(side * (edge + 2), 0) with { Y = 0 };
            mesh.Box(new(-3.6f, -8, -5), new(3.6f, 3, 5), Surface.Kerb, Tint.Grey(0.9f), turn * Matrix4x4.CreateTranslation(foot));
        }
        foreach (float y in (ReadOnlySpan<float>)[-5, 16, 32, 47, TowerHeight - 3])
            mesh.Beam(at.At(-edge - 1, y), at.At(edge + 1, y), y < 0 ? 1.1f : 0.85f, Surface.Wall, paint);
    }

    void AddPillar(Piece piece, float edge)
    {
        // The foot goes 3 m into the ground, but stops at -6 m where the water is deep. With the
        // deck at 8 m and land at 5 m, foot is 2 and height 6, so a deck this low gets no pillar.
        float foot = MathF.Max(island.Land.At(piece.A.OnPlan), -3) - 3, height = piece.A.Middle.Y - foot;
        if (height < 7) return;
        foreach (int side in Piece.Sides)
            piece.Mesh.Beam(piece.A.At(side * edge * 0.6f, -2.6f), piece.A.At(side * edge * 0.6f, -height), 0.9f, Surface.Kerb,
                Tint.Grey(0.9f));
        piece.Mesh.Beam(piece.A.At(-edge, -3.2f), piece.A.At(edge, -3.2f), 0.8f, Surface.Kerb, Tint.Grey(0.9f));
    }
}
