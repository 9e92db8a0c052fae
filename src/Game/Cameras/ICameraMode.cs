namespace Kestrava.Game.Cameras;

/// <summary>When the host asks a mode for its pose.</summary>
public enum CameraUpdatePhase { Update, LateUpdate, FixedUpdate }

/// <summary>A way of looking: it says where the camera should be and never moves it itself.</summary>
public interface ICameraMode
{
    void OnEnter();
    void OnExit();

    /// <summary>The pose that the mode wants now; the time is that of the step, 0 for an immediate switch.</summary>
    CameraState GetDesiredState(float deltaTime);

    /// <summary>Read at every callback, so that a mode may change it while it is active.</summary>
    CameraUpdatePhase UpdatePhase { get; }
}
