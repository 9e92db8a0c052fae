using System.IO.Compression;

namespace Kestrava.Engine.Content;

/// <summary>Baked data, compressed as a whole and unpacked at once, which takes a few milliseconds a megabyte on a worker thread.</summary>
public static class PackedFile
{
    const int Quality = 5, Window = 22;       // small files matter more than the time of the bake
    const int Largest = 1 << 30;              // bytes; a damaged length must not take the memory

    public static void Write(BinaryWriter file, Action<BinaryWriter> write)
    {
        using var plain = new MemoryStream();
        using (var writer = new BinaryWriter(plain, System.Text.Encoding.UTF8, leaveOpen: true)) write(writer);
        byte[] packed = new byte[BrotliEncoder.GetMaxCompressedLength((int)plain.Length)];
        if (!BrotliEncoder.TryCompress(plain.GetBuffer().AsSpan(0, (int)plain.Length), packed, out int size, Quality, Window))
            throw new InvalidOperationException("The data could not be compressed");
        file.Write((int)plain.Length);
        file.Write(packed.AsSpan(0, size));
    }

    /// <summary>Refuses with <see cref="InvalidDataException"/> what was cut short or damaged.</summary>
    public static BinaryReader Open(string path)
    {
        byte[] file = File.ReadAllBytes(path);
        int length = file.Length < 4 ? -1 : BitConverter.ToInt32(file);
        if (length is < 0 or > Largest) throw new InvalidDataException($"{Path.GetFileName(path)} has no head");
        byte[] plain = GC.AllocateUninitializedArray<byte>(length);
        if (!BrotliDecoder.TryDecompress(file.AsSpan(4), plain, out int written) || written != length)
            throw new InvalidDataException($"{Path.GetFileName(path)} is damaged or was cut short");
        return new(new MemoryStream(plain));
    }
}
