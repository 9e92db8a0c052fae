using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage;

/// <summary>
/// What a car can do: its figures on the right, its curves on the left. Beside another set of values it shows the difference, green for better
/// and red for worse.
/// </summary>
public sealed class CarStatisticsUI : Component
{
    const int Points = 48;
    const float CurvesHeight = 250, RunSeconds = 20;

    static readonly string[] curveNames = ["Torque", "Power", "Speed"];

    Area figures = null!, curves = null!, part = null!;
    Choice choice = null!;
    Chart chart = null!;
    CarCalculationUtility.CarCalculatedStats now, then;
    float maxRpm;
    bool isCompared;

    /// <summary>The figures, for buttons that stand below them.</summary>
    public Area? Figures { get; private set; }

    public static CarStatisticsUI Build(Area screen, bool hasCurves = true)
    {
        var figures = screen.Child("Figures").Fill();
        var curves = screen.Panel("Curves", gap: 14).Hang(At.TopLeft, CarWidgets.SideWidth, CurvesHeight, Interface.Style.Surfaces.Margin, 88);
        var choice = curves.Segments(1, curveNames);
        choice.Area.SizeDelta = new(0, 34);
        var chart = curves.Child<Chart>("Chart");
        chart.Area.Grow = 1;
        curves.Object.SetActive(hasCurves);
        var part = screen.Panel("Part", gap: 12).Hang(At.TopLeft, CarWidgets.SideWidth, CurvesHeight, Interface.Style.Surfaces.Margin, 88);
        part.Object.SetActive(false);
        return screen.Object.Add<CarStatisticsUI>(made =>
        {
            (made.figures, made.curves, made.part, made.choice, made.chart) = (figures, curves, part, choice, chart);
            choice.Changed += _ => made.Draw();
        });
    }

    public void SetPanelActive(bool showFigures, bool showCurves)
    {
        figures.Object.SetActive(showFigures);
        curves.Object.SetActive(showCurves);
        part.Object.SetActive(false);
    }

    // ---- beside the figures: what tells most about a part

    /// <summary>Engine parts change the curves, others a single value, and some only how the car feels.</summary>
    public void ShowPart(UpgradeDefinition upgrade, int tier, int equippedTier, CarValuesData values, CarValuesData changed)
    {
        part.Clear();
        bool isCurve = upgrade.partType <= UpgradePartType.CoolingSystem;
        curves.Object.SetActive(isCurve);
        part.Object.SetActive(!isCurve);
        switch (upgrade.partType)
        {
            case UpgradePartType.Brakes: StatBarGraph.Show(part, "Braking", now.braking, then.braking); break;
            case UpgradePartType.Tires: StatBarGraph.Show(part, "Tires", values.tires, changed.tires); break;
            case UpgradePartType.WeightReduction: StatBarGraph.Show(part, "Weight", now.weight, then.weight, isInverted: true); break;
            case UpgradePartType.Downforce: StatBarGraph.Show(part, "Downforce", values.downforceFactor, changed.downforceFactor); break;
            case UpgradePartType.Clutch: StatBarGraph.Show(part, "Clutch", values.clutch, changed.clutch); break;
            case UpgradePartType.Differential:
                ShowCharacter(upgrade, tier, equippedTier, CarInformationPanel.GetDifferentialScores(values.differential), CarInformationPanel.GetDifferentialScores(changed.differential));
                break;
            case UpgradePartType.Drivetrain:
                ShowCharacter(upgrade, tier, equippedTier, CarInformationPanel.GetDrivetrainScores(values.driveTrain), CarInformationPanel.GetDrivetrainScores(changed.driveTrain));
                break;
        }
    }

    void ShowCharacter(UpgradeDefinition upgrade, int tier, int equippedTier, (float Drift, float Grip) was, (float Drift, float Grip) willBe)
    {
        var info = upgrade.GetTierInfo(tier);
        string name = info?.store?.displayName is { Length: > 0 } given ? given : upgrade.upgradeName;
        CarInformationPanel.Show(part, name, info?.tierDescription is { Length: > 0 } about ? about : upgrade.description);
        CarInformationPanel.SetStat(part, "Drift", CarInformationPanel.Change(was.Drift, willBe.Drift), tier == equippedTier);
        CarInformationPanel.SetStat(part, "Grip", CarInformationPanel.Change(was.Grip, willBe.Grip), tier == equippedTier);
    }

    public void DisplayCarStats(CarValuesData values, CarScriptableData? model)
    {
        isCompared = false;
        Measure(values, values);
        figures.Clear();
        Figures = figures.Statistics(ShownCars.Measure(values, model, now));
        Draw();
    }

    /// <summary>The car as it is, and as it would be.</summary>
    public void DisplayComparison(CarValuesData values, CarValuesData changed, CarScriptableData? model)
    {
        isCompared = true;
        Measure(values, changed);
        figures.Clear();
        Figures = figures.Comparison(ShownCars.Measure(values, model, now), ShownCars.Measure(changed, model, then));
        Draw();
    }

    void Measure(CarValuesData values, CarValuesData changed)
    {
        now = CarCalculationUtility.CalculateAllStats(values, returnTorqueCurve: true);
        then = isCompared ? CarCalculationUtility.CalculateAllStats(changed, returnTorqueCurve: true) : now;
        maxRpm = CarCalculationUtility.GetMaxRpm(values);
    }

    void Draw()
    {
        var (was, willBe, end) = choice.Chosen switch
        {
            0 => (now.torqueCurve, then.torqueCurve, maxRpm),
            1 => (now.powerCurve, then.powerCurve, maxRpm),
            _ => (now.speedOverTimeCurve, then.speedOverTimeCurve, RunSeconds),
        };
        chart.Now = Sample(was, end);
        chart.Then = isCompared ? Sample(willBe, end) : [];
        chart.Title = choice.Chosen switch { 0 => "TORQUE (NM)", 1 => "POWER (HP)", _ => "SPEED (KPH)" };
        (chart.Low, chart.High) = choice.Chosen == 2 ? ("0", $"{RunSeconds:0} S") : ("0", $"{maxRpm:0} RPM");
        chart.Highest = RoundUp(MathF.Max(chart.Now.Max(), chart.Then.DefaultIfEmpty().Max()));
    }

    static float[] Sample(Curve? curve, float end) =>
        curve is null ? new float[Points] : [.. Enumerable.Range(0, Points).Select(i => MathF.Max(0, curve.Evaluate(end * i / (Points - 1))))];

    /// <summary>A scale whose four rows are round numbers.</summary>
    static float RoundUp(float highest) => MathF.Max(MathF.Ceiling(highest * 1.05f / 100) * 100, 100);
}
