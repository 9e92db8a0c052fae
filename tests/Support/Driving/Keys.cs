using Kestrava.Engine.Numbers;

namespace Kestrava.Tests.Driving;

/// <summary>Turns a driver's wishes into key presses: a key is down or up, for a moment at least, and the wheels follow as in the game.</summary>
sealed class Keys
{
    const int ShortestTap = 4; // steps
    const float Flip = 4, Sensitivity = 1.5f; // per second, from side to side; the defaults of the game's settings
    const float Worth = 0.2f; // distance of the wheels from where they should be that is worth a key press

    float wheels;
    int side, sinceTurn, sinceGas;
    bool gas;

    public Pedals Press(Pedals wish)
    {
        float steer = Math.Clamp(wish.Steer, -1, 1) / Sensitivity;
        int wanted = steer > Worth / 2 && steer > wheels - Worth ? 1 : steer < -Worth / 2 && steer < wheels + Worth ? -1 : 0;
        if (++sinceTurn >= ShortestTap && wanted != side) (side, sinceTurn) = (wanted, 0);
        if (++sinceGas >= ShortestTap && wish.Gas > 0.45f != gas) (gas, sinceGas) = (!gas, 0);
        wheels = Maths.MoveTowards(wheels, side, Flip * TestDrive.Step);
        return new(gas ? 1 : 0, wish.Brake > 0.45f ? 1 : 0, wheels * Sensitivity, wish.Handbrake);
    }
}
