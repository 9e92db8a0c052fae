/*
 * Builds the displays for drifts, jumps and traps in the skill zone of the screen. The Add methods
 * each create one element and, except for the ranks, return the parts that a caller may change;
 * the Build methods call them with sample values beside a driver display. The trap views repeat
 * the layout that TrapHud builds for itself in a single panel, so a change of look has to be made
 * in both places.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>A running combo.</summary>
/// <param name="Kick">1 when the multiplier has just risen, 0 a quarter of a second later</param>
public readonly record struct DriftCombo(int Points, int Times, float Part, int Cash, float Kick = 0);

/// <summary>What the driver has just done, top middle: a drift, a jump, a trap.</summary>
public static class SkillHuds
{
    /// <summary>
    /// The multiplier at which haste reaches 1; it sets the scale and does not cap the multiplier.
    /// </summary>
    const int MostTimes = 10;

    /// <summary>
    /// RoomHuds shows this sample too, behind the message that a challenge is over.
    /// </summary>
    public static readonly DriftCombo Combo = new(4280, 3, 0.64f, 640);

    /// <summary>
    /// The places jump from 2 to 5 because the local player is listed at any rank.
    /// </summary>
    public static readonly RankedPlayer[] TrapRanks =
        [new(1, "Jonas", "187 KPH"), new(2, "Ada Lind", "171 KPH"), new(5, "Mirela (You)", "148 KPH", true)];

    public static void BuildDrift(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        AddDrift(screen, Combo);
    }

    public static void BuildJump(Area screen)
    {
        DrivingHud.AddDriver(screen, 131);
        AddJump(screen, "25.3<size=30><color=#4413CF>m", "+ 1,250 <sprite=0>");
    }

    public static void BuildTrap(Area screen)
    {
        DrivingHud.AddDriver(screen, 148);
        AddTrapStars(screen, 2, "SUCCESS", true);
    }

    /// <summary>
    /// Points end where the multiplier begins, so that nothing moves while they grow. They lean further the higher the multiplier is.
    /// </summary>
    public static (Text Points, Text Times, LaneLine Fill, Text Award, Streaks Streaks) AddDrift(Area screen, DriftCombo combo)
    {
        // The cast keeps the fraction: 3 of 10 gives 0.3, where whole numbers would give 0 for
        // every multiplier below 10.
        float haste = combo.Times / (float)MostTimes;
        var element = screen.In(HudZone.Skill, "Drift");
        var line = element.Row();
        line.SizeDelta = new(0, 56);
        line.Spring();
        // With a multiplier of 3 this is 0.6 at rest and 1.6 at the moment of a kick.
        var streaks = line.Streaks(0.3f + haste + combo.Kick, 52, 40);
        var points = line.Running($"{combo.Points}<size=30>pt", Letters.Hero, haste);
        var plate = line.Panel("Times", Ground.Paper, 0);
        plate.SetSize(56, 38);
        // A full kick enlarges the plate to 1.35 times its size, and it is back at 1 when Kick
        // reaches 0. Only the scale changes, while the size set above stays.
        plate.Transform.LocalScale = new(1 + 0.35f * combo.Kick);
        var times = plate.Running($"{combo.Times}X", Letters.Title, haste, Ink.Dark, 0.5f);
        (times.HasShadow, times.Area.Grow) = (false, 1);
        var fill = element.Lane(combo.Part, Ink.Ember);
        (fill.Thickness, fill.Dash, fill.Empty) = (5, 18, Ink.Night.WithAlpha(130));
        // Without cash the text is empty but still created, so the caller gets a part to fill once
        // the combo is worth something.
        var award = element.Text(combo.Cash > 0 ? $"+ {combo.Cash:N0} <sprite=0>" : "", Letters.Lead, align: 0.5f);
        award.HasShadow = true;
        return (points, times, fill, award, streaks);
    }

    /// <summary>The distance stands on paper, like the sign behind a ramp.</summary>
    public static (Text Distance, Text Award) AddJump(Area screen, string distance, string award)
    {
        var element = screen.In(HudZone.Skill, "Jump");
        var line = element.Row(14, 0.5f);
        line.Streaks(0.9f, 56, 40);
        var plate = line.Panel("Plate", Ground.Paper, 0);
        plate.SizeDelta = new(0, 56);
        // The plate itself has no padding; this inner row grows to fill it and carries the margins
        // at its left and right.
        var inside = plate.Row(10);
        (inside.Grow, inside.Object.Get<Row>()!.Padding) = (1, new(14, 0, 18, 0));
        inside.Icon(Icons.Jump, 30, Ink.Dark);
        var metres = inside.Running(distance, Letters.Hero with { Size = 44 }, 0.3f, Ink.Dark);
        metres.HasShadow = false;
        // The second streaks are mirrored, so that the pair frames the plate symmetrically.
        line.Streaks(0.9f, 56, 40).IsMirrored = true;
        var cash = element.Text(award, Letters.Lead, align: 0.5f);
        cash.HasShadow = true;
        return (metres, cash);
    }

    // ---- traps: three views, one after the other

    public static Text AddTrapValue(Area screen, string value)
    {
        var line = screen.In(HudZone.Skill, "Trap value").Row(16, 0.5f);
        line.Streaks(1, 70, 46);
        var text = line.Running(value, Letters.Hero with { Size = 66 }, 0.5f);
        line.Streaks(1, 70, 46).IsMirrored = true;
        return text;
    }

    public static StarRow AddTrapStars(Area screen, int stars, string verdict, bool isSuccess)
    {
        var element = screen.In(HudZone.Skill, "Trap stars");
        var row = element.Row(0, 0.5f).Panel("Stars", padding: 9).Stars(stars, 40);
        // One style serves both for measuring the verdict and for drawing it; with two different
        // ones the sign's width would not fit its word.
        var style = Letters.Lead.Running();
        var sign = element.Row(0, 0.5f).Child<Image>("Verdict");
        (sign.Color, sign.Radius) = (isSuccess ? Ink.Success : Ink.Error, Surfaces.Segment);
        sign.Area.SizeDelta = new(Pen.WidthOf(verdict, style) + 34, 32);
        // The ink is chosen to suit the sign's colour, so that colour has to be set before.
        sign.Area.Text(verdict, style, Ink.On(sign.Color), 0.5f).Area.Fill();
        return row;
    }

    public static void AddTrapRanks(Area screen, IEnumerable<RankedPlayer> players) =>
        screen.In(HudZone.Skill, "Trap ranks").Panel("Ranks", padding: 8, gap: 4).Ranks(players);
}
