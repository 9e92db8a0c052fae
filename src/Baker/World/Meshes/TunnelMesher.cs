/*
 * Builds the road tunnels into the chunks' near meshes. Bore finds each unbroken run of tunnel
 * spans on a link, has LayTube line it ring by ring, and has BuildPortal close the ends where the
 * link goes on in the open. Arch gives the cross-section that tube and portal share, so the two
 * meet without a gap. BuildPortal also adds solid walls, then calls LaySill, CoverWithTurf and
 * CloseHole to close what is left open between stonework, road and terrain; the last two ask the
 * LandMesher where the land has its hole.
 */
using System.Numerics;
using Kestrava.Baker.Places;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.World.Meshes;

/// <summary>An arched tube with lamps and kerbs wherever a link runs under the land, and a stone portal at each mouth.</summary>
public sealed class TunnelMesher(Island island, LandMesher land, Chunks chunks, Stock stock)
{
    public const float Front = 1.7f; // metres from the asphalt to where its wall stops cars
    const int Stones = 12;           // faces of the arch

    public void Bore()
    {
        foreach (var link in island.Roads.Links)
            for (int i = 0; i < link.Spans.Length; i++)
            {
                if (link.Spans[i] != Span.Tunnel) continue;
                // Ends up one past the last tunnel span: spans 4 to 9 give i = 4 and end = 10, and
                // the tube runs from 4 to 10 spacings. A run that reaches the end of the link is
                // cut at its last point.
                int end = i;
                while (end < link.Spans.Length && link.Spans[end] == Span.Tunnel) end++;
                var road = new Ribbon(link);
                float from = i * link.Spacing, to = Math.Min(end, link.Spans.Length - 1) * link.Spacing, radius = link.Road.HalfWidth + 2;
                LayTube(road, from, to, radius);
                // A tunnel that starts or ends together with its link gets no portal there, as no
                // open span of this link lies beyond.
                if (i > 0) BuildPortal(road, from, -1, radius);
                if (end < link.Spans.Length) BuildPortal(road, to, 1, radius);
                // The span at end is known not to be a tunnel, so the loop's own step may pass
                // over it.
                i = end;
            }
    }

    /// <summary>
    /// Point i of the cross-section, from the right foot (0) over the crown (6) to the left foot
    /// (12), as metres to the right of and above the road. With a radius of 6 the crown is at 1.5 +
    /// 5.1 = 6.6 m. The feet are set to -0.1 so that the wall starts below the road surface. A
    /// positive more moves the arch outwards, a negative one into the tube.
    /// </summary>
    static Vector2 Arch(int i, float radius, float more = 0)
    {
        float angle = MathF.PI * i / Stones;
        return new((radius + more) * MathF.Cos(angle), i is 0 or Stones ? -0.1f : 1.5f + (radius + more - 0.9f) * MathF.Sin(angle));
    }

    /// <summary>The joint between two rings of the lining.</summary>
    static void LayJoint(Piece piece, float radius, uint tint)
    {
        // The band is 7 cm wide and stands 1.5 cm in front of the lining, so that the two surfaces
        // don't flicker through each other.
        const float half = 0.035f, inwards = -0.015f; // metres
        var along = piece.A.Along * half;
        for (int i = 0; i < Stones; i++)
        {
            Vector2 a = Arch(i, radius, inwards), b = Arch(i + 1, radius, inwards);
            Vector3 from = piece.A.At(a.X, a.Y), to = piece.A.At(b.X, b.Y);
            piece.Mesh.Quad(from - along, to - along, to + along, from + along, Surface.Wall, tint);
        }
    }

    /// <summary>Varies the dirt on the lining from stone to stone.</summary>
    static float Grime(int ring, int stone) => 1 - 0.22f * MathF.Abs(MathF.Sin(ring * 12.9898f + stone * 78.233f) * 437.58f % 1);

