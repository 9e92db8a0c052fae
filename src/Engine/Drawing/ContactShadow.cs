using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>The soft shadow right under a car, which makes it look grounded. Its object must be at ground height.</summary>
public sealed class ContactShadow : Component
{
    internal static readonly List<ContactShadow> All = [];

    public float HalfWidth = 0.9f, HalfLength = 2.2f; // metres

    /// <summary>Metres per second, forwards or backwards. Sets the length of the car's wake in water.</summary>
    public float Speed;

    protected internal override void Enabled() => All.Add(this);
    protected internal override void Disabled() => All.Remove(this);
}
