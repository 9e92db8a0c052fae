/*
 * Models masses as functions that are negative inside and positive outside, and turns them into
 * skins. Ball and Rod give simple masses, Melt and Dig join or carve them. Cast sends rays from
 * points inside, Leave walks each to the surface, and Normal reads the slope there.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.People;

/// <summary>Rounded masses that melt together like clay, as signed distances; and the skin over them, found by rays from inside.</summary>
static class Clay
{
    public static float Ball(Vector3 q, Vector3 c, Vector3 r)
    {
        q -= c;
        float k0 = (q / r).Length(), k1 = (q / (r * r)).Length();
        // An estimate scaled by the slope, exact for a sphere: radius 2 and a point 4 away give k0
        // = 2, k1 = 1 and a distance of 2. At the centre k1 is zero, so the smallest radius is
        // used instead of dividing.
        return k1 < 1e-6f ? -MathF.Min(r.X, MathF.Min(r.Y, r.Z)) : k0 * (k0 - 1) / k1;
    }

    public static float Rod(Vector3 q, Vector3 a, Vector3 b, float ra, float rb)
    {
        var d = b - a;
        float t = Math.Clamp(Vector3.Dot(q - a, d) / d.LengthSquared(), 0, 1);
        return Vector3.Distance(q, a + d * t) - (ra + (rb - ra) * t);
    }

    public static float Melt(float a, float b, float k)
    {
        // Values k or more apart keep the plain minimum; equal ones drop by k / 4. k must be above
        // zero.
        float h = MathF.Max(k - MathF.Abs(a - b), 0) / k;
        return MathF.Min(a, b) - h * h * k * 0.25f;
    }

    public static float Dig(float a, float b, float k) => -Melt(-a, b, k);

    public static Vector3 Normal(Vector3 q, Func<Vector3, float> f, float e = 0.06f)
    {
        var n = new Vector3(f(q + new Vector3(e, 0, 0)) - f(q - new Vector3(e, 0, 0)),
            f(q + new Vector3(0, e, 0)) - f(q - new Vector3(0, e, 0)), f(q + new Vector3(0, 0, e)) - f(q - new Vector3(0, 0, e)));
        return Vector3.Normalize(n);
    }

    /// <summary>Where a ray from inside leaves the mass.</summary>
    public static Vector3 Leave(Vector3 from, Vector3 dir, Func<Vector3, float> f)
    {
        float t = 1;
        for (int i = 0; i < 60; i++)
        {
            float d = f(from + dir * t);
            if (d > -0.004f) break;
            // Only 0.8 of the depth is walked, as melted masses give estimates; the floor of 0.01
            // keeps the ray moving near the surface.
            t += MathF.Max(-d * 0.8f, 0.01f);
        }
        return from + dir * t;
    }

    /// <summary>Finds the surface of a mass along rows of rays. Columns crowd together towards the front by the given share.</summary>
    public static Skin Cast((float Y, float Z, float Rise)[] rows, int half, float even, Func<Vector3, float> mass, float soft = 0.06f)
    {
        int around = half * 2;
        var skin = new Skin();
        var dirs = new float[around];
        for (int c = 0; c < around; c++)
        {
            // Columns past half become negative angles: with half = 4, column 5 gives -0.75. Zero
            // looks along +Z, the front.
            float u = (c <= half ? c : c - around) / (float)half;
            dirs[c] = MathF.PI * (even * u + (1 - even) * u * u * u);
        }
        Vector3 Dir(int r, int c)
        {
            var (a, b) = MathF.SinCos(rows[r].Rise * MathF.PI / 180);
            var (x, z) = MathF.SinCos(dirs[c]);
            return new(x * b, a, z * b);
        }
        var found = new Vector3[rows.Length * around];
        // Rays run in parallel, so mass must bear simultaneous calls; each fills its own slot,
        // which keeps the grid order.
        Parallel.For(0, found.Length, i =>
        {
            int r = i / around;
            found[i] = Leave(new(0, rows[r].Y, rows[r].Z), Dir(r, i % around), mass);
        });
        skin.Points = [.. found];
        skin.Points.Add(Leave(new(0, rows[0].Y, rows[0].Z), Vector3.UnitY, mass));
        int pole = skin.Points.Count - 1;
        // The pole closes the top above row 0, so rows must start there; nothing closes the last
        // row.
        for (int c = 0; c < around; c++)
        {
            int d = (c + 1) % around;
            skin.Corners.AddRange([pole, c, d]);
            for (int r = 0; r + 1 < rows.Length; r++)
            {
                int a = r * around;
                skin.Corners.AddRange([a + c, a + around + c, a + d, a + d, a + around + c, a + around + d]);
            }
        }
        Pattern.TurnOutwards(skin);
        skin.Normals = [.. skin.Points.AsParallel().AsOrdered().Select(q => Normal(q, mass, soft))];
        return skin;
    }
}
