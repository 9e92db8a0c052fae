namespace Kestrava.Engine.Physics;

/// <summary>Bodies, contacts and casts.</summary>
public static class PhysicsWorld
{
    internal static void Simulate() { }
    internal static void Reset() { }
}
