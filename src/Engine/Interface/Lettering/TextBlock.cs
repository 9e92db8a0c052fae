/*
 * Lays out a text in its constructor and keeps only finished pieces, glyph blobs and icons with
 * their places, which Draw paints in order. The constructor takes fixed steps: RichText.Read
 * strips the tags into spans, Writing.FindLevels gives each character its direction level, Split
 * forms runs, Shape turns them into glyphs and widths, and SetLines breaks and places the lines.
 * These steps hand their results on through static buffers that the next layout overwrites, so
 * nothing may read them once a constructor has finished. What the caret needs later is copied into
 * edges.
 */
using System.Runtime.InteropServices;
using HarfBuzzSharp;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// A text that is laid out once and drawn often: split into runs of one font and direction, shaped, and broken into lines. The middle of a line is the middle
/// of its capitals, so that text and icons next to it are aligned.
/// </summary>
sealed class TextBlock
{
    const int MostKept = 1000;
    const float IconSize = 1.2f, IconRoom = 1.3f; // parts of the size

    /// <summary>
    /// When the limit is reached the whole cache is dropped at once. Blocks that callers still hold
    /// stay usable, since clearing only removes the references kept here.
    /// </summary>
    static readonly Dictionary<(string, TextStyle), TextBlock> kept = [];
    /// <summary>
    /// Digits of equal width, punctuation that suits capitals, and kerning.
    /// </summary>
    static readonly Feature[] features = [new(new Tag('t', 'n', 'u', 'm')), new(new Tag('c', 'a', 's', 'e')), new(new Tag('k', 'e', 'r', 'n'))];

    // buffers for the layout; shared, because the interface runs on a single thread
    static readonly List<RichText.Span> spans = [];
    /// <summary>
    /// In the order of the text, not of the screen. InReadingOrder returns indices into this list.
    /// </summary>
    static readonly List<Run> runs = [];
    static readonly List<Glyph> glyphs = [];
    /// <summary>
    /// Indexed by character of Bare. A glyph made from several characters puts its whole width on
    /// the first one in the text and leaves the others at 0, so any sum over characters equals the
    /// sum over their glyphs. The array may be longer than the text.
    /// </summary>
    static float[] advances = new float[64];
    static byte[] levels = new byte[64];

    /// <summary>Neighbouring characters that are shaped together.</summary>
    record struct Run(int Start, int End, RichText.Span Span, Typeface Typeface, byte Level, int FirstGlyph, int GlyphCount);

    /// <summary>
    /// Character is an index into Bare, by which a run that goes over several lines is divided
    /// among them. Offset is in units with y running down.
    /// </summary>
    record struct Glyph(ushort Id, int Character, float Advance, SKPoint Offset);

    /// <summary>Something that is drawn in one call.</summary>
    readonly record struct Piece(SKTextBlob? Blob, TextIcon? Icon, SKColor? Color, SKPoint At, float Size);

    readonly List<Piece> pieces = [];
    readonly SKPathBuilder? outline;
    /// <summary>
    /// Filled only when the text has a single line. With more lines it stays empty, and EdgeBefore
    /// and CharacterAt return 0.
    /// </summary>
    float[] edges = []; // x before each character of the first line, and behind the last

    public string Bare { get; private set; } = "";
    public float Width { get; private set; }
    public float Height { get; private set; }
    public int LineCount { get; private set; }

    /// <summary>A single line without tags, laid out once and then cached.</summary>
    public static TextBlock Of(string text, TextStyle style)
    {
        if (kept.TryGetValue((text, style), out var block)) return block;
        if (kept.Count >= MostKept) kept.Clear();
        return kept[(text, style)] = new(text, style, isLiteral: true);
    }

