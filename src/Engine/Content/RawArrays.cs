using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Content;

/// <summary>Arrays of structs in baked files: a count, then the raw memory. They load as fast as the disk reads.</summary>
public static class RawArrays
{
    /// <summary>Creates an array for data that lives as long as the world: the garbage collector never moves it. It is not initialised.</summary>
    public static T[] New<T>(int count) where T : unmanaged => GC.AllocateUninitializedArray<T>(count, pinned: true);

    public static void WriteArray<T>(this BinaryWriter file, ReadOnlySpan<T> array) where T : unmanaged
    {
        file.Write(array.Length);
        file.Write(MemoryMarshal.AsBytes(array));
    }

    /// <summary>Checks the length of the file before it allocates the array, in case the file was truncated.</summary>
    public static T[] ReadArray<T>(this BinaryReader file) where T : unmanaged
    {
        int count = file.ReadInt32();
        long left = file.BaseStream.Length - file.BaseStream.Position;
        if (count < 0 || count * (long)Unsafe.SizeOf<T>() > left)
            throw new EndOfStreamException($"{count} records are announced, but only {left} bytes follow");
        var array = New<T>(count);
        file.BaseStream.ReadExactly(MemoryMarshal.AsBytes(array.AsSpan()));
        return array;
    }
}
