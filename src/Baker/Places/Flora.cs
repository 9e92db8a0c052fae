/*
 * Builds meshes of trees, shrubs, grass, reeds and climbing plants from formulas and seeded random
 * numbers. Most leafy plants follow one path: a builder describes the foliage as ellipsoids, given
 * as centre and radii, Core puts a dark body into each, and Crown scatters leaf cards over them
 * through Card. Conifer, Palm and Climber place their own foliage, and Grass and Reeds are made of
 * single blades. Detail 0 is the finest level, and the branches that depend on it draw no random
 * numbers, so the levels of one plant keep the same layout. An added or moved draw changes
 * everything that is drawn after it.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>
/// Plants. Leaves are cards: a picture of a whole twig with holes around it. Their normals come from the crown, not from the card, so a
/// tree shades as one soft shape; only its outline shows the leaves.
/// </summary>
public static class Flora
{
    /// <summary>Colours of flowers in gardens and in front of windows.</summary>
    public static readonly Vector3 Pink = new(0.62f, 0.045f, 0.24f), Coral = new(0.78f, 0.13f, 0.05f),
        White = new(0.74f, 0.70f, 0.62f), Violet = new(0.25f, 0.10f, 0.50f);

    /// <summary>
    /// Adds a flat quad centred on p. The vectors u and v are half its edges, so it measures twice
    /// their lengths, and the picture runs from 0 at -u and -v to 1 at +u and +v. All four corners
    /// get the same normal, whichever way the card itself faces.
    /// </summary>
    static void Card(MeshBuilder mesh, Vector3 p, Vector3 u, Vector3 v, Vector3 normal, Surface surface, uint tint)
    {
        // Only the first index is kept; the triangles count on the next three vertices following
        // it directly.
        uint k = mesh.Add(p - u - v, normal, new(0, 0), surface, tint);
        mesh.Add(p + u - v, normal, new(1, 0), surface, tint);
        mesh.Add(p + u + v, normal, new(1, 1), surface, tint);
        mesh.Add(p - u + v, normal, new(0, 1), surface, tint);
        mesh.Triangle(k, k + 1, k + 2);
        mesh.Triangle(k, k + 2, k + 3);
    }

    /// <summary>
    /// A random number from -1 up to, but not including, 1. Each call takes one draw, so the order
    /// of calls is part of a plant's shape.
    /// </summary>
    static float F(Random dice) => dice.NextSingle() * 2 - 1;

    /// <summary>Twigs all over a few round masses. Cards that would be hidden inside a neighbour are left out.</summary>
    public static void Crown(MeshBuilder mesh, (Vector3 C, Vector3 R)[] masses, int cards, float size, Random dice, Vector3? colour = null,
        Surface surface = Surface.Leaf)
    {
        // Here all is the sum of width times height of the masses, by which the cards are shared
        // out. There must be at least one mass, as Min throws on an empty array, and the masses
        // must have some height, as high - low is a divisor below.
        float low = masses.Min(k => k.C.Y - k.R.Y), high = masses.Max(k => k.C.Y + k.R.Y), all = masses.Sum(k => k.R.X * k.R.Y);
        var middle = masses.Aggregate(Vector3.Zero, (a, k) => a + k.C) / masses.Length;
        // A mass gets its share rounded up. For Bush with 100 cards the first mass has 0.80 * 0.70
        // = 0.56 of 1.332 in all, which is 42.04, so the loop runs 43 times; the four masses
        // together make 102 attempts.
        foreach (var (c, r) in masses)
            for (int i = 0; i < cards * r.X * r.Y / all; i++)
            {
                // The added 0.1 favours the upper side a little: before normalising, the height
                // runs from -0.85 to 1.05.
                var n = Vector3.Normalize(new(F(dice), F(dice) * 0.95f + 0.1f, F(dice)));
                // Depth is a fraction of the radius, from 0.72 to 1.04, so cards fill a shell
                // around the core and a few stand out beyond the ellipsoid.
                float depth = 0.72f + 0.32f * dice.NextSingle();
                var p = c + n * r * depth;
                // Dividing by the radii turns a neighbour into a unit sphere, and 0.72 is the
                // inner side of its own shell. Masses are told apart by their centres, so two with
                // the same centre do not hide each other's cards. A card left out is not replaced;
                // overlapping masses therefore end up with fewer than their share.
                if (masses.Any(k => k.C != c && ((p - k.C) / k.R).Length() < 0.72f)) continue;
                // cards lie loosely on the crown, and droop a little
                var u = Vector3.Normalize(Vector3.Cross(n + new Vector3(F(dice), F(dice), F(dice)) * 0.9f, new(F(dice), F(dice), F(dice))));
                // The cross product makes v perpendicular to u, and both have length 1, so the
                // card is a square with edges of 2 * s.
                var v = Vector3.Normalize(Vector3.Cross(u, n + new Vector3(F(dice), F(dice), F(dice)) * 0.7f));
                float s = size * (0.75f + 0.5f * dice.NextSingle()), up = (p.Y - low) / (high - low);
                // Mixes the direction out of this mass with the direction out of the whole crown,
                // raised a little, so that light runs on across the seams between masses.
                var shade = Vector3.Normalize(n * 0.6f + Vector3.Normalize(p - middle + Vector3.UnitY * 0.3f) * 0.7f);
                // Foliage gets darker towards the foot of the crown: the factor is 0.66 at its
                // lowest point and 1 at its top. A given colour multiplies this shading and does
                // not replace it.
                var tint = (colour ?? Vector3.One) * Vector3.Lerp(new(0.74f, 0.80f, 0.74f), new(1f, 0.98f, 0.84f), dice.NextSingle())
                    * (0.66f + 0.34f * up);
                // The limit of 0.88 is the middle of the range of depth, so about half the cards
                // count as inner ones and have their last tint value cut to 0.62 of it.
                Card(mesh, p, u * s, v * s, shade, surface, Tint.Of(tint, (0.34f + 0.66f * up) * (depth > 0.88f ? 1 : 0.62f)));
            }
    }

    /// <summary>A climbing plant on a wall (the plane z = 0): dense at its foot, in tongues above. It flowers if it has a colour for that.</summary>
    public static void Climber(MeshBuilder mesh, float half, float height, int cards, float size, int seed, Vector3? blossom = null)
    {
        // The seed feeds both the dice and the phase of the waves below, so it fixes the outline
        // as well as the cards.
        var dice = new Random(seed);
        for (int i = 0; i < cards; i++)
        {
            float across = F(dice), up = dice.NextSingle();
            // The waves stay between 0.60 and 1 and form the tongues of the upper edge; the next
            // line lowers that edge by up to a quarter towards both sides.
            float waves = 0.80f + 0.13f * MathF.Sin(across * 4.3f + seed) + 0.07f * MathF.Sin(across * 13 + seed * 2);
            float top = height * waves * (1 - 0.25f * across * across);
            // The plant is thickest at its foot: cards stand 0.05 to 0.21 from the wall there, but
            // at most about 0.11 at the top. The least distance of 0.05 keeps their centres in
            // front of the wall.
            var p = new Vector3(across * half, up * top + size * 0.4f, 0.05f + 0.16f * dice.NextSingle() * (1 - 0.6f * up));
            var (sin, cos) = MathF.SinCos(dice.NextSingle() * MathF.Tau);
            float s = size * (0.75f + 0.5f * dice.NextSingle());
            Vector3 u = new Vector3(cos, sin, 0.25f * F(dice)) * s, v = new Vector3(-sin, cos, 0.25f * F(dice)) * s;
            var normal = Vector3.Normalize(new(0.5f * F(dice), 0.35f, 1));
            // Every third card is a blossom. Both branches of the tint take one draw, so a climber
            // with flowers has its cards in the same places as one without.
            bool blooms = blossom is not null && i % 3 == 0;
            var tint = blooms
                ? blossom!.Value * (0.8f + 0.4f * dice.NextSingle())
                : Vector3.Lerp(new(0.85f, 0.95f, 0.80f), new(1.25f, 1.20f, 0.95f), dice.NextSingle());
            // Blossoms move forward by 0.05 so that fewer of them vanish behind leaves.
            Card(mesh, blooms ? p + Vector3.UnitZ * 0.05f : p, u, v, normal, blooms ? Surface.Blossom : Surface.Leaf, Tint.Of(tint, 0.62f + 0.38f * up));
        }
    }

    /// <summary>The dark heart of a crown, which closes it for a few triangles.</summary>
    static void Core(MeshBuilder mesh, (Vector3 C, Vector3 R)[] masses, float k, Vector3? colour = null)
    {
        // Remembers where the gems begin, because Darken changes every vertex from there to the
        // end of the mesh. Bark that was added earlier keeps its normals.
        int from = mesh.Vertices.Count;
        foreach (var (c, r) in masses)
            mesh.Gem(c, r * k * 1.3f, Surface.Blade, Tint.Of(colour ?? new(0.034f, 0.056f, 0.016f), 0.7f));
        Darken(mesh, from);
    }

    /// <summary>Turns the core's normals half away from the sun, so that it looks like shade between the leaves, not like a ball.</summary>
    static void Darken(MeshBuilder mesh, int from)
    {
        // Each unit normal ends up pointing below the horizon: even one straight up becomes 0.5 -
        // 0.62 = -0.12 before it is normalised, and so points straight down.
        for (int i = from; i < mesh.Vertices.Count; i++)
            mesh.Vertices[i] = mesh.Vertices[i] with { Normal = Vector3.Normalize(mesh.Vertices[i].Normal * 0.5f - Vector3.UnitY * 0.62f) };
    }

    /// <summary>
    /// A round tree with one central mass and five to seven more around it, for seeds from 0 up.
    /// The masses are drawn alike at each detail; coarser levels leave out roots and then limbs,
    /// use fewer sides for the bark, and get a larger core to close the crown.
    /// </summary>
    public static MeshBuilder Broadleaf(int seed, int cards, float size, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(seed);
        var mass = new List<(Vector3, Vector3)> { (new(0, 5.2f, 0), new(2.0f, 1.9f, 2.0f)) };
        int limbs = 5 + seed % 3;
        for (int i = 0; i < limbs; i++)
        {
            // Limbs are spread evenly round the trunk and then turned by up to 0.45 radians, so
            // the crown has no bare side and no visible regularity.
            float a = i * MathF.Tau / limbs + F(dice) * 0.45f, far = 1.5f + 0.7f * dice.NextSingle(), y = 3.5f + 2.2f * dice.NextSingle(),
                r = 1.0f + 0.55f * dice.NextSingle();
            var c = new Vector3(MathF.Cos(a) * far, y, MathF.Sin(a) * far);
            mass.Add((c, new(r, r * 0.82f, r)));
            // The limb ends in the centre of its mass, where leaves cover its tip. The remainder
            // applies to 0.2 * i alone, so limbs leave the trunk at a few different heights from
            // 1.7 up.
            if (detail < 2) mesh.Tube(new(0, 1.7f + 0.2f * i % 0.6f, 0), c, 0.10f, Surface.Bark, detail == 0 ? 6 : 3, 0.03f, false);
        }

        if (detail == 0) AddRoots(mesh, seed, 0.24f);
        // The two parts of the trunk share the point at height 2.4 and the radius 0.16, which must
        // change together or the bark shows a step. The foot starts 0.4 below the ground, which
        // leaves some cover on a slope.
        mesh.Tube(new(0, -0.4f, 0), new(0.08f, 2.4f, 0), 0.24f, Surface.Bark, detail == 0 ? 10 : 5, 0.16f, false);
        mesh.Tube(new(0.08f, 2.4f, 0), new(0, 5.5f, 0), 0.16f, Surface.Bark, detail == 0 ? 8 : 4, 0.04f, false);
        Core(mesh, [.. mass], detail == 2 ? 0.70f : detail == 1 ? 0.48f : 0.24f);
        Crown(mesh, [.. mass], cards, size, dice);
        return mesh;
    }

    /// <summary>A trunk widens into the ground, and roots run out of it.</summary>
    static void AddRoots(MeshBuilder mesh, int seed, float trunk)
    {
        const int roots = 5;
        mesh.Tube(new(0, -0.1f, 0), new(0, 0.85f, 0), trunk * 1.75f, Surface.Bark, 10, trunk * 0.98f, false);
        for (int i = 0; i < roots; i++)
        {
            // The angles come from the seed by a sine and not from the dice. Roots exist only at
            // detail 0, and drawing here would give its crown another shape than that of the
            // coarser levels.
            var (sin, cos) = MathF.SinCos(seed + i * MathF.Tau / roots + 0.35f * MathF.Sin(seed * 7 + i * 5));
            // A root starts inside the widened foot and ends below the ground, so neither end is
            // seen on level ground. For a trunk of 0.24 it runs from 0.22 to 0.86 from the axis.
            Vector3 from = new(cos * trunk * 0.9f, 0.42f, sin * trunk * 0.9f), to = new(cos * trunk * 3.6f, -0.12f, sin * trunk * 3.6f);
            mesh.Tube(from, to, trunk * 0.50f, Surface.Bark, 6, trunk * 0.16f, false);
        }
    }

    /// <summary>A tall, narrow column, as along country avenues.</summary>
    public static MeshBuilder Poplar(int seed, int cards, float size, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(seed);
        (Vector3, Vector3)[] mass = [(new(0, 3.4f, 0), new(1.05f, 2.2f, 1.05f)), (new(0.12f, 6.2f, 0.1f), new(1.2f, 2.6f, 1.15f)),
            (new(-0.05f, 9.4f, 0), new(0.85f, 2.6f, 0.85f)), (new(0, 11.9f, 0), new(0.42f, 1.5f, 0.42f))];
        // The masses are fixed and each overlaps the next in height, so the column has no gap; the
        // seed changes only the cards. The trunk can stop at 6 because it is inside the second
        // mass there.
        mesh.Tube(new(0, -0.4f, 0), new(0, 6, 0), 0.20f, Surface.Bark, detail == 0 ? 8 : 4, 0.08f, false);
        Core(mesh, mass, detail == 2 ? 0.74f : 0.5f);
        Crown(mesh, mass, cards, size, dice, new(0.86f, 0.96f, 0.9f));
        return mesh;
    }

    /// <summary>
    /// A conical tree of drooping cards, one for each bough, with a second below it at detail 0. It
    /// needs at least two boughs, since the height of each is found by dividing by boughs - 1.
    /// </summary>
    public static MeshBuilder Conifer(int seed, int boughs, float size, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(seed);
        float height = 10.5f;
        if (detail == 0) AddRoots(mesh, seed, 0.19f);
        mesh.Tube(new(0, -0.4f, 0), new(0, height * 0.96f, 0), 0.20f, Surface.Bark, detail == 0 ? 8 : 4, 0.02f, false);
        // The coarser levels lack the second card on each bough, so a dark cone inside keeps the
        // tree from looking transparent.
        if (detail > 0)
            mesh.Lathe([new(1.3f, 0.2f), new(1.5f, 1.05f), new(height, 0.03f)], 6, Surface.Blade, Upright,
                0, MathF.Tau, false, Tint.Of(0.015f, 0.026f, 0.013f, 0.5f));
        for (int i = 0; i < boughs; i++)
        {
            // whorls: rings of boughs that sag with their length
            float t = i / (boughs - 1f), k = MathF.Pow(t, 0.82f), y = 1.1f + k * (height - 1.2f), a = i * 2.4f + F(dice) * 0.4f,
                len = ((1 - k) * 2.55f + 0.32f) * (0.72f + 0.42f * Noise(a, i));
            var o = new Vector3(MathF.Cos(a), 0, MathF.Sin(a));
            var along = o * len - Vector3.UnitY * len * (0.34f - 0.30f * k);
            var side = new Vector3(-o.Z, F(dice) * 0.25f, o.X) * len * 0.40f * size;
            // The card's centre lies halfway along the bough and its half length is 0.55 of it, so
            // it reaches slightly past the trunk's axis and leaves no gap at the bark.
            var p = new Vector3(0, y, 0) + along * 0.5f;
            var n = Vector3.Normalize(o * 0.75f + Vector3.UnitY * 0.62f);
            Card(mesh, p, side, along * 0.55f, n, Surface.Needle,
                Tint.Of(Vector3.Lerp(new(0.80f, 0.92f, 0.95f), new(1.1f, 1.06f, 0.86f), dice.NextSingle()) * (0.72f + 0.28f * k), 0.42f
                + 0.5f * k));
            if (detail == 0)
                Card(mesh, p + along * 0.12f - Vector3.UnitY * 0.16f, side * 0.72f + Vector3.UnitY * len * 0.12f, along * 0.46f, n,
                    Surface.Needle, Tint.Of(0.70f, 0.78f, 0.72f, 0.36f + 0.4f * k));
        }
        return mesh;
        // Varies from 0 to 1 without touching the dice.
        float Noise(float x, float y) => 0.5f + 0.5f * MathF.Sin(x * 3.1f + seed) * MathF.Cos(y * 0.37f + seed * 2);
    }

    /// <summary>
    /// A leaning trunk of stacked rings with folded fronds at its top. Detail changes only the
    /// trunk and its head; the number of fronds and of their parts is up to the caller.
    /// </summary>
    public static MeshBuilder Palm(int seed, int fronds, int parts, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(seed);
        Vector3 last = new(0, -0.4f, 0), top = default;
        int rings = detail == 0 ? 34 : 5; // scars of old leaves, each a little wider above than below
        for (int i = 1; i <= rings; i++)
        {
            float k = i / (float)rings, thick = 0.25f - 0.09f * k + 0.05f * MathF.Pow(1 - k, 8);
            // The sideways shift grows with the square of the height, so the trunk leaves the
            // ground upright and bends further up. After the loop, top holds the last point,
            // (0.75, 7.2, 0.1), from which the fronds grow.
            top = new(0.75f * k * k, 7.2f * k, 0.1f * k);
            mesh.Tube(last, top, thick * (detail == 0 ? 0.96f : 1), Surface.Bark, detail == 0 ? 9 : 4, thick * (detail == 0 ? 1.05f : 1), false,
                Tint.Of(new Vector3(1.05f, 1.0f, 0.92f) * (0.90f + 0.16f * (i * 0.618f % 1)), detail == 0 && i % 2 == 0 ? 0.88f : 1));
            last = top;
        }

        if (detail < 2)
            mesh.RoundBox(top + new Vector3(0, 0.05f, 0), new(0.30f, 0.42f, 0.30f), 0.28f, Surface.Bark, null, 1,
                Tint.Of(0.8f, 0.6f, 0.3f));
        for (int i = 0; i < fronds; i++)
        {
            // The first fronds rise steeply at about 1.25 radians and the last hang at about -0.7,
            // so the order of i runs from young to old leaves. The tint below darkens in the same
            // order.
            float a = i * 2.4f + F(dice) * 0.25f, rise = 1.25f - 1.95f * i / fronds + F(dice) * 0.14f, len = 3.5f + 0.6f * F(dice),
                wide = 0.50f;
            var o = new Vector3(MathF.Cos(a), 0, MathF.Sin(a));
            var side = new Vector3(-o.Z, 0, o.X) * wide;
            // The point at fraction k of the stem, which sags with the square of k. With a rise of
            // 0 and a length of 3.5 the tip lies 3.15 out and 2.3 below the top.
            Vector3 At(float k) => top + o * len * k * MathF.Cos(rise * 0.55f) * (1 - 0.10f * k * k) + Vector3.UnitY
                * (len * k * MathF.Sin(rise) - 2.3f * k * k * (1 + 0.3f * MathF.Abs(rise)));
            uint tint = Tint.Of(Vector3.Lerp(new(0.60f, 0.74f, 0.66f), new(0.98f, 0.96f, 0.72f), dice.NextSingle()), 0.40f + 0.5f
                * MathF.Max(0, 1 - i / (float)fronds));
            for (int k = 0; k < parts; k++)
                foreach (int s in Sides)
                {
                    // the two halves hang from the stem like a roof
                    float e = k / (float)parts, f = (k + 1f) / parts;
                    var hang = -Vector3.UnitY * (0.22f + 0.42f * e);
                    var n = Vector3.Normalize(Vector3.UnitY + side * s * 0.5f + o * e * 0.6f);
                    uint v = mesh.Add(At(e), n, new(0.5f, e), Surface.Frond, tint);
                    // The inner edge of both halves follows the stem at 0.5 across the picture,
                    // and the outer edge is at 0 or 1, so each half shows its own side of the
                    // leaf.
                    mesh.Add(At(f), n, new(0.5f, f), Surface.Frond, tint);
                    mesh.Add(At(f) + side * s + hang, n, new(0.5f + 0.5f * s, f), Surface.Frond, tint);
                    mesh.Add(At(e) + side * s + hang, n, new(0.5f + 0.5f * s, e), Surface.Frond, tint);
                    mesh.Triangle(v, v + 1, v + 2);
                    mesh.Triangle(v, v + 2, v + 3);
                }
        }
        return mesh;
    }

    /// <summary>Flowers sit on the outside of a plant, in the light.</summary>
    public static void Bloom(MeshBuilder mesh, (Vector3 C, Vector3 R)[] masses, int cards, float size, int seed, Vector3 blossom) =>
        Crown(mesh, [.. masses.Select(mass => (mass.C + Vector3.UnitY * mass.R.Y * 0.12f, mass.R * 1.08f))], cards, size, new(seed), blossom, Surface.Blossom);

    public static MeshBuilder Bush(int seed, int cards, float size, Vector3? blossom = null)
    {
        var mesh = new MeshBuilder();
        (Vector3, Vector3)[] mass = [(new(0, 0.55f, 0), new(0.80f, 0.70f, 0.80f)), (new(0.62f, 0.40f, 0.2f), new(0.55f, 0.5f, 0.55f)),
            (new(-0.5f, 0.36f, 0.35f), new(0.52f, 0.48f, 0.52f)), (new(-0.1f, 0.34f, -0.6f), new(0.55f, 0.45f, 0.55f))];
        Core(mesh, mass, 0.50f);
        Crown(mesh, mass, cards, size, new(seed));
        if (blossom is { } petals) Bloom(mesh, mass, cards * 2 / 3, size * 0.62f, seed + 1, petals);
        return mesh;
    }

    /// <summary>A stretch of hedge, 3 m long. Stretches overlap a little.</summary>
    public static MeshBuilder Hedge(int cards, float size)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(5);
        (Vector3, Vector3)[] mass = [.. Enumerable.Range(0,
            4).Select(i => (new Vector3(-1.2f + i * 0.8f, 0.62f + 0.06f * F(dice), 0.05f * F(dice)),
            new Vector3(0.66f, 0.68f + 0.08f * F(dice), 0.48f)))];
        Core(mesh, mass, 0.82f);
        Crown(mesh, mass, cards, size, dice, new(0.82f, 0.88f, 0.80f));
        return mesh;
    }

    /// <summary>Three metres of a vineyard row: a post, two wires and a wall of leaves with grapes.</summary>
    public static MeshBuilder Vine(int cards, float size, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(8);
        mesh.Beam(-1.5f, -0.3f, 0, -1.5f, 1.75f, 0, 0.045f, Surface.Bark, Tint.Grey(1));
        if (detail == 0)
            for (int i = 0; i < 3; i++)
                mesh.Tube(new(-1 + i, -0.2f, 0), new(-1.1f + i, 0.8f, 0.05f), 0.04f, Surface.Bark, 4, 0.03f, false);
        (Vector3, Vector3)[] mass = [.. Enumerable.Range(0,
            4).Select(i => (new Vector3(-1.15f + i * 0.78f, 1.12f + 0.1f * F(dice), 0.05f * F(dice)), new Vector3(0.55f, 0.55f, 0.24f)))];
        if (detail < 2) Core(mesh, mass, 0.6f);
        else mesh.Box(-1.5f, 0.55f, -0.16f, 1.5f, 1.5f, 0.16f, Surface.Blade, Tint.Of(0.050f, 0.072f, 0.020f, 0.8f));
        Crown(mesh, mass, cards, size, dice, new(1.0f, 0.98f, 0.72f));
        return mesh;
    }

    /// <summary>Grass: a patch of short blades, a clump with seed heads, a patch with flowers. Normals point straight up, so that they
    /// shade like the ground. Close by blades are slender and bend over; from afar there are fewer, wider ones.</summary>
    public static MeshBuilder Grass(int kind, int detail)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(3 + kind);
        int n = kind == 1 ? 34 : detail == 2 ? 28 : 42;
        float half = detail switch { 0 => kind == 1 ? 0.0026f : 0.0045f, 1 => 0.0065f, _ => 0.0095f }; // metres; the game draws clumps twice as wide
        void Blade(Vector3 p, Vector3 w, Vector3 lean, float h, uint low, uint high)
        {
            uint Add(Vector3 at, uint tint) => mesh.Add(at, Vector3.UnitY, default, Surface.Blade, tint);
            uint k = Add(p - w, low);
            Add(p + w, low);
            if (detail == 0)
            {
                var knee = p + (lean * 0.35f + Vector3.UnitY * 0.62f) * h;
                Add(knee - w * 0.8f, high);
                Add(knee + w * 0.8f, high);
                Add(p + (lean * 1.5f + Vector3.UnitY * 0.93f) * h, high);
                mesh.Triangle(k, k + 1, k + 3);
                mesh.Triangle(k, k + 3, k + 2);
                mesh.Triangle(k + 2, k + 3, k + 4);
                return;
            }
            Add(p + (lean + Vector3.UnitY) * h, high);
            mesh.Triangle(k, k + 1, k + 2);
        }

        for (int i = 0; i < n; i++)
        {
            var(sn, cs) = MathF.SinCos(dice.NextSingle() * 6.3f);
            float d = MathF.Sqrt(dice.NextSingle()) * (kind == 1 ? 0.42f : 0.60f), h = kind == 1 ? 0.24f + 0.26f * dice.NextSingle()
                : 0.08f + 0.15f * dice.NextSingle();
            var p = new Vector3(sn * d, -0.02f, cs * d);
            var(a, b) = MathF.SinCos(dice.NextSingle() * 6.3f);
            var w = new Vector3(a, 0, b) * half;
            var lean = new Vector3(b, 0, a) * (0.25f + 0.35f * dice.NextSingle());
            float dry = dice.NextSingle();
            Blade(p, w, lean, h, Tint.Of(0.74f, 0.78f, 0.66f, 0.85f),
                Tint.Of(Vector3.Lerp(new(0.92f, 1f, 0.72f), new(1f, 0.93f, 0.78f), dry)));
            if (kind == 1 && i % 4 == 0)
            {
                var top = p + (lean * (detail == 0 ? 1.4f : 1) + Vector3.UnitY * (detail == 0 ? 0.9f : 1)) * h;
                Blade(top - Vector3.UnitY * 0.03f, w * 1.85f, lean * 0.5f, 0.10f, Tint.Of(1, 0.92f, 0.7f), Tint.Of(1, 0.9f, 0.7f));
            }

            if (kind != 2 || i % 3 != 0) continue;
            uint petal = Tint.Of(new Vector3[] { new(0.85f, 0.85f, 0.80f), new(0.80f, 0.55f, 0.03f), new(0.62f, 0.05f, 0.03f),
                new(0.30f, 0.16f, 0.58f) }[i / 3 % 4]);
            var f = p + Vector3.UnitY * (h + 0.08f) + lean * h;
            float r = 0.012f + 0.007f * dice.NextSingle();
            if (detail == 0)
            {
                AddFlower(mesh, p, f, r * 1.6f, petal);
                continue;
            }
            uint v = mesh.Add(f + new Vector3(-r, 0, -r), Vector3.UnitY, default, Surface.Flower, petal);
            mesh.Add(f + new Vector3(r, 0.012f, -r), Vector3.UnitY, default, Surface.Flower, petal);
            mesh.Add(f + new Vector3(r, 0, r), Vector3.UnitY, default, Surface.Flower, petal);
            mesh.Add(f + new Vector3(-r, 0.012f, r), Vector3.UnitY, default, Surface.Flower, petal);
            mesh.Triangle(v, v + 1, v + 2);
            mesh.Triangle(v, v + 2, v + 3);
        }
        return mesh;
    }

    /// <summary>A stalk and five petals, for the closest level of detail.</summary>
    static void AddFlower(MeshBuilder mesh, Vector3 foot, Vector3 head, float reach, uint petal)
    {
        const int Petals = 5;
        const float HalfPetal = 0.5f, Rise = 0.15f; // radians; metres up for each metre out
        uint Add(Vector3 at, Surface surface, uint tint) => mesh.Add(at, Vector3.UnitY, default, surface, tint);

        uint green = Tint.Of(0.74f, 0.78f, 0.66f, 0.85f), stalk = Add(foot, Surface.Blade, green);
        foreach (int side in Sides) Add(head + new Vector3(side, 0, side) * 0.002f, Surface.Blade, green);
        mesh.Triangle(stalk, stalk + 1, stalk + 2);

        uint middle = Add(head, Surface.Flower, petal);
        for (uint i = 0; i < Petals; i++)
        {
            foreach (int side in Sides)
            {
                var (z, x) = MathF.SinCos(i * MathF.Tau / Petals + side * HalfPetal);
                Add(head + new Vector3(x, Rise, z) * reach, Surface.Flower, petal);
            }
            mesh.Triangle(middle, middle + 2 * i + 1, middle + 2 * i + 2);
        }
    }

    /// <summary>Reeds at the water's edge.</summary>
    public static MeshBuilder Reeds(int stalks)
    {
        var mesh = new MeshBuilder();
        var dice = new Random(6);
        for (int i = 0; i < stalks; i++)
        {
            var p = new Vector3(F(dice), 0, F(dice)) * 0.9f;
            var lean = new Vector3(F(dice), 0, F(dice)) * 0.35f;
            float h = 1.1f + 0.9f * dice.NextSingle();
            var w = new Vector3(0.018f, 0, 0.006f);
            uint v = mesh.Add(p - w, Vector3.UnitY, default, Surface.Blade, Tint.Of(0.10f, 0.12f, 0.04f, 0.7f));
            mesh.Add(p + w, Vector3.UnitY, default, Surface.Blade, Tint.Of(0.10f, 0.12f, 0.04f, 0.7f));
            mesh.Add(p + (lean + Vector3.UnitY) * h, Vector3.UnitY, default, Surface.Blade, Tint.Of(0.28f, 0.25f, 0.11f));
            mesh.Triangle(v, v + 1, v + 2);
            if (i % 3 == 0)
                mesh.Beam(p + (lean + Vector3.UnitY) * h * 0.93f, p + (lean + Vector3.UnitY) * h * 1.06f, 0.022f, Surface.Blade,
                    Tint.Of(0.12f, 0.07f, 0.03f));
        }
        return mesh;
    }
}
