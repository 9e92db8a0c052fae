using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>
/// Takes one picture in each frame: a shelf full of them would stop the game for seconds. Where frames take long by themselves it takes more, or the
/// shelf would stay empty for half a minute.
/// </summary>
static class Studio
{
    const float ForOneMore = 0.05f; // s of the last frame

    static long frame = -1;
    static int booked;

    /// <summary>False while other pictures have this frame.</summary>
    public static bool TryBook()
    {
        if (frame != Clock.Frame) (frame, booked) = (Clock.Frame, 0);
        if (booked > Clock.UnscaledFrameTime / ForOneMore) return false;
        booked++;
        return true;
    }
}
