using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Time;
using Kestrava.Game.Navigation;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>
/// The data for every map of the island: the baked picture, and the roads as lines. The roads are divided into squares, so that a small map draws only
/// the visible ones. Loading takes a moment; <see cref="Prepare"/> does it on another thread.
/// </summary>
public sealed class IslandChart
{
    public const float West = 1792, South = 1536, Width = 5120, Depth = 3584; // of the picture, in metres
    public const float MinorWidth = 6.6f, MajorWidth = 10.8f; // metres
    public const float FarScale = 0.4f, NearScale = 0.8f; // pixels a metre
    const float WholeScale = 0.2f, Wider = 1.6f; // widens roads on the overview, so that they stay visible
    const float Overlap = 2 / NearScale; // metres by which pictures of squares overlap, so that no seam shows
    const float SquareSize = 640, MajorSpeed = 17; // m, m/s
    const float Straight = 0.7f; // metres by which a skipped point may miss the line
    const int MostLeftOut = 24;  // points skipped in a row
    const NavEdgeFlags Roads = NavEdgeFlags.Road | NavEdgeFlags.RoundaboutLoop;
    const NavEdgeFlags Turns = NavEdgeFlags.UTurn | NavEdgeFlags.DeadEndTurn | NavEdgeFlags.AuthoredTurnaround;

    public static readonly SKColor Minor = new(0xFF78829F), Major = new(0xFFD5DBEE), Moonlight = new(0xFF43518A);

    public sealed record Square(Vector2 Middle, SKPath Minor, SKPath Major)
    {
        Task<SKImage>? picture;

        /// <summary>Whether any part of the square may be inside a circle.</summary>
        public bool Reaches(Vector2 place, float radius) => Vector2.Distance(Middle, place) < radius + SquareSize;

        /// <summary>The area that its picture covers, in metres.</summary>
        public SKRect Place => SKRect.Inflate(
            new(Middle.X - SquareSize / 2, Middle.Y - SquareSize / 2, Middle.X + SquareSize / 2, Middle.Y + SquareSize / 2), Overlap, Overlap);

        /// <summary>A picture of the roads for a close view. The first call starts drawing it on another thread and returns null until it is done.</summary>
        public SKImage? PictureFrom(IslandChart chart)
        {
            picture ??= Worker.Run(() => DrawRoads(Place, NearScale, chart.Squares.Where(other => other.Reaches(Middle, SquareSize))));
            return picture.IsCompletedSuccessfully ? picture.Result : null;
        }
    }

    /// <summary>The area of the whole map, in metres.</summary>
    public static readonly SKRect All = SKRect.Create(West, South, Width, Depth);

    static readonly Lazy<IslandChart> made = new(() => new());

    readonly NavNetwork network;

    public readonly SKImage Picture = SKImage.FromEncodedData(PathOf("map.png"));
    public readonly Square[] Squares;

    /// <summary>Land and roads for distant views, where one picture is cheaper than drawing thousands of lines.</summary>
    public readonly SKImage FarView;

    /// <summary>A small overview of the island, with wider roads.</summary>
    public readonly SKImage WholeView;

    public static IslandChart Instance => made.Value;
    public static Task Prepare() => Worker.Run(() => made.Value);

    IslandChart()
    {
        using (var file = PackedFile.Open(PathOf("network"))) network = NavNetwork.Read(file);
        Squares = FindSquares();
        FarView = DrawRoads(All, FarScale, Squares, Picture);
        WholeView = DrawRoads(All, WholeScale, Squares, Picture, Wider);
    }

