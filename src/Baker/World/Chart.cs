/*
 * Renders a rectangle of the plan into a bitmap, with north at the top. The constructor fixes the
 * corner and the scale, and Paint then lays ground, rivers, lots, buildings and roads over one
 * another. The ground is worked out pixel by pixel from height, slope and land use; the rest are
 * vector shapes that At carries from plan metres to pixels. The scale also decides on detail:
 * outlines, shadows, junction areas and lane markings appear only above certain pixels a metre.
 */
using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using SkiaSharp;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World;

/// <summary>Draws the island, or a part of it, in the manner of a good paper map.</summary>
public sealed class Chart
{
    readonly Island island;
    readonly Vector2 corner;  // south-west, in plan metres
    readonly float scale;     // pixels a metre
    readonly LandUse use;
    public readonly SKBitmap Bitmap;
    readonly SKCanvas canvas;

    /// <summary>
    /// The height is cut to whole pixels: 1000 m by 505 m at a width of 300 gives 151 rows, not
    /// 151.5. At measures from the bottom edge, so the strip lost is in the north.
    /// </summary>
    public Chart(Island island, Vector2 corner, Vector2 size, int width)
    {
        this.island = island;
        this.corner = corner;
        scale = width / size.X;
        use = island.Use;
        Bitmap = new SKBitmap(width, (int)(size.Y * scale), SKColorType.Bgra8888, SKAlphaType.Opaque);
        canvas = new SKCanvas(Bitmap);
    }

    /// <summary>
    /// Plan Y grows northwards and bitmap Y downwards, hence the flip. PaintGround holds the
    /// inverse of this formula; change both together or the roads slide off the land.
    /// </summary>
    SKPoint At(Vector2 p) => new((p.X - corner.X) * scale, Bitmap.Height - (p.Y - corner.Y) * scale);

    public Chart Paint()
    {
        // Has to come first, since it replaces the whole bitmap. What follows covers what came
        // before.
        PaintGround();
        PaintRivers();
        PaintLots();
        PaintBuildings();
        PaintRoads();
        return this;
    }

    // ---- the ground, pixel by pixel ----

    sealed record Tints(Vector3 Lowland, Vector3 Upland, Vector3 Heights, Vector3 Rock, Vector3 Woods, Vector3 WoodEdge, Vector3 Sand,
        Vector3 Shallows, Vector3 Deep, Vector3 ShoreLine, Vector3 Town, Vector3 Works, Vector3 Apron, Vector3 Pit, Vector3[] Crops)
    {
        public static readonly Tints Print = new(Colour(0xE6ECCB), Colour(0xEFE7C9), Colour(0xE4D6BE), Colour(0xEFEAE2), Colour(0xBBD3A0),
            Colour(0x9DBB86), Colour(0xF5E6B8),
            Colour(0x9CC6E0), Colour(0x5C8FBA), Colour(0x3A6A90), Colour(0xE9DDD2), Colour(0xDDD9DC), Colour(0xDFE2DC), Colour(0xE3D3BE),
            [Colour(0xF1EBC2), Colour(0xE4E9B8), Colour(0xF3E2AE), Colour(0xD9E4B0), Colour(0xEBE6CC), Colour(0xE9DDB0)]);
    }

    static readonly Vector3 Contour = Colour(0xA87F58), Shade = Colour(0x53607A);

    /// <summary>
    /// Channels run from 0 to 255, not to 1: 0xE6ECCB becomes (230, 236, 203).
    /// </summary>
    static Vector3 Colour(int rgb) => new(rgb >> 16 & 255, rgb >> 8 & 255, rgb & 255);

    void PaintGround()
    {
        var pixels = new SKColor[Bitmap.Width * Bitmap.Height];
        // Rows are painted at the same time, each into its own part of the array, so whatever
        // Ground calls must bear being called from several threads.
        Parallel.For(0, Bitmap.Height, y =>
        {
            for (int x = 0; x < Bitmap.Width; x++)
            {
                // Samples the middle of the pixel. The clamp keeps a tint beyond 255 from spoiling
                // the cast to a byte.
                var c = Vector3.Clamp(Ground(corner + V(x + 0.5f, Bitmap.Height - y - 0.5f) / scale), Vector3.Zero, new(255));
                pixels[y * Bitmap.Width + x] = new((byte)c.X, (byte)c.Y, (byte)c.Z);
            }
        });
        Bitmap.Pixels = pixels;
    }

