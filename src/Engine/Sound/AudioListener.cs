using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Sound;

/// <summary>Ears in another place than the camera. The ones that were enabled last listen.</summary>
public sealed class AudioListener : Component
{
    static readonly List<AudioListener> listeners = [];

    /// <summary>Loudness of everything, 0 to 1.</summary>
    public static float Volume { get; set; } = 1;

    protected internal override void Enabled() => listeners.Add(this);
    protected internal override void Disabled() => listeners.Remove(this);

    /// <summary>Where one hears from; without a camera either, every sound is heard as if it were here.</summary>
    public static Transform? Ears
    {
        get
        {
            if (listeners.Count > 0) return listeners[^1].Transform;
            var camera = Camera.Main;
            return camera != null ? camera.Transform : null;
        }
    }

    /// <summary>A place as the listener sees it: x to the right, y up, z ahead.</summary>
    internal static Vector3 Locate(Vector3 place) =>
        Ears is { } ears ? ears.InverseTransformDirection(place - ears.Position) : Vector3.Zero;

    internal static void Reset()
    {
        listeners.Clear();
        Volume = 1;
    }
}
