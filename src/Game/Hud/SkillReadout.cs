/*
 * Reads the detectors of the car in use each frame and writes the distance as one line of text. A
 * jump goes before a drift when both are under way. Show renews the deadline in hideTime, and once
 * neither has run for 1.5 seconds the text is emptied.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

/// <summary>Counts the metres of a drift or a jump while it lasts, and a little longer.</summary>
public sealed class SkillReadout : Component
{
    const float StaysFor = 1.5f; // s

    [Needed] public Text Words = null!;

    string shownKind = "";
    int shownMetres;
    double hideTime;

    public static SkillReadout New(Area screen)
    {
        var words = screen.Text("", Letters.Hero);
        words.Area.Hang(At.Top, y: 130);
        return words.Object.Add<SkillReadout>(readout => readout.Words = words);
    }

    protected override void Frame()
    {
        var car = VehicleManager.UsedInstance != null ? VehicleManager.UsedInstance.carManager : null;
        if (car != null && car.jumpDetector.IsAirborne) Show("Jump", car.jumpDetector.CurrentAirDistance);
        else if (car != null && car.driftDetector.IsDrifting) Show("Drift", car.driftDetector.CurrentDriftDistance);
        else if (shownKind.Length > 0 && Engine.Time.Clock.Time >= hideTime) Words.Content = shownKind = "";
    }

    void Show(string kind, float metres)
    {
        // Renewed before the early return, because the time has to be extended even when the words
        // stay the same.
        hideTime = Engine.Time.Clock.Time + StaysFor;
        // Fractions are cut off, so 12.1 and 12.9 both read 12 m and the text is written once.
        // Below one metre the earlier words remain.
        if (metres < 1 || kind == shownKind && (int)metres == shownMetres) return;
        (shownKind, shownMetres) = (kind, (int)metres);
        Words.Content = $"{kind} {shownMetres} m";
    }
}
