/*
 * Keeps the current gear and its ratios, and funnels the shift methods through Engage, which
 * stores the gear and then reports it to OnGearChanged. A subclass has to fill gearRatiosInternal
 * and reverseGearRatio before forward gears can be engaged, since their number sets the upper
 * limit.
 */
using System.Globalization;
using Kestrava.Engine.Objects;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>A gearbox: −1 is reverse, 0 neutral, 1 and up the forward gears.</summary>
public abstract class TransmissionBase : Component
{
    [Needed] public VehicleManager vehicleManager = null!;

    /// <summary>
    /// Gear n is at index n − 1. GetGearRatios hands out this very array, so a caller that writes
    /// to it changes the gearbox.
    /// </summary>
    protected float[] gearRatiosInternal = []; // first gear first
    protected float reverseGearRatio; // negative
    protected CarManager carManager => vehicleManager.carManager;
    protected IMotorTorqueCalculator engineCalculator => carManager.engineCalculator;
    int _currentGear = 1;

    public int currentGear
    {
        get => _currentGear;
        // With five ratios, 7 becomes 5; with none, 1 becomes 0. Setting the gear here skips
        // OnGearChanged, so the rear light is not told.
        set => _currentGear = Math.Clamp(value, -1, gearRatiosInternal.Length);
    }

    protected abstract void ProcessTransmissionLogic();

    // ---- ratios

    public float[] GetGearRatios() => gearRatiosInternal;
    public float GetReverseGearRatio() => reverseGearRatio;

    /// <summary>0 for neutral and for a gear that does not exist.</summary>
    public float GetGearRatio(int gear) =>
        gear == -1 ? reverseGearRatio : gear >= 1 && gear <= gearRatiosInternal.Length ? gearRatiosInternal[gear - 1] : 0;

    // ---- shifting

    public virtual void ShiftUp()
    {
        if (currentGear < GetMaxGear()) Engage(currentGear + 1);
    }

    public virtual void ShiftDown()
    {
        if (currentGear > GetMinGear()) Engage(currentGear - 1);
    }

    /// <summary>
    /// Does not compare with the current gear, so OnGearChanged also runs from neutral to neutral.
    /// </summary>
    public virtual void ShiftToNeutral() => Engage(0);

    public virtual void ShiftToGear(int targetGear)
    {
        // A target out of range is ignored, not clamped, and the current gear is no change.
        // Callers may therefore repeat the same request in every step.
        if (targetGear != currentGear && targetGear >= GetMinGear() && targetGear <= GetMaxGear()) Engage(targetGear);
    }

    void Engage(int gear)
    {
        int previous = currentGear;
        currentGear = gear;
        OnGearChanged(gear, previous);
    }

    protected virtual void OnGearChanged(int newGear, int previousGear)
    {
        // Touches the light only on the way into or out of reverse: −1 to 0 turns it off, 2 to 3
        // leaves it alone.
        if (newGear == -1 || previousGear == -1) carManager.SetRearLightState(newGear == -1);
    }

    public virtual void SetTransmissionMode(Transmission.TransmissionMode mode) { }
    public virtual bool IsShifting => false;
    public virtual float ShiftDelay => 0.5f; // s

    // ---- for gauges

    public virtual int GetDisplayGear() => currentGear;
    public virtual int GetMinGear() => -1;
    public virtual int GetMaxGear() => gearRatiosInternal.Length;

    public virtual string GetGearDisplayString() => GetDisplayGear() switch
    {
        -1 => "R",
        0 => "N",
        int gear => gear.ToString(CultureInfo.InvariantCulture),
    };

    /// <summary>
    /// These three follow GetDisplayGear, as the display string does, so one override changes them
    /// together.
    /// </summary>
    public bool IsInGear => GetDisplayGear() != 0;
    public bool IsInReverse => GetDisplayGear() == -1;
    public bool IsInForwardGear => GetDisplayGear() > 0;
}
