/*
 * Turns the command line into the settings that PlayedGame.Start takes. TryRead walks the words,
 * stops at the first one it cannot use and then prints the help; Set stores the options that carry
 * a value. --trial-shop is kept in no field but acts on PlatformStore at once.
 */
using Kestrava.Game.Economy.Packs;

namespace Kestrava.Pilot;

/// <summary>The command-line options.</summary>
sealed class Options
{
    const string Help = """
        --data-folder FOLDER   the player's saves; needed, so that nobody's own are touched
        --server ADDRESS       with others, at true speed, such as --server 127.0.0.1 beside ./serve
        --size 1280x720        size of the window
        --trial-shop           packs of money cost nothing
        --log                  the game tells what it does
        Then type lines; "help" lists what they can say.
        """;

    public string DataFolder = "";
    /// <summary>
    /// Null means playing alone: PlayedGame.IsLive becomes true only with an address.
    /// </summary>
    public string? Server;
    public int Width = 1280, Height = 720;
    public bool Logs;

    public static bool TryRead(string[] words, out Options options)
    {
        options = new();
        bool isClear = true;
        // An option with a value takes the next word through ++i, so a closing "--size" without
        // one makes the line unclear.
        for (int i = 0; i < words.Length && isClear; i++)
            isClear = words[i] switch
            {
                "--log" => options.Logs = true,
                "--trial-shop" => PlatformStore.IsOpen = true,
                _ => i + 1 < words.Length && options.Set(words[i], words[++i]),
            };
        isClear &= options.DataFolder.Length > 0;
        if (!isClear) Console.Error.WriteLine(Help);
        return isClear;
    }

    bool Set(string name, string value)
    {
        switch (name)
        {
            case "--data-folder": DataFolder = value; return true;
            case "--server": Server = value; return true;
            case "--size":
                string[] sides = value.Split('x');
                return sides.Length == 2 && int.TryParse(sides[0], out Width) && int.TryParse(sides[1], out Height);
            default: return false;
        }
    }
}
