using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Game.Sounds.Engines;

/// <summary>The pipes behind one exhaust side, as lengths in metres and the muffler between them.</summary>
/// <param name="Headers">one length a cylinder, in firing order; the list repeats</param>
/// <param name="Muffler">area of the muffler against the pipe: 1 is a straight pipe, 12 a quiet saloon</param>
/// <param name="Wool">hertz above which the muffler swallows sound</param>
public sealed record ExhaustPlan(float[] Headers, float Middle, float Muffler, float Wool, float Tail);

/// <summary>
/// One exhaust side: a header pipe for every cylinder, joined in a collector, then middle pipe, muffler, tail.
/// Waves run both ways and are reflected at every change of area, at the valves and at the open end,
/// which gives the engine its fixed resonances under the moving harmonics.
/// </summary>
public sealed class ExhaustSystem
{
    const float HeaderArea = 0.45f; // of the middle pipe's area
    const float ClosedValve = 0.5f; // part of a wave that a closed valve sends back
    const float OpenEnd = 0.75f;
    const float Distance = 0.5f; // 1 is a far listener without bass, 0 an ear in the pipe
    const float WallLoss = 0.93f; // for one pass through a pipe

    readonly Pipe[] headers;
    readonly OnePole[] valves;
    readonly float chamberArea;
    Pipe middle, chamber, tail;
    OnePole middleLoss, wool, mouth;

    public ExhaustSystem(ExhaustPlan plan, int cylinders)
    {
        headers = [.. Enumerable.Range(0, cylinders).Select(i => new Pipe(plan.Headers[i % plan.Headers.Length]))];
        valves = [.. headers.Select(_ => new OnePole(3500))];
        (middle, chamber, tail) = (new(plan.Middle), new(0.42f), new(plan.Tail));
        chamberArea = plan.Muffler;
        middleLoss = new(6000);
        wool = new(plan.Wool);
        mouth = new(2600); // above this a pipe of 7 cm no longer reflects
    }

    /// <param name="pulses">pressure that each cylinder pushes into its header now</param>
    /// <param name="bang">pressure that burns in the collector itself</param>
    /// <returns>the sound at the tail pipe</returns>
    public float Next(ReadOnlySpan<float> pulses, float bang)
    {
        // Collector: all headers and the middle pipe share one pressure.
        float arriving = 0;
        for (int i = 0; i < headers.Length; i++) arriving += headers[i].AtFarEnd;
        float fromMiddle = middle.AtNearEnd;
        float shared = 2 * (HeaderArea * arriving + fromMiddle) / (HeaderArea * headers.Length + 1) + bang;
        for (int i = 0; i < headers.Length; i++)
        {
            // An open valve lets the returning wave into the cylinder instead of sending it back.
            float reflected = ClosedValve / (1 + 2 * MathF.Abs(pulses[i]));
            headers[i].Push(pulses[i] + reflected * valves[i].Low(headers[i].AtNearEnd), shared - headers[i].AtFarEnd);
        }

        // Muffler: a wide chamber between two narrow pipes.
        float intoMuffler = WallLoss * middleLoss.Low(middle.AtFarEnd);
        float backFromMuffler = WallLoss * chamber.AtNearEnd;
        float front = 2 * (intoMuffler + chamberArea * backFromMuffler) / (1 + chamberArea);
        float outOfMuffler = wool.Low(chamber.AtFarEnd);
        float backFromTail = WallLoss * tail.AtNearEnd;
        float rear = 2 * (chamberArea * outOfMuffler + backFromTail) / (1 + chamberArea);

        // Open end: low notes are thrown back, high ones leave.
        float leaving = tail.AtFarEnd;
        float thrownBack = -OpenEnd * mouth.Low(leaving);

        middle.Push(shared - fromMiddle, front - intoMuffler);
        chamber.Push(front - backFromMuffler, rear - outOfMuffler);
        tail.Push(rear - backFromTail, thrownBack);
        return leaving + Distance * thrownBack;
    }
}
