using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Cameras;

/// <summary>The camera's position and rotation in the scene, and its vertical field of view in degrees.</summary>
public struct CameraState(Vector3 position, Quaternion rotation, float fov)
{
    public Vector3 position = position;
    public Quaternion rotation = rotation;
    public float fieldOfView = fov;

    public static CameraState Lerp(in CameraState from, in CameraState to, float t)
    {
        t = Maths.Clamp01(t);
        return new(
            Vector3.Lerp(from.position, to.position, t),
            Maths.Slerp(from.rotation, to.rotation, t),
            from.fieldOfView + (to.fieldOfView - from.fieldOfView) * t);
    }
}
