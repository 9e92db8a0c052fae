namespace Kestrava.Engine.Drawing;

/// <summary>How long the last frame kept the processor and the graphics card busy, without the wait for the screen.</summary>
public static class FrameTiming
{
    /// <summary>Milliseconds.</summary>
    public static float Cpu { get; internal set; }

    /// <summary>Milliseconds; the card answers some frames late. 0 without one, and as long as nobody measures it.</summary>
    public static float Gpu { get; internal set; }

    /// <summary>The card is asked only while somebody wants to know.</summary>
    public static bool MeasuresGpu { get; set; }
}
