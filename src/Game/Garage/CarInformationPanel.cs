/*
 * Fills a garage panel with a part's name and description, followed by rows that give a change in
 * percent. The score methods rate a drivetrain or differential, Change compares two such ratings,
 * and SetStat draws the result.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage;

/// <summary>Describes what a part does for drift and grip, which no curve can show.</summary>
public static class CarInformationPanel
{
    public static void Show(Area panel, string title, string description)
    {
        panel.Text(title, Letters.Lead);
        var words = panel.Text(description, Letters.Label, Ink.Soft);
        words.Wraps = true;
        panel.Spring();
    }

    public static void SetStat(Area panel, string title, float deltaPercent, bool isFitted)
    {
        var row = panel.Row(8);
        row.Text(title, Letters.Body).Area.Grow = 1;
        // The number is printed without its sign, so colour and arrow alone tell a gain from a
        // loss. A fitted part or a change of 0 stays neutral.
        var color = isFitted || deltaPercent == 0 ? Ink.Soft : deltaPercent > 0 ? Ink.Rising : Ink.Falling;
        if (!isFitted && deltaPercent != 0) row.Icon(deltaPercent > 0 ? Icons.Up : Icons.Down, 16, color);
        row.Text($"{MathF.Abs(deltaPercent):F1}%", Letters.BodyBold, color);
    }

    /// <summary>
    /// From 65 to 95 gives about 46.2. A current value of 0 or less gives 0, which avoids the
    /// division.
    /// </summary>
    public static float Change(float current, float preview) => current > 0 ? (preview - current) / current * 100 : 0;

    /// <summary>Scores out of 100.</summary>
    public static (float Drift, float Grip) GetDrivetrainScores(int driveTrainId) => driveTrainId switch { 2 => (65, 95), 1 => (95, 70), _ => (20, 55) };

    /// <summary>Scores out of 100.</summary>
    public static (float Drift, float Grip) GetDifferentialScores(int partId)
    {
        var differential = new Differential();
        differential.ConfigureFromPartId(partId);
        float locked = Math.Clamp(differential.lockingFactor + differential.preload, 0, 1);
        // A ratio of 1.5 gives 0 and 4 gives 1, so 2.75 gives 0.5 and an EliteLSD scores 60 for
        // drift and 91.5 for grip.
        float bias = Math.Clamp((differential.torqueBiasRatio - 1.5f) / 2.5f, 0, 1);
        return differential.type switch
        {
            DifferentialType.Open => (20, 20),
            DifferentialType.EliteLSD => (50 + 20 * bias, 85 + 13 * bias),
            DifferentialType.Race => (90, 100),
            _ => (30 + 68 * locked, 25 + 70 * locked),
        };
    }
}
