using System.Runtime.InteropServices;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;
using static SDL.SDL3;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Uses the sound service of a Linux desktop directly. The queue is kept by the service, so a busy machine causes no gaps. The service changes to another
/// device by itself, and may have none at all.
/// </summary>
sealed unsafe partial class ServiceLine : SoundLine
{
    const string Library = "libpulse.so.0";
    const int BlockBytes = 2 * Mixer.Block * sizeof(float);
    const int RoomBytes = 150 * BlockBytes; // more than is ever queued
    const double Patience = 1; // seconds to wait for the service; a line that is slower opens later

    const int Float32 = 5, EarlyRequests = 0x4000; // the device requests one block at a time, however much is queued
    const int ContextReady = 4, ContextFailed = 5, StreamReady = 2, StreamFailed = 3;

    readonly nint loop, context;
    nint stream;

    /// <summary>Whether to try the service: on Linux, unless the player has chosen another sound driver.</summary>
    public static bool IsWanted { get; } = OperatingSystem.IsLinux() && SDL_GetHint(SDL_HINT_AUDIO_DRIVER) is null && NativeLibrary.TryLoad(Library, out _);

    ServiceLine()
    {
        loop = pa_mainloop_new();
        context = pa_context_new(pa_mainloop_get_api(loop), "Kestrava");
        pa_context_connect(context, null, 0, 0);
    }

    /// <summary>Returns null if there is no service, or none with a device. A service that hangs is used as soon as it answers.</summary>
    public static ServiceLine? TryOpen()
    {
        if (!IsWanted) return null;
        var line = new ServiceLine();
        for (double end = Clock.SinceStart + Patience; !line.IsLost && !line.IsOpen && Clock.SinceStart < end; Thread.Sleep(3)) line.Listen();
        if (!line.IsLost) return line;
        line.Dispose();
        return null;
    }

    void Listen()
    {
        while (pa_mainloop_iterate(loop, 0, 0) > 0) { }
        if (stream == 0 && pa_context_get_state(context) == ContextReady) Begin();
    }

    void Begin()
    {
        var form = new Form { Format = Float32, Rate = Rate.Hertz, Channels = 2 };
        var store = new Store { Longest = uint.MaxValue, Wanted = RoomBytes, Before = BlockBytes, Least = BlockBytes, Fragment = uint.MaxValue };
        stream = pa_stream_new(context, "Game", &form, 0);
        pa_stream_connect_playback(stream, null, &store, EarlyRequests, 0, 0);
    }

    bool IsOpen => stream != 0 && pa_stream_get_state(stream) == StreamReady;
    public override bool IsLost => pa_context_get_state(context) >= ContextFailed || stream != 0 && pa_stream_get_state(stream) >= StreamFailed;

    public override int InStore
    {
        get
        {
            Listen();
            return IsOpen ? Math.Max(0, RoomBytes - (int)pa_stream_writable_size(stream)) / BlockBytes : int.MaxValue;
        }
    }

    public override void Put(float[] block)
    {
        fixed (float* samples = block) pa_stream_write(stream, samples, BlockBytes, 0, 0, 0);
        Listen();
    }

    public override void Dispose()
    {
        if (stream != 0) pa_stream_unref(stream);
        pa_context_disconnect(context);
        pa_context_unref(context);
        pa_mainloop_free(loop);
    }

    struct Form
    {
        public int Format;
        public uint Rate;
        public byte Channels;
    }

    struct Store
    {
        public uint Longest, Wanted, Before, Least, Fragment; // bytes
    }

    [LibraryImport(Library)] private static partial nint pa_mainloop_new();
    [LibraryImport(Library)] private static partial nint pa_mainloop_get_api(nint loop);
    [LibraryImport(Library)] private static partial int pa_mainloop_iterate(nint loop, int waits, nint result);
    [LibraryImport(Library)] private static partial void pa_mainloop_free(nint loop);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial nint pa_context_new(nint api, string name);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int pa_context_connect(nint context, string? server, int flags, nint spawning);
    [LibraryImport(Library)] private static partial int pa_context_get_state(nint context);
    [LibraryImport(Library)] private static partial void pa_context_disconnect(nint context);
    [LibraryImport(Library)] private static partial void pa_context_unref(nint context);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial nint pa_stream_new(nint context, string name, Form* form, nint map);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int pa_stream_connect_playback(nint stream, string? device, Store* store, int flags, nint volume, nint with);
    [LibraryImport(Library)] private static partial int pa_stream_get_state(nint stream);
    [LibraryImport(Library)] private static partial nuint pa_stream_writable_size(nint stream);
    [LibraryImport(Library)] private static partial int pa_stream_write(nint stream, void* data, nuint bytes, nint free, long offset, int seek);
    [LibraryImport(Library)] private static partial void pa_stream_unref(nint stream);
}
