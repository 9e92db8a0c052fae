namespace Kestrava.Game.Cameras;

/// <summary>When the camera system asks a mode for its pose.</summary>
public enum CameraUpdatePhase { Update, LateUpdate, FixedUpdate }

/// <summary>A camera mode: it returns the pose that the camera should have, but never moves the camera itself.</summary>
public interface ICameraMode
{
    void OnEnter();
    void OnExit();

    /// <summary>The pose that the mode wants now. The time is the length of the step, 0 for an immediate switch.</summary>
    CameraState GetDesiredState(float deltaTime);

    /// <summary>Read at every callback, so that a mode may change it while it is active.</summary>
    CameraUpdatePhase UpdatePhase { get; }
}
