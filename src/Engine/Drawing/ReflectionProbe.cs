using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>From here the renderer takes the surroundings that paint and chrome reflect. Without one it uses the camera's place.</summary>
public sealed class ReflectionProbe : Component
{
    public static ReflectionProbe? Active { get; private set; }

    public float Intensity = 1;

    protected internal override void Enabled() => Active = this;

    protected internal override void Disabled()
    {
        if (Active == this) Active = null;
    }

    internal static void Reset() => Active = null;
}
