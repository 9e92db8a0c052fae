/*
 * Shows one event value as text, as a part of a star line and as the reward it would earn.
 * SetValue and ShowValue store the value and UpdateDisplay paints it, rewriting the text only when
 * the shown tenth changes. Flash lends the same text to a temporary message: while isFlashing is
 * set, the other methods store their data but leave the painting to the end of ShowFlash.
 * Configure and ConfigureRewards set the format and the star limits, and Clear drops the value and
 * hides the panel.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows the value of the running event, usually its time, on a line with the stars that can still be earned.</summary>
public sealed class EventInfoHud : HudEntity
{
    const float Headroom = 1.5f; // length of the line, as a multiple of the value for three stars

    [Needed] public ValueLine valueText = null!;
    [Needed] public EventRewardText rewardText = null!;
    StarLane? lane;

    public string defaultFormat = "Time: {0:0.0}s";
    public float warningThreshold = 10, defaultFlashDuration = 1; // s
    public SKColor normalColor = Ink.Text, warningColor = Ink.Falling;

    string currentFormat = "";
    float twoStarMinValue, threeStarMinValue;
    Routine? flashCoroutine;
    bool hasValue, isFlashing;
    /// <summary>
    /// Tenths of the value now in the text; -1 forces the next UpdateDisplay to write, and -2 means
    /// that the text was emptied for lack of a value.
    /// </summary>
    int shownTenths = -1;

    public float CurrentValue { get; private set; }

    public static EventInfoHud New(Area screen) => New<EventInfoHud>(screen, HudZone.EventValue, 1, static (hud, panel) =>
    {
        (hud.valueText, hud.lane, var reward) = EventHuds.DrawTime(panel);
        hud.rewardText = hud.Object.Add<EventRewardText>(line => line.text = reward);
    });

    protected override void OnCreated() => currentFormat = Normalize(defaultFormat);

    protected override void OnShow()
    {
        base.OnShow();
        if (!isFlashing) UpdateDisplay();
    }

    protected override void Disabled()
    {
        StopFlash();
        RequestHide();
    }

    // ---- the value

    public void Configure(string format, string label)
    {
        string wanted = Normalize(string.IsNullOrWhiteSpace(format) ? defaultFormat : format);
        if (!string.IsNullOrWhiteSpace(label)) wanted = $"{label}: {wanted}";
        if (wanted == currentFormat) return;
        currentFormat = wanted;
        shownTenths = -1;
        if (!isFlashing) UpdateDisplay();
    }

    /// <summary>
    /// Brings both spellings of a format to one, so "{0:F1}" and "{0:0.0}" compare as equal in
    /// Configure and cause no rewrite.
    /// </summary>
    internal static string Normalize(string format) => format.Replace("{0:F0}", "{0:0}").Replace("{0:F1}", "{0:0.0}").Replace("{0:F2}", "{0:0.00}");

    public void ConfigureRewards(Reward oneStar, Reward twoStar, Reward threeStar, int bankedStars, float twoStarMin, float threeStarMin)
    {
        (twoStarMinValue, threeStarMinValue) = (twoStarMin, threeStarMin);
        rewardText.Configure(oneStar, twoStar, threeStar, bankedStars);
        if (lane != null)
        {
            lane.Object.SetActive(threeStarMin > 0);
            // With limits of 20 and 30 the line is 45 long, so the marks sit at 0, 0.44 and 0.67.
            // Without a three-star limit there is no length to divide by.
            lane.Limits = threeStarMin > 0 ? [0, twoStarMin / (threeStarMin * Headroom), 1 / Headroom] : [];
        }
        shownTenths = -1;
        if (!isFlashing) UpdateDisplay();
    }

    public void SetValue(float value)
    {
        (CurrentValue, hasValue) = (MathF.Max(0, value), true);
        if (!isFlashing) UpdateDisplay();
    }

    public void ShowValue(float value)
    {
        SetValue(value);
        if (!IsVisible) RequestShow();
    }

    public void Clear()
    {
        // Stopped first, or the routine would later repaint the panel after it was cleared.
        StopFlash();
        (CurrentValue, hasValue, shownTenths) = (0, false, -1);
        UpdateDisplay();
        RequestHide();
    }

    void UpdateDisplay()
    {
        if (lane != null && threeStarMinValue > 0) lane.Part = Maths.Clamp01(CurrentValue / (threeStarMinValue * Headroom));
        // Limits are inclusive: with 20 and 30, a value of 19.9 gives one star, 20 two and 30
        // three. This runs before the early return below, so stars follow each change of the
        // value.
        rewardText.SetStars(!hasValue || CurrentValue <= 0 ? 0 : CurrentValue >= threeStarMinValue ? 3 : CurrentValue >= twoStarMinValue ? 2 : 1);
        int tenths = hasValue ? Maths.FloorToInt(CurrentValue * 10) : -2; // rounded down, because 11.96 s do not earn a star that needs 12
        if (tenths == shownTenths) return;
        shownTenths = tenths;
        valueText.Content = hasValue ? string.Format(CultureInfo.InvariantCulture, currentFormat, tenths / 10f) : "";
        // The colour is chosen only when the tenth changes; with a threshold of 10 that fits, as
        // 9.99 counts as 99 tenths and 10 as 100.
        valueText.Color = hasValue && CurrentValue < warningThreshold ? warningColor : normalColor;
    }

    // ---- temporary texts

    public void Flash(string text, float duration, SKColor? color = null)
    {
        if (string.IsNullOrWhiteSpace(text)) return;
        if (!IsActiveAndEnabled)
        {
            RequestHide();
            return;
        }
        // An older routine left running would end the new message too early.
        StopFlash();
        flashCoroutine = StartRoutine(ShowFlash(text, duration > 0 ? duration : defaultFlashDuration, color ?? normalColor));
    }

    IEnumerator<Wait> ShowFlash(string text, float duration, SKColor color)
    {
        // Set before RequestShow, because OnShow would otherwise paint the value over the message.
        isFlashing = true;
        (valueText.Content, valueText.Color) = (text, color);
        RequestShow();
        yield return Wait.Seconds(duration);
        (isFlashing, flashCoroutine, shownTenths) = (false, null, -1);
        UpdateDisplay();
        // With a value the panel stays and shows it again; without one it was opened just for the
        // message.
        if (!hasValue) RequestHide();
    }

    void StopFlash()
    {
        StopRoutine(flashCoroutine);
        (flashCoroutine, isFlashing) = (null, false);
    }
}