    /// <summary>A stretch of the ceiling. It shades as if it were round, and soot passes from one stone to the next.</summary>
    static void LayVault(Piece piece, int i, float radius, Vector3 soot, float open, int number)
    {
        int first = piece.Mesh.Vertices.Count;
        uint At(int ring, int stone) => Tint.Of(soot * Grime(ring, stone), open);
        Vector2 left = Arch(i, radius), right = Arch(i + 1, radius);
        float wide = Vector2.Distance(left, right);
        piece.Strip(Surface.Wall, left, right, i * wide, (i + 1) * wide, 0, At(number, i), At(number, i + 1), At(number + 1, i), At(number + 1, i + 1));
        // Taken after Strip, because adding vertices can move the list's storage and leave an
        // older span pointing at the old one.
        var vertices = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(piece.Mesh.Vertices)[first..];
        for (int corner = 0; corner < 4; corner++)
        {
            // Strip's vertices run around the face: left and right on slice A, then right and left
            // on slice B. A change to that order would turn the normals the wrong way.
            var p = corner is 0 or 3 ? left : right;
            // Points back to the axis 1.5 m above the road, from which Arch draws the curve.
            // Neighbouring stones thus agree on the normal at their common edge and the facets
            // don't show.
            vertices[corner].Normal = -Vector3.Normalize((corner < 2 ? piece.A : piece.B).Right * p.X + Vector3.UnitY * (p.Y - 1.5f));
        }
    }

    void LayTube(Ribbon road, float from, float to, float radius)
    {
        const float lampHeight = 5.5f;
        float half = road.Link.Road.HalfWidth;
        int number = 0;
        foreach (var piece in road.Pieces(chunks, Detail.Near, from, to, 6))
        {
            float open = RoadMesher.SkyAt(road, (piece.A.S + piece.B.S) / 2);
            Vector3 tiles = new(0.60f, 0.59f, 0.54f), soot = new(0.30f, 0.285f, 0.26f);
            uint stripe = Tint.Of(0.03f, 0.24f, 0.26f, open), foot = Tint.Of(0.16f, 0.155f, 0.15f, open);
            for (int i = 0; i < Stones; i++)
                if (i is < 2 or > Stones - 3) piece.Strip(Surface.Tiling, Arch(i, radius), Arch(i + 1, radius), Tint.Of(tiles * Grime(number, i), open));
                else LayVault(piece, i, radius, soot, open, number);
            LayJoint(piece, radius, Tint.Grey(0.10f, open));
            Vector2 tray = Arch(3, radius, -0.30f); // for cables, where the wall turns into the ceiling
            foreach (int side in Piece.Sides)
            {
                piece.Sweep(side, Surface.Steel, Tint.Grey(0.5f, open), tray + new Vector2(0.30f, 0), tray, tray + new Vector2(0, 0.12f));
                piece.Sweep(side, Surface.Kerb, Tint.Grey(1, open), new(half - 0.25f, -0.03f), new(half, -0.03f), new(half, 0.14f), new(radius, 0.14f));
                // The wall leans inwards as it rises, and the painted bands follow it a few
                // centimetres in front. With a radius of 6 the wall is at about 5.94 m at a height
                // of 0.75 m, and the band at 5.90 m.
                piece.Sweep(side, Surface.Wall, foot, new(radius - 0.06f, 0.14f), new(radius - 0.10f, 0.75f));
                piece.Sweep(side, Surface.Wall, stripe, new(radius - 0.12f, 1.25f), new(radius - 0.15f, 1.65f));
                var at = piece.A.At(side * radius * 0.5f, lampHeight);
                piece.Mesh.Box(new(-0.16f, 0, -1.1f), new(0.16f, 0.07f, 1.1f), Surface.TunnelGlow, pose: Turned(piece.A.Along, at));
            }
            // Hangs on pieces 6, 18, 30 and so on, so a tunnel of fewer than seven pieces has no
            // board.
            if (number % 12 == 6) HangWayOut(piece, radius, way: piece.A.S < (from + to) / 2 ? -1 : 1);
            // Every second piece gets a real light, though the glowing boxes hang in all of them.
            // The count goes up here, so whatever needs this piece's number must come before.
            if (number++ % 2 == 0)
            {
                var lamp = piece.A.At(0, lampHeight - 0.3f);
                var warm = new Vector3(1, 0.88f, 0.70f) * 3.5f;
                stock.Shine(piece.Chunk, new(lamp, -Vector3.UnitY, warm, 17, 360, 0.10f, true)); // 360°: the ceiling gets its share
            }
        }
    }

