/*
 * Simulates the revolutions of the car on the stage and feeds them, with the gas, to its engine
 * sound. ListenToCar takes control of that sound and reads the car's limits, once at the start and
 * again at each CarChanged. SetRevving only stores the wish; Frame then moves currentRPM towards
 * one limit or the other.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.Menus.Stage;

/// <summary>Revs the engine of the car on the stage while the button is held.</summary>
[OnlyOne(Second.TakesOver)]
public sealed class MenuEngineRevController : Component
{
    public float rpmIncreaseRate = 6000, rpmDecreaseRate = 4000; // a second
    public float idleRPM = 800, maxRPM = 7000;

    float currentRPM;
    bool isRevving;
    EngineSoundManager? engineSoundManager;

    public static MenuEngineRevController? Instance => Only<MenuEngineRevController>.Living;

    protected override void Disabled()
    {
        if (engineSoundManager != null) engineSoundManager.useExternalMenuControl = false;
    }

    protected override void Started()
    {
        currentRPM = idleRPM;
        if (MenuVehicleManager.Instance == null) return;
        MenuVehicleManager.Instance.CarChanged += ListenToCar;
        // A car that is already on the stage has raised its CarChanged before this component
        // listened.
        ListenToCar();
    }

    void ListenToCar()
    {
        var car = MenuVehicleManager.Instance!.carManager;
        if (car == null) return;
        engineSoundManager = car.engineSoundManager;
        if (engineSoundManager != null) engineSoundManager.useExternalMenuControl = true;
        if (car.carValuesManager is not CarValuesManager values || values == null) return;
        idleRPM = values.IdleRPM;
        // Without a positive maximum the limit set before stays, while the idle value is taken as
        // it is.
        if (values.MaxRPM > 0) maxRPM = values.MaxRPM;
        currentRPM = idleRPM;
    }

    public void SetRevving(bool revving) => isRevving = revving;
    public float GetCurrentRPM() => currentRPM;
    public float GetIdleRPM() => idleRPM;
    public float GetMaxRPM() => maxRPM;
    /// <summary>
    /// With limits of 800 and 7000, 3900 gives 3100 / 6200 = 0.5. The check avoids dividing by zero
    /// when the limits are equal.
    /// </summary>
    public float GetNormalizedRPM() => maxRPM > idleRPM ? (currentRPM - idleRPM) / (maxRPM - idleRPM) : 0;

    protected override void Frame()
    {
        // At the default rates, 800 to 7000 takes 6200 / 6000, about 1.03 s, and the way back 1.55
        // s.
        currentRPM = isRevving ? MathF.Min(maxRPM, currentRPM + rpmIncreaseRate * Clock.FrameTime)
            : MathF.Max(idleRPM, currentRPM - rpmDecreaseRate * Clock.FrameTime);
        if (engineSoundManager != null) (engineSoundManager.externalMenuRPM, engineSoundManager.externalMenuGas) = (currentRPM, isRevving ? 1 : 0);
    }
}
