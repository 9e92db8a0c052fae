using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Sound;

/// <summary>Makes the player hear from another place than the camera's. The listener that was enabled last counts.</summary>
public sealed class AudioListener : Component
{
    static readonly List<AudioListener> listeners = [];

    /// <summary>Loudness of everything, 0 to 1.</summary>
    public static float Volume { get; set; } = 1;

    protected internal override void Enabled() => listeners.Add(this);
    protected internal override void Disabled() => listeners.Remove(this);

    /// <summary>Where the player hears from: the listener or the camera. Without either, every sound is heard as if it were right here.</summary>
    public static Transform? Ears
    {
        get
        {
            if (listeners.Count > 0) return listeners[^1].Transform;
            var camera = Camera.Main;
            return camera != null ? camera.Transform : null;
        }
    }

    /// <summary>Converts a place to the listener's axes: x to the right, y up, z ahead.</summary>
    internal static Vector3 Locate(Vector3 place) =>
        Ears is { } ears ? ears.InverseTransformDirection(place - ears.Position) : Vector3.Zero;

    internal static void Reset()
    {
        listeners.Clear();
        Volume = 1;
    }
}