    /// <summary>A green board with a lit arrow that points to the nearer mouth.</summary>
    static void HangWayOut(Piece piece, float radius, int way)
    {
        const float front = -0.05f, middle = 0.21f; // metres
        var pose = Turned(piece.A.Along, piece.A.At(radius - 0.32f, 2.3f));
        piece.Mesh.Box(new(-0.04f, 0, -0.5f), new(0.04f, 0.42f, 0.5f), Surface.Enamel, Tint.Of(0.01f, 0.30f, 0.11f), pose);
        // The pose turns z along the link, so way = 1 points the arrow in the link's direction.
        // Its front lies 1 cm before the face of the board, on the side of the road.
        Vector3 tip = new(front, middle, way * 0.36f);
        foreach (var tail in (ReadOnlySpan<Vector3>)
            [new(front, middle, way * -0.36f), new(front, middle + 0.13f, way * 0.2f), new(front, middle - 0.13f, way * 0.2f)])
            piece.Mesh.Beam(Vector3.Transform(tail, pose), Vector3.Transform(tip, pose), 0.022f, Surface.TunnelGlow);
    }

    /// <summary>
    /// Turns z towards the given direction in plan only: a slope in it is ignored, so boxes stay
    /// upright on a climbing road.
    /// </summary>
    static Matrix4x4 Turned(Vector3 towards, Vector3 at) => Matrix4x4.CreateRotationY(MathF.Atan2(towards.X, towards.Z))
        * Matrix4x4.CreateTranslation(at);

    /// <param name="way">the direction along the link that leads out of the tunnel</param>
    void BuildPortal(Ribbon road, float s, int way, float radius)
    {
        var cut = road[s];
        // Both axes flip with way, which keeps their handedness, so the same outline and winding
        // serve both mouths. The right axis is flattened to keep the stonework level on a banked
        // road.
        Vector3 outwards = cut.Along * way, right = new Vector3(cut.Right.X, 0, cut.Right.Z) * way;
        var chunk = chunks.At(cut.OnPlan);
        var mesh = chunk[Detail.Near];
        uint stone = Tint.Of(1, 0.96f, 0.88f);
        Vector3 At(Vector2 p, float forward) => cut.Middle + right * p.X + Vector3.UnitY * p.Y + outwards * forward;
        Vector3 AtArch(int i, float forward, float more = 0) // leans with the road, as the tube does
        {
            var p = Arch(i, radius, more);
            return At(p, forward) + Vector3.UnitY * (cut.Right.Y * way * p.X);
        }

        // One point for each of the 13 points of Arch, in the same order from right to left. The
        // loop below pairs them by index, so a change to Stones needs a new outline.
        Vector2[] rim =
        [
            new(15, -2), new(15, 7), new(10.5f, 7), new(9.5f, 10.2f), new(5.5f, 10.2f), new(2.5f, 10.2f), new(0, 10.2f), new(-2.5f, 10.2f),
            new(-5.5f, 10.2f), new(-9.5f, 10.2f), new(-10.5f, 7), new(-15, 7), new(-15, -2),
        ];
        for (int i = 0; i < Stones; i++)
        {
            uint first = (uint)mesh.Vertices.Count;
            foreach (var (corner, uv) in (ReadOnlySpan<(Vector3, Vector2)>)
                [(AtArch(i + 1, 0), Arch(i + 1, radius)), (At(rim[i + 1], 0), rim[i + 1]), (At(rim[i], 0), rim[i]), (AtArch(i, 0), Arch(i, radius))])
                mesh.Add(corner, outwards, uv, Surface.Stone, stone);
            mesh.Triangle(first, first + 1, first + 2);
            mesh.Triangle(first, first + 2, first + 3);
            mesh.Quad(AtArch(i + 1, 0.25f), AtArch(i + 1, 0.25f, 0.8f), AtArch(i, 0.25f, 0.8f), AtArch(i, 0.25f), Surface.Kerb,
                Tint.Grey(i % 2 == 0 ? 0.92f : 0.8f));
        }
        var pose = Turned(outwards, cut.Middle);
        mesh.Box(new(-10, 10.2f, -1), new(10, 10.8f, 0.5f), Surface.Kerb, pose: pose);
        foreach (int side in Piece.Sides)
        {
            island.Ground.Claim(cut.PlanAt(side * 15) + new Vector2(outwards.X, outwards.Z) * 5, 5); // no tree hides the portal
            mesh.Box(new(side * 12.8f - 2.7f, 7, -3), new(side * 12.8f + 2.7f, 7.5f, 0.4f), Surface.Kerb, pose: pose);
            foreach (var part in (ReadOnlySpan<MeshBuilder>)[mesh, chunk.Solid])
                part.Box(new(side * 15 - 0.5f, -3, -14), new(side * 15 + 0.5f, 7.4f, 0.3f), Surface.Stone, stone, pose);
            // Stops cars on either side of the opening, from radius to radius + 12. It goes into
            // the solid mesh alone, since the visible front is already there.
            chunk.Solid.Box(new(side * (radius + 6) - 6, -8, -0.3f), new(side * (radius + 6) + 6, 7, 0), Surface.Stone, pose: pose);
        }
        LaySill(road, cut, way, radius, mesh, stone);
        CoverWithTurf(cut, mesh, At);
        CloseHole(road, cut, way, mesh, At);
    }

