using System.Numerics;
using Kestrava.Engine.Input;

namespace Kestrava.Pilot;

/// <summary>Keys, mouse, text and pad, reported as the window does it.</summary>
static class Hands
{
    const float Short = 0.08f, AfterTap = 0.3f; // s
    const int StepsOfDrag = 20;

    static Vector2 pointer;

    /// <param name="name">a key such as W or 1, MouseRight, or PadSouth</param>
    public static void Press(string name, bool down)
    {
        if (TryFind(name, "Mouse", out MouseButton button)) Devices.ReportMouse(button, down);
        else if (TryFind(name, "Pad", out PadButton pad))
        {
            if (Pads.HasAny) Pads.Press(pad, down);
            else Devices.ReportPad(pad, down);
        }
        else if (TryFind(name, "", out Key key) || TryFind($"Digit{name}", "", out key)) Devices.ReportKey(key, down);
        else throw new Failure($"There is no key \"{name}\", only {string.Join(' ', Enum.GetNames<Key>())}, "
            + $"Mouse{string.Join(" Mouse", Enum.GetNames<MouseButton>())} and Pad{string.Join(" Pad", Enum.GetNames<PadButton>())}");
    }

    static bool TryFind<T>(string name, string kind, out T found) where T : struct, Enum
    {
        found = default;
        return name.Length > kind.Length && name.StartsWith(kind, StringComparison.OrdinalIgnoreCase) && !char.IsDigit(name[kind.Length])
            && Enum.TryParse(name[kind.Length..], ignoreCase: true, out found);
    }

    public static void Tap(string name)
    {
        Hold(name, Short);
        PlayedGame.Run(AfterTap);
    }

    /// <param name="names">joined by +</param>
    public static void Hold(string names, float seconds)
    {
        string[] all = names.Split('+');
        foreach (string name in all) Press(name, false); // a wrong name is found before anything is held
        foreach (string name in all) Press(name, true);
        PlayedGame.Run(seconds);
        foreach (string name in all) Press(name, false);
        PlayedGame.Step();
    }

    public static void Type(string text)
    {
        foreach (var letter in text.EnumerateRunes())
        {
            Devices.ReportText(letter.ToString());
            PlayedGame.Step();
        }
    }

    /// <summary>As a keyboard does it: every letter is a key too, which the game may take for something else.</summary>
    public static void Write(string text)
    {
        foreach (char letter in text)
        {
            string key = letter == ' ' ? "Space" : letter.ToString();
            bool hasKey = TryFind(key, "", out Key _) || TryFind($"Digit{key}", "", out Key _);
            if (hasKey) Press(key, true);
            Devices.ReportText(letter.ToString());
            PlayedGame.Run(Short);
            if (hasKey) Press(key, false);
            PlayedGame.Step();
        }
    }

    public static void Move(Vector2 to)
    {
        Devices.ReportMouse(to, to - pointer);
        pointer = to;
        PlayedGame.Run(Short);
    }

    /// <summary>On foot, where the mouse turns the camera, the cursor is shown meanwhile.</summary>
    public static void Click(Vector2 at)
    {
        bool isHidden = Devices.IsPointerLocked;
        if (isHidden)
        {
            Press("LeftAlt", true);
            PlayedGame.Run(Short); // the window itself first places the cursor
        }
        Move(at);
        Tap("MouseLeft");
        if (isHidden) Press("LeftAlt", false);
    }

    public static void Drag(Vector2 from, Vector2 to)
    {
        Move(from);
        Press("MouseLeft", true);
        for (int i = 0; i <= StepsOfDrag; i++) Move(Vector2.Lerp(from, to, i / (float)StepsOfDrag));
        Press("MouseLeft", false);
        PlayedGame.Run(AfterTap);
    }

    /// <param name="notches">positive away from the player</param>
    public static void Wheel(int notches)
    {
        for (int i = 0; i < Math.Abs(notches); i++)
        {
            Devices.ReportWheel(Math.Sign(notches));
            PlayedGame.Run(Short);
        }
    }

    public static void Tilt(PadAxis axis, float value)
    {
        if (Pads.HasAny) Pads.Tilt(axis, value);
        else Devices.ReportPad(axis, value);
        PlayedGame.Step();
    }
}