    Vector3 Ground(Vector2 p)
    {
        var land = island.Land;
        float height = land.At(p);
        var slope = land.Slope(p, Math.Max(3, 0.7f / scale));
        float steep = slope.Length();
        float pixel = 1 / scale;
        // Height over steepness estimates how far off the shore is: 2 m up on a slope of 0.1 is 20
        // m, or 5 pixels of 4 m. It is negative at sea, and the floor of 0.02 avoids dividing by
        // zero on flat land.
        float shore = height / Math.Max(steep, 0.02f) / pixel; // pixels inland
        if (shore < -0.5f) return Sea(height, shore);

        var colour = Cover(p, height);
        // Light from the north-west, a little from the west and north so that no slope drowns in shadow.
        float light = (slope.X * 0.85f - slope.Y * 0.85f) / MathF.Sqrt(1 + steep * steep);
        colour = light > 0 ? Vector3.Lerp(colour, new(255, 252, 240), Math.Min(light * 0.55f, 0.5f))
            : Vector3.Lerp(colour, Shade, Math.Min(-light * 0.62f, 0.55f));

        // The 20 m lines fade out on slopes from 0.08 down to 0.02. The 100 m lines do not, and
        // are wider and stronger, as they fall on top of every fifth thin one.
        colour = Vector3.Lerp(colour, Contour, 0.30f * Line(height, 20, steep, pixel, 0.55f) * SmoothStep(0.02f, 0.08f, steep));
        colour = Vector3.Lerp(colour, Contour, 0.55f * Line(height, 100, steep, pixel, 0.9f));
        // The land's half of the shore line: full up to 0.1 pixels inland, then fading. Sea paints
        // the other half, full down to 0.6 pixels out.
        return shore < 0.9f ? Vector3.Lerp(Tints.Print.ShoreLine, colour, Math.Clamp(shore - 0.1f, 0, 1)) : colour;
    }

    // 1 on the line where the height is a whole number of steps.
    static float Line(float height, float step, float steep, float pixel, float width)
    {
        // Metres of height off the nearest line, turned into pixels on the map. Height 101 with
        // step 20 is 1 m off; on a slope of 0.25 that is 4 m, or one pixel of 4 m.
        float away = MathF.Abs(height / step - MathF.Round(height / step)) * step / Math.Max(steep, 0.01f) / pixel;
        // Below half a step the nearest line would be height zero, which the shore line already
        // shows.
        return height < step / 2 ? 0 : Math.Clamp(width + 0.5f - away, 0, 1);
    }

    Vector3 Sea(float height, float shore)
    {
        float depth = -height;
        // Bands of 5 m, the last from 20 m down. At 12 m the band is 0.5, and the mix below is
        // 0.425 + 0.096 = 0.521.
        float band = MathF.Floor(Math.Min(depth, 21) / 5) / 4; // steps, as printed in few colours
        var colour = Vector3.Lerp(Tints.Print.Shallows, Tints.Print.Deep, Math.Min(1, band * 0.85f + depth * 0.008f));
        return shore > -1.6f ? Vector3.Lerp(Tints.Print.ShoreLine, colour, Math.Clamp((-shore - 0.6f), 0, 1)) : colour;
    }