    /// <summary>Closes the gap under the road and its walks where the land falls away in front of the mouth.</summary>
    static void LaySill(Ribbon road, Slice cut, int way, float radius, MeshBuilder mesh, uint tint)
    {
        const float wide = 15, foot = -8, asphalt = -0.04f, walk = 0.13f, behind = 0.02f; // metres
        float half = road.Link.Road.HalfWidth;
        Close(-wide, wide, foot, asphalt);
        Close(half, radius, asphalt, walk);
        Close(-radius, -half, asphalt, walk);

        // Set back 2 cm into the tunnel, so that the sill doesn't lie in the same plane as the
        // portal's front.
        Vector3 At(float x, float up) => cut.At(x * way, up) - cut.Along * (way * behind);
        void Close(float from, float to, float low, float high) =>
            mesh.Quad(At(to, high), At(from, high), At(from, low), At(to, low), Surface.Stone, tint);
    }

    /// <summary>Closes the hole in the land where it reaches out in front of the portal: cars that leave the road there would fall through.</summary>
    void CloseHole(Ribbon road, Slice cut, int way, MeshBuilder mesh, Func<Vector2, float, Vector3> at)
    {
        const float wide = 14, far = 13, verge = 2.8f, under = 0.15f; // metres
        float half = road.Link.Road.HalfWidth;
        Vector3 Ground(float x, float forward)
        {
            var p = at(new(x, 0), forward);
            float land = island.Land.At(new(p.X, p.Z));
            // Near the road the turf is held 15 cm below the road's height at that distance, so
            // that it can't cover the asphalt; farther out it follows the land.
            return p with { Y = MathF.Abs(x) > half + verge ? land : MathF.Min(land, road[cut.S + way * forward].Middle.Y - under) };
        }
        foreach (int side in Piece.Sides)
            for (float x = half; x < wide; x++)
                for (float forward = 0; forward < far; forward++)
                {
                    // Mirrors the cell but keeps its lower x first: x = 4 covers 4 to 5 on the
                    // right and -5 to -4 on the left. The quad then faces the same way on both
                    // sides.
                    float left = side > 0 ? x : -x - 1;
                    Vector3 a = Ground(left, forward), b = Ground(left + 1, forward), c = Ground(left + 1, forward + 1), d = Ground(left, forward + 1);
                    if (!new[] { a, b, c, d }.Any(p => land.InTunnelMouth(new(p.X, p.Z)))) continue;
                    mesh.Quad(a, d, c, b, Surface.Grass, GroundCover.Turf(cut.OnPlan));
                    foreach (ref var vertex in System.Runtime.InteropServices.CollectionsMarshal.AsSpan(mesh.Vertices)[^4..]) vertex.Uv = default;
                }
    }

    // Turf closes the gap between the portal and the hill, as far back as the land has its hole.
    void CoverWithTurf(Slice cut, MeshBuilder mesh, Func<Vector2, float, Vector3> at)
    {
        float back = 8;
        while (back < 60 && at(default, -back) is var p && land.InTunnelMouth(new(p.X, p.Z))) back += 2;
        back += 5;
        Vector3 Hill(float x)
        {
            var p = at(new(x, 0), -back);
            // The lower limit of 7.5 m above the road at the mouth keeps the turf over the crown
            // where the land is low; a radius of 6 has its crown at 6.6 m.
            return p with { Y = MathF.Max(island.Land.At(new(p.X, p.Z)) + 0.3f, cut.Middle.Y + 7.5f) };
        }
        // Follows the stepped top of the portal, half a metre behind its front, so that the edge
        // of the turf ends at the cap stones.
        Vector3 Rim(float x) => at(new(x, MathF.Abs(x) > 9.6f ? 6.9f : 10.3f), -0.5f);
        for (float x = -17; x < 17; x += 2)
        {
            mesh.Quad(Hill(x), Rim(x), Rim(x + 2), Hill(x + 2), Surface.Grass, GroundCover.Turf(cut.OnPlan));
            foreach (ref var vertex in System.Runtime.InteropServices.CollectionsMarshal.AsSpan(mesh.Vertices)[^4..]) vertex.Uv = default;
        }
    }
}
