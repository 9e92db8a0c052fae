/*
 * Builds the mesh of one house from a style table, in a fine or a coarse version. Make picks the
 * style, and the constructor then does all the work in a fixed order: colours, front wall, sides
 * and back, roof. Walls are laid out flat in their own x and y with z pointing outwards, and a
 * matrix turns them into place, so the helpers for openings, bars, shutters and balconies serve
 * every side. The parts append to one shared mesh and most random choices draw from one shared
 * dice, so inserting, removing or reordering a draw changes whatever is drawn after it. Pick is
 * the exception: it hashes its arguments and leaves the dice alone.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places;

/// <summary>
/// A new family also needs an entry in Houses.Styles, because Make looks it up by key and throws if
/// there is none.
/// </summary>
public enum Family { OldTown, Boulevard, Suburb, Fishing, Farm, Industrial }

/// <summary>
/// Along has its ridge parallel to the front, Across has it running from front to back. Only these
/// two get their height from Pitch; the others use fixed heights in Top.
/// </summary>
public enum Roof { Along, Across, Mansard, Terrace, Saw }

/// <summary>What makes a family of houses, in metres.</summary>
public sealed record HouseStyle(float Bay, float Ground, float Storey, float WindowWidth, float WindowHeight, float Sill, float Deep,
    Roof Roof, float Pitch, bool Shops, bool Detached, float Shutters = 0, float Balconies = 0, Surface Wall = Surface.Plaster,
    float Trim = 0.11f);

/// <summary>
/// One builder for six families. Openings are real holes with a reveal, because their shadows make a plain wall believable. From 90 m on
/// the same house is drawn with flat windows, at a twentieth of the triangles. The plaster takes its colour from the instance.
/// </summary>
public sealed class Houses
{
    /// <summary>
    /// Pitch is rise per metre of half span: 0.85 on a depth of 9 puts the ridge 4.5 * 0.85 = 3.83
    /// m above the eaves. Trim is more than a thickness, since Wall compares it with 0.06, 0.1 and
    /// 0.15 to decide which mouldings a house gets. A small change across one of these limits adds
    /// or removes whole parts.
    /// </summary>
    public static readonly Dictionary<Family, HouseStyle> Styles = new()
    {
        [Family.OldTown] = new(2.5f, 3.3f, 2.8f, 0.95f, 1.45f, 0.80f, 9, Roof.Along, 0.85f, true, false, Shutters: 0.8f, Balconies: 0.2f,
            Trim: 0.07f),
        [Family.Boulevard] = new(2.3f, 4.2f, 3.4f, 1.15f, 2.15f, 0.55f, 12, Roof.Mansard, 1.5f, true, false, Balconies: 0.45f, Trim: 0.16f),
        [Family.Suburb] = new(3.0f, 2.9f, 2.7f, 1.5f, 1.25f, 0.90f, 9, Roof.Along, 0.75f, false, true, Shutters: 0.3f, Trim: 0.05f),
        [Family.Fishing] = new(2.1f, 2.7f, 2.5f, 0.95f, 1.15f, 0.85f, 7.5f, Roof.Across, 1.05f, false, true, Shutters: 0.5f, Trim: 0.12f),
        [Family.Farm] = new(3.1f, 2.9f, 2.6f, 0.90f, 1.1f, 0.95f, 8.5f, Roof.Along, 0.80f, false, true, Shutters: 0.6f, Wall: Surface.Stone,
            Trim: 0.10f),
        [Family.Industrial] = new(4.2f, 4.6f, 4.0f, 2.9f, 1.9f, 1.3f, 26, Roof.Saw, 0.55f, false, true, Wall: Surface.Brick, Trim: 0.06f),
    };

    /// <summary>
    /// Filled while the constructor runs; Make hands it out and drops the rest of the object.
    /// </summary>
    readonly MeshBuilder mesh = new();
    readonly HouseStyle st;
    readonly bool fine;
    readonly Random dice;
    /// <summary>
    /// x0 is the left edge and therefore negative, so -x0 is the right edge. top is the height of
    /// the eaves, where the walls end and the roof begins.
    /// </summary>
    readonly float x0, top;
    readonly int floors;
    /// <summary>
    /// Packed colours, drawn once so that all windows and doors of a house match.
    /// </summary>
    readonly uint trim, frame, shutter;

    /// <summary>
    /// The front looks along z, its foot stands at the origin. In a row, its sides are blank; a detached house has windows all round.
    /// </summary>
    public static MeshBuilder Make(Family family, int seed, float wide, int floors, bool fine, bool isDetached)
    {
        var style = Styles[family];
        // The pattern covers both families, so seeds 3, 7, 11 and so on give either of them a roof
        // garden. The with expression makes a copy, which leaves the shared table untouched.
        if (family is Family.OldTown or Family.Boulevard && seed % 4 == 3) style = style with { Roof = Roof.Terrace };
        // The argument can only switch the detached form on; a style that is detached in the table
        // stays so when it is false.
        return new Houses(isDetached ? style with { Detached = true } : style, seed, wide, floors, fine).mesh;
    }

    Houses(HouseStyle style, int seed, float wide, int floors, bool fine)
    {
        // These fields must be set before the first call of Wall, which reads them directly and
        // through Pick.
        st = style;
        dice = new(seed);
        this.fine = fine;
        this.floors = floors;
        x0 = -wide / 2;
        // The ground floor has its own height and only the floors above it count as storeys: three
        // floors of the old town reach 3.3 + 2 * 2.8 = 8.9 m.
        top = st.Ground + st.Storey * (floors - 1);
        trim = Tint.Of(new[] { new Vector3(0.98f, 0.95f, 0.90f), new(0.86f, 0.80f, 0.70f), new(0.95f, 0.95f, 0.95f) }[dice.Next(3)]);
        frame = Tint.Of(new[] { new Vector3(0.10f, 0.16f, 0.15f), new(0.20f, 0.10f, 0.06f), new(0.09f, 0.12f, 0.19f),
            new(0.75f, 0.73f, 0.68f) }[dice.Next(4)]);
        shutter = Tint.Of(new[] { new Vector3(0.14f, 0.30f, 0.28f), new(0.36f, 0.16f, 0.11f), new(0.18f, 0.28f, 0.42f),
            new(0.30f, 0.36f, 0.24f) }[dice.Next(4)]);
        Wall(Matrix4x4.Identity, wide, true);
        // Rotates first and shifts afterwards, so a wall turns about the middle of its own foot. A
        // quarter turn makes +z point to +x, which is outwards on the right side.
        Matrix4x4 Turn(float a, float x, float z) => Matrix4x4.CreateRotationY(a) * Matrix4x4.CreateTranslation(x, 0, z);
        if (st.Detached)
        {
            // Side walls are as long as the house is deep, and their middle lies half that depth
            // behind the front.
            Wall(Turn(MathF.PI / 2, -x0, -st.Deep / 2), st.Deep, false);
            Wall(Turn(-MathF.PI / 2, x0, -st.Deep / 2), st.Deep, false);
            Wall(Turn(MathF.PI, 0, -st.Deep), wide, false);
        }
        else
        {
            // Blank sides and back need one quad each, up to the eaves; the roof adds the gables
            // above them.
            uint w = Tint.Grey(0.96f);
            float d = -st.Deep;
            mesh.Quad(new(x0, 0, d), new(x0, 0, 0), new(x0, top, 0), new(x0, top, d), st.Wall, w);
            mesh.Quad(new(-x0, 0, 0), new(-x0, 0, d), new(-x0, top, d), new(-x0, top, 0), st.Wall, w);
            mesh.Quad(new(-x0, 0, d), new(x0, 0, d), new(x0, top, d), new(-x0, top, d), st.Wall, w);
            // painted on party walls; a neighbour hides it
            if (fine)
                foreach (int s in Sides)
                    mesh.Picture(new(s * (-x0 + 0.02f), 5.4f, d * 0.42f), new(0, 0, -s * 1.7f), new(0, 3.1f, 0), Surface.Poster,
                        dice.Next(6), 4, 2);
        }

        Top(wide);
    }

    /// <summary>
    /// Draws a rectangle from the lower left corner (a, b) to the upper right (c, d) in the plane z
    /// of a wall, wound anticlockwise as seen from outside.
    /// </summary>
    void Rect(Matrix4x4 t, float a, float b, float c, float d, float z, Surface surface, uint tint)
    {
        // Callers may pass strips without area. A door starts at the floor, for example, so the
        // strip below it has no height and is dropped here.
        if (c <= a + 0.001f || d <= b + 0.001f) return;
        Vector3 P(float x, float y) => Vector3.Transform(new(x, y, z), t);
        mesh.Quad(P(a, b), P(c, b), P(c, d), P(a, d), surface, tint);
    }

    /// <summary>A hole with its four inner faces, and whatever stands in it.</summary>
    void Opening(Matrix4x4 t, float a, float b, float c, float d, float depth, Surface pane, uint tint, uint reveal)
    {
        // The coarse wall has no hole, so the pane lies 3 cm in front of it; in the same plane the
        // two would flicker.
        if (!fine)
        {
            Rect(t, a, b, c, d, 0.03f, pane, tint);
            return;
        }

        Vector3 P(float x, float y, float z) => Vector3.Transform(new(x, y, z), t);
        var w = st.Wall == Surface.Plaster ? Surface.Wall : st.Wall;
        // Left, right, top and bottom, wound so that they face into the hole. The pane then closes
        // it at the back.
        mesh.Quad(P(a, b, 0), P(a, b, -depth), P(a, d, -depth), P(a, d, 0), w, reveal);
        mesh.Quad(P(c, b, -depth), P(c, b, 0), P(c, d, 0), P(c, d, -depth), w, reveal);
        mesh.Quad(P(a, d, -depth), P(c, d, -depth), P(c, d, 0), P(a, d, 0), w, reveal);
        mesh.Quad(P(a, b, 0), P(c, b, 0), P(c, b, -depth), P(a, b, -depth), w, reveal);
        Rect(t, a, b, c, d, -depth, pane, tint);
    }

    /// <summary>
    /// Draws a frame of four bars inside the rectangle, columns - 1 uprights that divide it evenly,
    /// and one crossbar.
    /// </summary>
    void Bars(Matrix4x4 t, float a, float b, float c, float d, float z, float bar, uint tint, int columns)
    {
        void B(float e, float f, float g, float k) => mesh.Box(e, f, z, g, k, z + 0.045f, Surface.Wall, tint, t);
        B(a, b, a + bar, d);
        B(c - bar, b, c, d);
        B(a, d - bar, c, d);
        B(a, b, c, b + bar);
        for (int i = 1; i < columns; i++)
        {
            float x = a + (c - a) * i / columns;
            B(x - bar / 2, b, x + bar / 2, d);
        }

        // The crossbar sits at 68 percent of the height, which leaves smaller panes on top. Shop
        // windows pass one column and so get neither uprights nor crossbar.
        if (columns > 1) B(a, b + (d - b) * 0.68f, c, b + (d - b) * 0.68f + bar * 0.8f);
    }

    /// <summary>By night two of five windows are lit; alpha tells the shader which.</summary>
    uint Lit(float chance) => Tint.Of(Vector3.Lerp(new(1f, 0.40f, 0.13f), new(1f, 0.62f, 0.34f), dice.NextSingle())
        * (0.35f + 0.65f * dice.NextSingle()), dice.NextSingle() < chance ? 1 : 0.3f);
    /// <summary>
    /// Divides a wall into floors and bays and fills each cell with plain wall, a door or a window
    /// with its ornaments. Works in the flat coordinates of the wall, centred on x = 0; t moves the
    /// result to its side of the house.
    /// </summary>
    void Wall(Matrix4x4 t, float wide, bool front)
    {
        uint wall = Tint.Grey(1);
        // Rounds down, so bays grow rather than shrink: 9.6 m at 2.5 m a bay gives 3 bays of 3.2
        // m. A wall narrower than one bay still gets one.
        int bays = Math.Max(1, (int)(wide / st.Bay));
        float bay = wide / bays, left = -wide / 2;
        // Shopfronts draws the ground floor of houses with shops, so the loop starts above it.
        int from = front && st.Shops ? 1 : 0;
        bool gate = front && st.Wall == Surface.Brick;
        // The middle bay, or the one right of the middle when the number is even; -1 matches no
        // bay.
        int door = front && !st.Shops ? bays / 2 : -1;
        for (int f = from; f < floors; f++)
            for (int b = 0; b < bays; b++)
            {
                // l, r, y and h describe the cell, while a window spans mid - half to mid + half
                // and lo to hi.
                float l = left + b * bay, r = l + bay, y = f == 0 ? 0 : st.Ground + (f - 1) * st.Storey, h = f == 0 ? st.Ground : st.Storey,
                    half = st.WindowWidth / 2, mid = l + bay / 2, lo = y + st.Sill, hi = lo + st.WindowHeight;
                // On brick fronts the middle bay and bays 1, 4, 7 and so on become gates: of six
                // bays these are 1, 3 and 4.
                bool isDoor = f == 0 && (b == door || gate && b % 3 == 1), balcony = front && f > 0 && Pick(b, f) < st.Balconies;
                if (isDoor)
                {
                    half = gate ? 1.7f : 0.52f;
                    lo = y;
                    hi = y + (gate ? 3.8f : 2.15f);
                }
                else if (balcony) lo = y + 0.08f;
                // And binds tighter than or here: apart from brick houses, side and back walls
                // have windows in even bays only. A blank bay draws nothing from the dice.
                if (!front && !st.Detached || !front && b % 2 == 1 && st.Wall != Surface.Brick)
                {
                    Rect(t, l, y, r, y + h, 0, st.Wall, wall);
                    continue;
                }

                float a = mid - half, c = mid + half;
                // The fine wall leaves a hole between four rectangles. The coarse one covers the
                // whole floor with a single quad at bay 0, which is never a blank bay on a
                // detached house.
                if (fine)
                {
                    Rect(t, l, y, r, lo, 0, st.Wall, wall);
                    Rect(t, l, hi, r, y + h, 0, st.Wall, wall);
                    Rect(t, l, lo, a, hi, 0, st.Wall, wall);
                    Rect(t, c, lo, r, hi, 0, st.Wall, wall);
                }
                else if (b == 0) Rect(t, left, y, -left, y + h, 0, st.Wall, wall);
                if (isDoor)
                {
                    Opening(t, a, lo, c, hi, 0.25f, gate ? Surface.Sheet : Surface.Wall, gate ? Tint.Of(0.30f, 0.42f, 0.50f) : frame, trim);
                    if (fine)
                    {
                        // Doorstep and canopy. Doors exist on the ground floor only, so the step
                        // can use heights from zero.
                        mesh.Box(a - 0.2f, 0, -0.1f, c + 0.2f, 0.14f, 0.5f, Surface.Kerb, Tint.Grey(0.9f), t);
                        if (!gate) mesh.Box(a - 0.3f, hi + 0.15f, 0, c + 0.3f, hi + 0.25f, 0.8f, Surface.Roof, Tint.Grey(0.9f), t);
                    }

                    continue;
                }

                // Lit draws its three values before the level of detail matters, so the upper
                // windows of a front are lit alike in the fine and coarse versions of the same
                // seed, style and size.
                Opening(t, a, lo, c, hi, 0.2f, Surface.Window, Lit(0.42f), trim);
                if (!fine) continue;
                // The bars start 1 cm in front of the pane, which is 20 cm deep in the wall.
                Bars(t, a, lo, c, hi, -0.19f, 0.06f, trim, st.Wall == Surface.Brick ? 5 : 2);
                float k = st.Trim;
                mesh.Box(a - 0.1f, lo - 0.09f, -0.02f, c + 0.1f, lo, k, Surface.Wall, trim, t);
                // Families with a Trim of 0.06 or less, suburb and industrial, keep the sill but
                // get no surround.
                if (k > 0.06f)
                {
                    mesh.Box(a - k, hi, 0, c + k, hi + 0.16f, 0.05f, Surface.Wall, trim, t);
                    mesh.Box(a - k, lo, 0, a, hi, 0.035f, Surface.Wall, trim, t);
                    mesh.Box(c, lo, 0, c + k, hi, 0.035f, Surface.Wall, trim, t);
                }

                // Small pediments above the first floor windows; only the boulevard has a Trim
                // above 0.15.
                if (k > 0.15f && f == 1)
                    mesh.Prism([new(a - 0.2f, hi + 0.24f), new(c + 0.2f, hi + 0.24f), new(mid, hi + 0.58f)], 0, 0.13f, Surface.Wall, trim,
                        t);
                // Balcony, shutters and window box or laundry exclude one another, because they
                // need the same space around the window. The shifted arguments of Pick give each
                // test a number of its own.
                if (balcony) Balcony(t, mid, y, MathF.Min(bay * 0.46f, 1.15f), b + f);
                else if (Pick(b + 5, f) < st.Shutters)
                    foreach (int e in Sides)
                    {
                        // An open leaf is a little narrower than half the window and hangs 5 cm
                        // beside it. With a window of 0.95 m, it is 0.44 m wide and its middle is
                        // 0.74 m from that of the window.
                        float w = half * 0.92f, x = mid + e * (half + w / 2 + 0.05f);
                        mesh.Box(x - w / 2, lo, 0.01f, x + w / 2, hi, 0.05f, Surface.Wall, shutter, t);
                        for (int s = 0; s < 4; s++)
                            mesh.Box(x - w / 2 + 0.05f, lo + 0.08f + s * (hi - lo) / 4.2f, 0.05f, x + w / 2 - 0.05f, lo + (s + 0.75f)
                                * (hi - lo) / 4.2f, 0.065f, Surface.Wall, shutter, t);
                    }
                else if (front && f > 0 && Pick(b, f + 9) < 0.22f)
                { // a window box with flowers, or laundry
                    // Even floors get the flowers and odd floors the laundry.
                    if (f % 2 == 0)
                    {
                        mesh.Box(a, lo - 0.02f, 0.08f, c, lo + 0.16f, 0.28f, Surface.Wall, Tint.Of(0.45f, 0.2f, 0.12f), t);
                        Plants(t, new(mid, lo + 0.26f, 0.2f), half, 9, b % 2 == 0 ? new(3.4f, 0.7f, 1.6f) : new(1.3f, 1.2f, 1));
                    }
                    else
                    {
                        mesh.Beam(Vector3.Transform(new(a - 0.3f, lo - 0.2f, 0.45f), t),
                            Vector3.Transform(new(c + 0.3f, lo - 0.2f, 0.45f), t), 0.008f, Surface.Gap);
                        // Four pieces 42 cm apart hang from the line; Pick varies their length
                        // between 45 and 65 cm.
                        for (int s = 0; s < 4; s++)
                            mesh.Box(a - 0.2f + s * 0.42f, lo - 0.2f - 0.45f - 0.2f * Pick(s, b), 0.445f, a + 0.12f + s * 0.42f, lo - 0.2f,
                                0.455f, Surface.Cloth, Tint.Of(new[] { new Vector3(1, 1, 1), new(0.25f, 0.4f, 0.7f), new(0.8f, 0.25f, 0.2f),
                                new(0.95f, 0.8f, 0.4f) }[(s + b) % 4]), t);
                    }
                }
            }

        // Has to come before the return below, because the coarse house needs its shops too.
        if (front && st.Shops) Shopfronts(t, wide);
        // Leaves out the cornice on coarse houses and on detached ones with the thinnest trim,
        // which is the suburb.
        if (!fine || st.Detached && st.Trim < 0.06f) return;
        if (front || st.Detached)
        {
            float o = st.Trim;
            mesh.Box(left - 0.01f, top - 0.05f, -0.1f, -left + 0.01f, top + 0.16f, 0.10f + o, Surface.Wall, trim, t);
            // A second, wider ledge on top of the first, for fronts with a Trim above 0.1.
            if (o > 0.1f && front) mesh.Box(left - 0.02f, top + 0.16f, -0.1f, -left + 0.02f, top + 0.32f, 0.26f + o, Surface.Wall, trim, t);
        }
    }

    /// <summary>
    /// A repeatable number from 0 to 1, both included, hashed from two small numbers and the width.
    /// It does not depend on the seed or on detail, so fine and coarse walls of one width agree.
    /// Callers test with "less than", so a share of 0 never succeeds.
    /// </summary>
    float Pick(int a, int b)
    {
        // The products may exceed the range of an int and rely on wrapping round.
        uint h = (uint)(a * 374761393 + b * 668265263 + (int)(x0 * 97));
        h = (h ^ h >> 13) * 1274126177;
        return (h >> 8 & 0xffff) / 65535f;
    }

    /// <summary>
    /// Grows the plants in a mesh of their own around the origin, then moves them to their place on
    /// the wall and with the wall into the house. Their random numbers are seeded from the count
    /// and the position, so the dice of the house do not advance.
    /// </summary>
    void Plants(Matrix4x4 t, Vector3 at, float half, int n, Vector3 colour)
    {
        var plant = new MeshBuilder();
        Flora.Crown(plant, [(Vector3.Zero, new(half, 0.2f, 0.18f))], n, 0.17f, new(n + (int)(at.X * 10)), colour);
        mesh.Append(plant, Matrix4x4.CreateTranslation(at) * t);
    }

    /// <summary>
    /// Floor slab, handrail on three sides and bars in front, 95 cm deep. k decides about the
    /// plants: multiples of 3 have none, and the other two remainders differ in colour.
    /// </summary>
    void Balcony(Matrix4x4 t, float x, float y, float half, int k)
    {
        mesh.Box(x - half, y - 0.08f, 0, x + half, y + 0.06f, 0.95f, Surface.Wall, trim, t);
        uint iron = Tint.Grey(1);
        float h = y + 1.05f;
        mesh.Box(x - half, h, 0.90f, x + half, h + 0.04f, 0.95f, Surface.Gap, iron, t);
        foreach (int s in Sides)
            mesh.Box(x + s * half - 0.02f, h, 0.0f, x + s * half + 0.02f, h + 0.04f, 0.95f, Surface.Gap, iron, t);
        // Thirteen bars make twelve equal gaps, with the first and last at the corners. They are
        // flat quads, which saves triangles on something so thin.
        for (int i = 0; i <= 12; i++)
        {
            float u = x - half + 2 * half * i / 12;
            mesh.Quad(P(u - 0.012f, y, 0.93f), P(u + 0.012f, y, 0.93f), P(u + 0.012f, h, 0.93f), P(u - 0.012f, h, 0.93f), Surface.Gap);
        }

        if (k % 3 != 0)
            Plants(t, new(x + 0.2f * half, h - 0.05f, 0.84f), half * 0.7f, 14, k % 3 == 1 ? new(3.2f, 0.6f, 0.9f) : new(1.1f, 1.1f, 0.9f));
        Vector3 P(float a, float b, float c) => Vector3.Transform(new(a, b, c), t);
    }

    /// <summary>Wide panes between piers with goods behind them, a name above, now and then an awning.</summary>
    void Shopfronts(Matrix4x4 t, float wide)
    {
        // Shops divide the front independently of the bays above: 9.6 m gives 2 shops of 4.8 m.
        int shops = Math.Max(1, (int)(wide / 4.4f));
        float shop = wide / shops, left = -wide / 2, g = st.Ground;
        uint plinth = Tint.Grey(0.70f), wall = Tint.Grey(1);
        for (int b = 0; b < shops; b++)
        {
            // Piers of 35 cm stand at l and r. The window runs from a to d and the door from d to
            // c, 1.05 m wide; above hi is the band for the name.
            float l = left + b * shop, r = l + shop, a = l + 0.35f, c = r - 0.35f, lo = 0.42f, hi = g - 1.05f, d = c - 1.05f;
            // Eight names share four pictures of goods, so the goods follow from the name and are
            // not drawn separately. Name 3 takes the default.
            int name = dice.Next(8), goods = name switch
            {
                0 or 6 or 1 => 0,
                2 => 2,
                5 => 3,
                7 or 4 => 1,
                _ => 0
            };
            Rect(t, l, 0, a, hi, 0, st.Wall, plinth);
            Rect(t, c, 0, r, hi, 0, st.Wall, plinth);
            Rect(t, l, hi, r, g, 0, st.Wall, wall);
            Rect(t, a, 0, d, lo, 0, Surface.Wall, frame);
            // the pane: uv runs over one cell of the picture with the goods
            void Pane(float e, float f, float y, float z)
            {
                // The index of the first new vertex, read before adding any, since the triangles
                // count from it.
                uint k = (uint)mesh.Vertices.Count;
                Vector3 n = Vector3.Normalize(Vector3.TransformNormal(Vector3.UnitZ, t));
                // The goods are cells of a picture two wide and two high: 3 means the right column
                // and second row.
                float u = goods % 2, v = goods / 2;
                // One cell stands for 3.6 m of width, measured from a, so window and door show
                // adjoining parts of one picture and a narrow shop cuts it off instead of
                // squeezing it. The limit of 0.999 keeps the right edge out of the next cell.
                float e0 = (e - a) / 3.6f, e1 = MathF.Min((f - a) / 3.6f, 0.999f), v0 = v + 0.999f - (y - 0.2f) / 2.9f, v1 = v + 0.001f
                    + MathF.Max(0, (3.1f - hi) / 2.9f);
                mesh.Add(Vector3.Transform(new(e, y, z), t), n, new(u + e0, v0), Surface.Shop);
                mesh.Add(Vector3.Transform(new(f, y, z), t), n, new(u + e1, v0), Surface.Shop);
                mesh.Add(Vector3.Transform(new(f, hi, z), t), n, new(u + e1, v1), Surface.Shop);
                mesh.Add(Vector3.Transform(new(e, hi, z), t), n, new(u + e0, v1), Surface.Shop);
                mesh.Triangle(k, k + 1, k + 2);
                mesh.Triangle(k, k + 2, k + 3);
            }

            // In the fine version the window is set back 16 cm and the door 40 cm, and the boxes
            // below close the gaps this leaves. The coarse one has both nearly flush and needs no
            // such faces.
            Pane(a, d, lo, fine ? -0.16f : 0.02f);
            Pane(d, c, 0.1f, fine ? -0.4f : 0.02f);
            // Lies 1 cm in front of the board that the fine version puts behind it.
            mesh.Picture(new((a + c) / 2, hi + 0.40f, 0.09f), new((c - a) / 2, 0, 0), new(0, 0.26f, 0), Surface.Name, name, 1, 8, 4, t);
            if (!fine) continue;
            mesh.Box(a - 0.08f, hi + 0.08f, -0.02f, c + 0.08f, hi + 0.72f, 0.08f, Surface.Wall, frame, t);
            mesh.Box(a, lo - 0.06f, -0.16f, d, lo, 0.1f, Surface.Wall, frame, t);
            Bars(t, a, lo, d, hi, -0.15f, 0.06f, frame, 1);
            mesh.Box(d - 0.04f, 0, -0.4f, d + 0.04f, hi, 0.02f, Surface.Wall, frame, t);
            Bars(t, d + 0.04f, 0.05f, c, hi, -0.39f, 0.09f, frame, 1);
            mesh.Box(a, hi, -0.4f, c, hi + 0.05f, 0, Surface.Wall, frame, t);
            mesh.Box(c - 0.01f, 0, -0.4f, c, hi, 0, Surface.Wall, frame, t);
            mesh.Box(d, -0.02f, -0.4f, c, 0.1f, 0.15f, Surface.Kerb, Tint.Grey(0.9f), t);
            mesh.RoundBox(new(l + 0.17f, 2.35f, 0.12f), new(0.07f, 0.13f, 0.07f), 0.05f, Surface.LampGlow, t, 1);
            if (dice.Next(5) < 2) Awning(t, a, c, hi + 0.05f);
        }

        // A ledge over the whole front covers the joint between the shops and the floor above.
        if (fine) mesh.Box(left, g - 0.20f, 0, -left, g + 0.02f, 0.14f, Surface.Wall, trim, t);
    }

    /// <summary>
    /// Hangs from y just in front of the wall and slopes down 62 cm to its edge, 1.35 m out, where
    /// a strip of 20 cm hangs down.
    /// </summary>
    void Awning(Matrix4x4 t, float a, float c, float y)
    {
        var cloth = new Vector3[]
        {
            new(0.62f, 0.12f, 0.08f),
            new(0.10f, 0.30f, 0.26f),
            new(0.82f, 0.60f, 0.25f),
            new(0.12f, 0.22f, 0.45f)
        }[dice.Next(4)];
        // An odd number, so both outer stripes have the colour of the cloth.
        const int stripes = 9;
        for (int k = 0; k < stripes; k++)
        {
            float e = a + (c - a) * k / stripes, g = a + (c - a) * (k + 1) / stripes;
            uint tint = Tint.Of(k % 2 == 0 ? cloth : new(0.95f, 0.92f, 0.85f));
            Vector3 P(float x, float h, float z) => Vector3.Transform(new(x, h, z), t);
            mesh.Quad(P(e, y - 0.62f, 1.35f), P(g, y - 0.62f, 1.35f), P(g, y, 0.05f), P(e, y, 0.05f), Surface.Wall, tint);
            mesh.Quad(P(e, y - 0.82f, 1.35f), P(g, y - 0.82f, 1.35f), P(g, y - 0.62f, 1.35f), P(e, y - 0.62f, 1.35f), Surface.Wall, tint);
            // The underside: the same slope wound the other way, 1 cm lower and darker, so the
            // cloth is visible from the pavement as well.
            mesh.Quad(P(g, y - 0.63f, 1.34f), P(e, y - 0.63f, 1.34f), P(e, y - 0.01f, 0.05f), P(g, y - 0.01f, 0.05f), Surface.Wall,
                Tint.Of((k % 2 == 0 ? cloth : new(0.95f, 0.92f, 0.85f)) * 0.6f, 0.6f));
        }
    }

    /// <summary>
    /// Puts the roof on the finished walls, then a chimney where the shape allows one. The eaves
    /// are at top; each case must leave in ridge the height from which the chimney is measured.
    /// </summary>
    void Top(float wide)
    {
        // run is half the span across the ridge: half the width for Across, otherwise half the
        // depth.
        float d = st.Deep, e = 0.35f, run = (st.Roof == Roof.Across ? wide : d) / 2, ridge = top + run * st.Pitch;
        uint tile = Tint.Of(new Vector3(1, 0.96f, 0.92f) * (0.72f + 0.28f * dice.NextSingle())), wall = Tint.Grey(0.95f);
        void Slope(Vector3 a, Vector3 b, Vector3 c, Vector3 f, Surface surface = Surface.Roof)
        {
            mesh.Quad(a, b, c, f, surface, surface == Surface.Roof ? tile : Tint.Of(0.28f, 0.30f, 0.34f));
        }

        // Closes the triangle between eaves and ridge. Seen from outside, a must be left of b,
        // because the normal is the cross product of that direction and up.
        void Gable(float xa, float za, float xb, float zb, float xm, float zm)
        {
            uint i = (uint)mesh.Vertices.Count;
            var n = Vector3.Normalize(Vector3.Cross(new(xb - xa, 0, zb - za), Vector3.UnitY));
            mesh.Add(new(xa, top, za), n, new(0, 3), st.Wall, wall);
            mesh.Add(new(xb, top, zb), n, new(8, 3), st.Wall, wall);
            mesh.Add(new(xm, ridge, zm), n, new(4, 6), st.Wall, wall);
            mesh.Triangle(i, i + 1, i + 2);
        }

        switch (st.Roof)
        {
            case Roof.Along:
                // The eaves reach 50 cm beyond the wall and lie 21 cm below its top, so the roof
                // covers the edge of the wall.
                Slope(new(x0 - e * 0.5f, top - e * 0.6f, e + 0.15f), new(-x0 + e * 0.5f, top - e * 0.6f, e + 0.15f),
                    new(-x0 + e * 0.5f, ridge, -d / 2), new(x0 - e * 0.5f, ridge, -d / 2));
                Slope(new(-x0 + e * 0.5f, top - e * 0.6f, -d - e - 0.15f), new(x0 - e * 0.5f, top - e * 0.6f, -d - e - 0.15f),
                    new(x0 - e * 0.5f, ridge, -d / 2), new(-x0 + e * 0.5f, ridge, -d / 2));
                Gable(-x0, 0, -x0, -d, -x0, -d / 2);
                Gable(x0, -d, x0, 0, x0, -d / 2);
                if (fine) mesh.Tube(new(x0, top - 0.22f, e + 0.2f), new(-x0, top - 0.22f, e + 0.2f), 0.07f, Surface.Steel, 6);
                break;
            case Roof.Across:
                Slope(new(-x0 + e, top - e, e), new(-x0 + e, top - e, -d - e), new(0, ridge, -d - e), new(0, ridge, e));
                Slope(new(x0 - e, top - e, -d - e), new(x0 - e, top - e, e), new(0, ridge, e), new(0, ridge, -d - e));
                Gable(x0, 0, -x0, 0, 0, 0);
                Gable(-x0, -d, x0, -d, 0, -d);
                break;
            case Roof.Mansard:
                // Two steep slopes rise 2.9 m while leaning back 1.1 m, and two shallow ones climb
                // the last 50 cm to the middle.
                float h = top + 2.9f, s = 1.1f;
                Slope(new(x0, top + 0.3f, 0.1f), new(-x0, top + 0.3f, 0.1f), new(-x0, h, -s), new(x0, h, -s), Surface.Painted);
                Slope(new(-x0, top, -d), new(x0, top, -d), new(x0, h, -d + s), new(-x0, h, -d + s), Surface.Painted);
                Slope(new(x0, h, -s), new(-x0, h, -s), new(-x0, h + 0.5f, -d / 2), new(x0, h + 0.5f, -d / 2), Surface.Painted);
                Slope(new(-x0, h, -d + s), new(x0, h, -d + s), new(x0, h + 0.5f, -d / 2), new(-x0, h + 0.5f, -d / 2), Surface.Painted);
                // Side walls that rise 20 cm above the ridge. The outline is given in depth and
                // height, and the matrix swaps x and z to stand it across the house. That swap
                // mirrors it, so the outline runs clockwise, unlike those of the pediments.
                foreach (int k in Sides)
                    mesh.Prism([new(0, top - 0.1f), new(-d, top - 0.1f), new(-d + s, h), new(-d / 2, h + 0.7f), new(-s, h)], k * x0 - 0.13f,
                        k * x0 + 0.13f, st.Wall, wall, new Matrix4x4(0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1));
                // A front narrower than 2.3 m gets no dormers; the loop then ends before the
                // division by n.
                for (int b = 0, n = (int)(wide / 2.3f); b < n; b++)
                { // dormers
                    float x = x0 + (b + 0.5f) * wide / n;
                    // The coarse roof keeps every second dormer.
                    if (!fine && b % 2 == 1) continue;
                    mesh.Box(x - 0.68f, top + 0.35f, -1.6f, x + 0.68f, top + 2.35f, -0.12f, Surface.Wall, trim);
                    Rect(Matrix4x4.Identity, x - 0.46f, top + 0.65f, x + 0.46f, top + 2.05f, -0.10f, Surface.Window, Lit(0.4f));
                    if (fine)
                    {
                        Bars(Matrix4x4.Identity, x - 0.48f, top + 0.62f, x + 0.48f, top + 2.08f, -0.12f, 0.06f, trim, 2);
                        mesh.Box(x - 0.8f, top + 2.35f, -1.8f, x + 0.8f, top + 2.47f, 0.02f, Surface.Painted, Tint.Of(0.3f, 0.32f, 0.36f));
                    }
                }

                // Replaces the value from Pitch, which has no part in this shape; the chimney
                // needs the real height.
                ridge = h + 0.5f;
                break;
            case Roof.Terrace:
                Garden(wide);
                ridge = top;
                break;
            case Roof.Saw:
                // Teeth about 6.5 m deep, at least two: a depth of 26 m gives 4. Each rises 2.6 m
                // towards the back and ends in an upright window.
                int teeth = Math.Max(2, (int)(d / 6.5f));
                for (int i = 0; i < teeth; i++)
                {
                    float za = -d * i / teeth, zb = -d * (i + 1) / teeth, up = top + 2.6f;
                    Slope(new(x0, top, za), new(-x0, top, za), new(-x0, up, zb), new(x0, up, zb), Surface.Sheet);
                    mesh.Quad(new(-x0, top, zb), new(x0, top, zb), new(x0, up, zb), new(-x0, up, zb), Surface.Window, Lit(0.7f));
                    foreach (int k in Sides)
                    {
                        uint v = (uint)mesh.Vertices.Count;
                        foreach (var p in new Vector3[] { new(k * x0, top, za), new(k * x0, top, zb), new(k * x0, up, zb) }

                        )
                            mesh.Add(p, new(-MathF.Sign(k * -x0), 0, 0), new(p.Z, p.Y), st.Wall, wall);
                        // Left and right triangles list their corners in the same order, so one
                        // side has to be wound the other way to face outwards.
                        if (k * x0 > 0) mesh.Triangle(v, v + 1, v + 2);
                        else mesh.Triangle(v, v + 2, v + 1);
                    }
                }

                // Leaves the method, not just the switch, so halls get no chimney.
                return;
        }

        // Between 20 and 70 percent of the width, a little behind the middle of the depth.
        float cx = x0 + wide * (0.2f + 0.5f * dice.NextSingle()), cz = -d * 0.62f;
        if (st.Roof == Roof.Terrace)
            return; // chimney with its pots
        // Starts 2.2 m below the ridge to be rooted in the slope: in the old town the roof at this
        // depth is about 0.12 * 9 * 0.85 = 0.92 m below the ridge.
        mesh.Box(cx, ridge - 2.2f, cz, cx + 0.9f, ridge + 0.75f, cz + 0.55f, st.Wall, Tint.Grey(0.8f));
        if (fine)
        {
            mesh.Box(cx - 0.06f, ridge + 0.75f, cz - 0.06f, cx + 0.96f, ridge + 0.87f, cz + 0.61f, Surface.Kerb);
            for (int i = 0; i < 2; i++)
                mesh.Tube(new(cx + 0.25f + i * 0.4f, ridge + 0.85f, cz + 0.27f), new(cx + 0.25f + i * 0.4f, ridge + 1.25f, cz + 0.27f),
                    0.11f, Surface.Roof, 7);
        }
    }

    /// <summary>A flat roof that people use: parapet, planters, a pergola and a parasol.</summary>
    void Garden(float wide)
    {
        float d = st.Deep;
        // Raised 5 cm above the top of the walls.
        mesh.Quad(new(x0, top + 0.05f, 0), new(-x0, top + 0.05f, 0), new(-x0, top + 0.05f, -d), new(x0, top + 0.05f, -d), Surface.Pavement,
            Tint.Grey(0.9f));
        uint w = Tint.Grey(1);
        mesh.Box(x0, top, -0.25f, -x0, top + 0.95f, 0, st.Wall, w);
        mesh.Box(x0, top, -d, -x0, top + 0.95f, -d + 0.25f, st.Wall, w);
        foreach (int k in Sides) mesh.Box(k * x0 - 0.12f, top, -d, k * x0 + 0.12f, top + 0.95f, 0, st.Wall, w);
        uint wood = Tint.Of(0.5f, 0.3f, 0.17f);
        // Four posts carry the pergola. It is measured in metres from the left edge and the
        // planters from the right, so neither stretches with the width of the house.
        for (int i = 0; i < 2; i++)
            for (int j = 0; j < 2; j++)
                mesh.Beam(x0 + 1 + i * 3, top, -1.2f - j * 2.4f, x0 + 1 + i * 3, top + 2.4f, -1.2f - j * 2.4f, 0.06f, Surface.Wall, wood);
        // Nine laths lie across the posts and reach 30 cm beyond them at both ends.
        for (int i = 0; i < 9; i++)
            mesh.Beam(x0 + 0.8f + i * 0.42f, top + 2.45f, -0.9f, x0 + 0.8f + i * 0.42f, top + 2.45f, -3.9f, 0.035f, Surface.Wall, wood);
        Plants(Matrix4x4.Identity, new(x0 + 2.4f, top + 2.6f, -2.4f), 1.6f, 26, new(1, 1, 0.9f));
        for (int i = 0; i < 3; i++)
            Plants(Matrix4x4.Identity, new(-x0 - 1.2f - i * 1.3f, top + 1.1f, -0.5f), 0.6f, 14, i == 1 ? new(3, 0.8f, 1.5f) : Vector3.One);
    }
}
