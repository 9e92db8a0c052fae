using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// What each pass of a frame costs. While it measures, every pass waits for the graphics card, so the whole frame gets slower.
/// </summary>
sealed class PassTimes(GL gl)
{
    readonly Dictionary<string, double> milliseconds = [];
    string? pass;
    long began;

    public bool IsOn { get; set; }
    public IReadOnlyDictionary<string, double> Milliseconds => milliseconds;

    /// <summary>Ends the pass before and begins the next one; none ends the frame.</summary>
    public void Next(string? name)
    {
        if (!IsOn) return;
        gl.Finish();
        if (pass is not null) milliseconds[pass] = Stopwatch.GetElapsedTime(began).TotalMilliseconds;
        pass = name;
        began = Stopwatch.GetTimestamp();
    }
}
