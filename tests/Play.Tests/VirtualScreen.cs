using System.Buffers.Binary;
using System.Diagnostics;
using Kestrava.Tests;
using SkiaSharp;

namespace Kestrava.Play.Tests;

/// <summary>An invisible screen for the programs that the tests start. It ends with the tests.</summary>
static class VirtualScreen
{
    /// <summary>Tests with windows of their own take turns: each new window takes the keyboard.</summary>
    public const string Name = "the virtual screen";

    static readonly Lazy<string?> display = new(Start);
    static readonly string folder = Directory.CreateTempSubdirectory("kestrava-screen").FullName;

    /// <summary>Its name for the environment of a program; null where a real screen is used.</summary>
    public static string? Display => display.Value;

    static string? Start()
    {
        if (!OperatingSystem.IsLinux()) return null;
        var (screen, name) = HiddenScreen.Start("640x360", $"-fbdir '{folder}'");
        AppDomain.CurrentDomain.ProcessExit += (_, _) =>
        {
            screen.Kill();
            screen.WaitForExit();
            Directory.Delete(folder, recursive: true);
        };
        return name;
    }

    /// <summary>The picture on the screen. It is kept in a file whose header of 32-bit numbers tells where the pixels begin.</summary>
    public static SKColor[,] Look()
    {
        byte[] file = File.ReadAllBytes(Path.Combine(folder, "Xvfb_screen0"));
        int Head(int field) => BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(field * 4));
        int start = Head(0) + Head(19) * 12, row = Head(12);
        var picture = new SKColor[Head(4), Head(5)];
        for (int y = 0; y < picture.GetLength(1); y++)
            for (int x = 0; x < picture.GetLength(0); x++)
                picture[x, y] = new(BinaryPrimitives.ReadUInt32LittleEndian(file.AsSpan(start + y * row + x * 4)) | 0xFF000000);
        return picture;
    }

    /// <summary>Gives the keyboard to the game's window, as a desktop would: this screen has none.</summary>
    public static void GiveKeyboard() => Hand("search", "--name", "Kestrava", "windowfocus");

    public static void Press(string key) => Hand("keydown", key);
    public static void Release(string key) => Hand("keyup", key);

    static void Hand(params string[] words)
    {
        var start = new ProcessStartInfo("xdotool", words);
        if (Display is { } name) start.Environment["DISPLAY"] = name;
        using var hand = Process.Start(start)!;
        hand.WaitForExit();
    }
}