    Vector3 Cover(Vector2 p, float height)
    {
        float pixel = 1 / scale;
        // From here on a later test overrides an earlier one, so the order of the steps is a
        // ranking.
        var colour = height < 120 ? Vector3.Lerp(Tints.Print.Lowland, Tints.Print.Upland, height / 120) : height < 260
            ? Vector3.Lerp(Tints.Print.Upland, Tints.Print.Heights, (height - 120) / 140)
            : Vector3.Lerp(Tints.Print.Heights, Tints.Print.Rock, Math.Min(1, (height - 260) / 130));
        // Hedges widen with the pixel so that they still show on small maps. The factor 0.999
        // keeps a crop of 1 inside the array: 6 colours give index 5.
        if (use.Field(p) is var (crop, hedge))
            colour = hedge < 1.2f + pixel * 0.3f ? Vector3.Lerp(Tints.Print.WoodEdge, colour, 0.35f)
                : Tints.Print.Crops[(int)(crop * Tints.Print.Crops.Length * 0.999f)];
        float wood = use.Wood(p);
        if (wood > 0) colour = wood < 0.02f * Math.Max(1, pixel) ? Tints.Print.WoodEdge : Tints.Print.Woods;
        // Returns at once, so neither town nor sand can cover a park.
        foreach (var park in Plan.Parks) if (Contains(park, p)) return Tints.Print.Woods * 1.03f;
        float built = use.BuiltUp(p);
        if (built > 0.12f && wood <= 0) colour = use.IsIndustry(p) ? Tints.Print.Works : Tints.Print.Town;
        if (Contains(Plan.LevelGround[0].Corners, p)) colour = Tints.Print.Apron;
        if (Contains(Plan.LevelGround[1].Corners, p) && wood <= 0) colour = Tints.Print.Works;
        if (Vector2.Distance(p, Plan.Quarry) < Plan.QuarryRadius) colour = Tints.Print.Pit;
        // Sand is full up to 2.2 m, half at 2.8 m and gone at 3.4 m. Where the signed distance to
        // the docks is above -4, the colour is mixed with itself and stays as it is.
        if (height < 3.4f) colour = Vector3.Lerp(Plan.LevelGround[1].Corners is var docks && SignedDistance(docks, p) > -4 ? colour
            : Tints.Print.Sand, colour, SmoothStep(2.2f, 3.4f, height));
        return colour;
    }

    // ---- things on the ground ----

    SKPath Shape(ReadOnlySpan<Vector2> corners, bool closed = true)
    {
        // Needs at least one corner. Corners are in plan metres, whereas the widths given to Pen
        // are in pixels.
        using var outline = new SKPathBuilder();
        outline.MoveTo(At(corners[0]));
        for (int i = 1; i < corners.Length; i++) outline.LineTo(At(corners[i]));
        if (closed) outline.Close();
        return outline.Detach();
    }

    static SKPaint Fill(uint rgb, byte alpha = 255) => new() { Color = new SKColor(rgb | 0xFF000000).WithAlpha(alpha), IsAntialias = true };

    /// <summary>
    /// SKColor reads the top byte as opacity, so a plain RGB number would be invisible without the
    /// added 0xFF.
    /// </summary>
    static SKPaint Pen(uint rgb, float width, bool round = true) => new()
    {
        Color = new SKColor(rgb | 0xFF000000), IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width,
        StrokeCap = round ? SKStrokeCap.Round : SKStrokeCap.Butt, StrokeJoin = SKStrokeJoin.Round,
    };

    void PaintRivers()
    {
        foreach (var river in island.Rivers.Beds)
            for (int i = 0; i + 1 < river.Points.Length; i++)
            {
                // Each piece takes the width at its first point; the round caps close the joints.
                canvas.DrawLine(At(river.Points[i]), At(river.Points[i + 1]), Pen(0x7FB2CAu, Math.Max(0.9f, river.Widths[i] * scale)));
            }
    }

    void PaintLots()
    {
        foreach (var lot in island.Ground.Lots)
        {
            var (point, _) = Alignment.At(lot.Link.Points, lot.S);
            // The drive goes down before the lot, which hides its inner end; the roads, painted
            // later, hide the outer one.
            canvas.DrawLine(At(point), At(lot.Centre), Pen(0xC9C3B8u, 7 * scale, false));
            canvas.DrawPath(Shape(lot.Corners), Fill(0xDAD5CBu));
            canvas.DrawPath(Shape(lot.Corners), Pen(0xA79F92, Math.Max(0.6f, 0.35f * scale)));
        }
    }

