using System.Numerics;
using System.Runtime.CompilerServices;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>The physics library has vectors of its own, with the same layout.</summary>
static class Conversions
{
    public static JVector ToJitter(this Vector3 v) => Unsafe.BitCast<Vector3, JVector>(v);
    public static JQuaternion ToJitter(this Quaternion q) => Unsafe.BitCast<Quaternion, JQuaternion>(q);
    public static Vector3 ToVector(this JVector v) => Unsafe.BitCast<JVector, Vector3>(v);
    public static Quaternion ToQuaternion(this JQuaternion q) => Unsafe.BitCast<JQuaternion, Quaternion>(q);
}
