namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Whether a speed counts as rest. It must stay clearly below its threshold for a while, or clearly above it to end the rest.</summary>
/// <param name="hysteresisTime">seconds that it must do so</param>
/// <param name="hysteresisFactor">how far beside the threshold, as a share of it</param>
public sealed class RestDetector(float threshold, float hysteresisTime = 0.1f, float hysteresisFactor = 0.25f)
{
    float timeSinceCandidate; // s for which the speed has suggested the other state

    public bool IsAtRest { get; private set; }

    /// <summary>True when this update changed the answer.</summary>
    public bool Update(float speed, float seconds)
    {
        bool seemsAtRest = speed < threshold * (IsAtRest ? 1 + hysteresisFactor : 1 - hysteresisFactor);
        timeSinceCandidate = seemsAtRest == IsAtRest ? 0 : timeSinceCandidate + seconds;
        if (timeSinceCandidate < hysteresisTime) return false;
        Reset(seemsAtRest);
        return true;
    }

    public void Reset(bool isAtRest) => (IsAtRest, timeSinceCandidate) = (isAtRest, 0);
}
