using System.Text;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// Turns outlines made in code into a TrueType font file, so that text in them is shaped, measured and drawn like any other. All glyphs have the same width.
/// </summary>
sealed class FontFile
{
    public const int UnitsPerEm = 1000;
    const int MostPoints = 1000, MostParts = 8; // in one letter
    const string Title = "Kestrava";            // Windows rejects fonts without a name

    static readonly int[] Titles = [1, 2, 4, 6]; // family, style, both, and for printers

    readonly int advance;
    readonly Table outlines = new(), offsets = new(), widths = new();
    readonly List<SKRectI> boxes = [];
    readonly SortedDictionary<int, int> places = []; // from characters to glyphs

    /// <param name="advance">From one letter to the next, in units.</param>
    public FontFile(int advance)
    {
        this.advance = advance;
        widths.Add(advance);
        Begin(0, default); // the first glyph is shown for missing characters
    }

    public void Place(int character, int letter) => places[character] = letter;

    /// <param name="outline">In units; y runs up from the baseline.</param>
    public int Add(SKPath outline)
    {
        const int OnCurve = 1, MayOverlap = 0x40;
        var points = new List<(SKPointI At, bool IsOnCurve)>();
        var ends = new List<int>();
        Follow(outline, points, ends);

        int letter = Begin(ends.Count, SKRectI.Ceiling(outline.TightBounds, outwards: true));
        foreach (int end in ends) outlines.Add(end);
        outlines.Add(0); // no instructions
        for (int i = 0; i < points.Count; i++) outlines.AddByte((points[i].IsOnCurve ? OnCurve : 0) | (i == 0 ? MayOverlap : 0));
        for (int i = 0; i < points.Count; i++) outlines.Add(points[i].At.X - (i == 0 ? 0 : points[i - 1].At.X));
        for (int i = 0; i < points.Count; i++) outlines.Add(points[i].At.Y - (i == 0 ? 0 : points[i - 1].At.Y));
        return letter;
    }

    /// <summary>Adds a glyph that consists of others, each where it was drawn.</summary>
    public int Join(List<int> parts)
    {
        const int PlacedInUnits = 2, MoreFollow = 0x20, MayOverlap = 0x400;
        var box = boxes[parts[0]];
        foreach (int part in parts) box.Union(boxes[part]);
        int letter = Begin(-1, box);
        for (int i = 0; i < parts.Count; i++)
            outlines.Add(PlacedInUnits | (i < parts.Count - 1 ? MoreFollow : 0) | (i == 0 ? MayOverlap : 0), parts[i], 0);
        return letter;
    }

    int Begin(int contours, SKRectI box)
    {
        outlines.Align();
        offsets.AddLong(outlines.Length);
        widths.Add(box.Left);
        boxes.Add(box);
        if (contours != 0) outlines.Add(contours, box.Left, box.Top, box.Right, box.Bottom);
        return boxes.Count - 1;
    }

    static void Follow(SKPath outline, List<(SKPointI, bool)> points, List<int> ends)
    {
        void Add(SKPoint at, bool isOnCurve) => points.Add((new((int)MathF.Round(at.X), (int)MathF.Round(at.Y)), isOnCurve));

        Span<SKPoint> step = stackalloc SKPoint[4];
        using var steps = outline.CreateRawIterator();
        for (var verb = steps.Next(step); verb != SKPathVerb.Done; verb = steps.Next(step))
            switch (verb)
            {
                case SKPathVerb.Move:
                    if (points.Count > 0) ends.Add(points.Count - 1);
                    Add(step[0], true);
                    break;
                case SKPathVerb.Line:
                    Add(step[1], true);
                    break;
                case SKPathVerb.Quad:
                    Add(step[1], false);
                    Add(step[2], true);
                    break;
                case SKPathVerb.Conic:
                    var curves = SKPath.ConvertConicToQuads(step[0], step[1], step[2], steps.ConicWeight(), 1);
                    for (int i = 1; i < curves.Length; i++) Add(curves[i], i % 2 == 0);
                    break;
            }
        ends.Add(points.Count - 1);
    }

    // ---- the file

    public byte[] ToArray()
    {
        outlines.Align();
        offsets.AddLong(outlines.Length);
        var box = boxes[^1];
        foreach (var one in boxes) box.Union(one);

        Table characters = new(), head = new(), lines = new(), limits = new(), style = new(), title = new(), names = new();
        characters.Add(0, 1, 3, 10, 0, 12, 12, 0); // one list, for all of Unicode, that begins twelve bytes from the start
        characters.AddLong(16 + places.Count * 12, 0, places.Count);
        foreach (var (character, letter) in places) characters.AddLong(character, character, letter);
        head.Add(1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, UnitsPerEm, 0, 0, 0, 0, 0, 0, 0, 0, box.Left, box.Top, box.Right, box.Bottom, 0, 8, 2, 1, 0);
        lines.Add(1, 0, box.Bottom, box.Top, 0, advance, 0, 0, box.Right, 1, 0, 0, 0, 0, 0, 0, 0, 1);
        limits.Add(1, 0, boxes.Count, MostPoints, MostPoints, MostPoints, MostPoints, 1, 0, 0, 0, 0, 0, 0, MostParts, 1);
        style.Add(3, advance, 400, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0); // an ordinary weight and width
        style.Add(0x40, places.Keys.First(), places.Keys.Last(), box.Bottom, box.Top, 0, box.Bottom, -box.Top, 0, 0, 0, 0, 0, 0, 0, 32, 1);
        title.Add(0, Titles.Length, 6 + Titles.Length * 12);
        foreach (int kind in Titles) title.Add(3, 1, 0x409, kind, Title.Length * 2, 0);
        foreach (char letter in Title) title.Add(letter);
        names.Add(3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0); // glyphs have no names
        return Bind(
        [
            ("OS/2", style), ("cmap", characters), ("glyf", outlines), ("head", head), ("hhea", lines), ("hmtx", widths), ("loca", offsets), ("maxp", limits),
            ("name", title), ("post", names),
        ]);
    }

    static byte[] Bind((string Name, Table Table)[] tables)
    {
        var file = new Table();
        file.Add(1, 0, tables.Length, 0, 0, 0);
        int at = 12 + tables.Length * 16;
        foreach (var (name, table) in tables)
        {
            table.Align();
            foreach (byte letter in Encoding.ASCII.GetBytes(name)) file.AddByte(letter);
            file.AddLong(0, at, table.Length);
            at += table.Length;
        }
        return [.. file.Bytes, .. tables.SelectMany(static table => table.Table.Bytes)];
    }

    /// <summary>Numbers of one, two and four bytes, the highest byte first.</summary>
    sealed class Table
    {
        public readonly List<byte> Bytes = [];

        public int Length => Bytes.Count;

        public void AddByte(int number) => Bytes.Add((byte)number);

        public void Add(params ReadOnlySpan<int> numbers)
        {
            foreach (int number in numbers)
            {
                AddByte(number >> 8);
                AddByte(number);
            }
        }

        public void AddLong(params ReadOnlySpan<int> numbers)
        {
            foreach (int number in numbers) Add(number >> 16, number);
        }

        /// <summary>Fills up to a multiple of four bytes.</summary>
        public void Align()
        {
            while (Length % 4 != 0) AddByte(0);
        }
    }
}