    /// <param name="room">Lines end before this width.</param>
    /// <param name="align">0 left, 0.5 middle, 1 right, within the widest line or the room.</param>
    /// <param name="cuts">A line that is too long ends in "…" instead of going on below.</param>
    /// <param name="outline">Receives the letters of the first line as shapes, with their baseline at y 0.</param>
    public TextBlock(string text, TextStyle style, bool isLiteral = false, float room = float.PositiveInfinity, float align = 0, bool cuts = false,
        SKPathBuilder? outline = null)
    {
        // Must be set before SetLines, because AddRun reads it. Text for an outline isn't calmed,
        // so its size stays the one that the caller scales from.
        this.outline = outline;
        if (outline is null) style = style.Calmed(text);
        Bare = RichText.Read(text, style.Size, isLiteral, spans);
        Grow(ref advances, Bare.Length + 1);
        Grow(ref levels, Bare.Length + 1);
        Writing.FindLevels(Bare, levels);
        Split(style);
        Shape(style);
        // The 0.01 absorbs rounding, so that a text measured before and given exactly its own
        // width as room is not cut.
        if (cuts && room < float.PositiveInfinity && LengthOf(0, Bare.Length) > room + 0.01f && Bare.Length > 1)
        {
            // Shorten runs before the inner constructor and reads this text's widths; afterwards
            // the shared buffers belong to the shorter text, so the layout has to end here. The
            // inner block gets no room and can't be cut again. A style that was calmed from a
            // Track of 0 now has 0.05, above the limit in Calmed, and isn't made smaller twice.
            CopyFrom(new(Shorten(room, style), style with { Size = style.Size }, isLiteral: true));
            return;
        }
        // With cuts only "\n" ends a line, as the text is already known to fit or can't be
        // shortened.
        SetLines(style, cuts ? float.PositiveInfinity : room, align);
    }

    void CopyFrom(TextBlock other)
    {
        pieces.AddRange(other.pieces);
        (Bare, Width, Height, LineCount, edges) = (other.Bare, other.Width, other.Height, other.LineCount, other.edges);
    }

    string Shorten(float room, TextStyle style)
    {
        // An estimate that is reserved before any letter. With size 10, room 30 and letters 6
        // wide, 9 + 6 + 6 + 6 = 27 fits and a fourth would need 33, so three letters stay. If not
        // even the first letter fits, only the dots remain.
        float length = style.Size * 0.9f; // of the dots
        int end = 0;
        while (end < Bare.Length && length + advances[end] <= room) length += advances[end++];
        return Bare[..end].TrimEnd() + "…";
    }

    // ---- from characters to glyphs

    void Split(TextStyle style)
    {
        runs.Clear();
        int span = 0;
        // The script of the letters in the current run, or null as long as it has only shared
        // characters such as spaces and punctuation. Those never set it, so they can join letters
        // of any script.
        Script? script = null;
        for (int at = 0; at < Bare.Length;)
        {
            while (span + 1 < spans.Count && spans[span + 1].Start <= at) span++;
            int character = char.IsSurrogatePair(Bare, at) ? char.ConvertToUtf32(Bare, at) : Bare[at];
            int length = character > 0xFFFF ? 2 : 1;
            var itsScript = Writing.Of(character);
            bool isLetterless = character is < 0x20 or RichText.IconMark, isShared = isLetterless || Writing.IsShared(itsScript);

            var weight = spans[span].IsBold ? Weight.Bold : style.Weight;
            var last = runs.Count > 0 ? runs[^1] : default;
            // A line end gets a run to itself, which lets Shape and SetLine skip it as a whole.
            bool goesOn = runs.Count > 0 && last.Span == spans[span] && last.Level == levels[at] && Bare[at] != '\n' && Bare[last.Start] != '\n'
                && (isShared || script is null || script == itsScript);
            // digits look the same in every language, whatever font is next to them, and a space after an emoji has its usual width
            bool isOwn = char.IsAsciiDigit(Bare[at]) || character == ' ' && script is null;
            // A shared character stays in the font of the letters before it if that font has it,
            // so a comma after Japanese letters doesn't split the run. Anything else is looked up
            // anew, and a different font begins a new run even where the other conditions hold.
            var typeface = goesOn && isShared && !isOwn && last.Typeface.Has(character) ? last.Typeface
                : isLetterless ? Typeface.Own(weight) : Typeface.For(character, weight);
            if (goesOn && ReferenceEquals(typeface, last.Typeface)) runs[^1] = last with { End = at + length };
            else
            {
                runs.Add(new(at, at + length, spans[span], typeface, levels[at], 0, 0));
                script = null;
            }
            if (!isShared) script = itsScript;
            at += length;
        }
    }