    void PaintBuildings()
    {
        foreach (var building in island.Ground.Buildings)
        {
            uint colour = building.Kind switch { Quarter.Centre => 0xC9A995u, Quarter.Industry => 0xB3AFB6u, Quarter.Resort => 0xD9A58Au,
                _ => 0xCDAE98u };
            // The shadow falls to the south-east, away from the light: 10 m of height shift it by
            // 1.2 m and 1.6 m. It lies under the building, so only the overhang shows.
            if (scale > 0.9f) canvas.DrawPath(Shape(Box(building.Centre + V(0.12f, -0.16f) * building.Height, building.Along,
                building.Length, building.Width)), Fill(0x6A5B50, 90));
            canvas.DrawPath(Shape(building.Corners), Fill(colour));
            if (scale > 0.6f) canvas.DrawPath(Shape(building.Corners), Pen(0x8C705E, 0.7f));
        }
    }

    // ---- roads ----

    readonly record struct Look(uint Fill, uint Edge, float Least, int Rank);

    /// <summary>
    /// The last two numbers are the least width in pixels and the rank; a higher rank is painted
    /// later and so lies on top.
    /// </summary>
    static Look LookOf(RoadClass kind) => kind switch
    {
        RoadClass.Motorway => new(0xEE8355, 0xA94A25, 4.2f, 9),
        RoadClass.Ramp => new(0xF3A77F, 0xA94A25, 2.6f, 8),
        RoadClass.Main or RoadClass.Boulevard or RoadClass.Roundabout => new(0xFBD364, 0xA98432, 4.2f, 7),
        RoadClass.Country => new(0xFDF0AE, 0xA5935C, 3.2f, 5),
        RoadClass.Mountain => new(0xFDF0AE, 0x96774A, 3.2f, 6),
        RoadClass.Street or RoadClass.Dock => new(0xFFFFFF, 0xB2A696, 2.2f, 3),
        RoadClass.Circuit => new(0x5C6068, 0xF6F4EE, 3.4f, 4),
        RoadClass.DragStrip => new(0x8B9099, 0xF6F4EE, 4, 4),
        _ => new(0xEADBB8, 0x9A8058, 1.2f, 1),
    };

    float WidthOf(Link link) => Math.Max(LookOf(link.Road.Class).Least, link.Road.HalfWidth * 2 * scale);

    float EdgeWidth => Math.Clamp(scale * 1.1f, 0.8f, 1.4f);

    void PaintRoads()
    {
        // Sorting is stable, so the second sort, for bridges, keeps this order within its two
        // groups.
        var links = island.Roads.Links.OrderBy(l => LookOf(l.Road.Class).Rank).ToList();
        foreach (var link in links) Stretch(link, Span.Tunnel, path =>
        {
            using var dashes = SKPathEffect.CreateDash([5, 3.5f], 0);
            using var edge = Pen(LookOf(link.Road.Class).Edge, WidthOf(link) + 2 * EdgeWidth, false);
            edge.PathEffect = dashes;
            canvas.DrawPath(path, edge);
            // Covers the middle of the wider dashed stroke, which leaves a dashed line on either
            // side.
            canvas.DrawPath(path, Pen(0xEFE6D0, WidthOf(link), false));
        });
        // Edges of all links go down before any fill. With both in one loop, a road's edge would
        // cut across the roads it meets.
        foreach (var link in links)
            Stretch(link, Span.Ground, path => canvas.DrawPath(path, Pen(LookOf(link.Road.Class).Edge, WidthOf(link) + 2 * EdgeWidth)));
        if (scale > 0.8f) foreach (var junction in island.Junctions) canvas.DrawPath(Shape(junction.Outline),
            Pen(LookOf(Widest(junction)).Edge, 2 * EdgeWidth));
        foreach (var link in links)
            Stretch(link, Span.Ground, path => canvas.DrawPath(path, Pen(LookOf(link.Road.Class).Fill, WidthOf(link))));
        if (scale > 0.8f) foreach (var junction in island.Junctions) canvas.DrawPath(Shape(junction.Outline),
            Fill(LookOf(Widest(junction)).Fill));
        // Here edge and fill are drawn together, so that a bridge cuts through whatever it
        // crosses.
        foreach (var link in links.OrderBy(l => l.Road.PassesOverOrUnder && !l.Road.Bridge ? 0 : 1)) Stretch(link, Span.Bridge, path =>
        {
            canvas.DrawPath(path, Pen(0x4E4438, WidthOf(link) + 2 * EdgeWidth + 1.2f, false));
            canvas.DrawPath(path, Pen(LookOf(link.Road.Class).Fill, WidthOf(link)));
        });
        if (scale > 0.8f) foreach (var link in links) PaintMarkings(link);
    }

