/*
 * Makes the features of the face by cutting patches out of the shared skin Bare and emitting them
 * with their own region, shade and lift. Cut removes the patch from the skin it is given, so an
 * earlier cut wins where two overlap, and what is left of Bare afterwards has holes for all of
 * them. Eyes also builds the eyeballs and hands its opening to Rim for the thickness of the lids.
 * Ears cuts nothing and adds separate skins at the sides of the head.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Characters;
using static Kestrava.Baker.People.Clay;

namespace Kestrava.Baker.People;

/// <summary>What is cut out of the head or set upon it: eyes, mouth, brows and ears.</summary>
sealed partial class Face
{
    /// <summary>
    /// Outlines are flat, so without the depth limit they would also cut the back of the head; 5
    /// counts as far outside. The absolute X lets one outline on the positive side serve both
    /// sides.
    /// </summary>
    static float Front(Vector3 q, Outline o, float z = 3.5f) => q.Z < z ? 5 : o.Distance(MathF.Abs(q.X), q.Y);

    void Eyes()
    {
        float open = 0.66f * design.EyeOpen * MathF.Sqrt(design.Eye), t = design.EyeTilt * 0.25f, w = 1.50f * MathF.Sqrt(design.Eye);
        var o = new Outline(new(eyeX - w - 0.06f, -0.20f), new(eyeX - w * 0.55f, open * 0.82f),
            new(eyeX + w * 0.10f, open * 1.02f + t * 0.3f),
            new(eyeX + w * 0.72f, open * 0.72f + t), new(eyeX + w + 0.10f, 0.02f + t),
            new(eyeX + w * 0.6f, -open * 0.62f + t * 0.6f), new(eyeX - 0.05f, -open * 0.92f),
            new(eyeX - w * 0.6f, -open * 0.72f)).Round(0.22f);
        // The opening is taken first and never emitted as skin. The lash line below is also
        // negative inside it, and would otherwise cover the eye.
        var hole = Cut(Bare, (q, _) => Front(q, o), 0.12f);
        Rim(hole);
        if (level > 0)
        {
            float Line(Vector3 q)
            {
                float x = MathF.Abs(q.X) - eyeX, outer = Math.Clamp(x / w, -1, 1.4f);
                // The line thickens outwards: with Lashes at 1 it is 0.16 * 0.35 = 0.056 at the
                // inner corner and 0.16 * 1.15 = 0.184 at the outer one. The added terms thin it
                // out below the corner.
                return Front(q, o) - (0.09f + 0.07f * design.Lashes) * (0.75f + 0.4f * outer) + MathF.Max(0, -(q.Y - t * outer + 0.08f)) * 2
                    + MathF.Max(0, x - w * 0.95f) * 0.55f;   // it runs out to a point
            }
            Lash(Cut(Bare, (q, _) => Line(q), 0.10f), 0.06f);
            // the fold of the upper lid
            float Fold(Vector3 q)
            {
                float x = (MathF.Abs(q.X) - eyeX) / w, y = q.Y - t * MathF.Max(x, 0);
                // A band 0.07 wide that follows the opening at a distance of 0.34 * EyeOpen, kept
                // only above the eye and within 0.95 of its half width.
                return MathF.Max(MathF.Abs(Front(q, o) - 0.34f * design.EyeOpen) - 0.035f, MathF.Max(-y + 0.25f, MathF.Abs(x) - 0.95f));
            }
            EmitFace(Cut(Bare, (q, _) => Fold(q), 0.12f), Region.Skin, Stuff.Skin, -0.01f, (_, t) =>
            {
                t.Shade *= 0.62f;
                t.Blood = 0.4f;
            });
        }
        for (int side = -1; side <= 1; side += 2)
        {
            var c = Eye with { X = Eye.X * side };
            int n = level > 0 ? 6 : 4;
            uint start = (uint)figure.Vertices.Count;
            float iris = 0.76f * MathF.Sqrt(design.Eye);
            // Only the front of the ball is made, as a grid of 7 by 7 vertices, or 5 by 5 at level
            // 0 and below.
            for (int i = 0; i <= n; i++) for (int j = 0; j <= n; j++)
            {
                float a = (i / (float)n * 2 - 1) * 1.25f, b = (j / (float)n * 2 - 1) * 0.8f;
                var d = Vector3.Normalize(new(MathF.Sin(a), MathF.Tan(b) * MathF.Cos(a) * 0.9f, MathF.Cos(a)));
                // U and V are zero at the middle of the iris and reach 1 at a distance of iris
                // from it. That middle sits 0.03 towards the nose and 0.05 above the centre of the
                // ball.
                var tag = new Tag().On(Trunk.Head).With((d.X * eyeR + side * 0.03f) / iris, (d.Y * eyeR - 0.05f) / iris);
                tag.Open = 0.8f;
                figure.Add(ToBody(c + d * eyeR), d, tag, Region.Eye, Stuff.Eye);
            }
            for (uint i = 0; i < n; i++) for (uint j = 0; j < n; j++)
            {
                // Vertices were added column by column, n + 1 to each, so m is the neighbour of k
                // in the next column.
                uint k = start + i * (uint)(n + 1) + j, m = k + (uint)n + 1;
                figure.Indices.AddRange([k, m, k + 1, k + 1, m, m + 1]);
            }
        }
    }

    /// <summary>The thickness of the lids: a narrow wall from the edge of the opening back to the eyeball.</summary>
    void Rim(Skin hole)
    {
        var edges = new HashSet<(int, int)>();
        for (int i = 0; i < hole.Corners.Count; i += 3) for (int e = 0; e < 3; e++)
        {
            var (a, b) = (hole.Corners[i + e], hole.Corners[i + (e + 1) % 3]);
            // An edge shared by two triangles is met once in each direction and cancels out: (0,
            // 1, 2) and (2, 1, 3) lose the edge between 1 and 2. What stays is the border,
            // provided that neighbours are wound alike and share their indices.
            if (!edges.Remove((b, a))) edges.Add((a, b));
        }
        var wall = new Skin();
        foreach (var (a, b) in edges)
        {
            Vector3 Back(Vector3 q)
            {
                var c = Eye with { X = q.X < 0 ? -Eye.X : Eye.X };
                // The wall ends 0.05 beneath the surface of the eyeball, so no gap shows between
                // lid and eye.
                return c + Vector3.Normalize(q - c) * (eyeR - 0.05f);
            }
            int k = wall.Points.Count;
            var pa = hole.Points[a];
            var pb = hole.Points[b];
            wall.Points.AddRange([pa, pb, Back(pb), Back(pa)]);
            // Normals are set by hand: the upper lid faces down and the lower one up, both turned
            // to the front.
            var n = new Vector3(0, pa.Y > 0 ? -0.5f : 0.8f, 0.6f);
            for (int i = 0; i < 4; i++) wall.Normals.Add(Vector3.Normalize(n));
            wall.Corners.AddRange([k, k + 1, k + 2, k, k + 2, k + 3]);
        }
        Emit(wall, Region.Skin, Stuff.Skin, 0, (q, t) =>
        {
            t.Blood = 0.5f;
            t.Shade = q.Y > 0.05f ? 0.12f : 0.36f;
        });
    }

    void Lash(Skin k, float lift) => EmitFace(k, Region.Skin, Stuff.Skin, lift, (q, t) =>
    {
        t.Shade = 0.05f;
        t.Blood = 0;
    });

    void Mouth()
    {
        float tip = -3.65f * design.Nose, wide = design.NoseWidth * (design.Woman ? 0.88f : 1),
            depth = (design.Woman ? 9.85f : 10.05f) + (design.Nose - 1) * 2;
        // nostrils
        EmitFace(Cut(Bare, (q, n) => n.Y > 0.1f ? 1
            : Ball(q with { X = MathF.Abs(q.X) }, new(0.52f * wide, tip - 0.80f, depth - 0.55f), new(0.30f * wide, 0.4f, 0.42f)), 0.12f),
            Region.Skin, Stuff.Skin, -0.04f, (_, t) =>
        {
            t.Shade = 0.10f;
            t.Blood = 0.8f;
        });
        float l = design.Lips, w = mouthW, up = design.Smile * 0.50f;
        // A parabola that is level in the middle and reaches its full rise or fall at the corners,
        // x = w and x = -w.
        float Curl(float x) => mouthY + up * (x / w) * (x / w);
        float Line(Vector3 q) => q.Z < 5 || MathF.Abs(q.X) > w + 0.3f ? 1 : q.Y - Curl(q.X);
        // The points at X = -0.6 carry the outline past the middle. Front never passes a negative
        // X, so an outline ending at 0 would put an edge there and part the lips.
        var lips = new Outline(new(0, mouthY + 0.78f * l), new(0.55f, mouthY + 0.95f * l), new(1.3f, mouthY + 0.66f * l),
            new(w + 0.12f, Curl(w) + 0.10f), new(w + 0.12f, Curl(w) + 0.02f), new(1.35f, mouthY - 0.86f * l), new(0, mouthY - 1.08f * l),
            new(-0.6f, mouthY - 1.0f * l), new(-0.6f, mouthY + 0.9f * l)).Round(0.2f);
        var all = Cut(Bare, (q, _) => Front(q, lips, 6), 0.15f);
        // the line between the lips needs two straight cuts; a little wider than the lips themselves it reads as a mouth
        var lower = Cut(all, (q, _) => Line(q) + 0.045f, 0.15f);
        // lower has already taken all beneath -0.045, so this cut gets only the strip up to 0.045,
        // and all is left holding the upper lip. Swapping the two cuts would put the lower lip
        // into the line.
        var line = Cut(all, (q, _) => Line(q) - 0.045f, 0.15f);
        // the inside of the mouth is a colour of its own: skin in the region of the eyes, which nothing else uses
        EmitFace(line, Region.Eye, Stuff.Skin, -0.03f, (q, t) => t.V = Line(q) > 0 ? 0 : 1);
        void Lip(Skin k, float shade) => EmitFace(k, Region.Skin, Stuff.Skin, 0,
            (q, t) =>
        {
            t.Shade = shade + (design.Woman ? -0.02f : 0);
            t.Blood = design.Woman ? 0.85f : 0.5f;
            t.Fold = design.Woman ? 0.6f : 0;
            t.Open = 1;
        });
        Lip(all, 0.40f);
        Lip(lower, 0.46f);
    }

    void Brows()
    {
        float k = design.BrowThick * (design.Woman ? 0.85f : 1.25f), y = 1.62f + (design.Woman ? 0.22f : 0), t = design.EyeTilt * 0.2f;
        var o = new Outline(new(1.4f, y - (design.Woman ? 0.10f : 0.20f)), new(2.6f, y + 0.08f), new(3.9f, y + 0.36f + t),
            new(5.4f, y - 0.12f + t),
            new(4.1f, y + 0.62f + t + 0.16f * k), new(2.7f, y + 0.27f + 0.36f * k),
            new(1.4f, y - (design.Woman ? 0.02f : 0.10f) + 0.42f * k)).Round(0.2f);
        // The depth limit is 2.5 instead of 3.5, since the brow runs out to X = 5.4, where the
        // head curves back.
        EmitFace(Cut(Bare, (q, _) => Front(q, o, 2.5f), 0.2f), Region.Hair, Stuff.Hair, 0.07f,
            (q, t) =>
        {
            t.Shade = 0.34f;
            t.Fold = 1;
            t.U = q.Y * 0.005f;
            t.V = MathF.Abs(q.X) * 0.002f;
            t.Blood = 0;
        });
    }

    void Ears()
    {
        int n = level > 1 ? 18 : level > 0 ? 11 : 8;
        (float R, float H)[] rings = level > 0
            ? [(0, -0.30f), (0.34f, -0.28f), (0.58f, 0.12f), (0.72f, 0.0f), (0.88f, 0.36f), (1, 0.26f), (0.99f, 0.0f), (0.70f, -0.8f)]
            : [(0, 0), (0.6f, 0), (1, 0.3f), (0.7f, -0.7f)];
        for (int side = -1; side <= 1; side += 2)
        {
            // The turns apply from left to right, about the ear's own centre; only then is it
            // moved to the side of the head.
            var turn = Matrix4x4.CreateRotationZ(-0.06f) * Matrix4x4.CreateRotationX(-0.17f) * Matrix4x4.CreateRotationY(-0.42f);
            var k = new Skin();
            foreach (var (r, h) in rings) for (int i = 0; i < n; i++)
            {
                var (sn, cs) = MathF.SinCos(i * MathF.Tau / n);
                float egg = 1 + 0.22f * sn;
                var q = new Vector3(h + (cs > 0.6f && r > 0.5f ? -0.12f : 0), sn * 2.75f * r,
                    cs * 1.45f * egg * r * (1 + (r < 0.4f ? -0.2f : 0)));
                q = Vector3.Transform(q, turn) + new Vector3(7.25f, -1.15f, -1.35f);
                k.Points.Add(q with { X = q.X * side });
            }
            for (int r = 0; r + 1 < rings.Length; r++) for (int i = 0; i < n; i++)
            {
                int a = r * n + i, b = r * n + (i + 1) % n;
                // Mirroring X reverses the winding, so the other ear lists its corners in the
                // opposite order.
                if (side > 0) k.Corners.AddRange([a, b, a + n, b, b + n, a + n]);
                else k.Corners.AddRange([a, a + n, b, b, a + n, b + n]);
            }
            k.FindNormals();
            float outwards = 0;
            // One ring is summed to learn which way the normals point: the fifth on the finer
            // ears, the first on the coarse one. If they point into the head, all are turned.
            for (int i = 0; i < n; i++) outwards += k.Normals[4 * n * (level > 0 ? 1 : 0) + i].X * side;
            if (outwards < 0) k.Normals = [.. k.Normals.Select(v => -v)];
            var deep = new Dictionary<Vector3, float>();
            // Emit hands over a position and no index, so the values are looked up by point. The
            // points of the ring with radius 0 coincide; assigning through the index accepts such
            // repeats, where Add would throw.
            for (int i = 0; i < k.Points.Count; i++) deep[k.Points[i]] = rings[i / n].R is < 0.6f ? 0.42f : i / n == rings.Length - 1
                ? 0.4f : 0.9f;
            Emit(k, Region.Skin, Stuff.Skin, 0, (q, t) =>
            {
                t.Blood = 0.45f;
                t.Open = deep[q];
                t.Shade = 0.5f;
            });
        }
    }
}
