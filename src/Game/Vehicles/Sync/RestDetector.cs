namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Whether a speed counts as rest. It must stay clearly below its threshold for a while, or clearly above it to end the rest.</summary>
public sealed class RestDetector(float threshold)
{
    const float Patience = 0.1f; // s
    const float Margin = 0.25f; // of the threshold

    float doubt; // s

    public bool IsAtRest { get; private set; }

    /// <summary>True when this update changed the answer.</summary>
    public bool Update(float speed, float seconds)
    {
        bool seemsAtRest = speed < threshold * (IsAtRest ? 1 + Margin : 1 - Margin);
        doubt = seemsAtRest == IsAtRest ? 0 : doubt + seconds;
        if (doubt < Patience) return false;
        Reset(seemsAtRest);
        return true;
    }

    public void Reset(bool isAtRest) => (IsAtRest, doubt) = (isAtRest, 0);
}
