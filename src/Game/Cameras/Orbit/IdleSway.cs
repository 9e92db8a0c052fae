using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>Moves an idle camera slightly, as if it were held by hand.</summary>
public sealed class IdleSway
{
    const float IdleMotionDelay = 1.5f, IdleMotionFadeDuration = 0.8f; // seconds
    const float IdleCloseUpAmplitudeScale = 0.45f;
    const float IdleNoiseBaseHz = 0.13f, IdleNoiseDetailHz = 0.41f, IdleNoiseDetailWeight = 0.35f, IdleNoiseNormalization = 2.8f;

    public float YawAmplitude = 1.5f, PitchAmplitude = 0.7f; // degrees
    public float DistanceAmplitude = 0.05f;                  // metres

    float idleTimer, idleWeight; // seconds, 0 to 1
    double idlePhase; // seconds

    public void Stop() => idleTimer = idleWeight = 0;

    /// <summary>What to add to yaw, pitch and distance in this frame.</summary>
    /// <param name="isBusy">the player or a screen moves the camera</param>
    /// <param name="zoomedOut">0 as close as it may be, 1 as far</param>
    public Vector3 UpdateIdleMotion(float deltaTime, bool isBusy, float zoomedOut)
    {
        if (deltaTime <= 0) return Vector3.Zero;
        float step = deltaTime / IdleMotionFadeDuration;
        idleTimer = isBusy ? 0 : idleTimer + deltaTime;
        idleWeight = isBusy ? Maths.MoveTowards(idleWeight, 0, 2 * step)
            : Maths.MoveTowards(idleWeight, idleTimer >= IdleMotionDelay ? 1 : 0, step);
        if (idleWeight <= 0) return Vector3.Zero;
        idlePhase += deltaTime;
        float scale = VehicleOrbitMode.EaseInOut01(idleWeight) * float.Lerp(IdleCloseUpAmplitudeScale, 1, zoomedOut);
        return new Vector3(
            SampleIdleNoise(0.37f, 1.63f) * YawAmplitude,
            SampleIdleNoise(4.11f, 6.79f) * PitchAmplitude,
            SampleIdleNoise(9.23f, 3.05f) * DistanceAmplitude) * scale;
    }

    float SampleIdleNoise(float row, float detailRow) => (Maths.Noise((float)idlePhase * IdleNoiseBaseHz, row) - 0.5f
        + (Maths.Noise((float)idlePhase * IdleNoiseDetailHz, detailRow) - 0.5f) * IdleNoiseDetailWeight) * IdleNoiseNormalization;
}
