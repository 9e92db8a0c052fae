using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Takes one picture in each frame: a shelf full of them would stop the game for seconds.</summary>
static class Studio
{
    static long lastFrame = -1;

    /// <summary>False while another picture has this frame.</summary>
    public static bool TryBook()
    {
        if (lastFrame == Clock.Frame) return false;
        lastFrame = Clock.Frame;
        return true;
    }
}
