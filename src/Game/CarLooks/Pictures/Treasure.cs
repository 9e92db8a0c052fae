/*
 * Models piles of money from code, with no mesh files. A Kind ties together the number of pieces
 * for each size, the rule that places them, the mesh of one piece and its material. Build joins a
 * pile into one mesh for a still picture, while Loose makes an object of each piece so that they
 * can move separately. Both use the same counts and places, so they show the same pile. The pieces
 * are put together by Facets, which collects flat faces and boxes.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Money to look at: bundles of notes, bars of gold and cut gems, more of them the larger the pack.</summary>
static class Treasure
{
    static readonly Vector4 note = new(0.10f, 0.42f, 0.09f, 1), paper = new(0.80f, 0.84f, 0.76f, 1), gold = new(1, 0.66f, 0.13f, 1),
        gem = new(0.10f, 0.42f, 1, 1);

    /// <param name="Counts">of pieces, by size</param>
    /// <param name="Place">of one piece among so many</param>
    sealed record Kind(int[] Counts, Func<int, int, Matrix4x4> Place, Func<Mesh> Piece, Func<Material?> Material);

    /// <summary>
    /// Returns no material, because the notes carry their colours in the vertices; gold and gems
    /// have white or grey vertices and take their colour from the material.
    /// </summary>
    static readonly Kind cash = new([3, 8, 16, 30], CashPlace, Bundle, static () => null);
    static readonly Kind bars = new([1, 3, 6, 14], GoldPlace, Bar, static () => Polished(gold, 0.5f));
    static readonly Kind stones = new([1, 4, 8, 17], GemPlace, Stone, static () => Polished(gem, 0.1f));

    public static SceneObject Cash(int size) => Build(size, cash);
    public static SceneObject Gold(int size) => Build(size, bars);
    public static SceneObject Gems(int size) => Build(size, stones);

    /// <summary>Each piece as an object of its own, the lowest first.</summary>
    public static SceneObject Loose(CurrencyType currency, int size)
    {
        var kind = currency switch { CurrencyType.Gold => bars, CurrencyType.Gem => stones, _ => cash };
        // Made once and shared by all the pieces of this pile.
        var (pile, piece, material) = (new SceneObject("Pile"), kind.Piece(), kind.Material());
        int count = CountOf(kind, size);
        for (int i = 0; i < count; i++)
        {
            // The places only turn and move, so the scale can be dropped.
            Matrix4x4.Decompose(kind.Place(i, count), out _, out var turn, out var place);
            var one = new SceneObject("Piece", pile);
            one.Transform.SetLocalPose(place, turn);
            Dress(one, piece, material);
        }
        return pile;
    }

    static Material Polished(Vector4 color, float metal)
    {
        var material = new Material(Shader.CarPaint, "Treasure");
        material.SetColor("_BaseColor", color);
        material.SetFloat("_Metallic", metal);
        material.SetFloat("_Smoothness", 0.94f);
        material.SetFloat("_ClearCoatStrength", 1);
        material.SetFloat("_MicroflakeStrength", 0.1f);
        return material;
    }

    /// <summary>
    /// A size outside the table takes the nearest end: −1 gives the smallest pile, 9 the largest.
    /// </summary>
    static int CountOf(Kind kind, int size) => kind.Counts[Math.Clamp(size, 0, kind.Counts.Length - 1)];

    static SceneObject Build(int size, Kind kind)
    {
        var (pile, piece) = (new SceneObject("Pile"), kind.Piece());
        int count = CountOf(kind, size);
        Dress(pile, MeshJoin.Join("Pile", Enumerable.Range(0, count).Select(i => (piece, kind.Place(i, count)))), kind.Material());
        return pile;
    }

    static void Dress(SceneObject thing, Mesh mesh, Material? material) => thing.Add<MeshRenderer>(looks =>
    {
        looks.Mesh = mesh;
        if (material != null) looks.Material = material;
    });

    /// <summary>Stacks beside each other, the highest in the middle, none of them quite straight.</summary>
    static Matrix4x4 CashPlace(int i, int count)
    {
        // Pieces are dealt out to the stacks in turn: of 30, piece 7 goes to stack 2, level 1. So
        // a level is full before the next begins.
        int stacks = count < 5 ? 1 : count < 12 ? 2 : count < 20 ? 3 : 5, stack = i % stacks, level = i / stacks;
        // Two stacks stand at −0.45 and 0.45, three at −0.9, 0 and 0.9. With five, the last two
        // form a second row behind or before them; the division by 3 is a whole-number one on
        // purpose.
        float x = stacks == 1 ? 0 : (stack % 3 - (MathF.Min(stacks, 3) - 1) / 2) * 0.9f, z = stack / 3 * 1.9f - (stacks > 3 ? 0.9f : 0);
        // A level is 0.27 high and a bundle 0.26 at its band, so the layers don't cut into each
        // other.
        return Matrix4x4.CreateRotationY(Wobble(i) * 0.16f) * Matrix4x4.CreateTranslation(x, level * 0.27f, z);
    }

    /// <summary>Rows that lie across each other.</summary>
    static Matrix4x4 GoldPlace(int i, int count)
    {
        // The base is chosen so that the counts fill whole rows: 3 is 2 + 1, 6 is 3 + 2 + 1, and
        // 14 is 8 + 6, two bars deep.
        int row = 0, wide = count < 3 ? 1 : count < 6 ? 2 : count < 14 ? 3 : 4, left = i;
        while (left >= RowLength(row, wide)) left -= RowLength(row++, wide);
        // Centres each row, so it rests over the gaps of the row below. Piece 10 of 14 has 2 left
        // after the first row of 8, so it lies in row 1 at x 0.82, z −0.95.
        float x = (left % Math.Max(1, wide - row) - (wide - row - 1) / 2f) * 0.82f;
        float z = wide == 4 && row < 2 ? (left / (wide - row) - 0.5f) * 1.9f : 0;
        return Matrix4x4.CreateRotationY(Wobble(i) * 0.05f) * Matrix4x4.CreateTranslation(x, row * 0.42f, z);
    }

    /// <summary>
    /// Never below 1, or the loop in GoldPlace would not end for a piece beyond the top of the
    /// heap.
    /// </summary>
    static int RowLength(int row, int wide) => Math.Max(1, (wide - row) * (wide == 4 && row < 2 ? 2 : 1));

    static Matrix4x4 GemPlace(int i, int count)
    {
        if (count == 1) return Matrix4x4.CreateRotationZ(0.16f);
        bool isOnTop = count > 10 && i < 4;
        float angle = i * 2.39996f; // the golden angle leaves no rows
        // Of 17 gems, the first four lie on top, one in the middle and three round it; two follow
        // at 0.92 and eleven at 1.55. Smaller heaps have no top layer, only one raised slightly in
        // the middle.
        float away = i == 0 ? 0 : isOnTop ? 0.5f : i < 6 ? 0.92f : 1.55f, up = isOnTop ? 0.62f : i == 0 ? 0.12f : 0;
        return Matrix4x4.CreateRotationX(0.9f + Wobble(i) * 0.5f) * Matrix4x4.CreateRotationY(angle * 1.7f)
            * Matrix4x4.CreateTranslation(MathF.Cos(angle) * away, up, MathF.Sin(angle) * away);
    }

    /// <summary>
    /// Runs from −1 to 1 without a random source, so a piece lies the same way each time: 0, 1, 2,
    /// 3 give −1, −0.67, −0.33, 0. It repeats after 13.
    /// </summary>
    static float Wobble(int i) => i * 7919 % 13 / 6f - 1;

    static Mesh Bundle()
    {
        var parts = new Facets();
        parts.Box(new(0.78f, 0.24f, 1.7f), default, note, Surface.Painted);
        parts.Box(new(0.80f, 0.26f, 0.30f), default, paper, Surface.Painted);
        // The heights 0.24, 0.245, 0.25 and 0.26 all differ, so that each print and the paper band
        // show above the layer beneath and no faces coincide.
        parts.Box(new(0.56f, 0.245f, 1.46f), default, note * 1.5f, Surface.Painted);
        parts.Box(new(0.34f, 0.25f, 0.42f), new(0, 0, 0.48f), note * 0.7f, Surface.Painted);
        parts.Box(new(0.34f, 0.25f, 0.42f), new(0, 0, -0.48f), note * 0.7f, Surface.Painted);
        return parts.ToMesh();
    }

    static Mesh Bar()
    {
        const float Low = 0.39f, High = 0.29f, Long = 0.85f, LongHigh = 0.74f, Up = 0.40f;
        // Corners 0 to 3 are the base, 4 to 7 the smaller top. The faces below list them in order
        // round the edge; which way round doesn't matter to Face.
        Vector3[] p =
        [
            new(-Low, 0, -Long), new(Low, 0, -Long), new(Low, 0, Long), new(-Low, 0, Long),
            new(-High, Up, -LongHigh), new(High, Up, -LongHigh), new(High, Up, LongHigh), new(-High, Up, LongHigh),
        ];
        var parts = new Facets();
        (int, int, int, int)[] faces = [(4, 5, 6, 7), (3, 2, 1, 0), (7, 6, 2, 3), (5, 4, 0, 1), (6, 5, 1, 2), (4, 7, 3, 0)];
        foreach (var (a, b, c, d) in faces)
            parts.Face([p[a], p[b], p[c], p[d]], Vector4.One, Surface.Paint);
        return parts.ToMesh();
    }

    /// <summary>A table, a crown of eight, and a point below.</summary>
    static Mesh Stone()
    {
        const int Sides = 8;
        var parts = new Facets();
        Vector3 At(int i, float radius, float height)
        {
            // SinCos gives the sine first. Corner 8 falls on corner 0 again, so i + 1 below needs
            // no wrapping.
            var (z, x) = MathF.SinCos(i * MathF.Tau / Sides);
            return new(x * radius, height, z * radius);
        }

        parts.Face([.. Enumerable.Range(0, Sides).Select(i => At(i, 0.36f, 0.30f))], Vector4.One, Surface.Paint);
        for (int i = 0; i < Sides; i++)
        {
            // Steps through 0.7, 0.8, 0.9 and 1, so that neighbouring facets can be told apart.
            var tint = new Vector4(new Vector3(0.7f + i * 5 % 4 * 0.1f), 1);
            parts.Face([At(i, 0.36f, 0.30f), At(i, 0.62f, 0.08f), At(i + 1, 0.62f, 0.08f), At(i + 1, 0.36f, 0.30f)], tint, Surface.Paint);
            parts.Face([At(i, 0.62f, 0.08f), new(0, -0.55f, 0), At(i + 1, 0.62f, 0.08f)], tint * 0.8f, Surface.Paint);
        }
        return parts.ToMesh();
    }

    /// <summary>Flat faces, seen from both sides.</summary>
    sealed class Facets
    {
        readonly List<Vertex> vertices = [];
        readonly List<uint> indices = [];

        /// <summary>
        /// Corners must lie in one plane, in order round a convex outline, as the normal comes from
        /// the first three and the triangles fan out from the first. Each face has vertices of its
        /// own, which keeps its edges hard.
        /// </summary>
        public void Face(Vector3[] corners, Vector4 color, Surface surface)
        {
            var middle = corners.Aggregate(Vector3.Zero, (sum, corner) => sum + corner) / corners.Length;
            var normal = Vector3.Normalize(Vector3.Cross(corners[1] - corners[0], corners[2] - corners[0]));
            // Turns the normal away from a point inside the solid. It is a little above the origin
            // because the base of a bar has its middle at the origin, where no direction would be
            // outwards.
            if (Vector3.Dot(normal, middle - new Vector3(0, 0.05f, 0)) < 0) normal = -normal;
            uint first = (uint)vertices.Count, tint = Vertex.Pack(Vector4.Clamp(color, Vector4.Zero, Vector4.One));
            foreach (var corner in corners)
                vertices.Add(new() { Position = corner, Normal = normal, Uv = new(corner.X, corner.Z), Tint = tint,
                    Surface = (int)surface });
            // Writes each triangle in both directions: four corners give two triangles and twelve
            // indices.
            for (uint i = first + 1; i < vertices.Count - 1; i++) indices.AddRange([first, i, i + 1, first, i + 1, i]);
        }

        public void Box(Vector3 size, Vector3 middle, Vector4 color, Surface surface)
        {
            var box = Solids.Box(size, surface);
            // The box counts its vertices from 0, so its indices are moved past those already
            // here. The cap also holds the alpha at 1 where a colour was multiplied up.
            uint first = (uint)vertices.Count, tint = Vertex.Pack(Vector4.Min(color, Vector4.One));
            foreach (var vertex in box.Vertices) vertices.Add(vertex with { Position = vertex.Position + middle, Tint = tint });
            indices.AddRange(box.Indices.Select(index => first + index));
        }

        public Mesh ToMesh()
        {
            var mesh = new Mesh { Name = "Treasure", Vertices = [.. vertices], Indices = [.. indices] };
            mesh.MeasureBounds();
            return mesh.SplitBySurface();
        }
    }
}
