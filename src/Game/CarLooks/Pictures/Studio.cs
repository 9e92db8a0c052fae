using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>
/// Allows one picture in each frame, because a whole shelf of them would stop the game for seconds. If frames are slow anyway, more are allowed, otherwise
/// the shelf would stay empty for half a minute.
/// </summary>
static class Studio
{
    const float ForOneMore = 0.05f; // seconds of frame time that allow one more picture

    static long frame = -1;
    static int booked;

    /// <summary>False if other pictures have used up this frame.</summary>
    public static bool TryBook()
    {
        if (frame != Clock.Frame) (frame, booked) = (Clock.Frame, 0);
        if (booked > Clock.UnscaledFrameTime / ForOneMore) return false;
        booked++;
        return true;
    }
}
