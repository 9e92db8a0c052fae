/*
 * Shows the length of a jump while the car is in the air, with the cash it would earn.
 * HandleAirborneStateChanged starts and ends a jump, and HandleJumpDistanceChanged updates both
 * counters in between. The panel is not requested at take-off but only once the distance reaches
 * LeastDistance, so small hops stay unseen.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows how far the car has flown, and the reward for landing the jump. The distance is on a white sign, like those behind the ramps.</summary>
public sealed class AirborneHud : HudEntity
{
    [Needed] public Counter airtimeText = null!, jumpAwardText = null!;

    const float LeastDistance = 1; // metres; a kerb is no jump

    JumpDetector? _rewardSource;
    bool _isAirborne;

    public static AirborneHud New(Area screen) => New<AirborneHud>(screen, HudZone.Jump, 1, static (hud, panel) =>
    {
        var line = panel.Row(14, 0.5f);
        line.Streaks(0.9f, 56, 40);
        var plate = line.Panel("Plate", Ground.Paper, 0);
        plate.SizeDelta = new(0, 56);
        var inside = plate.Row(10);
        (inside.Grow, inside.Object.Get<Row>()!.Padding) = (1, new(14, 0, 18, 0));
        inside.Icon(Icons.Jump, 30, Ink.Dark);
        // The counter takes whole tenths of a metre and shows one decimal, so its value has to be
        // ten times the metres.
        hud.airtimeText = inside.Child<Counter>("Metres", metres =>
            (metres.Decimals, metres.Unit, metres.Style, metres.UnitStyle) =
                (1, "m", (Letters.Hero with { Size = 44 }).Hasty(0.3f), Letters.Headline with { Size = 30 }));
        hud.airtimeText.Color = Ink.Dark;
        line.Streaks(0.9f, 56, 40).IsMirrored = true;
        hud.jumpAwardText = panel.Child<Counter>("Award",
            award => (award.Before, award.Icon, award.Style, award.Align, award.HasShadow) = ("+ ", Icons.Cash, Letters.Lead, 0.5f, true));
    });

    protected override void OnStarted() => RequestHide();

    public void SetRewardSource(JumpDetector? detector) => _rewardSource = detector;

    /// <summary>
    /// Repeated reports of the same state are ignored. At take-off the counters go back to zero, so
    /// the panel does not come up with the last jump's numbers.
    /// </summary>
    public void HandleAirborneStateChanged(bool isAirborne)
    {
        if (isAirborne == _isAirborne) return;
        _isAirborne = isAirborne;
        if (!isAirborne)
        {
            RequestHide();
            return;
        }
        HandleJumpDistanceChanged(0);
    }

    public void HandleJumpDistanceChanged(float metres)
    {
        airtimeText.Value = Maths.RoundToInt(metres * 10);
        // Without a detector the reward counts as 0, and the award text is then transparent
        // instead of reading as zero.
        int cash = _rewardSource != null ? _rewardSource.GetJumpCashPreview(metres) : 0;
        jumpAwardText.Value = cash;
        jumpAwardText.Color = cash > 0 ? Ink.Text : SkiaSharp.SKColors.Transparent;
        // After landing _isAirborne is false, so a late distance cannot bring the panel back. In
        // the air, 0.8 m only updates the counters, while 1.2 m also requests the panel.
        if (_isAirborne && !IsVisible && metres >= LeastDistance) RequestShow();
    }
}
