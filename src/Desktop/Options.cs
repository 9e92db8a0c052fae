/*
 * Turns the words of the command line into settings and reports whether all were understood.
 * TryRead offers each word to Switch first and then, with its value, to Set. Some settings stay in
 * the Options object, while others go straight into static state of the game, such as the data
 * folder or the wanted screen. Those take effect while reading goes on and are not undone if a
 * later word is refused, so the caller should stop when TryRead returns false.
 */
using System.Globalization;
using Kestrava.Engine.Content;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Foundation;
using Kestrava.Game.Scenes;
using Kestrava.Game.Scenes.Workbench;

namespace Kestrava.Desktop;

/// <summary>The options of <c>./play</c>.</summary>
sealed class Options
{
    /// <summary>The scripts read the same file, so that they reject unknown options before they build.</summary>
    public static string Help
    {
        get
        {
            // The name must equal that of the embedded resource exactly; otherwise the stream is
            // null and the reader throws.
            using var file = new StreamReader(typeof(Options).Assembly.GetManifestResourceStream("Options.txt")!);
            return file.ReadToEnd().TrimEnd();
        }
    }

    const double FeltFrame = 16; // ms

    public (int Width, int Height)? Size;
    public int Frames = 60;
    public bool Fullscreen;
    public string? Scene, At, Tour, Fleet, Picture;

    /// <summary>False, with the reason on standard error, when something was not understood.</summary>
    public static bool TryRead(string[] words, out Options options)
    {
        options = new();
        for (int i = 0; i < words.Length; i++)
        {
            string name = words[i], value = "";
            if (name is "--help" or "-h")
            {
                Console.WriteLine(Help);
                Environment.Exit(0);
            }
            // Switches are tried before a value is looked for, so that they do not swallow the
            // next word.
            if (options.Switch(name)) continue;
            // Splits at the first equals sign only, so "--at=a=b" gives the value "a=b". "--tour="
            // leaves the value empty and is refused below instead of taking the next word.
            if (name.IndexOf('=') is > 0 and var at) (name, value) = (name[..at], name[(at + 1)..]);
            else if (i + 1 < words.Length) value = words[++i];
            if (value.Length == 0 || !options.Set(name, value))
            {
                Console.Error.WriteLine($"\"{$"{name} {value}".TrimEnd()}\" was not understood.\n{Help}");
                return false;
            }
        }
        // Splitting finds both "--data-folder x" and "--data-folder=x". This waits until all words
        // are read, so the order of the screen and folder options does not matter.
        bool hasFolder = words.Any(static word => word.Split('=')[0] == "--data-folder");
        bool isLent = OneScreen.Wanted is not null && !hasFolder; // it creates cars for a new player, who must not find them in their own game
        return !isLent || TryUseFolder(Path.GetFullPath("artifacts/player"));
    }

    /// <summary>Options without a value.</summary>
    bool Switch(string name)
    {
        // Each assignment is also the result, so setting a switch reports it as recognised.
        switch (name)
        {
            case "--fullscreen": return Fullscreen = true;
            case "--trial-shop": return PlatformStore.IsOpen = true;
            case "--log":
                FrameWatch.Limit = FeltFrame;
                return BuildLoggingRuntime.LogsEnabled = true;
            default: return false;
        }
    }

    /// <summary>
    /// False stands for an unknown name as well as a refused value; TryRead prints the same message
    /// for both.
    /// </summary>
    bool Set(string name, string value)
    {
        switch (name)
        {
            case "--data-folder": return TryUseFolder(value);
            case "--server": return APIManager.TryUseServer(value);
            case "--screen":
                // TryParse also accepts numbers, even ones that no screen has, so IsDefined has to
                // refuse those.
                bool isScreen = Enum.TryParse(value, ignoreCase: true, out MenuState screen) && Enum.IsDefined(screen);
                if (isScreen) OneScreen.Wanted = screen;
                else Console.Error.WriteLine($"The screens are {string.Join(", ", Enum.GetNames<MenuState>())}.");
                return isScreen;
            case "--scene": Scene = value; return true;
            case "--at": At = value; return true;
            case "--hour":
                // The invariant culture reads "7.5" alike under every system language, and
                // IsFinite refuses "NaN".
                bool isNumber = float.TryParse(value, CultureInfo.InvariantCulture, out float hour) && float.IsFinite(hour);
                IslandWorldScene.Hour = hour;
                return isNumber;
            case "--tour": Tour = value; return true;
            case "--fleet": Fleet = value; return true;
            case "--picture": Picture = value; return value != "";
            // A failed parse overwrites the default of 60 with 0.
            case "--frames": return int.TryParse(value, out Frames) && Frames > 0;
            case "--size":
                string[] sides = value.Split('x');
                // The single & evaluates both parses, so that width and height are assigned for
                // the next line. For "1280" there is one part, which sides[^1] can still read
                // without an exception, and the length check refuses it.
                bool isSize = sides.Length == 2 & int.TryParse(sides[0], out int width) & int.TryParse(sides[^1], out int height) && width > 0 && height > 0;
                Size = (width, height);
                return isSize;
            default: return false;
        }
    }

    /// <summary>
    /// Prints its own reason, because the fault's message would be lost to the callers, who only
    /// get false.
    /// </summary>
    static bool TryUseFolder(string folder)
    {
        try
        {
            Storage.DataFolder = folder;
            return true;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or ArgumentException) // the last for an empty name
        {
            Console.Error.WriteLine($"Nothing can be saved in \"{folder}\": {fault.Message}");
            return false;
        }
    }
}
