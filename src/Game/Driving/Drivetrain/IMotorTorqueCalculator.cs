using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>What turns the wheels: a combustion engine behind its gearbox, or an electric motor. Updated by the driving pipeline.</summary>
public interface IMotorTorqueCalculator
{
    Curve? TorqueCurve { get; } // N·m over rpm
    float currentRPM { get; } // as gauges and sounds show it
    float idleRPM { get; }
    float maxRPM { get; }
    float engineOutputTorque { get; } // N·m at the crank, of the last step

    /// <summary>One physics step. Pedals are 0 to 1.</summary>
    void UpdateMotorState(float throttleInput, float brakeInput, float averageDrivenWheelRpm, bool wheelsGrounded);

    float GetCurrentEngineOutputTorque();

    /// <summary>Total torque of all driven wheels, N·m; negative drives backwards.</summary>
    float GetTorqueAtWheels();

    /// <summary>Total engine braking at the driven wheels, N·m, never negative.</summary>
    float GetEngineBrakingTorqueAtWheels();

    float EvaluateTorque(float rpm);
}
