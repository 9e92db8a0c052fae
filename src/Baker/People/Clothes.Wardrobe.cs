/*
 * Dresses a figure by cutting pieces out of garment skins and adding each with its own region and
 * stuff. Dress is the way in: it makes the lower garment, then the upper one, and lets helpers
 * such as Placket, Pocket or Open take their pieces before what is left of the skin is added. The
 * cutting functions are negative where a piece lies, and Cut also removes that piece from the skin
 * it is called on, so the order of cuts decides who gets a contested spot. Collar, hood and skirt
 * are sewn from patterns of their own instead. Heights are given in design units and scaled by K.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Characters;

namespace Kestrava.Baker.People;

/// <summary>Who wears what, and what makes a garment of a pattern: cuffs, buttons, pockets, hoods.</summary>
sealed partial class Clothes
{
    public void Dress()
    {
        Stuff cloth = design.Bottom switch { Bottom.Jeans or Bottom.Skirt => Stuff.Denim, _ => Stuff.Cloth };
        if (design.Bottom == Bottom.Skirt) Skirt();
        else
        {
            var (low, lt) = design.Bottom switch
            {
                Bottom.Shorts => Lower(0.40f, 0.012f, 0.06f, 0.5f),
                Bottom.Chinos => Lower(0.965f, 0.011f, 0.004f, 0.5f),
                Bottom.Overall => Lower(0.97f, 0.014f, 0.010f, 0.7f),
                _ => Lower(0.975f, 0.009f, 0.010f, 0.7f)
            };
            var tag = Pattern.Tags(low, lt);
            // The belt is the strip of the trousers from 0.991 to 1.025 in height, made only where
            // an open jacket can show it. It is cut before the pockets and the rest of the
            // trousers are added, so they don't cover the same place.
            if (design.Top is Top.Jacket or Top.Bomber && level > 0) figure.Add(low.Cut((q, _) => MathF.Abs(q.Y / K - 1.008f) - 0.017f,
                0.05f),
                tag.But(b =>
            {
                (b.Shade, b.Fold) = (0.3f, 0);
            }), Region.Shoes, Stuff.Leather, 0.003f);
            if (design.Bottom != Bottom.Overall && level > 0)
            {
                // two pockets behind
                var o = new Outline(new(0.035f, 0.845f), new(0.085f, 0.83f), new(0.130f, 0.85f), new(0.132f, 0.935f), new(0.035f, 0.935f));
                figure.Add(low.Cut((q, n) => n.Z > -0.1f ? 1 : o.Distance(MathF.Abs(q.X) / K, q.Y / K), 0.03f), tag, Region.Bottom, cloth,
                    0.0022f);
            }
            // The legs of an overall take the region of the top, so both halves are coloured as
            // one garment.
            figure.Add(low, tag, design.Bottom == Bottom.Overall ? Region.TopMain : Region.Bottom, cloth);
        }
        var cut = CutOf(design);
        var (top, tt) = Upper(cut);
        var t = Pattern.Tags(top, tt);
        switch (design.Top)
        {
            case Top.Tee:
                Band(top, t, Region.TopSecondary, Stuff.Knit, 0.016f);
                break;
            case Top.Shirt:
                Placket(top, t);
                break;
            case Top.Hoodie:
                Pocket(top, t);
                Band(top, t, Region.TopMain, Stuff.Knit, 0.02f);
                Cuffs(top, t, Region.TopMain, Stuff.Knit, 0.055f);
                if (level >= 0) Hood();
                break;
            case Top.Jacket or Top.Bomber:
                Open(top, t);
                // Cuffs come after Open: the hem band is then cut from a skin that already lacks
                // its middle, and doesn't close across the opening.
                if (design.Top == Top.Bomber) Cuffs(top, t, Region.Detail, Stuff.Knit, 0.05f);
                Inner();
                break;
            case Top.Overall:
                Racing(top, t);
                break;
        }
        figure.Add(top, t, Region.TopMain,
            design.Top switch { Top.Jacket when !design.Woman => Stuff.Leather, Top.Hoodie => Stuff.Knit, _ => Stuff.Cloth });
    }

    /// <summary>The ribbed band round the neck.</summary>
    void Band(Skin top, Tagger t, Region r, Stuff stuff, float width) =>
        figure.Add(top.Cut((q, _) => q.Y < 1.395f * K ? 1
        : new Vector2(q.X, q.Z + 0.026f * K).Length() - 0.060f * K - width - CutOf(design).Ease * 0.5f, 0.02f),
        t.But(b => b.Shade *= 0.93f), r,
        stuff);

    /// <summary>Distance along the modelled arm from the wrist; used to cut cuffs.</summary>
    float FromWrist(Vector3 q) => Vector3.Dot(bones[Limb.Hand] - q with { X = MathF.Abs(q.X) }, Skeleton.Along)
        + (MathF.Abs(q.X) < 0.22f * K ? 1 : 0);
    void Cuffs(Skin top, Tagger t, Region r, Stuff stuff, float wide)
    {
        // FromWrist adds 1 near the trunk, which keeps the body out of this cut; the next one
        // takes the lowest 0.045 above the hem as a waistband.
        figure.Add(top.Cut((q, _) => FromWrist(q) - wide * K, 0.05f), t, r, stuff, 0.001f);
        figure.Add(top.Cut((q, _) => q.Y - (CutOf(design).Hem + 0.045f) * K, 0.05f), t, r, stuff, 0.001f);
    }

    void Placket(Skin top, Tagger t)
    {
        figure.Add(top.Cut((q, n) => q.Z < 0 || n.Z < 0.1f ? 1 : MathF.Abs(q.X) - 0.015f, 0.03f), t.But(h =>
        {
            h.Shade = 0.43f;
        }),
            Region.TopMain, Stuff.Cloth, 0);
        // Button uses only the height and finds the depth itself. The six sit from 1.405 down to
        // 0.98.
        for (int i = 0; i < 6; i++) Button(new(0, (1.405f - i * 0.085f) * K, 0));
        // the collar: a band up the neck, folded over, with two points in front
        var g = new Pattern();
        int[]? before = null;
        const int n = 13;
        for (int i = 0; i <= n; i++)
        {
            // The sweep runs from 9 to 351 degrees with zero in front, leaving an 18 degree gap at
            // the throat. point is 1 at either end, about 0.64 one step in and 0.17 two steps in,
            // so only the front corners hang down.
            float a = (9 + 342f * i / n) * MathF.PI / 180, point = MathF.Exp(-MathF.Pow(MathF.Min(i, n - i) / 1.5f, 2));
            var (sn, cs) = MathF.SinCos(a);
            float rise = 1.472f - 0.018f * cs;
            Vector3 P(float r, float y) => new(sn * r * K, y * K, cs * r * 1.06f * K - 0.026f * K);
            Tag T() => new Tag().On(Trunk.Chest, 0.6f).On(Trunk.Neck, 0.4f).With(a * 0.06f, rise);
            // Four points go up the neck, over the fold and down outside. At the tips the last one
            // lies at radius 0.101 and 0.040 below rise, against 0.083 and 0.010 at the back.
            var next = new[] { g.Add(P(0.063f, rise - 0.012f), T()), g.Add(P(0.060f, rise + 0.026f), T()),
                g.Add(P(0.068f, rise + 0.028f), T()),
                g.Add(P(0.083f + 0.018f * point, rise - 0.010f - 0.030f * point), T()) };
            if (before != null) for (int k = 0; k < 3; k++) g.Quad(before[k], next[k], next[k + 1], before[k + 1]);
            before = next;
        }
        var (skin, tags) = g.Sew(level);
        figure.Add(skin, Pattern.Tags(skin, tags), Region.TopMain, Stuff.Cloth);
    }

    void Button(Vector3 at)
    {
        var q = body.Around(at.Y / K, 0, CutOf(design).Ease + 0.004f, CutOf(design).Drape);
        var c = new Vector3(0, q.Y, q.Z);
        // The start index has to be read before the vertices are added, since the fan below counts
        // from it.
        uint a = (uint)figure.Vertices.Count;
        var tag = body.Spine(at.Y / K);
        for (int i = 0; i < 6; i++)
        {
            var (sn, cs) = MathF.SinCos(i * MathF.Tau / 6);
            figure.Add(c + new Vector3(sn, cs, 0) * 0.0055f, Vector3.UnitZ, tag, Region.Detail, Stuff.Gloss);
        }
        // Six corners make a fan of four triangles, all sharing the first corner; there is no
        // centre vertex.
        for (uint i = 1; i < 5; i++) figure.Indices.AddRange([a, a + i, a + i + 1]);
    }

    void Pocket(Skin top, Tagger t)
    {
        var o = new Outline(new(-0.125f, 0.985f), new(0.125f, 0.985f), new(0.125f, 1.05f), new(0.085f, 1.135f), new(-0.085f, 1.135f),
            new(-0.125f, 1.05f));
        figure.Add(top.Cut((q, n) => q.Z < 0.02f || n.Z < 0.1f ? 1 : o.Distance(q.X / K, q.Y / K), 0.03f), t, Region.TopMain, Stuff.Knit,
            0.008f);
    }

    /// <summary>A hood that lies on the back: a fat horseshoe round the neck.</summary>
    void Hood()
    {
        var g = new Pattern();
        int[]? before = null;
        int[] first = [];
        const int n = 9;
        for (int k = 0; k <= n; k++)
        {
            // u runs from -1 to 1 and a = 0 lies at the back, so behind is near 1 there and fades
            // to 0 at the front ends. The maximum matters: the cosine of a rounded quarter turn
            // can come out just below zero, and the fractional power below would then give NaN.
            float u = k / (float)n * 2 - 1, a = u * 2.45f, behind = MathF.Max(MathF.Cos(u * MathF.PI / 2), 0);
            var (sn, cs) = MathF.SinCos(a);
            float fat = 0.009f + 0.033f * MathF.Pow(behind, 1.1f), r = 0.067f + fat * 0.8f + 0.012f * behind;
            var c = new Vector3(sn * r, 1.444f + 0.026f * MathF.Sin(MathF.Min(MathF.Abs(a), 2.2f)) - 0.020f * behind * behind,
                -cs * r - 0.026f) * K;
            var outw = new Vector3(sn, 0, -cs);
            var next = g.Ring(6, i =>
            {
                // The lower half of each ring is stretched by up to 1.7 at the back, so the hood
                // sags there and stays round at its ends.
                var (y, x) = MathF.SinCos(i * MathF.Tau / 6 + 0.4f);
                return (c + (outw * x * 0.85f + Vector3.UnitY * (y < 0 ? y * (1 + 0.7f * behind) : y)) * fat * K,
                    new Tag().On(Trunk.Chest, 0.85f).On(Trunk.Neck, 0.15f).With(a * 0.1f, i * 0.02f, 0.8f));
            });
            if (before != null) g.Bridge(before, next);
            else first = next;
            before = next;
        }
        // The horseshoe doesn't close on itself, so both ends need a cap, with opposite flags
        // because they face opposite ways.
        g.Cap(first, true);
        g.Cap(before!, false);
        var (skin, tags) = g.Sew(level);
        figure.Add(skin, Pattern.Tags(skin, tags), Region.TopMain, Stuff.Knit);
        for (int side = -1; side <= 1; side += 2) Cord(side);
    }

    void Cord(int side)
    {
        var mesh = new MeshBuilder();
        float x = 0.045f * side * K;
        var cut = CutOf(design);
        Vector3 P(float y)
        {
            var q = body.Around(y, MathF.Abs(x) / K * 260, cut.Ease + 0.006f, cut.Drape);
            // X is replaced after the body gave the depth, so the cord drifts outwards as it
            // falls: 0.001 at 1.405, 0.010 at 1.225.
            return q with { X = x + (1.425f - y) * 0.05f * side };
        }
        // Three tubes of 0.06 meet end to end down the chest; only the lowest one gets caps.
        for (int i = 0; i < 3; i++) mesh.Tube(P(1.405f - i * 0.06f), P(1.345f - i * 0.06f), 0.0035f, Surface.Gap, 5, caps: i == 2);
        uint a = (uint)figure.Vertices.Count;
        foreach (var v in mesh.Vertices) figure.Add(v.Position, v.Normal, body.Spine(1.4f), Region.TopSecondary, Stuff.Knit);
        // The mesh counts its vertices from zero, so its indices are shifted by the number the
        // figure already held.
        figure.Indices.AddRange(mesh.Indices.Select(i => i + a));
    }

    /// <summary>An open front: the middle is cut away, its edges become the zip.</summary>
    void Open(Skin top, Tagger t)
    {
        // Half the opening is 0.030 wide at height 1.12 and widens both ways: at 1.42 it is 0.030
        // + 0.085 * 0.3 = 0.0555. Points behind give 1 and are spared.
        float Gap(Vector3 q) => q.Z < 0 ? 1
            : MathF.Abs(q.X) - (0.030f + 0.085f * MathF.Max(0, (q.Y / K - 1.12f)) + 0.05f * MathF.Max(0, 1.12f - q.Y / K)) * K;
        // The piece is dropped on purpose, as this cut serves only to remove it from top. The next
        // one reaches 0.007 further and so finds just the two edge strips.
        top.Cut((q, _) => Gap(q), 0.03f);
        figure.Add(top.Cut((q, _) => Gap(q) - 0.007f, 0.03f), t.But(z =>
        {
            z.Shade = 0.22f;
        }), Region.Detail, Stuff.Gloss, 0.0015f);
    }

    /// <summary>The T-shirt under an open jacket: only its front, without sleeves or back.</summary>
    void Inner()
    {
        // The second Clothes shares this figure and these bones; only its Upper is used, so
        // nothing else is added twice.
        var inner = new Clothes(design with { Top = Top.Tee }, bones, figure, level);
        var (skin, tags) = inner.Upper(new(0.007f, 0.4f, 1.015f, 0.1f, 0.0f, 0, 0.5f));
        var t = Pattern.Tags(skin, tags);
        // The larger of two values keeps what meets both limits: near the middle, and in front.
        // Above 1.395 the depth limit moves back by 0.2, so the neckline isn't halved there.
        var front = skin.Cut((q, _) => MathF.Max(MathF.Abs(q.X) - 0.105f * K, 0.0f - q.Z + (q.Y > 1.395f * K ? -0.2f : 0)), 0.05f);
        figure.Add(front, t, Region.TopSecondary, Stuff.Cloth);
    }

    void Racing(Skin top, Tagger t)
    {
        // The zip is cut first, so chest band and belt part around it instead of covering it.
        figure.Add(top.Cut((q, n) => q.Z < 0 || n.Z < 0.1f ? 1 : MathF.Abs(q.X) - 0.006f, 0.03f), t, Region.Detail, Stuff.Gloss, 0.002f);
        // a broad band over chest and back, stripes down the sleeves, a belt
        figure.Add(top.Cut((q, _) => MathF.Abs(q.X) > 0.2f * K ? 1 : MathF.Abs(q.Y / K - 1.275f) - 0.040f, 0.04f), t, Region.TopSecondary,
            Stuff.Cloth, 0.0005f);
        figure.Add(top.Cut((q, _) => MathF.Abs(q.X) < 0.19f * K ? 1
            : Vector3.Dot((q with { X = MathF.Abs(q.X) }) - bones[Limb.Arm], Skeleton.Back) < 0 ? 1 : MathF.Abs(q.Z + 0.016f) - 0.020f * K,
            0.03f),
            t, Region.TopSecondary, Stuff.Cloth, 0.0005f);
        figure.Add(top.Cut((q, _) => MathF.Abs(q.Y / K - 1.02f) - 0.022f, 0.04f), t, Region.Detail, Stuff.Leather, 0.003f);
    }

    void Skirt()
    {
        var g = new Pattern();
        int[]? before = null;
        int[] first = [];
        float[] rows = [1.035f, 0.98f, 0.92f, 0.85f, 0.78f, 0.71f, 0.64f, 0.585f];
        foreach (float y in rows)
        {
            var next = g.Ring(12, i =>
            {
                int side = SideOf(i);
                float low = Math.Clamp((0.93f - y) / 0.3f, 0, 1);
                // Below 0.88 the body's shape at that height is reused, so the cloth doesn't
                // follow the separate legs; the true height is set afterwards. The distance from
                // the body grows from 0.010 to 0.045 as low goes from 0 to 1.
                var q = body.Around(MathF.Max(y, 0.88f), columns[i], 0.010f + 0.035f * low);
                q.Y = y * K;
                var t = new Tag().On(Trunk.Hips, 1 - low * 0.82f);
                float l = side == 0 ? 0.5f : side > 0 ? 0.88f : 0.12f;
                // The weights add up to 1. At the hem, where low is 1, the hips hold 0.18 and the
                // thighs share 0.82, on a side column as 0.72 and 0.10, in the middle evenly.
                t.On(Limb.Thigh, 1, low * 0.82f * l).On(Limb.Thigh, -1, low * 0.82f * (1 - l));
                return (q, t.With(Slant(q), y, 0.6f).Falls(1));
            });
            if (before != null) g.Bridge(before, next);
            else first = next;
            before = next;
        }
        g.Hem(before!, 0.005f, new(0, 0.05f, 0));
        var (skin, tags) = g.Sew(level);
        figure.Add(skin, Pattern.Tags(skin, tags), Region.Bottom, Stuff.Denim);
    }
}
