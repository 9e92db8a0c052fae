using System.Diagnostics;
using System.Globalization;

namespace Kestrava.Play.Tests.Online;

/// <summary>Whether this machine had a core for everybody lately, as the system tells it. Where it does not tell, the answer is yes.</summary>
sealed class Cores
{
    const string Pressure = "/proc/pressure/cpu";
    const double Lately = 1, LongestWait = 0.2; // seconds; seconds of them in which somebody waited for a core

    readonly Queue<(TimeSpan When, double Waited)> past = [];
    readonly Stopwatch clock = Stopwatch.StartNew();

    /// <summary>To be asked in each frame.</summary>
    public bool WereFree()
    {
        past.Enqueue((clock.Elapsed, Waited()));
        while ((clock.Elapsed - past.Peek().When).TotalSeconds > Lately) past.Dequeue();
        return past.Last().Waited - past.Peek().Waited < LongestWait;
    }

    /// <summary>Seconds since the machine was started.</summary>
    static double Waited()
    {
        try
        {
            string some = File.ReadLines(Pressure).First();
            return double.Parse(some[(some.LastIndexOf('=') + 1)..], CultureInfo.InvariantCulture) / 1e6;
        }
        catch (IOException)
        {
            return 0;
        }
    }
}
