using System.IO.Compression;

namespace Kestrava.Engine.Content;

/// <summary>Baked data, compressed as a whole. Unpacking takes a few milliseconds per megabyte on a worker thread.</summary>
public static class PackedFile
{
    const int Quality = 5, Window = 22;       // small files matter more than the time of the bake
    const int Largest = 1 << 30;              // bytes; a damaged length must not use up the memory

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

    public static T Read<T>(string path, Func<BinaryReader, T> read)
    {
        using var file = Open(path);
        return read(file);
    }

    /// <summary>The caller must close it. Truncated or damaged data throws while it is read.</summary>
    public static BinaryReader Open(string path)
    {
        var file = File.OpenRead(path);
        Span<byte> head = stackalloc byte[4];
        int length = file.ReadAtLeast(head, head.Length, throwOnEndOfStream: false) < head.Length ? -1 : BitConverter.ToInt32(head);
        if (length is >= 0 and <= Largest) return new(new Unpacking(file, length));
        file.Dispose();
        throw new InvalidDataException($"{Path.GetFileName(path)} has no head");
    }

    /// <summary>Unpacks straight into the caller's arrays. A buffer for the whole file would fragment the memory.</summary>
    sealed class Unpacking(Stream file, int length) : Stream
    {
        readonly BrotliStream plain = new(file, CompressionMode.Decompress);
        int read;

        public override bool CanRead => true;
        public override bool CanSeek => false;
        public override bool CanWrite => false;
        public override long Length => length;
        public override long Position { get => read; set => throw new NotSupportedException(); }

        public override int Read(Span<byte> buffer)
        {
            int got = plain.Read(buffer);
            read += got;
            return got;
        }

        public override int Read(byte[] buffer, int offset, int count) => Read(buffer.AsSpan(offset, count));
        public override void Flush() { }
        public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
        public override void SetLength(long value) => throw new NotSupportedException();
        public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
        protected override void Dispose(bool disposing) => plain.Dispose();
    }
}
