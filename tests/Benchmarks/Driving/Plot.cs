/*
 * Draws charts of recorded drives and saves them side by side in one PNG. Lines, Track and Way do
 * not draw at once but return a Panel, which Save later calls with the canvas and the box reserved
 * for it. Each panel first calls Axes, which draws grid, labels and title and returns the function
 * that turns values into pixels; what the panel then draws of its data goes through that function.
 * Font, ink and colours are shared by the panels, while pens are made and disposed where they are
 * used.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Tests.Driving;
using SkiaSharp;

namespace Kestrava.Benchmarks.Driving;

/// <summary>Small charts side by side, and tracks seen from above.</summary>
static class Plot
{
    /// <summary>
    /// Pixels of one panel with its margins; a picture of three panels is 1380 wide.
    /// </summary>
    const int Width = 460, Height = 380;
    /// <summary>
    /// Lines starts again at the first colour after the fourth line. Way uses the entries 0 and 3
    /// directly, so the array must not become shorter than four.
    /// </summary>
    static readonly SKColor[] colors = [new(0xFF1F6FB4), new(0xFFD1495B), new(0xFF2E8B57), new(0xFFE08E0B)];
    static readonly SKFont font = new(SKTypeface.Default, 12);
    static readonly SKPaint ink = new() { Color = new(0xFF222222), IsAntialias = true };

    /// <summary>
    /// The box is the area of the data alone. Title and labels are drawn outside it, in the margins
    /// that Save leaves.
    /// </summary>
    public delegate void Panel(SKCanvas canvas, SKRect box);

    public static string Repository
    {
        get
        {
            // Climbs from the folder of the running program to the first one that holds the
            // solution file. If none does, the climb ends at the root of the drive.
            var folder = new DirectoryInfo(AppContext.BaseDirectory);
            while (folder.Parent is not null && !File.Exists(Path.Combine(folder.FullName, "Kestrava.slnx"))) folder = folder.Parent;
            return folder.FullName;
        }
    }

    /// <summary>
    /// The folder must exist already, because File.Create makes only the file; an older picture of
    /// that name is replaced.
    /// </summary>
    public static void Save(string file, params Panel[] panels)
    {
        using var bitmap = new SKBitmap(panels.Length * Width, Height);
        using var canvas = new SKCanvas(bitmap);
        canvas.Clear(SKColors.White);
        // Leaves 46 pixels on the left for numbers, 30 above for the title, 12 on the right and 26
        // below for labels. The second panel gets x from 506 to 908 and y from 30 to 354, a box of
        // 402 by 324.
        for (int i = 0; i < panels.Length; i++) panels[i](canvas, new(i * Width + 46, 30, (i + 1) * Width - 12, Height - 26));
        using var picture = bitmap.Encode(SKEncodedImageFormat.Png, 90);
        using var stream = File.Create(file);
        picture.SaveTo(stream);
    }

    /// <summary>
    /// The time is the index times the physics step, so the log needs one sample per step without
    /// gaps. The first sample counts as second 0.
    /// </summary>
    public static SKPoint[] Over(IEnumerable<Sample> log, Func<Sample, float> value) =>
        [.. log.Select((sample, i) => new SKPoint(i * TestDrive.Step, value(sample)))];

    public static Panel Lines(string title, IEnumerable<(string Name, SKPoint[] Points)> lines)
    {
        // Callers pass lazy sequences whose items drive cars. Copying them here runs each drive
        // once, when the panel is made; the panel itself goes over the lines several times.
        var all = lines.ToArray();
        return (canvas, box) =>
        {
            var points = all.SelectMany(line => line.Points).ToArray();
            // Zero stays in view even if the values lie far above it, and the top gets 5 % of air:
            // a peak of 200 gives an axis to 210. Min and Max throw if no line has a point.
            float low = MathF.Min(0, points.Min(point => point.Y)), high = points.Max(point => point.Y) * 1.05f;
            var place = Axes(canvas, box, title, 0, points.Max(point => point.X), low, high);
            for (int i = 0; i < all.Length; i++)
            {
                using var pen = Pen(colors[i % colors.Length], 2);
                for (int k = 1; k < all[i].Points.Length; k++) canvas.DrawLine(place(all[i].Points[k - 1]), place(all[i].Points[k]), pen);
                // The legend gives each name 98 pixels, so four fit into the box of 402; longer
                // names or a fifth line would run over.
                canvas.DrawLine(box.Left + 8 + i * 98, box.Top + 8, box.Left + 22 + i * 98, box.Top + 8, pen);
                canvas.DrawText(all[i].Name, box.Left + 26 + i * 98, box.Top + 12, SKTextAlign.Left, font, ink);
            }
        };
    }

    /// <summary>The car twice a second; the more it slides, the redder. A thick edge is its nose.</summary>
    public static Panel Track(string title, IReadOnlyList<Sample> log) => (canvas, box) =>
    {
        float left = log.Min(at => at.Position.X), right = log.Max(at => at.Position.X);
        float low = log.Min(at => at.Position.Z), high = log.Max(at => at.Position.Z);
        // Half the metres per pixel, taken from the tighter direction and used for both, so that
        // bends keep their shape. A track 402 m wide and 100 m high gives 1 * 0.54 + 0.02 = 0.56,
        // and the box then shows about 450 m by 363 m. The 0.02 keeps the range above zero for a
        // car that never moved.
        float half = MathF.Max((right - left) / box.Width, (high - low) / box.Height) * 0.54f + 0.02f, x = (left + right) / 2, z = (low + high) / 2;
        var place = Axes(canvas, box, title, x - half * box.Width, x + half * box.Width, z - half * box.Height, z + half * box.Height);
        using var way = Pen(new(0xFF99AABB), 1);
        for (int i = 1; i < log.Count; i++) canvas.DrawLine(place(Point(log[i - 1], 0, 0)), place(Point(log[i], 0, 0)), way);
        for (int i = 0; i < log.Count; i += 30)
        {
            // Full red is reached at 40 degrees to either side. At 20 degrees the share is 0.5 and
            // the colour (135, 85, 120).
            float sliding = MathF.Min(MathF.Abs(log[i].Slip) / 40, 1);
            using SKPaint side = Pen(new((byte)(40 + 190 * sliding), (byte)(110 - 50 * sliding), (byte)(180 - 120 * sliding)), 1.5f), nose = Pen(side.Color, 4);
            // The corners of a rectangle 1.8 m wide and 4.2 m long around the position; a and b
            // are the front ones.
            SKPoint a = place(Point(log[i], -0.9f, 2.1f)), b = place(Point(log[i], 0.9f, 2.1f));
            SKPoint c = place(Point(log[i], 0.9f, -2.1f)), d = place(Point(log[i], -0.9f, -2.1f));
            canvas.DrawLine(a, b, nose);
            canvas.DrawLine(b, c, side);
            canvas.DrawLine(c, d, side);
            canvas.DrawLine(d, a, side);
        }
    };

    /// <summary>From above: all roads near by, the way that was planned, and over it the one that was driven.</summary>
    public static Panel Way(string title, IEnumerable<Vector3[]> roads, IReadOnlyList<Vector3> planned, IReadOnlyList<Vector3> driven) => (canvas, box) =>
    {
        Vector3[] all = [.. planned, .. driven];
        float left = all.Min(at => at.X), right = all.Max(at => at.X), low = all.Min(at => at.Z), high = all.Max(at => at.Z);
        // The scale follows the planned and the driven way only, so distant roads do not shrink
        // them.
        float half = MathF.Max((right - left) / box.Width, (high - low) / box.Height) * 0.54f + 0.1f, x = (left + right) / 2, z = (low + high) / 2;
        var place = Axes(canvas, box, title, x - half * box.Width, x + half * box.Width, z - half * box.Height, z + half * box.Height);
        // Roads may reach beyond the box and would cross the labels or the next panel. The clip
        // comes after Axes, whose labels lie outside the box, and Restore lifts it for the panels
        // that follow on the same canvas.
        canvas.Save();
        canvas.ClipRect(box);
        foreach (var road in roads) Draw(road, new(0xFFC4CAD2), 1);
        // The planned way is wide and drawn first, so it shows on both sides of the thinner driven
        // one.
        Draw(planned, colors[0], 5);
        Draw(driven, colors[3], 2);
        canvas.Restore();

        void Draw(IReadOnlyList<Vector3> way, SKColor color, float width)
        {
            using var pen = Pen(color, width);
            for (int i = 1; i < way.Count; i++) canvas.DrawLine(place(new(way[i - 1].X, way[i - 1].Z)), place(new(way[i].X, way[i].Z)), pen);
        }
    };

    /// <summary>
    /// Turns an offset in the car's own directions into a place on the ground, with the world's Z
    /// as the Y of the point. Heading 0 looks along +Z and 90 along +X: at 90 degrees, 2.1 m ahead
    /// adds 2.1 to X.
    /// </summary>
    static SKPoint Point(Sample at, float beside, float ahead)
    {
        var (sine, cosine) = MathF.SinCos(at.Heading * Maths.Radians);
        return new(at.Position.X + sine * ahead + cosine * beside, at.Position.Z + cosine * ahead - sine * beside);
    }

    static Func<SKPoint, SKPoint> Axes(SKCanvas canvas, SKRect box, string title, float left, float right, float low, float high)
    {
        // Pixels count downwards, hence the subtraction from the bottom. Both ranges must be wider
        // than zero, as they are divisors.
        SKPoint Place(SKPoint at) => new(box.Left + (at.X - left) / (right - left) * box.Width, box.Bottom - (at.Y - low) / (high - low) * box.Height);
        using var grid = Pen(new(0xFFE0E0E0), 1);
        float across = Even(right - left), up = Even(high - low);
        // Starts at the first multiple of the step inside the range: from -7 with a step of 5, the
        // first line is at -5.
        for (float x = MathF.Ceiling(left / across) * across; x <= right; x += across)
        {
            float at = Place(new(x, 0)).X;
            canvas.DrawLine(at, box.Top, at, box.Bottom, grid);
            canvas.DrawText($"{x:0.##}", at, box.Bottom + 15, SKTextAlign.Center, font, ink);
        }
        for (float y = MathF.Ceiling(low / up) * up; y <= high; y += up)
        {
            float at = Place(new(0, y)).Y;
            canvas.DrawLine(box.Left, at, box.Right, at, grid);
            canvas.DrawText($"{y:0.##}", box.Left - 5, at + 4, SKTextAlign.Right, font, ink);
        }
        canvas.DrawText(title, box.Left, box.Top - 10, SKTextAlign.Left, font, ink);
        return Place;
    }

    /// <summary>
    /// Picks a distance between grid lines of 1, 2, 5 or 10 times a power of ten, near a quarter of
    /// the span. For 210 the quarter is 52.5, the power 10 and steps 5.25, so the lines are 50
    /// apart. The span must be positive for the logarithm.
    /// </summary>
    static float Even(float span)
    {
        float power = MathF.Pow(10, MathF.Floor(MathF.Log10(span / 4))), steps = span / 4 / power;
        return power * (steps < 1.5f ? 1 : steps < 3.5f ? 2 : steps < 7.5f ? 5 : 10);
    }

    /// <summary>
    /// The caller owns the pen and disposes it.
    /// </summary>
    static SKPaint Pen(SKColor color, float width) => new() { Color = color, StrokeWidth = width, IsStroke = true, IsAntialias = true };
}
