/*
 * Checks two keys each frame and shifts by one call to the base class; up wins if both are pressed
 * together. Without gear ratios the keys do nothing.
 */
using Kestrava.Engine.Input;
using Kestrava.Game.Driving.Drivetrain;

namespace Kestrava.Game.Spare;

/// <summary>A gearbox that is shifted only with two keys.</summary>
public sealed class ManualTransmission : TransmissionBase
{
    public Key shiftUpKey = Key.P, shiftDownKey = Key.L;

    protected override void Frame() => ProcessTransmissionLogic();

    protected override void ProcessTransmissionLogic()
    {
        if (gearRatiosInternal.Length == 0) return;
        if (Devices.WasPressed(shiftUpKey)) ShiftUp();
        else if (Devices.WasPressed(shiftDownKey)) ShiftDown();
    }
}
