using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>The point from which the renderer captures the reflections on paint and chrome. Without a probe it uses the camera's position.</summary>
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
