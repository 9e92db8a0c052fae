/*
 * Builds the two upgrade pages from fixed example data, without a save or a live car. BuildParts
 * shows all parts as cards in a strip; BuildSteps shows the steps of the turbo with curves, a
 * comparison and a confirmation for the chosen step. AddPart and AddStep make the single cards,
 * and AddComparison sets two states of a car side by side. ExampleCurves computes its engine and
 * speed curves from simple formulas, scaled by the caller.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Scenes.Workbench.Screens;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Garage;

/// <summary>A part of the car that can be made better. <paramref name="Tier"/> is the fitted one of <paramref name="Tiers"/>.</summary>
public sealed record ShownPart(string Name, Icon Icon, int Tier, int Tiers = 4);

/// <summary>One step of a part, with what it costs or why it cannot be had.</summary>
public sealed record ShownStep(string Name, StoreTier Tier, CardState State, string Price = "", int Level = 0,
    bool ComesAfterAnother = false, bool IsForTokens = false);

/// <summary>All parts of the car; then the steps of one, compared with what the car has now.</summary>
public static class UpgradeScreen
{
    /// <summary>
    /// The third value is the fitted tier and the fourth the highest one, 4 if left out. The place
    /// in the array is the place in the strip.
    /// </summary>
    static readonly ShownPart[] parts =
    [
        new("Intake", Icons.Nitro, 2), new("Turbo", Icons.Turbo, 1), new("Engine control", Icons.Engine, 2),
        new("Fuel system", Icons.Fuel, 0), new("Exhaust", Icons.Audio, 3),
        new("Cooling", Icons.Heat, 1, 3), new("Brakes", Icons.Brakes, 2), new("Tyres", Icons.Wheel, 3), new("Weight", Icons.Weight, 0),
        new("Aerodynamics", Icons.Spoiler, 1, 3),
        new("Clutch and gearbox", Icons.Gears, 2), new("Differential", Icons.Settings, 0), new("Driven wheels", Icons.Steering, 0, 3),
    ];

    /// <summary>
    /// Together the steps cover the looks of a card: owned, equipped, for sale, waiting for another
    /// step, and paid with tokens. Prices are finished texts and are not calculated.
    /// </summary>
    static readonly ShownStep[] turbo =
    [
        new("As built", StoreTier.F, CardState.Equip), new("Low pressure", StoreTier.E, CardState.Equipped),
        new("Twin scroll", StoreTier.D, CardState.Buy, "<sprite=0> 9,300"),
        new("Anti-lag", StoreTier.C, CardState.Buy, "<sprite=0> 18,750", ComesAfterAnother: true),
        new("Race turbo", StoreTier.B, CardState.Buy, "12 of 17", IsForTokens: true),
    ];

    public static void BuildParts(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "Upgrades", "Tuning");
        screen.Statistics(ExampleCars.Lira);
        var cards = screen.Strip(PartHeight).Content;
        // Index 1 is the turbo, the part whose steps BuildSteps shows.
        for (int i = 0; i < parts.Length; i++) AddPart(cards, parts[i], isChosen: i == 1).Clicked += () => { };
    }

    const float PartHeight = 128;

    static Button AddPart(Area cards, ShownPart part, bool isChosen)
    {
        var card = cards.Pressable(part.Name, padding: 14, isChosen: isChosen);
        card.Area.SizeDelta = new(136, PartHeight);
        card.Get<Column>()!.Gap = 8;
        var head = card.Area.Row();
        head.SizeDelta = new(0, 44);
        head.Icon(part.Icon, 32).Area.SizeDelta = new(32, 0);
        var name = card.Area.Text(part.Name, Letters.LabelBold);
        (name.SmallestSize, name.Area.SizeDelta) = (11, new(0, 18));
        // Cast to float, since whole numbers would give 0 for each tier below the last. Tier 2 of
        // 4 fills half of the lane, with dashes of 104 / 4 - 4 = 22; three tiers give dashes of
        // about 30.7. Tiers must be above zero.
        var lane = card.Area.Lane(part.Tier / (float)part.Tiers);
        (lane.Dash, lane.Gap, lane.Thickness) = (104f / part.Tiers - 4, 4, 5);
        return card;
    }

    public static void BuildSteps(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "Turbo", "Categories");
        var curves = screen.Panel("Curves", gap: 14).Hang(At.TopLeft, CarWidgets.SideWidth, 268, Surfaces.Margin, 88);
        // A boost of 1.10 raises each point of the second curve by a tenth over the first.
        StatisticsScreen.AddCurves(curves, 1, ExampleCurves.Power(1), ExampleCurves.Power(1.10f), 600);
        var now = ExampleCars.Lira;
        // The copy keeps all figures not named here, so those left alone, such as handling and
        // weight, show no change in the comparison.
        AddComparison(screen, now, now with { Score = 358, TopSpeed = 333, ToHundred = 4.02f, Power = 471 });
        ConfirmationStrip.New(screen, CarWidgets.StripBottom + StepHeight + 14).Show("<sprite=0> 9,300", "Twin scroll");
        var cards = screen.Strip(StepHeight).Content;
        // The chosen card is found by its name, so this text must match the entry in turbo
        // exactly, and the name and price in the confirmation above should agree with it.
        foreach (var step in turbo) AddStep(cards, step, Icons.Turbo, isChosen: step.Name == "Twin scroll").Clicked += () => { };
    }

    const float StepHeight = 128;

    public static Button AddStep(Area cards, ShownStep step, Icon icon, bool isChosen)
    {
        var card = cards.Pressable(step.Name, padding: 14, isChosen: isChosen);
        card.Area.SizeDelta = new(CarWidgets.CardWidth, StepHeight);
        card.Area.TierLight(step.Tier, 0.5f, 0.3f);
        var head = card.Area.Row();
        head.SizeDelta = new(0, 46);
        head.Icon(icon, 36, step.State == CardState.Crate || step.ComesAfterAnother ? Ink.Faint : null);
        head.Spring();
        head.TierLetter(step.Tier);
        card.Area.Text(step.Name, Letters.BodyBold).Cuts = true;
        // Steps that wait for another or cost tokens get a line of their own with a sign. If both
        // apply, the lock is drawn and not the token.
        if (step.ComesAfterAnother || step.IsForTokens)
        {
            var line = card.Area.Row(6);
            if (step.ComesAfterAnother) line.Icon(Icons.Lock, 12, Ink.Falling);
            else line.Icon(Icons.Token, 15, Ink.Soft);
            line.Text(step.Price, Letters.LabelBold, step.ComesAfterAnother ? Ink.Soft : null);
        }
        else card.Area.CardLine(step.State, step.Price, step.Level);
        return card;
    }

    /// <summary>The car's figures as they would be. They count up from what they are; green is better, red is worse.</summary>
    public static Area AddComparison(Area screen, ShownCar now, ShownCar then)
    {
        var panel = screen.Panel("Comparison", gap: 13).Hang(At.TopRight, CarWidgets.SideWidth, x: Surfaces.Margin, y: 88);
        var plates = panel.Row(10);
        plates.Plate(now.Tier, now.Score);
        plates.Icon(Icons.Next, 13, Ink.Soft);
        plates.Plate(then.Tier, then.Score);
        var figures = panel.Row();
        Fact($"{then.TopSpeed}KPH", "Top speed", then.TopSpeed - now.TopSpeed);
        // Subtracted the other way round, since a shorter time is the better one: from 4.5 to 4.0
        // seconds gives a gain of 0.5 and the colour for rising.
        Fact($"{then.ToHundred:F1}S", "0 to 100", now.ToHundred - then.ToHundred);
        Fact($"{then.Power}HP", "Power", then.Power - now.Power);
        panel.Line();
        Measure(Icons.Steering, "Handling", "NM", now.Handling, then.Handling, CarWidgets.Best.Handling);
        Measure(Icons.Brakes, "Braking", "KG", now.Braking, then.Braking, CarWidgets.Best.Braking);
        // The minus sign tells Measure that less is better. With a best of -2000, a weight of 1200
        // fills 1 - 1200 / 2000 = 0.4 of the bar and 1000 fills 0.5; the other rows simply divide
        // by their best.
        Measure(Icons.Weight, "Weight", "KG", now.Weight, then.Weight, -CarWidgets.Best.Weight);
        return panel;

        // a lighter car fills more of its bar
        void Measure(Icon icon, string what, string unit, float was, float willBe, float best) =>
            panel.Change(icon, what, $"{willBe}{unit}", best < 0 ? 1 + was / best : was / best, best < 0 ? 1 + willBe / best
                : willBe / best);

        // The gain only picks the colour and is not shown as a number: above zero Rising, below
        // zero Falling, and exactly zero the plain text colour.
        void Fact(string figure, string what, float gain)
        {
            var fact = figures.Column(4);
            (fact.Grow, fact.SizeDelta) = (1, new(10, 0));
            fact.Figure(figure, Letters.Title with { Size = 21 }).Color = gain == 0 ? Ink.Text : gain > 0 ? Ink.Rising : Ink.Falling;
            fact.Text(what, Letters.Label, Ink.Soft).Cuts = true;
        }
    }
}

/// <summary>An engine's curves, for screens that are looked at alone.</summary>
static class ExampleCurves
{
    /// <summary>
    /// Shared by all three curves, so they have equal length. Torque and Power divide by Points - 1
    /// to end exactly at 1, while Speed moves on half a second per point and ends at 19.5.
    /// </summary>
    const int Points = 40;

    public static float[] Torque(float boost) => [.. Enumerable.Range(0, Points).Select(i =>
    {
        // The curve is a parabola with its top of 460 * boost at 0.56 of the range. With a boost
        // of 1 it starts near 323; past 0.93 a second factor pulls it down faster, to about 310 at
        // the end.
        float part = i / (Points - 1f), low = part - 0.56f;
        return 460 * boost * (1 - 0.95f * low * low) * (part > 0.93f ? 1 - (part - 0.93f) * 2.5f : 1);
    })];

    /// <summary>km/h over twenty seconds.</summary>
    public static float[] Speed(float top, float haste) =>
        [.. Enumerable.Range(0, Points).Select(i => top * (1 - MathF.Exp(-i * 20f / Points / haste)))];

    public static float[] Power(float boost) => [.. Enumerable.Range(0, Points).Select(i =>
    {
        float part = i / (Points - 1f);
        // The sixth power hardly counts at low values and flattens the climb near the end. Max
        // keeps the extra drop at zero up to 0.93; at the end it takes off 0.07 * 1.6, about 11
        // percent, which leaves some 376 for a boost of 1.
        float rising = 0.12f + 1.06f * part - 0.20f * MathF.Pow(part, 6), beyondPeak = MathF.Max(0, part - 0.93f);
        return 432 * boost * rising * (1 - beyondPeak * 1.6f);
    })];
}
