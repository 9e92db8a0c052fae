using static SDL.SDL3;

namespace Kestrava.Engine.Window;

/// <summary>What drives the device.</summary>
public static unsafe class Battery
{
    /// <summary>How full it is, 0 to 1. A device without one is always full.</summary>
    public static float Level
    {
        get
        {
            int percent = -1;
            SDL_GetPowerInfo(null, &percent);
            return percent < 0 ? 1 : percent / 100f;
        }
    }
}
