using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Sound;

/// <summary>The ears, usually on the camera. The one that was enabled last listens; without any, every sound is heard as if it were here.</summary>
public sealed class AudioListener : Component
{
    static readonly List<AudioListener> listeners = [];

    /// <summary>Loudness of everything, 0 to 1.</summary>
    public static float Volume { get; set; } = 1;

    protected internal override void Enabled() => listeners.Add(this);
    protected internal override void Disabled() => listeners.Remove(this);

    public static AudioListener? Current => listeners.Count > 0 ? listeners[^1] : null;

    /// <summary>A place as the listener sees it: x to the right, y up, z ahead.</summary>
    internal static Vector3 Locate(Vector3 place) => listeners.Count == 0 ? Vector3.Zero
        : Vector3.Transform(place - listeners[^1].Transform.Position, Quaternion.Conjugate(listeners[^1].Transform.Rotation));

    internal static void Reset()
    {
        listeners.Clear();
        Volume = 1;
    }
}
