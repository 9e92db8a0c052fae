using System.Runtime.InteropServices;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Where the game's sounds meet. The game adds sounds and gives them orders; the desk, on whatever thread feeds the speakers, takes the
/// orders up at the head of a block and mixes on its own from there.
/// </summary>
sealed class MixingDesk
{
    const int Plenty = 256; // sounds; making room for more in the middle of a drive would leave garbage

    readonly Lock gate = new();
    readonly List<PlayingSound> sounds = new(Plenty), heard = new(Plenty);
    readonly float[] left = new float[Mixer.Block], right = new float[Mixer.Block];
    readonly Limiter limiter = new(0.95f);
    float loudness = 1; // at the end of the last block

    /// <summary>Both sides exchange orders under this lock, for some microseconds.</summary>
    public Lock Gate => gate;
    public List<PlayingSound> Sounds => sounds;

    /// <summary>Of a sound that has ended by it; the game tells the log.</summary>
    public Exception? Fault;

    /// <summary>Writes left and right in turns.</summary>
    public void Render(Span<float> interleaved)
    {
        for (int done = 0; done < interleaved.Length; done += 2 * Mixer.Block)
            RenderBlock(interleaved.Slice(done, Math.Min(2 * Mixer.Block, interleaved.Length - done)));
    }

    void RenderBlock(Span<float> interleaved)
    {
        int length = interleaved.Length / 2;
        TakeOrders();
        foreach (var sound in CollectionsMarshal.AsSpan(heard))
        {
            try
            {
                sound.AddTo(left.AsSpan(0, length), right.AsSpan(0, length));
            }
            catch (Exception fault)
            {
                (sound.IsOver, Fault) = (true, fault);
            }
        }
        var sum = Audio.Mixer.Finish(length);
        float step = (Math.Clamp(AudioListener.Volume, 0, 1) - loudness) / length;
        for (int i = 0; i < length; i++)
        {
            loudness += step;
            (interleaved[2 * i], interleaved[2 * i + 1]) = limiter.Next(loudness * sum.Left[i], loudness * sum.Right[i]);
        }
    }

    /// <summary>Lets time pass without computing anything.</summary>
    public void Skip(int length)
    {
        TakeOrders();
        foreach (var sound in heard) sound.Skip(length);
    }

    void TakeOrders()
    {
        heard.Clear();
        lock (gate)
        {
            foreach (var sound in sounds)
            {
                if (sound.IsOver) continue;
                sound.TakeOrders();
                heard.Add(sound);
            }
        }
    }
}
