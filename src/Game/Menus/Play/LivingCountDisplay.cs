/*
 * SetBaseCount takes the true count and writes it at once; Tick, called every frame, then moves
 * the shown number by at most one whenever a random pause of 2.5 to 7 seconds is over. Counts
 * below 10 stay still, and Stop holds until the next SetBaseCount.
 */
using Kestrava.Engine.Time;

namespace Kestrava.Game.Menus.Play;

/// <summary>Shows a large count that drifts slightly, as a live count would.</summary>
public sealed class LivingCountDisplay(Action<string> show)
{
    const int MinCountForMotion = 10, MaxDrift = 3;
    const float MinTickSeconds = 2.5f, MaxTickSeconds = 7;
    const double Homeward = 0.55; // share of the steps that lead back to the true count

    string _format = "{0}";
    int _baseCount, _displayedCount;
    double _nextTickTime;
    bool _motionActive;

    public void SetBaseCount(int count, string? format = null)
    {
        _format = string.IsNullOrEmpty(format) ? "{0}" : format;
        _baseCount = _displayedCount = Math.Max(count, 0);
        _motionActive = _baseCount >= MinCountForMotion;
        Write();
        PlanStep();
    }

    public void Tick()
    {
        if (!_motionActive || Clock.UnscaledTime < _nextTickTime) return;
        int before = _displayedCount;
        // Next(-1, 2) gives -1, 0 or 1. Away from the true count, a step leads back with a chance
        // of 0.55 + 0.45 / 3 = 0.7.
        int step = before != _baseCount && Random.Shared.NextDouble() < Homeward ? Math.Sign(_baseCount - before) : Random.Shared.Next(-1, 2);
        // A true count of 10 stays between 7 and 13.
        _displayedCount = Math.Clamp(before + step, Math.Max(_baseCount - MaxDrift, 1), _baseCount + MaxDrift);
        if (_displayedCount != before) Write();
        PlanStep();
    }

    public void Stop() => _motionActive = false;

    void PlanStep() => _nextTickTime = Clock.UnscaledTime + float.Lerp(MinTickSeconds, MaxTickSeconds, Random.Shared.NextSingle());
    void Write() => show(string.Format(_format, $"{_displayedCount:N0}"));
}
