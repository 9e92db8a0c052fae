/*
 * Draws panels onto one Skia surface and saves it as PNG. Spectrogram computes power spectra in
 * parallel and hands a function of decibels to Map, which samples it once for each cell of 2 by 2
 * pixels, scales it to the loudest values and colours it. Curve and Text draw over whatever is
 * there, so they must come after the map they belong to.
 */
using Kestrava.Tests.Sound;
using SkiaSharp;

namespace Kestrava.Benchmarks.Sound;

/// <summary>A sheet of labelled panels: spectrograms, order maps and curves.</summary>
sealed class Picture : IDisposable
{
    const int Cell = 2; // pixels; with few shades, noise stays small as a file
    const int Shades = 26;

    static readonly SKColor paper = new(16, 18, 24), ink = new(205, 212, 222), faint = new(255, 255, 255, 40);
    /// <summary>
    /// The last colour stands twice so that level 1, which lands on index 5, still has a neighbour
    /// to blend with.
    /// </summary>
    static readonly (double R, double G, double B)[] heat =
        [(10, 10, 24), (50, 20, 90), (150, 40, 100), (235, 100, 60), (255, 200, 90), (255, 255, 225), (255, 255, 225)];

    readonly SKSurface surface;
    readonly SKFont font = new(SKTypeface.FromFamilyName("DejaVu Sans"));
    readonly SKPaint pen = new() { Color = ink, IsAntialias = true };

    public Picture(int width, int height)
    {
        surface = SKSurface.Create(new SKImageInfo(width, height));
        surface.Canvas.Clear(paper);
    }

    public void Text(string text, float x, float y, float size = 13)
    {
        font.Size = size;
        surface.Canvas.DrawText(text, x, y, SKTextAlign.Left, font, pen);
    }

    /// <summary>Time to the right, frequency upwards on a logarithmic scale, lifted by 3 dB an octave as music and machines fall.</summary>
    public void Spectrogram(SKRect place, float[] samples, string title, double low, double high, int window)
    {
        // Windows are spread evenly from the first sample to the last full window. It needs at
        // least two columns and no fewer samples than one window; the product is a long because it
        // can outgrow an int in long recordings.
        double[][] columns = new double[(int)place.Width / Cell][];
        Parallel.For(0, columns.Length, x =>
            columns[x] = Spectrum.Power(samples.AsSpan((int)((long)x * (samples.Length - window) / (columns.Length - 1)), window)));
        // Ratio of frequencies across one row of cells: from 30 Hz to 12 kHz over 290 pixels it is
        // about 1.042, so a row covers 4 %.
        double step = Math.Pow(high / low, Cell / place.Height);
        Map(place, title, (x, y) =>
        {
            double hertz = low * Math.Pow(high / low, y);
            double strongest = Spectrum.Strongest(columns[(int)(x * columns.Length)], hertz, hertz * step);
            // Twice the frequency adds 3 dB, and 300 Hz stays as it is. The small addend keeps the
            // logarithm finite in silence, at -140 dB.
            return 10 * Math.Log10(strongest * hertz / 300 + 1e-14);
        });
        for (double hertz = 100.0; hertz < high; hertz *= 10)
        {
            float y = place.Bottom - place.Height * (float)(Math.Log(hertz / low) / Math.Log(high / low));
            Line(place.Left, y, place.Right, y, faint, 1);
            Text(hertz >= 1000 ? $"{hertz / 1000:0}k" : $"{hertz:0}", place.Left + 3, y - 3, 10);
        }
    }

    /// <summary>Any field of decibels; x and y run from 0 to 1, the loudest point is white.</summary>
    public void Map(SKRect place, string title, Func<double, double, double> decibels, double range = 70)
    {
        var (width, height) = ((int)place.Width / Cell, (int)place.Height / Cell);
        double[] values = new double[width * height];
        // x is the middle of a cell but y its lower edge, from which Spectrogram searches one step
        // upwards. The function is called from several threads at once, so it must not change
        // shared state.
        Parallel.For(0, values.Length, i => values[i] = decibels((i % width + 0.5) / width, 1 - (i / width + 1.0) / height));
        // Of 17,696 cells the 17 loudest lie above this level and are clamped, so that a few peaks
        // do not darken the rest.
        double top = values.Order().ElementAt(values.Length * 999 / 1000);
        using var bitmap = new SKBitmap(width, height);
        for (int i = 0; i < values.Length; i++) bitmap.SetPixel(i % width, i / width, Colour(1 + (values[i] - top) / range));
        using var image = SKImage.FromBitmap(bitmap);
        surface.Canvas.DrawImage(image, place, new SKSamplingOptions(SKFilterMode.Nearest));
        Text(title, place.Left, place.Top - 6);
    }

    /// <summary>
    /// Values outside 0 to highest are clamped to the edge of the place; fewer than two values draw
    /// nothing.
    /// </summary>
    public void Curve(SKRect place, IReadOnlyList<float> values, float highest, SKColor colour)
    {
        for (int i = 1; i < values.Count; i++) Line(X(i - 1), Y(i - 1), X(i), Y(i), colour, 1.6f);

        float X(int i) => place.Left + place.Width * i / (values.Count - 1);
        float Y(int i) => place.Bottom - place.Height * Math.Clamp(values[i] / highest, 0, 1);
    }

    public void Save(string path)
    {
        using var image = surface.Snapshot();
        using var data = image.Encode(SKEncodedImageFormat.Png, 100);
        File.WriteAllBytes(path, data.ToArray());
    }

    public void Dispose() => surface.Dispose();

    void Line(float fromX, float fromY, float toX, float toY, SKColor colour, float width)
    {
        using var line = new SKPaint { Color = colour, IsAntialias = true, StrokeWidth = width };
        surface.Canvas.DrawLine(fromX, fromY, toX, toY, line);
    }

    static SKColor Colour(double level)
    {
        // Rounds to steps of 1/26, then finds the place between two colours: level 0.5 gives 2.5,
        // halfway between heat[2] and heat[3].
        double place = Math.Round(Math.Clamp(level, 0, 1) * Shades) / Shades * (heat.Length - 2);
        var (from, to, part) = (heat[(int)place], heat[(int)place + 1], place % 1);
        return new((byte)double.Lerp(from.R, to.R, part), (byte)double.Lerp(from.G, to.G, part), (byte)double.Lerp(from.B, to.B, part));
    }
}
