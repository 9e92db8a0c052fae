/*
 * Turns counters and targets into the texts that tasks show. FormatValue chooses the precision and
 * GetUnit the unit; the other methods join these into targets, descriptions and coloured progress.
 * Numbers use the invariant culture, so the decimal sign is a point whatever the device's
 * language.
 */
using System.Globalization;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;
using SkiaSharp;
using static Kestrava.Game.Progression.SkillStatType;

namespace Kestrava.Game.Progression;

/// <summary>Formats the counters of tasks with suitable precision and their unit.</summary>
public static class TaskStatTextFormatter
{
    /// <summary>
    /// A target drops a needless decimal and a current value keeps it: 2 km reads "2" as a target
    /// but "2.0" as progress.
    /// </summary>
    public static string FormatValue(SkillStatType stat, float value, bool isTarget) => stat switch
    {
        PlayTimeMinutes or DriveDistanceKm or NightDriveKm or RunOnFootKm => value.ToString(isTarget ? "0.#" : "0.0", CultureInfo.InvariantCulture),
        DriftStreakMeters or DriftTotalMeters or JumpStreakMeters => MathF.Round(value).ToString("0", CultureInfo.InvariantCulture),
        _ => Maths.ToInt(value).ToString("0", CultureInfo.InvariantCulture),
    };

    /// <summary>
    /// Plain counts have no unit and give an empty text.
    /// </summary>
    public static string GetUnit(SkillStatType stat) => stat switch
    {
        PlayTimeMinutes => "min",
        DriveDistanceKm or NightDriveKm or RunOnFootKm => "km",
        DriftStreakMeters or DriftTotalMeters or JumpStreakMeters => "m",
        BestTopSpeedKph => "km/h",
        BestDriftPoints => "pts",
        _ => "",
    };

    /// <summary>
    /// Gives "200 km/h" for a speed; for a count, TrimEnd removes the space left by the empty unit.
    /// </summary>
    public static string FormatTargetWithUnit(SkillStatType stat, float targetValue) =>
        $"{FormatValue(stat, targetValue, isTarget: true)} {GetUnit(stat)}".TrimEnd();

    public static string ApplyDescriptionPlaceholders(string? description, SkillStatType stat, float targetValue) =>
        Fill(description, stat, FormatValue(stat, targetValue, isTarget: true));

    /// <summary>Includes the current value, as in 1.4/2.</summary>
    public static string DescribeProgress(string? description, SkillStatType stat, float currentValue, float targetValue) =>
        Fill(description, stat, $"{FormatValue(stat, currentValue, isTarget: false)}/{FormatValue(stat, targetValue, isTarget: true)}");

    /// <summary>
    /// Both {x} and {target} receive the same text, so "Drive {x} {unit}" becomes "Drive 1.4/2 km"
    /// when called from DescribeProgress. A null description gives an empty text.
    /// </summary>
    static string Fill(string? description, SkillStatType stat, string value) =>
        (description ?? "").Replace("{x}", value).Replace("{target}", value).Replace("{unit}", GetUnit(stat));

    /// <summary>Highlights the current value.</summary>
    public static string FormatProgressMarkup(string currentValueText, string targetValueText) =>
        $"<color={ProgressPanelRefreshClock.ToRichTextColor(ColorSheet.Instance.accent)}>{OrZero(currentValueText)}</color>"
        + $"<color={ProgressPanelRefreshClock.ToRichTextColor(SKColors.White)}>/{OrZero(targetValueText)}</color>";

    /// <summary>
    /// Keeps the markup from showing a slash with nothing beside it.
    /// </summary>
    static string OrZero(string text) => text.Length == 0 ? "0" : text;
}
