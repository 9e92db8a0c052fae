/*
 * Lays out three areas of the garage screen: figures, curves, and a part view that takes the place
 * of the curves. Build creates them once and hands them to the component. Each display call then
 * measures the car into now and then, rebuilds the figures and feeds both graphs. ShowPart reads
 * those two fields for brakes and weight, so a display call for the same values has to come first.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage;

/// <summary>
/// Shows a car's performance: figures on the right, curves on the left. With a second set of values it shows the difference, green for better and red for
/// worse.
/// </summary>
public sealed class CarStatisticsUI : Component
{
    const float CurvesHeight = 250;

    /// <summary>
    /// The order matters: ShowChosenGraph takes index 1 for power, 2 for speed and anything else
    /// for torque.
    /// </summary>
    static readonly string[] curveNames = ["Torque", "Power", "Speed"];

    Area figures = null!, curves = null!, part = null!;
    Choice choice = null!;
    CurveGraph curveGraph = null!;
    PerformanceGraph performanceGraph = null!;
    /// <summary>
    /// The last measured stats of the car as it is and as it would be. They are equal after
    /// DisplayCarStats and differ only through DisplayCarStatsWithUpgrade.
    /// </summary>
    CarCalculationUtility.CarCalculatedStats now, then;

    /// <summary>The panel with the figures, to which screens add buttons.</summary>
    public Area? Figures { get; private set; }

    public static CarStatisticsUI Build(Area screen, bool hasCurves = true)
    {
        var figures = screen.Child("Figures").Fill();
        var curves = screen.Panel("Curves", gap: 14).Hang(At.TopLeft, CarWidgets.SideWidth, CurvesHeight, Interface.Style.Surfaces.Margin, 88);
        var choice = curves.Segments(1, curveNames);
        choice.Area.SizeDelta = new(0, 34);
        var curveGraph = curves.Child<CurveGraph>("Engine");
        var performanceGraph = curves.Child<PerformanceGraph>("Speed");
        curveGraph.Area.Grow = performanceGraph.Area.Grow = 1;
        curves.Object.SetActive(hasCurves);
        // Has the same place and size as the curves, so the two must not be active together.
        // ShowPart switches between them.
        var part = screen.Panel("Part", gap: 12).Hang(At.TopLeft, CarWidgets.SideWidth, CurvesHeight, Interface.Style.Surfaces.Margin, 88);
        part.Object.SetActive(false);
        return screen.Object.Add<CarStatisticsUI>(made =>
        {
            (made.figures, made.curves, made.part, made.choice) = (figures, curves, part, choice);
            (made.curveGraph, made.performanceGraph) = (curveGraph, performanceGraph);
            // Later choices arrive through this event; the direct call after it applies the
            // initial one. Both need the fields assigned above.
            choice.Changed += _ => made.ShowChosenGraph();
            made.ShowChosenGraph();
        });
    }

    /// <summary>
    /// Hides the part view in any case, so this also ends what ShowPart began.
    /// </summary>
    public void SetPanelActive(bool showFigures, bool showCurves)
    {
        figures.Object.SetActive(showFigures);
        curves.Object.SetActive(showCurves);
        part.Object.SetActive(false);
    }

    // ---- beside the figures: the most useful view of a part

    /// <summary>Engine parts change the curves, others a single value, and some only how the car feels.</summary>
    public void ShowPart(UpgradeDefinition upgrade, int tier, int equippedTier, CarValuesData values, CarValuesData changed)
    {
        // The methods that fill this panel add to it, so without clearing, the previous part's
        // words would stay above the new ones.
        part.Clear();
        // Compares enum values, so the declared order of UpgradePartType decides. A type placed
        // before CoolingSystem shows the curves, and a later one needs a case below or its panel
        // stays empty.
        bool isCurve = upgrade.partType < UpgradePartType.CoolingSystem; // from cooling on, parts do not change the curves
        curves.Object.SetActive(isCurve);
        part.Object.SetActive(!isCurve);
        switch (upgrade.partType)
        {
            case UpgradePartType.CoolingSystem: CarInformationPanel.Show(part, upgrade.upgradeName, upgrade.description); break;
            case UpgradePartType.Brakes: StatBarGraph.Show(part, "Braking", now.braking, then.braking); break;
            case UpgradePartType.Tires: StatBarGraph.Show(part, "Tyres", values.tires, changed.tires); break;
            // Less weight is better, hence the inverted bar. Weight and braking come from the
            // measured stats, while tyres, downforce and clutch are read straight from the car
            // values.
            case UpgradePartType.WeightReduction: StatBarGraph.Show(part, "Weight", now.weight, then.weight, isInverted: true); break;
            case UpgradePartType.Downforce: StatBarGraph.Show(part, "Downforce", values.downforceFactor, changed.downforceFactor); break;
            case UpgradePartType.Clutch: StatBarGraph.Show(part, "Clutch", values.clutch, changed.clutch); break;
            case UpgradePartType.Differential:
                ShowCarInformationForUpgrade(upgrade, tier, equippedTier,
                    CarInformationPanel.GetDifferentialScores(values.differential), CarInformationPanel.GetDifferentialScores(changed.differential));
                break;
            case UpgradePartType.Drivetrain:
                ShowCarInformationForUpgrade(upgrade, tier, equippedTier,
                    CarInformationPanel.GetDrivetrainScores(values.driveTrain), CarInformationPanel.GetDrivetrainScores(changed.driveTrain));
                break;
        }
    }

    /// <summary>
    /// Compares two pairs of scores. Going from drivetrain 2 to 1 moves drift from 65 to 95, about
    /// +46.2%, and grip from 95 to 70, about -26.3%. When the tier is the equipped one, SetStat
    /// shows both without arrows.
    /// </summary>
    void ShowCarInformationForUpgrade(UpgradeDefinition upgrade, int tier, int equippedTier, (float Drift, float Grip) was, (float Drift, float Grip) willBe)
    {
        var info = upgrade.GetTierInfo(tier);
        // A tier without info, or with an empty name, falls back to the name of the whole upgrade.
        // The description falls back on its own in the same way.
        string name = info?.store?.displayName is { Length: > 0 } given ? given : upgrade.upgradeName;
        CarInformationPanel.Show(part, name, info?.tierDescription is { Length: > 0 } about ? about : upgrade.description);
        CarInformationPanel.SetStat(part, "Drift", CarInformationPanel.Change(was.Drift, willBe.Drift), tier == equippedTier);
        CarInformationPanel.SetStat(part, "Grip", CarInformationPanel.Change(was.Grip, willBe.Grip), tier == equippedTier);
    }

    public void DisplayCarStats(CarValuesData values, CarScriptableData? model)
    {
        // With both the same, a following ShowPart finds no difference in braking or weight.
        then = now = Measure(values);
        figures.Clear();
        Figures = figures.Statistics(ShownCars.Measure(values, model, now));
        // Overwrites the axis limits that an earlier comparison may have left in the graph.
        curveGraph.SetYAxisMins(0, 0);
        curveGraph.SetYAxisMaxes(0, 0);
        curveGraph.SetCurves(now.torqueCurve, null, now.powerCurve, null);
        performanceGraph.SetCurves(now.speedOverTimeCurve, null, now.topSpeed, 0);
    }

    /// <summary>
    /// Shows the car as it is and as it would be. Its weakest and strongest variants fix the axes while the player looks through the tiers of a part.
    /// </summary>
    public void DisplayCarStatsWithUpgrade(CarValuesData values, CarValuesData changed, CarScriptableData? model,
        in CarCalculationUtility.CarCalculatedStats weakest, in CarCalculationUtility.CarCalculatedStats strongest)
    {
        (now, then) = (Measure(values), Measure(changed));
        // This also removes the panel last returned as Figures, with any buttons that screens put
        // on it. They have to add them to the new Figures after each display call.
        figures.Clear();
        Figures = figures.Comparison(ShownCars.Measure(values, model, now), ShownCars.Measure(changed, model, then));
        // Torque comes first and power second, as in SetCurves. The limits come from the two
        // variants and not from now and then, so the scale holds still between tiers.
        curveGraph.SetYAxisMins(CurveGraph.FloorOf(weakest.torqueCurve), CurveGraph.FloorOf(weakest.powerCurve));
        curveGraph.SetYAxisMaxes(CurveGraph.HighestKey(strongest.torqueCurve), CurveGraph.HighestKey(strongest.powerCurve));
        curveGraph.SetCurves(now.torqueCurve, then.torqueCurve, now.powerCurve, then.powerCurve);
        performanceGraph.SetCurves(now.speedOverTimeCurve, then.speedOverTimeCurve, now.topSpeed, then.topSpeed);
    }

    static CarCalculationUtility.CarCalculatedStats Measure(CarValuesData values) => CarCalculationUtility.CalculateAllStats(values, returnTorqueCurve: true);

    /// <summary>
    /// Only switches what is visible. The display methods feed both graphs whichever is chosen, so
    /// a switch needs no new measuring. Torque and power share one graph and differ in its mode and
    /// title.
    /// </summary>
    void ShowChosenGraph()
    {
        bool isSpeed = choice.Chosen == 2, isPower = choice.Chosen == 1;
        curveGraph.Object.SetActive(!isSpeed);
        performanceGraph.Object.SetActive(isSpeed);
        curveGraph.SetDisplayMode(isPower ? CurveGraph.GraphDisplayMode.Secondary : CurveGraph.GraphDisplayMode.Primary);
        curveGraph.SetYAxisTitle(isPower ? "POWER (HP)" : "TORQUE (NM)");
    }
}
