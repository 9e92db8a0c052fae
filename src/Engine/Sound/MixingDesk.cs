using System.Runtime.InteropServices;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Mixes the game's sounds. The game adds sounds and writes their orders; the thread that feeds the speakers copies the orders at the start of each block
/// and then mixes independently.
/// </summary>
sealed class MixingDesk
{
    const int Plenty = 256; // sounds; growing the lists while driving would leave garbage

    readonly Lock gate = new();
    readonly List<PlayingSound> sounds = new(Plenty), heard = new(Plenty);
    readonly float[] left = new float[Mixer.Block], right = new float[Mixer.Block];
    readonly Limiter limiter = new(0.95f);
    float loudness = 1; // at the end of the last block

    /// <summary>Both threads exchange orders under this lock, which is held for microseconds only.</summary>
    public Lock Gate => gate;
    public List<PlayingSound> Sounds => sounds;

    /// <summary>The exception that has ended a sound. The game thread writes it to the log.</summary>
    public Exception? Fault;

    /// <summary>Writes left and right interleaved.</summary>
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

    /// <summary>Advances all sounds without computing samples.</summary>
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