    void Shape(TextStyle style)
    {
        glyphs.Clear();
        // Widths are added up below, so those of the previous text must be gone first.
        Array.Clear(advances, 0, Bare.Length + 1);
        using var buffer = new HarfBuzzSharp.Buffer();
        // Runs are structs, so they are changed by reference inside the list. The list must not
        // grow during this loop.
        foreach (ref var run in CollectionsMarshal.AsSpan(runs))
        {
            // Set before the exits below, so that line ends and icons have a valid, empty range of
            // glyphs.
            run.FirstGlyph = glyphs.Count;
            if (Bare[run.Start] == '\n') continue;
            if (run.Span.Icon is not null)
            {
                advances[run.Start] = run.Span.Size * IconRoom;
                continue;
            }
            buffer.ClearContents();
            // The whole text is passed along with the range, so the clusters that come back are
            // indices into Bare and not into the run.
            buffer.AddUtf16(Bare, run.Start, run.End - run.Start);
            buffer.GuessSegmentProperties();
            // Replaces the guessed direction: odd levels run to the left. Digits within Arabic
            // have an even level and keep running to the right.
            buffer.Direction = run.Level % 2 == 1 ? Direction.RightToLeft : Direction.LeftToRight;
            run.Typeface.Shaper.Shape(buffer, features);
            // The shaper's scale is UnitsPerEm, so its results are in font units. With 1000 units
            // per em and size 20, an advance of 600 becomes 12.
            float unit = run.Span.Size / run.Typeface.UnitsPerEm;
            var infos = buffer.GetGlyphInfoSpan();
            var positions = buffer.GetGlyphPositionSpan();
            for (int i = 0; i < infos.Length; i++)
            {
                int character = (int)infos[i].Cluster;
                float advance = positions[i].XAdvance * unit * style.Wide + style.Track * run.Span.Size;
                // HarfBuzz measures y upwards and the canvas downwards, hence the minus.
                glyphs.Add(new((ushort)infos[i].Codepoint, character, advance, new(positions[i].XOffset * unit * style.Wide, -positions[i].YOffset * unit)));
                advances[character] += advance;
            }
            run.GlyphCount = glyphs.Count - run.FirstGlyph;
        }
        for (int i = 1; i < runs.Count; i++) MakeRoom(runs[i - 1], runs[i], style.Lean);
    }

    /// <summary>Adds space where large slanted letters would reach over smaller ones after them.</summary>
    static void MakeRoom(in Run large, in Run small, float lean)
    {
        if (lean == 0 || large.GlyphCount == 0 || large.Span.Size <= small.Span.Size || large.Level != small.Level) return;
        // The slant carries the top of a capital to the side by its height times lean. From size
        // 40 to 20 with lean 0.14 that is 20 * 0.727 * 0.14, about 2, plus 2 as a gap.
        float room = (large.Span.Size - small.Span.Size) * TextStyle.Capitals * lean + small.Span.Size * 0.1f;
        int last = large.FirstGlyph + large.GlyphCount - 1;
        glyphs[last] = glyphs[last] with { Advance = glyphs[last].Advance + room };
        // The glyph and its character must grow by the same amount, or line widths and caret would
        // no longer match what is drawn.
        advances[glyphs[last].Character] += room;
    }

    // ---- from glyphs to lines

    void SetLines(TextStyle style, float room, float align)
    {
        var lines = new List<(int Start, int End, float Width)>();
        // The end of the text counts as a start too, so an empty text has one line, and a text
        // that ends in "\n" has an empty last one.
        for (int start = 0; start <= Bare.Length;)
        {
            int end = FindLineEnd(start, room, out int next);
            // Track follows every letter, but behind the last one it would push centred and
            // right-aligned text off its place.
            lines.Add((start, end, LengthOf(start, end) - (end > start ? style.Track * style.Size : 0)));
            Width = MathF.Max(Width, lines[^1].Width);
            start = next;
        }
        LineCount = lines.Count;
        if (align == 0 && Writing.DirectionOf(Bare) == Writing.Left) align = 1;
        // With a widest line of 80, a line of 60 and align 0.5, the shorter one begins at 10. The
        // room only matters here when a line is wider than it.
        float box = float.IsFinite(room) && align > 0 && lines.Count > 1 ? MathF.Min(room, Width) : Width;
        if (lines.Count == 1) FindEdges(lines[0].End);
        foreach (var (start, end, width) in lines) SetLine(style, start, end, (box - width) * align);
    }

