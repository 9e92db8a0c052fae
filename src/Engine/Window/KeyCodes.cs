/*
 * Translates SDL key positions to the engine's keys through one table, filled on first use: NameOf
 * turns each Key except None into the end of an SDL name, which is then parsed. A key that yields
 * no such name makes this initialisation throw.
 */
using Kestrava.Engine.Input;
using SDL;

namespace Kestrava.Engine.Window;

static class KeyCodes
{
    /// <summary>Most keys have the same name in both enumerations.</summary>
    public static readonly Dictionary<SDL_Scancode, Key> ByScancode = Enum.GetValues<Key>()
        .Where(key => key != Key.None)
        .ToDictionary(key => Enum.Parse<SDL_Scancode>("SDL_SCANCODE_" + NameOf(key)));

    static KeyCodes()
    {
        // The table is already filled here, so these are second positions for keys that keep their
        // first.
        ByScancode[SDL_Scancode.SDL_SCANCODE_KP_ENTER] = Key.Enter;
        if (!OperatingSystem.IsMacOS()) return;
        ByScancode[SDL_Scancode.SDL_SCANCODE_LGUI] = Key.LeftCtrl; // shortcuts use Command there
        ByScancode[SDL_Scancode.SDL_SCANCODE_RGUI] = Key.RightCtrl;
    }

    /// <summary>
    /// Digit7 gives "7", which relies on the ten digits being consecutive in Key.
    /// </summary>
    static string NameOf(Key key) => key switch
    {
        >= Key.Digit0 and <= Key.Digit9 => $"{key - Key.Digit0}",
        Key.Enter => "RETURN",
        Key.LeftShift => "LSHIFT",
        Key.RightShift => "RSHIFT",
        Key.LeftCtrl => "LCTRL",
        Key.RightCtrl => "RCTRL",
        Key.LeftAlt => "LALT",
        Key.RightAlt => "RALT",
        Key.Backquote => "GRAVE",
        Key.Quote => "APOSTROPHE",
        _ => key.ToString().ToUpperInvariant(),
    };
}
