/*
 * Reads the car's state once a frame and passes it to whichever digits and gauges are assigned;
 * those left null are skipped. Needles are set in each frame, digits only when their content
 * changes. The signal lamps are not polled: events of CarLightManager switch them while the
 * component is enabled.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;

namespace Kestrava.Game.CarLooks.Dashboard;

/// <summary>Feeds the dials behind the steering wheel from the car's telemetry, so that a passenger reads the same as the driver.</summary>
public sealed class CarDashboardUpdater : Component
{
    [Needed] public CarManager carManager = null!;
    public DashDigits? speedText, gearText, rpmText;
    public SceneObject? dashboardLeftSignalLight, dashboardRightSignalLight;
    public CarGauge? speedGauge, rpmGauge, powerGauge; // an electric car shows its power instead of the rpm

    CarInternalState? carInternalState;
    /// <summary>
    /// No real reading equals these start values, so the first frame writes the digits.
    /// </summary>
    int _lastDisplaySpeed = int.MinValue, _lastDisplayRpm = int.MinValue;
    string? _lastGear;

    protected override void Started() => carInternalState = carManager.carInternalState;

    protected override void Enabled()
    {
        // The events are static: without the removal in Disabled, they would keep this component
        // referenced and go on switching its lamps.
        CarLightManager.OnLeftSignalChanged += ShowLeft;
        CarLightManager.OnRightSignalChanged += ShowRight;
        CarLightManager.OnHazardLightChanged += ShowBoth;
        ShowBoth(false);
    }

    protected override void Disabled()
    {
        CarLightManager.OnLeftSignalChanged -= ShowLeft;
        CarLightManager.OnRightSignalChanged -= ShowRight;
        CarLightManager.OnHazardLightChanged -= ShowBoth;
    }

    void ShowLeft(bool isLit) => Light(dashboardLeftSignalLight, isLit);
    void ShowRight(bool isLit) => Light(dashboardRightSignalLight, isLit);

    void ShowBoth(bool isLit)
    {
        ShowLeft(isLit);
        ShowRight(isLit);
    }

    static void Light(SceneObject? lamp, bool isLit)
    {
        if (lamp != null) lamp.SetActive(isLit);
    }

    protected override void Frame()
    {
        // Until the state has spawned, the dials show speed 0, rpm 0 and no gear.
        bool isKnown = carInternalState != null && carInternalState.HasSpawned;
        int speed = UnitSettingsUtility.GetDisplayedRoundedSpeed(isKnown ? carInternalState!.Speed : 0);
        float rpm = isKnown ? carInternalState!.RPM : 0;
        string gear = isKnown ? carInternalState!.CurrentGear : "";
        // Write lays out the whole mesh again, so an unchanged number is not written twice.
        if (speedText != null && speed != _lastDisplaySpeed) speedText.Write(_lastDisplaySpeed = speed);
        if (rpmText != null && Maths.RoundToInt(rpm) is var shown && shown != _lastDisplayRpm) rpmText.Write(_lastDisplayRpm = shown);
        if (gearText != null && gear != _lastGear) gearText.Write(_lastGear = gear);
        if (speedGauge != null) speedGauge.SetValue(speed);
        if (rpmGauge != null) rpmGauge.SetValue(rpm);
        // The power dial counts in per cent: an input of 0.5 puts the needle at 50.
        if (powerGauge != null) powerGauge.SetValue(carManager.gasInput * 100);
    }
}
