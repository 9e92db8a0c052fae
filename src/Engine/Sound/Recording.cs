using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>A recording of the mix, to be analysed or saved as a file.</summary>
public sealed class Recording
{
    float[] samples = new float[2 * Rate.Hertz]; // left and right interleaved
    int length;

    public ReadOnlySpan<float> Interleaved => samples.AsSpan(0, length);

    public float[] Left => Channel(0);
    public float[] Right => Channel(1);

    float[] Channel(int side)
    {
        float[] channel = new float[length / 2];
        for (int i = 0; i < channel.Length; i++) channel[i] = samples[2 * i + side];
        return channel;
    }

    internal void Add(ReadOnlySpan<float> interleaved) => interleaved.CopyTo(Grow(interleaved.Length / 2));

    /// <summary>Adds room for more samples of both channels and returns it.</summary>
    internal Span<float> Grow(int more)
    {
        if (length + 2 * more > samples.Length) Array.Resize(ref samples, Math.Max(2 * samples.Length, length + 2 * more));
        length += 2 * more;
        return samples.AsSpan(length - 2 * more, 2 * more);
    }

    public void Save(string path) => WavFile.Save(path, Interleaved, 2);
}