    /// <summary>
    /// Returns the end of the visible line, while next is where the following one starts; the "\n"
    /// or the spaces between them belong to neither.
    /// </summary>
    int FindLineEnd(int start, float room, out int next)
    {
        float length = 0;
        int lastBreak = -1;
        for (int at = start; at < Bare.Length; at++)
        {
            if (Bare[at] == '\n')
            {
                next = at + 1;
                return at;
            }
            length += advances[at];
            // Spaces may hang over the edge without causing a break. Requiring at > start leaves
            // at least one character on each line, without which a narrow room would loop forever.
            if (length > room + 0.01f && Bare[at] != ' ' && at > start)
            {
                // With "ab cd", 10 per character and room 35, the "d" isn't reached: "c" makes 40,
                // the line goes back to the break after the space, next is 3 and the end 2. A word
                // without a break is split before the character that is too much.
                next = lastBreak > start ? lastBreak : at;
                int end = next;
                while (end > start && Bare[end - 1] == ' ') end--;
                return end;
            }
            if (Writing.MayBreakAfter(Bare, at)) lastBreak = at + 1;
        }
        // One past the end, which stops the loop in SetLines.
        next = Bare.Length + 1;
        return Bare.Length;
    }

    float LengthOf(int start, int end)
    {
        float length = 0;
        for (int i = start; i < end; i++) length += advances[i];
        return length;
    }

    void SetLine(TextStyle style, int start, int end, float x)
    {
        // An empty line has no runs to take a size from, so it gets the height of the style.
        float size = start == end ? style.Size : 0, lineHeight = TextStyle.LineHeight;
        foreach (var run in runs)
        {
            if (run.Start >= end || run.End <= start) continue;
            size = MathF.Max(size, run.Span.Size);
            lineHeight = TextStyle.LineHeight * run.Span.LineHeight;
        }
        // Puts the middle of the capitals at the middle of the line: size 20 gives a height of
        // 27.2 and a baseline at 20.87, and half the capitals' 14.54 above that is 13.6.
        float height = size * lineHeight, baseline = Height + (height + size * TextStyle.Capitals) / 2;
        Height += height;

        foreach (int index in InReadingOrder(start, end))
        {
            var run = runs[index];
            if (run.Span.Icon is { } icon)
            {
                float iconSize = run.Span.Size * IconSize;
                // The place is the middle of the icon's room, level with the middle of the
                // capitals beside it.
                pieces.Add(new(null, icon, run.Span.Color, new(x + advances[run.Start] / 2, baseline - run.Span.Size * TextStyle.Capitals / 2), iconSize));
                x += advances[run.Start];
            }
            else x = AddRun(run, style, start, end, x, baseline);
        }
    }

    /// <summary>
    /// Adds the part of the run that lies on this line and returns the x behind it. Glyphs come
    /// from left to right even in runs to the left, so x only has to move forward.
    /// </summary>
    float AddRun(in Run run, TextStyle style, int start, int end, float x, float baseline)
    {
        Span<ushort> ids = stackalloc ushort[run.GlyphCount];
        Span<SKPoint> places = stackalloc SKPoint[run.GlyphCount];
        int count = 0;
        float from = x;
        foreach (var glyph in CollectionsMarshal.AsSpan(glyphs).Slice(run.FirstGlyph, run.GlyphCount))
        {
            if (glyph.Character < start || glyph.Character >= end) continue;
            ids[count] = glyph.Id;
            // Relative to the start of the run, because the piece itself carries that place.
            places[count++] = new(x - from + glyph.Offset.X, glyph.Offset.Y);
            x += glyph.Advance;
        }
        if (count == 0) return x;
        using var font = new SKFont(run.Typeface.Face, run.Span.Size, style.Wide, -style.Lean)
        {
            Subpixel = true, Edging = SKFontEdging.Antialias, Hinting = SKFontHinting.None,
        };
        for (int i = 0; outline is not null && i < count; i++) TextOutline.AddLetter(outline, font, ids[i], new(from + places[i].X, places[i].Y));
        using var builder = new SKTextBlobBuilder();
        builder.AddPositionedRun(ids[..count], font, places[..count]);
        pieces.Add(new(builder.Build(), null, run.Span.Color, new(from, baseline), run.Span.Size));
        return x;
    }

