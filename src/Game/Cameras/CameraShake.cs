using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Cameras;

/// <summary>A camera shake that events trigger and that fades with time.</summary>
public sealed class CameraShake(Vector3 positionAmplitude, Vector3 angleAmplitude, float strength, float decay, float frequency)
{
    public bool Enabled = true;
    public float Strength = strength;
    public float Decay = decay;         // intensity lost per second
    public float Frequency = frequency; // of the noise

    float seedX, seedY, seedZ, time;

    /// <summary>0 to 1.</summary>
    public float Intensity { get; private set; }

    public void Seed(float x, float y, float z) => (seedX, seedY, seedZ) = (x, y, z);

    public void Add(float intensity01)
    {
        if (Enabled && intensity01 > 0) Intensity = Maths.Clamp01(MathF.Max(intensity01, Intensity));
    }

    public void Reset() => Intensity = time = 0;

    /// <summary>Adds the shake to the pose, relative to the rotation without any shake.</summary>
    public void Apply(ref CameraState state, Quaternion calm, float deltaTime)
    {
        if (!Enabled || deltaTime <= 0 || Intensity <= 0 || Strength <= 0) return;
        Intensity = Maths.MoveTowards(Intensity, 0, Decay * deltaTime);
        time += Frequency * deltaTime;
        var noise = new Vector3(Maths.Noise(seedX, time), Maths.Noise(seedY, time), Maths.Noise(seedZ, time)) * 2 - Vector3.One;
        float h = Intensity * Strength;
        state.position += Vector3.Transform(noise * positionAmplitude * h, calm);
        state.rotation = calm * Maths.Euler(new Vector3(noise.Y, noise.X, noise.Z) * angleAmplitude * h);
    }
}
