namespace Kestrava.Game.Driving;

/// <summary>PID controller: moves a value to its target by the current error, the error's sum over time and its rate of change.</summary>
public sealed class PIDController(float p, float i, float d, float iMax)
{
    float integral, lastError;

    public float Update(float target, float current, float deltaTime)
    {
        if (deltaTime == 0) return 0;
        float error = target - current;
        integral = Math.Clamp(integral + error * deltaTime, -iMax, iMax);
        float derivative = (error - lastError) / deltaTime;
        lastError = error;
        return p * error + i * integral + d * derivative;
    }

    public void Reset() => integral = lastError = 0;
}
