using System.Runtime.InteropServices;

namespace Kestrava.Engine.Window;

/// <summary>
/// Windows offers sticky keys when somebody presses Shift five times, as drivers do to change gears. This prevents the question in the middle of a race.
/// </summary>
static unsafe partial class StickyKeys
{
    const uint Read = 0x3A, Write = 0x3B;           // SPI_GETSTICKYKEYS, SPI_SETSTICKYKEYS
    const uint AreOn = 1, AskAfterFiveTaps = 4 | 8; // SKF_STICKYKEYSON, SKF_HOTKEYACTIVE and SKF_CONFIRMHOTKEY

    struct Setting
    {
        public uint Size, Flags;
    }

    static Setting? own; // the player's setting, while ours is active

    /// <summary>If sticky keys are on already, they stay on.</summary>
    public static void MayAsk(bool may)
    {
        if (!OperatingSystem.IsWindows() || may == (own is null)) return;
        var setting = own ?? new() { Size = (uint)sizeof(Setting) };
        if (may) own = null;
        else
        {
            if (!SystemParametersInfo(Read, setting.Size, &setting, 0) || (setting.Flags & AreOn) != 0) return;
            own = setting;
            setting.Flags &= ~AskAfterFiveTaps;
        }
        SystemParametersInfo(Write, setting.Size, &setting, 0);
    }

    [LibraryImport("user32.dll", EntryPoint = "SystemParametersInfoW")]
    [return: MarshalAs(UnmanagedType.Bool)]
    private static partial bool SystemParametersInfo(uint action, uint size, Setting* setting, uint options);
}