    static SKImage DrawRoads(SKRect place, float scale, IEnumerable<Square> squares, SKImage? land = null, float wider = 1)
    {
        using var surface = SKSurface.Create(new SKImageInfo((int)(place.Width * scale), (int)(place.Height * scale)));
        var canvas = surface.Canvas;
        using var night = new SKPaint { ColorFilter = SKColorFilter.CreateBlendMode(Moonlight, SKBlendMode.Modulate) };
        var smooth = new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear);
        if (land is not null) canvas.DrawImage(land, SKRect.Create(place.Width * scale, place.Height * scale), smooth, night);
        canvas.Scale(scale, -scale);
        canvas.Translate(-place.Left, -place.Bottom);
        using var line = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeCap = SKStrokeCap.Round, StrokeJoin = SKStrokeJoin.Round };
        (line.Color, line.StrokeWidth) = (Minor, MinorWidth * wider);
        foreach (var square in squares) canvas.DrawPath(square.Minor, line);
        (line.Color, line.StrokeWidth) = (Major, MajorWidth * wider);
        foreach (var square in squares) canvas.DrawPath(square.Major, line);
        return surface.Snapshot();
    }

    static string PathOf(string file) => Path.Combine(Storage.BakedFolder, "island", file);

    /// <summary>Sorts the centre lines of the roads into squares. A crossing is drawn like the widest road that meets there.</summary>
    Square[] FindSquares()
    {
        var majorNodes = network.edges.Where(edge => (edge.flags & Roads) != 0 && edge.speedMetersPerSecond > MajorSpeed)
            .SelectMany(edge => (int[])[edge.fromNode, edge.toNode]).ToHashSet();
        var majorCrossings = network.edges.Where(edge => majorNodes.Contains(edge.fromNode) || majorNodes.Contains(edge.toNode))
            .Select(edge => edge.intersectionId).Where(crossing => crossing >= 0).ToHashSet();
        Dictionary<(int X, int Z), (SKPathBuilder Minor, SKPathBuilder Major)> squares = [];
        foreach (var edge in network.edges)
        {
            if ((edge.flags & Turns) != 0) continue;
            bool isMajor = (edge.flags & Roads) != 0 ? edge.speedMetersPerSecond > MajorSpeed : majorCrossings.Contains(edge.intersectionId);
            AddLine(squares, network.samples.AsSpan(edge.firstSample, edge.sampleCount), isMajor);
        }
        return [.. squares.Select(square => new Square(new((square.Key.X + 0.5f) * SquareSize, (square.Key.Z + 0.5f) * SquareSize),
            square.Value.Minor.Detach(), square.Value.Major.Detach()))];
    }

    static void AddLine(Dictionary<(int X, int Z), (SKPathBuilder Minor, SKPathBuilder Major)> squares, ReadOnlySpan<NavSample> line, bool isMajor)
    {
        SKPathBuilder? last = null;
        for (int i = 1, from = 0; i < line.Length; i++)
        {
            if (i < line.Length - 1 && IsStraight(line, from, i + 1)) continue;
            Vector3 start = line[from].worldPosition, end = line[i].worldPosition;
            var key = ((int)(end.X / SquareSize), (int)(end.Z / SquareSize));
            if (!squares.TryGetValue(key, out var pair)) squares[key] = pair = (new(), new());
            var path = isMajor ? pair.Major : pair.Minor;
            if (path != last) path.MoveTo(start.X, start.Z);
            path.LineTo(end.X, end.Z);
            (last, from) = (path, i);
        }
    }

    /// <summary>Whether the points between two others can be left out without a visible difference.</summary>
    static bool IsStraight(ReadOnlySpan<NavSample> line, int from, int to)
    {
        if (to - from > MostLeftOut) return false;
        Vector2 start = MapPlaces.Flat(line[from].worldPosition), way = MapPlaces.Flat(line[to].worldPosition) - start;
        float length = MathF.Max(way.Length(), 0.01f);
        for (int i = from + 1; i < to; i++)
        {
            var aside = MapPlaces.Flat(line[i].worldPosition) - start;
            if (MathF.Abs(way.X * aside.Y - way.Y * aside.X) > Straight * length) return false;
        }
        return true;
    }
}
