/*
 * Writes a 44-byte header and then the samples, with sizes computed beforehand from the span's
 * length.
 */
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>Writes 16-bit WAV files, which other programs can open.</summary>
public static class WavFile
{
    public static void Save(string path, ReadOnlySpan<float> interleaved, int channels)
    {
        using var file = new BinaryWriter(File.Create(path));
        int frame = 2 * channels, bytes = 2 * interleaved.Length;
        file.Write("RIFF"u8);
        // Counts what follows this field: 36 more header bytes and the data.
        file.Write(36 + bytes);
        file.Write("WAVEfmt "u8);
        file.Write(16);
        file.Write((short)1); // uncompressed
        file.Write((short)channels);
        file.Write(Rate.Hertz);
        file.Write(Rate.Hertz * frame);
        file.Write((short)frame);
        file.Write((short)16); // bits
        file.Write("data"u8);
        file.Write(bytes);
        // Clamping comes first because louder samples would not fit a short; 1 becomes 32767 and
        // -1 becomes -32767.
        foreach (float sample in interleaved) file.Write((short)MathF.Round(Math.Clamp(sample, -1, 1) * short.MaxValue));
    }
}
