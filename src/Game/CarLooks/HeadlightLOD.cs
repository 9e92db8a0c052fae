/*
 * Switches between two light objects by the distance to the camera, at once when enabled and then
 * every 0.4 seconds; disabling turns both off.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>Close to the camera each headlight throws its own beam; from afar one plain light stands for both.</summary>
public sealed class HeadlightLOD : Component
{
    const float CheckInterval = 0.4f; // s

    public SceneObject? realHeadlight, projectorHeadlight;
    /// <summary>
    /// The square of 30 m, compared with a squared distance to save the root. Exactly 30 m still
    /// counts as near.
    /// </summary>
    public float realLightMaxDistanceSqr = 900; // m²

    double nextCheck;

    protected override void Enabled() => Evaluate();

    protected override void Disabled() => Show(real: false, projected: false);

    protected override void Frame()
    {
        if (Clock.Time >= nextCheck) Evaluate();
    }

    public void Evaluate()
    {
        // Set before the camera is tested, so without a camera the lights stay as they are and the
        // next try also waits.
        nextCheck = Clock.Time + CheckInterval;
        if (References.cameraTransform is not { IsThere: true } camera) return;
        bool isNear = Vector3.DistanceSquared(camera.Position, Transform.Position) <= realLightMaxDistanceSqr;
        Show(isNear, !isNear);
    }

    void Show(bool real, bool projected)
    {
        if (realHeadlight != null) realHeadlight.SetActive(real);
        if (projectorHeadlight != null) projectorHeadlight.SetActive(projected);
    }
}
