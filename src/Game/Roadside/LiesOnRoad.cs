using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Roadside;

/// <summary>A mark on the road. It is tilted to match the surface as soon as that road is loaded.</summary>
public sealed class LiesOnRoad : Component
{
    const float LooksEvery = 0.5f;          // s

    public float Reach = 1.5f; // metres above and below its place in which the ground is searched

    Quaternion upright;

    protected override void Created() => upright = Transform.Rotation;
    protected override void Enabled() => StartRoutine(LieDown());

    IEnumerator<Wait> LieDown()
    {
        CastHit road;
        while (!PhysicsWorld.Raycast(Transform.Position + new Vector3(0, Reach, 0), -Vector3.UnitY, 2 * Reach, out road, 1 << Layers.Default))
            yield return Wait.Seconds(LooksEvery);
        var lean = Quaternion.Normalize(new(Vector3.Cross(Vector3.UnitY, road.Normal), 1 + road.Normal.Y));
        Transform.SetPose(road.Point, lean * upright);
    }
}
