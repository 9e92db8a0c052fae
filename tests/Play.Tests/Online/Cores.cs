using System.Diagnostics;
using System.Globalization;

namespace Kestrava.Play.Tests.Online;

/// <summary>Whether all programs on this machine had a core when they needed one lately, as the system reports it. True where it reports nothing.</summary>
sealed class Cores
{
    const string Pressure = "/proc/pressure/cpu";
    const double Lately = 1, LongestWait = 0.2; // seconds; seconds of these in which a program had to wait for a core

    readonly Queue<(TimeSpan When, double Waited)> past = [];
    readonly Stopwatch clock = Stopwatch.StartNew();

    /// <summary>Must be called in each frame.</summary>
    public bool WereFree()
    {
        past.Enqueue((clock.Elapsed, Waited()));
        while ((clock.Elapsed - past.Peek().When).TotalSeconds > Lately) past.Dequeue();
        return past.Last().Waited - past.Peek().Waited < LongestWait;
    }

    /// <summary>Seconds since the start of the machine in which a program had to wait for a core.</summary>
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