    /// <summary>The runs of a line from left to right: stretches are reversed, the most deeply nested ones first.</summary>
    static List<int> InReadingOrder(int start, int end)
    {
        var order = new List<int>();
        int deepest = 0;
        for (int i = 0; i < runs.Count; i++)
        {
            if (runs[i].Start >= end || runs[i].End <= start) continue;
            order.Add(i);
            deepest = Math.Max(deepest, runs[i].Level);
        }
        // Levels 0, 1, 2, 1 show how it works: at level 2 a single run stays, at level 1 the last
        // three are reversed, giving runs 0, 3, 2, 1.
        for (int level = deepest; level > 0; level--)
            for (int first = 0; first < order.Count; first++)
            {
                int last = first;
                while (last < order.Count && runs[order[last]].Level >= level) last++;
                if (last - first > 1) order.Reverse(first, last - first);
                first = Math.Max(first, last);
            }
        return order;
    }

    // ---- the caret of an input field

    void FindEdges(int end)
    {
        edges = new float[Bare.Length + 1];
        float x = 0;
        foreach (int index in InReadingOrder(0, end))
        {
            var run = runs[index];
            // A run to the left begins at its right end and counts down: widths 10 and 20 from x 0
            // give the edges 30, 20 and 0.
            float length = LengthOf(run.Start, run.End), at = run.Level % 2 == 1 ? x + length : x;
            for (int i = run.Start; i < run.End; i++)
            {
                edges[i] = at;
                at += run.Level % 2 == 1 ? -advances[i] : advances[i];
            }
            // Where two runs meet, both write this entry, and the one further right on the screen
            // wins.
            edges[run.End] = at;
            x += length;
        }
    }

    public float EdgeBefore(int character) => edges.Length == 0 ? 0 : edges[Math.Clamp(character, 0, edges.Length - 1)];

    public int CharacterAt(float x)
    {
        int nearest = 0;
        // Edges aren't sorted when directions are mixed, so all are compared. On a tie the earlier
        // character stays.
        for (int i = 1; i < edges.Length; i++)
            if (MathF.Abs(edges[i] - x) < MathF.Abs(edges[nearest] - x)) nearest = i;
        return nearest;
    }

    // ----

    public void Draw(SKCanvas canvas, float x, float y, SKPaint fill, SKPaint line, SKColor color, bool isRim)
    {
        foreach (ref readonly var piece in CollectionsMarshal.AsSpan(pieces))
        {
            if (isRim) Pen.Blot(piece.Size, piece.Icon is not null);
            // A rim has the given color throughout. Otherwise an icon's own color goes before that
            // of its span, and the given color only lends its alpha: 128 on 128 becomes 64.
            var own = isRim ? null : piece.Icon?.Color ?? piece.Color;
            var itsColor = own is { } given ? given.WithAlpha((byte)(given.Alpha * color.Alpha / 255)) : color;
            if (piece.Icon is { } icon) icon.Icon.Draw(canvas, x + piece.At.X, y + piece.At.Y, piece.Size, fill, line, itsColor);
            else
            {
                fill.Color = itsColor;
                canvas.DrawText(piece.Blob, x + piece.At.X, y + piece.At.Y, fill);
            }
        }
    }

    static void Grow<T>(ref T[] array, int length)
    {
        // The old contents are lost, so this may only be called before an array is filled.
        if (array.Length < length) array = new T[length * 2];
    }
}
