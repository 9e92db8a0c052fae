using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>The soft dark under a car, which makes it stand on the road. Its object is at the height of the ground.</summary>
public sealed class ContactShadow : Component
{
    internal static readonly List<ContactShadow> All = [];

    public float HalfWidth = 0.9f, HalfLength = 2.2f; // metres

    /// <summary>Metres a second, ahead or back: in water it draws a wake as long as that.</summary>
    public float Speed;

    protected internal override void Enabled() => All.Add(this);
    protected internal override void Disabled() => All.Remove(this);
}
