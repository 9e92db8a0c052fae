/*
 * Rotates the object in LateFrame to look at the main camera, and leaves the rotation alone when
 * there is no camera.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare;

/// <summary>Turns its object to the camera.</summary>
public sealed class BillboardToCamera : Component
{
    public bool flipY180;
    public bool lockVertical; // turns about the vertical axis only
    public float angle;       // roll in degrees

    protected override void LateFrame()
    {
        var camera = Camera.Main;
        if (camera == null) return;
        var target = camera.Transform.Position;
        if (lockVertical) target.Y = Transform.Position.Y;
        // Looking needs a direction, and with lockVertical a camera straight above yields none.
        if (target == Transform.Position) return;
        var turn = Maths.LookRotation(target - Transform.Position);
        if (flipY180) turn *= Maths.Euler(0, 180, 0);
        // The roll replaces the Z angle left by the steps before, so it must come last.
        if (angle != 0) turn = Maths.Euler(Maths.ToEuler(turn) with { Z = angle });
        Transform.Rotation = turn;
    }
}
