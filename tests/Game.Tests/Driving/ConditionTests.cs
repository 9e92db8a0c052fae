/*
 * Drives cars and checks their nitro, fuel, heat and oil, along with the messages a player gets
 * about them. Most waiting is cut short by raising a rate of use or moving a threshold, then
 * running until a message or state appears. Several tests also settle whose car may warn the
 * player and who may change it: the player's own car comes from TestDrive, while ParkAnnsCar adds
 * one that the same game simulates but nobody drives. Messages stay on the panel until hidden,
 * answered or timed out, so tests clear them before expecting the next.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Gauges;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Roadside;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>What a car uses up, wears out and picks up while it drives.</summary>
public sealed class ConditionTests : IDisposable
{
    readonly TestDrive drive = new("coupe");

    public void Dispose()
    {
        // Begins the game loop anew once a test is done, so that the next user of it does not
        // start among these cars and panels.
        GameLoop.Begin();
    }

    [Fact]
    public void Nitro_lasts_five_seconds_and_recharges_in_twenty()
    {
        var values = drive.Car.carValuesManager;
        var hands = new SceneObject("hands").Add<InputManager>();
        // Switched off, so that only the direct calls below press and release the key.
        hands.IsEnabled = false;
        var heard = new List<bool>();
        drive.Car.nitroSystem.OnNitroActiveChanged += heard.Add;
        Assert.Equal(100, values.NitroCurrent);

        hands.OnNitroDown();
        float start = drive.Time;
        // The limit of 8 s leaves room for a nitro that lasts too long; the check after it then
        // fails.
        drive.Run(8, () => new(Gas: 1), until: () => !values.NitroActive);
        Assert.Equal(5, drive.Time - start, 0.05f);
        drive.Run(2); // still held: the key must be pressed again
        Assert.False(values.NitroActive);
        // Refilling 100 in 20 s is 5 a second, which makes 10 in these two seconds.
        Assert.Equal(10, values.NitroCurrent, 0.5f);

        hands.OnNitroUp();
        // One frame between release and press, so that the game gets to see the key up.
        drive.Run(1 / 60f);
        hands.OnNitroDown();
        drive.Run(0.2f);
        Assert.True(values.NitroActive);
        // Braking ends the nitro although the key is still down.
        drive.Run(2 / 60f, () => new(Brake: 1));
        Assert.False(values.NitroActive);
        // Two starts and two ends, with nothing reported twice.
        Assert.Equal([true, false, true, false], heard);
        drive.Run(19);
        // About 10 were left, 0.2 s of use took 4 of them, and 19 s bring back 95. That makes 101,
        // so the exact 100 also shows that filling stops at the capacity.
        Assert.Equal(100, values.NitroCurrent);
    }

    [Fact]
    public void An_electric_car_has_no_nitro()
    {
        var electric = TestDrive.SpawnCar("electric", new(10, 0.1f, 0));
        drive.Run(0.1f);
        Assert.Equal((0, 0), (electric.carValuesManager.NitroCapacity, electric.carValuesManager.NitroCurrent));
    }

    /// <summary>A player who leaves the car during an event until its time is up must not keep unlimited nitro.</summary>
    [Fact]
    public void Unlimited_nitro_can_be_ended_without_authority_over_the_car()
    {
        var nitro = drive.Car.nitroSystem;
        nitro.SetUnlimitedNosForEvent(true);
        Assert.True(nitro.UnlimitedNosActive);
        drive.Car.NetworkedObject.ReleaseAuthority();
        drive.Run(0.1f);
        // Makes sure that authority is really gone; otherwise the call below would prove nothing.
        Assert.False(drive.Car.HasRuntimeStateAuthority);
        nitro.SetUnlimitedNosForEvent(false);
        Assert.False(nitro.UnlimitedNosActive);
    }

    [Fact]
    public void A_car_without_fuel_crawls_and_is_refuelled_if_there_is_no_station()
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        var (car, fuel) = (drive.Car, drive.Car.fuelSystem);
        fuel.RefuelFull();
        float full = car.carInternalState.CurrentFuel;
        Assert.Equal(car.carValuesManager.FuelTankCapacity, full);

        // Both rates are set, so the use does not depend on engine speed. 20000 litres an hour are
        // about 5.6 a second.
        fuel.baselineRedlineLitersPerHour = fuel.baselineIdleLitersPerHour = 20000; // the tank of an hour in seconds
        drive.Run(10, () => new(Gas: 1), until: () => panel.Current is { Main: "LOW FUEL" });
        // The warning has to come while there is still something to drive on, but not before the
        // tank is down to about 16%.
        Assert.InRange(car.carInternalState.CurrentFuel, 1, full * 0.16f);
        drive.Run(10, () => new(Gas: 1), until: () => panel.Current is { Main: "OUT OF FUEL" });
        // Puts the question away without answering it, so the tank stays empty.
        panel.Hide(triggerDeclineCallback: false);
        drive.Run(2, () => new(Gas: 1), until: () => panel.IsVisible); // the car has stopped, so the question comes again
        Assert.Equal("OUT OF FUEL", panel.Current?.Main);
        // The amount is kept in two places, and both have to say the same.
        Assert.Equal((0f, 0f), (car.carInternalState.CurrentFuel, car.carValuesManager.CurrentFuelLiters));
        drive.Run(0.1f);
        // An empty tank leaves a fifth of the power, multiplied by the effect of heat: with 0.9
        // from a cool engine the car has 0.18.
        Assert.Equal(0.2f * car.heatSystem.PerformanceScale, car.performanceScale, 0.01f);

        // Use is stopped before the offer is accepted. Otherwise the tank would no longer be
        // exactly full 0.1 s later.
        fuel.baselineRedlineLitersPerHour = fuel.baselineIdleLitersPerHour = 0;
        panel.OnAcceptClicked();
        drive.Run(0.1f);
        Assert.Equal(full, car.carInternalState.CurrentFuel);
        Assert.True(car.performanceScale > 0.8f);

        fuel.baselineRedlineLitersPerHour = fuel.baselineIdleLitersPerHour = 20000;
        drive.Run(20, () => new(Gas: 1), until: () => panel.Current is { Main: "OUT OF FUEL" });
        fuel.RefuelFull(); // at a pump
        drive.Run(0.1f);
        // Fuel from elsewhere has to withdraw the question, as nobody has answered it.
        Assert.Null(panel.Current);

        drive.Run(20, () => new(Gas: 1), until: () => panel.Current is { Main: "OUT OF FUEL" });
        // Without this the last check would also pass if the question had not come at all.
        Assert.NotNull(panel.Current);
        car.NetworkedObject.ReleaseAuthority(); // the driver gets out
        drive.Run(0.1f);
        Assert.Null(panel.Current);
    }

    /// <summary>A car without fuel can still creep to the pump beside it; with worn-out oil as well it cannot.</summary>
    [Theory]
    [InlineData(1, false)]
    [InlineData(0.25f, true)]
    public void A_car_without_fuel_beside_a_pump_is_offered_a_tow_only_if_it_cannot_move(float oil, bool isAsked)
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        new SceneObject("maps").Add<MapRegistry>();
        new SceneObject("map").Add<MapLayoutData>().FuelStations.Add(new SceneObject("pump").Add<TuningHologram>());
        // Takes the place of worn oil by scaling the power directly. A factor of 1 changes
        // nothing.
        drive.Car.SetPerformanceModifier("oil of the test", oil);
        drive.Car.fuelSystem.SetFuelTypeAndAmount(drive.Car.fuelSystem.GetCurrentFuelType(), 0);
        drive.Run(0.5f);
        // An empty tank alone raises no question here; the driver has to press the gas first.
        Assert.Null(panel.Current);
        drive.Run(0.5f, () => new(Gas: 1));
        Assert.Equal(isAsked, panel.Current is { Main: "OUT OF FUEL" });
    }

    /// <summary>Drivers who read that the tank is nearly empty look at the instruments next.</summary>
    [Theory]
    [InlineData("coupe", true)]
    [InlineData("electric", false)]
    public void The_gauges_turn_red_together_with_the_fuel_and_heat_warnings(string model, bool hasTank)
    {
        // The field holds a coupe, so the model under test gets a drive of its own.
        var driven = new TestDrive(model);
        var car = driven.Car;
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        var screen = Canvas.New("instruments", 1).Area;
        var (gauge, readout) = (screen.Child<Gauge>(), screen.Child<SpeedReadout>());
        var speedometer = screen.Object.Add<SpeedometerUIController>(made => (made.gauge, made.readout) = (gauge, readout));
        speedometer.SetCurrentVehicle(car.vehicleManager);
        // 14% is low enough for the warning. The electric car is set the same way, yet its gauge
        // must go on showing 1.
        car.fuelSystem.SetFuelTypeAndAmount(car.fuelSystem.GetCurrentFuelType(), 0.14f * car.carValuesManager.FuelTankCapacity);
        driven.Run(0.2f);
        Assert.Equal(hasTank ? "LOW FUEL" : null, panel.Current?.Main);
        Assert.Equal((hasTank, hasTank ? 0.14f : 1), (gauge.IsLow, MathF.Round(gauge.Fuel, 2)));

        Assert.False(gauge.IsHot);
        if (!hasTank) return;
        // The fuel message is put away so that the one about heat can be told from it.
        panel.Hide(triggerDeclineCallback: false);
        // Moves the threshold to just below the present temperature, which saves heating the
        // engine.
        car.heatSystem.overheatThreshold = car.carInternalState.Temperature - 1;
        driven.Run(0.2f);
        Assert.Equal(("ENGINE OVERHEAT", true), (panel.Current?.Main, gauge.IsHot));
    }

    [Fact]
    public void The_out_of_fuel_message_waits_until_an_invitation_is_answered()
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        // Lasts 60 s, far longer than the test runs, so it cannot close by itself and let the
        // other message in.
        panel.Show(NotificationType.NotificationYesNoTime1, "race", "", NotificationIcon.Info, duration: 60, showDeclineButton: true);
        drive.Car.fuelSystem.SetFuelTypeAndAmount(drive.Car.fuelSystem.GetCurrentFuelType(), 0);
        drive.Run(1, () => new(Gas: 1));
        Assert.Equal("race", panel.Current?.Main);
        panel.TriggerDecline();
        // No gas this time: the message held back before must appear once the panel is free.
        drive.Run(0.5f);
        Assert.Equal("OUT OF FUEL", panel.Current?.Main);
    }

    /// <summary>Parks Ann's car beside the player's own; the player's game has authority over it.</summary>
    static CarManager ParkAnnsCar()
    {
        // The owner is set while the car is being spawned, so it never counts as the player's own.
        var parked = RoomRunner.Spawn(CarTemplate.NameOf("coupe"), car =>
        {
            car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann";
            car.Transform.Position = new(8, 0.05f, 0);
        }).Get<CarManager>()!;
        parked.carValuesManager.InitializeCar();
        // A running engine is what uses fuel and makes heat while the car stands.
        parked.SetIgnitionState(true);
        return parked;
    }

    [Fact]
    public void Warnings_appear_only_for_the_car_that_the_player_drives()
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        // A million litres an hour are almost 280 a second, so the tank is soon empty. An engine
        // starts at 25 degrees, which puts the threshold of 26 just one above it.
        var parked = ParkAnnsCar();
        (parked.fuelSystem.baselineIdleLitersPerHour, parked.heatSystem.overheatThreshold) = (1e6f, 26);
        parked.engineOilSystem.SetOilCondition01(0, saveImmediately: false);
        drive.Run(20, until: () => panel.IsVisible);
        Assert.Null(panel.Current);
        // These two show that there was something to warn about, so the silence of the panel means
        // something.
        Assert.Equal(0, parked.carInternalState.CurrentFuel);
        Assert.True(parked.heatSystem.CurrentTemperature > 26);
    }

    [Fact]
    public void An_engine_warms_up_and_loses_power_when_it_overheats()
    {
        var parked = ParkAnnsCar();
        drive.Run(20);
        // Idling adds 0.36 degrees a second. Over 20 s, less about 3 s for the rate to build up,
        // that gives 25 + 6.12 = 31.12.
        Assert.Equal(25 + 0.36f * 17, parked.heatSystem.CurrentTemperature, 0.6f); // the rate itself takes three seconds
        // A cold engine is weaker: 0.85 of its power at 25 degrees and the whole of it at 80. At
        // 31 it has gained only a little.
        Assert.InRange(parked.performanceScale, 0.85f, 0.9f);

        var (car, heat) = (drive.Car, drive.Car.heatSystem);
        heat.idleHeatDegPerSec = 20;
        heat.powerHeatMultiplier = 60; // uphill, with a trailer, in a desert
        drive.Run(10, () => new(Gas: 1), until: () => heat.CurrentTemperature > 125);
        Assert.Equal(HeatSystem.TemperatureState.Overheating, heat.GetTemperatureState());
        Assert.InRange(car.performanceScale, 0.5f, 0.85f);
        // Cold, warm, the end of full power, and overheating. At 125, halfway from 110 to 140, 0.5
        // to the power of 1.5 is 0.354, so 0.5 + 0.5 × 0.646 = 0.823 remains. At 140 nothing does.
        foreach (var (temperature, scale) in new[] { (25f, 0.85f), (80, 1), (110, 1), (125, 0.5f + 0.5f * (1 - MathF.Pow(0.5f, 1.5f))), (140, 0) })
            Assert.Equal(scale, heat.ScaleAt(temperature), 0.001f);
    }

    [Fact]
    public void Oil_wears_with_the_engine_and_only_the_driver_may_change_it()
    {
        var (car, oil) = (drive.Car, drive.Car.engineOilSystem);
        // 20 steps of condition a second at the redline. A tenth of that for 4 s of idling takes
        // 8, so about 247 of 255 are left.
        oil.redlineBytesPerHour = 3600 * 20;
        drive.Run(4);
        byte worn = oil.GetOilConditionByte();
        Assert.InRange(worn, 225, 253); // idling wears a tenth as much
        car.SetIgnitionState(false);
        drive.Run(2);
        // With the ignition off there is no wear at all.
        Assert.Equal(worn, oil.GetOilConditionByte());

        oil.SetOilCondition01(0.1f, saveImmediately: false);
        // Condition is stored as a byte: 0.1 × 255 = 25.5, rounded to 26. The copy in the values
        // of the car follows at once.
        Assert.Equal((26, 26), (car.carInternalState.OilCondition, car.carValuesManager.OilConditionByte));
        Assert.Equal(0.55f, oil.EvaluatePerformance(25), 0.03f);
        // The request asks for 255 but has to be ignored, whereas the direct call above went
        // through.
        oil.RPC_RequestSetOilCondition(255, false); // nobody sits at the wheel
        Assert.Equal(26, oil.GetOilConditionByte());
        oil.ChangeOilFull();
        Assert.Equal(1, oil.OilQuality01);
    }

    /// <summary>With a full tank nothing else explains why the car stops on a hill.</summary>
    [Fact]
    public void The_oil_warning_repeats_as_the_oil_gets_worse_until_it_is_changed()
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        var oil = drive.Car.engineOilSystem;
        // The message comes on the way from 0.4 to 0.28, again by 0.1 and again at 0, but not for
        // a small loss such as 0.28 to 0.25 or for staying at 0. Fresh oil starts the series anew,
        // so 0.2 is told again. The order of the entries matters, because each builds on the one
        // before.
        foreach (var (quality, isTold) in new[] { (0.4f, false), (0.28f, true), (0.25f, false), (0.1f, true), (0, true), (0, false), (1, false), (0.2f, true) })
        {
            oil.SetOilCondition01(quality, saveImmediately: false);
            drive.Run(0.1f);
            Assert.Equal(isTold ? "NEEDS OIL" : null, panel.Current?.Main);
            // Hidden by hand so that the next entry starts with an empty panel. At 0 the message
            // is left alone instead, to see it time out within 6 s.
            if (quality > 0) panel.Hide(triggerDeclineCallback: false);
            else drive.Run(6); // the message closes by itself
        }
        oil.ChangeOilFull();
        drive.Run(0.1f);
        Assert.Null(panel.Current);
    }
}