    /// <summary>
    /// A ramp counts as 4 instead of its own rank of 8, so main, country and mountain roads outrank
    /// it, but streets do not. Needs at least one mouth.
    /// </summary>
    static RoadClass Widest(JunctionArea junction) =>
        junction.Mouths.MaxBy(m => m.Link.Road.Class == RoadClass.Ramp ? 4 : LookOf(m.Link.Road.Class).Rank)!.Link.Road.Class;

    // Every unbroken stretch of one kind.
    void Stretch(Link link, Span kind, Action<SKPath> draw)
    {
        // Drawn large, a road stops at the junction areas, which are drawn separately.
        var (first, last) = scale > 0.8f
            ? ((int)(link.CutAtStart / link.Spacing), link.Points.Length - (int)(link.CutAtEnd / link.Spacing)) : (0, link.Points.Length);
        for (int i = first; i + 1 < last; i++)
        {
            if (KindOf(link, i) != kind) continue;
            // Here i and end are points. If segments 0 and 1 match and 2 does not, end stops at 2
            // and the path takes points 0 to 2.
            int end = i + 1;
            while (end + 1 < last && KindOf(link, end) == kind) end++;
            using var path = Shape(link.Points.AsSpan(i, end - i + 1), false);
            draw(path);
            // The loop adds one, so the search goes on at the point where this stretch ended.
            i = end - 1;
        }
    }

    /// <summary>
    /// The kind of the segment from point i to the next. One end off the ground is enough, so a
    /// bridge or tunnel reaches to the ground point beside it.
    /// </summary>
    static Span KindOf(Link link, int i) => link.Spans[i] == Span.Ground ? link.Spans[i + 1] : link.Spans[i];

    void PaintMarkings(Link link)
    {
        if (link.Road.Class is RoadClass.Track or RoadClass.Dock || link.Length < 30) return;
        var style = link.Road.Style;
        int lanes = link.Road.Forward + link.Road.Backward;
        foreach (var stretch in OpenRoad(link))
            for (int i = 1; i < lanes; i++)
            {
                // The line between the directions. With one lane back and two forward it is i = 1,
                // half a lane off the centre; a road with none backward has no such line.
                bool middle = i == link.Road.Backward;
                using var pen = Pen(middle && lanes > 2 ? 0xA98432u : 0xFFFFFFu, Math.Max(0.5f, 0.22f * scale), false);
                // Only the middle line of a road with more than two lanes stays solid.
                if (!middle || lanes == 2) pen.PathEffect = SKPathEffect.CreateDash([4 * scale, 5 * scale], 0);
                using var path = Shape(Alignment.Offset(stretch, (i - lanes / 2f) * style.LaneWidth), false);
                canvas.DrawPath(path, pen);
            }
    }

    // The link without its junctions and tunnels.
    IEnumerable<Vector2[]> OpenRoad(Link link)
    {
        var points = new List<Vector2>();
        for (float s = link.CutAtStart; s < link.Length - link.CutAtEnd; s += 4)
        {
            var span = link.Spans[(int)(s / link.Spacing)];
            if (span != Span.Tunnel) { points.Add(Alignment.At(link.Points, s).Point); continue; }
            // Pieces of one or two points are dropped. The array is a copy, so clearing the list
            // leaves it intact.
            if (points.Count > 2) yield return [.. points];
            points.Clear();
        }
        if (points.Count > 2) yield return [.. points];
    }
}
