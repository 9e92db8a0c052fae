using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Cameras;

/// <summary>Views that leave room for what the interface shows.</summary>
public static class CameraViews
{
    /// <summary>
    /// Places an object in the free part of the screen. A narrow screen shows more above and below
    /// instead of less at the sides.
    /// </summary>
    /// <param name="fieldOfView">degrees, on a screen of 16:9</param>
    /// <param name="at">position of the object between the left edge (0) and the right one (1)</param>
    public static void LookPast(Camera eye, float fieldOfView, Vector3 from, Vector3 thing, float at)
    {
        float halfWidth = MathF.Tan(fieldOfView * Maths.Radians / 2) * MathF.Max(16 / 9f, eye.Aspect);
        eye.FieldOfView = 2 * MathF.Atan(halfWidth / eye.Aspect) * Maths.Degrees;
        float aside = MathF.Atan((at * 2 - 1) * halfWidth) * Maths.Degrees;
        eye.Transform.SetPose(from, Maths.Euler(0, -aside, 0) * Maths.LookRotation(thing - from));
    }
}
