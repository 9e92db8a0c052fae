using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>Detects when a wheel is pushed up hard: by a kerb, a hole or a landing.</summary>
[ExecutionOrder(101)] // after the wheels have updated their springs
public sealed class WheelBumpDetector : Component
{
    const double LongAgo = -999;

    [Needed] public CarManager carManager = null!;
    public float minForceDelta = 1000, maxForceDelta = 8000; // N that a spring gains in one step: for the weakest bump, and for the strongest
    public float cooldownPerWheel = 0.1f; // s
    public bool bumpLogs;

    float[] _lastForces = [];
    double[] _lastBumpTimes = [];

    /// <summary>How hard, from 0 to 1.</summary>
    public event Action<float>? OnWheelBump;

    public int WheelCount => carManager.axles.Count * 2;

    protected override void Started() => InitArrays();

    public void InitArrays()
    {
        _lastForces = new float[WheelCount];
        _lastBumpTimes = new double[WheelCount];
        Array.Fill(_lastBumpTimes, LongAgo);
    }

    protected override void PhysicsStep()
    {
        for (int i = 0; i < carManager.axles.Count; i++)
        {
            CheckWheel(carManager.axles[i].leftWheel, i * 2);
            CheckWheel(carManager.axles[i].rightWheel, i * 2 + 1);
        }
    }

    /// <summary>A wheel in the air keeps its last force, so that a landing is compared with the moment before the jump.</summary>
    public void CheckWheel(Wheel wheel, int index)
    {
        if (!wheel.IsGrounded || index >= _lastForces.Length) return;
        float force = wheel.SpringForce, delta = force - _lastForces[index];
        _lastForces[index] = force;
        if (delta <= minForceDelta || Clock.Time - _lastBumpTimes[index] <= cooldownPerWheel) return;
        float intensity = Maths.InverseLerp(minForceDelta, maxForceDelta, delta);
        if (intensity > 0)
        {
            if (bumpLogs) GameLog.Info($"[BumpShake] wheel={index} delta={delta:F0}N force={force:F0}N intensity={intensity:F2}");
            OnWheelBump?.Invoke(intensity);
        }
        _lastBumpTimes[index] = Clock.Time;
    }
}
