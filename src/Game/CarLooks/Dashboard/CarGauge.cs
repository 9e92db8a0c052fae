using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>The needle of a dial. It turns about its own z, which points away from the driver.</summary>
public sealed class CarGauge : Component
{
    public float minValue, maxValue = 8000;
    public float minAngle, maxAngle = -270; // degrees

    public void SetValue(float value)
    {
        float range = maxValue - minValue, share = range == 0 ? 0 : Math.Clamp((value - minValue) / range, 0, 1);
        var turned = Maths.ToEuler(Transform.LocalRotation);
        Transform.LocalRotation = Maths.Euler(turned.X, turned.Y, minAngle + share * (maxAngle - minAngle));
    }
}
