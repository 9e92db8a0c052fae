namespace Kestrava.Game.Driving;

/// <summary>Steers a value to a target by its error, by what the error added up to, and by how it changes.</summary>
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
