using static SDL.SDL3;

namespace Kestrava.Engine.Window;

/// <summary>The device's battery.</summary>
public static unsafe class Battery
{
    /// <summary>The charge, 0 to 1. A device without a battery always reports 1.</summary>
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
