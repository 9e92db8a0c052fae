namespace Kestrava.Engine.Drawing;

/// <summary>How long the last frame kept the processor and the graphics card busy, without the wait for the screen.</summary>
public static class FrameTiming
{
    /// <summary>Milliseconds.</summary>
    public static float Cpu { get; internal set; }

    /// <summary>Milliseconds, reported some frames late. 0 without a graphics card, or while <see cref="MeasuresGpu"/> is off.</summary>
    public static float Gpu { get; internal set; }

    /// <summary>The graphics card is measured only while this is set.</summary>
    public static bool MeasuresGpu { get; set; }
}
