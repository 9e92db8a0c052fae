namespace Kestrava.Tests.Sound;

/// <summary>Analyses sound by crank angle instead of time, so that the engine's harmonics stay in place at any speed.</summary>
public static class Orders
{
    const int PerCycle = 1024; // points a cycle of two turns: reaches order 256
    const int CyclesSeen = 32; // lines 1/32 of a cycle apart, half orders sit on every 32nd

    /// <summary>Decibels of the half orders 0, 0.5, 1 ... around one moment of a recording that kept its crank angle.</summary>
    public static float[] At(float[] samples, double[] cycles, int centre, int halfOrders)
    {
        double[] power = Unrolled(samples, cycles, centre);
        return [-120, .. Enumerable.Range(1, halfOrders - 1).Select(order => Decibels(OnLine(power, order)))];
    }

    /// <summary>How far the engine's lines stand above the hiss between them, in decibels, from one order to another.</summary>
    public static float Clarity(float[] samples, double[] cycles, int centre, int fromHalfOrder, int toHalfOrder)
    {
        double[] power = Unrolled(samples, cycles, centre);
        double lines = Enumerable.Range(fromHalfOrder, toHalfOrder - fromHalfOrder).Sum(order => OnLine(power, order));
        double all = power[(fromHalfOrder * CyclesSeen - CyclesSeen / 2)..(toHalfOrder * CyclesSeen - CyclesSeen / 2)].Sum();
        return Decibels(lines / (all - lines));
    }

    static double OnLine(double[] power, int halfOrder) =>
        power[halfOrder * CyclesSeen - 1] + power[halfOrder * CyclesSeen] + power[halfOrder * CyclesSeen + 1];

    static float Decibels(double power) => (float)(10 * Math.Log10(power + 1e-12));

    /// <summary>Resamples the sound at equal steps of crank angle and takes its spectrum.</summary>
    static double[] Unrolled(float[] samples, double[] cycles, int centre)
    {
        float[] turned = new float[PerCycle * CyclesSeen];
        double first = cycles[centre] - CyclesSeen / 2.0;
        int at = Math.Max(1, Array.FindIndex(cycles, cycle => cycle >= first));
        for (int i = 0; i < turned.Length; i++)
        {
            double wanted = first + (double)i / PerCycle;
            while (at < cycles.Length - 1 && cycles[at] < wanted) at++;
            float part = (float)((wanted - cycles[at - 1]) / Math.Max(cycles[at] - cycles[at - 1], 1e-12));
            turned[i] = float.Lerp(samples[at - 1], samples[at], Math.Clamp(part, 0, 1));
        }
        return Spectrum.Power(turned);
    }
}
