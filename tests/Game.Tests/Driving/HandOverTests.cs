/*
 * Hands a networked car from one player to another and checks that its condition survives and goes
 * on changing under the new driver. PeerTown runs two separate worlds, Ann's and Bob's; Do and Ask
 * execute code inside one of them, and Run lets time pass for both. Ann spawns the car and uses it
 * up for five seconds, then releases authority, and Bob requests it. ConditionAt takes snapshots
 * before, during and after, which are compared with the known rates of use.
 */
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Driving;

/// <summary>Bob takes over Ann's car, with the same fuel, heat, oil, dirt and nitro.</summary>
public sealed class HandOverTests : IDisposable
{
    readonly record struct Condition(float Fuel, float Heat, int Oil, int Grime, float Nitro);

    readonly PeerTown town = new(RoadQuality.Everyday);

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Looked up anew at each access, so inside Do or Ask it is the copy of the car that belongs to
    /// that peer.
    /// </summary>
    static CarManager Car => SceneLoader.FindFirst<CarManager>()!;

    static void Prepare()
    {
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models, areSeen: false);
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
    }

    /// <summary>0.3 litres and 5 steps of oil a second at idle.</summary>
    static void BurnFast()
    {
        var (fuel, oil) = (Car.fuelSystem, Car.engineOilSystem);
        // Idle and redline rates are equal, so engine speed does not matter. The sum is 1080
        // litres an hour, / 3 / 0.05 = 7200, and dividing by the car's own consumption factor
        // cancels the differences between models.
        fuel.baselineIdleLitersPerHour = fuel.baselineRedlineLitersPerHour = 0.3f * 3600 / 3 / 0.05f / Car.carValuesManager.FuelConsumptionFactor;
        (oil.redlineBytesPerHour, oil.idleToRedlineRatio) = (5 * 3600, 1);
    }

    static (float, float, int, int, float) Read() =>
        (Car.carValuesManager.CurrentFuelLiters, Car.heatSystem.CurrentTemperature, Car.engineOilSystem.GetOilConditionByte(),
            Car.carValuesManager.GrimeAmountByte, Car.carValuesManager.NitroCurrent);

    static Condition ConditionAt(PeerWorld world)
    {
        var (fuel, heat, oil, grime, nitro) = world.Ask(Read);
        return new(fuel, heat, oil, grime, nitro);
    }

    [Fact]
    public void Fuel_heat_oil_dirt_and_nitro_carry_over_to_the_new_driver()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(static () =>
        {
            RoomRunner.Spawn(CarTemplate.NameOf("coupe"), static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann");
            Car.carValuesManager.InitializeCar();
            Car.SetIgnitionState(true);
        });
        // Bob's copy arrives over the network, so it must exist and be initialised before it can
        // be set up or read.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car != null && Car.carValuesManager.IsReadyForConsumers)));
        town.Run(0.5);
        ann.Do(static () =>
        {
            Car.fuelSystem.RefuelFull();
            Car.grimeAccumulation.SetGrime(0.5f);
            Car.carValuesManager.NitroCurrent = 40;
        });
        // Both peers need the fast rates: they are set on the local copy, and Bob's takes over the
        // consumption later.
        ann.Do(BurnFast);
        bob.Do(BurnFast);
        var start = ConditionAt(ann);
        town.Run(5);
        var left = ConditionAt(ann);
        // Five seconds use 5 × 0.3 = 1.5 litres and 5 × 5 = 25 steps of oil.
        Assert.Equal(start.Fuel - 1.5f, left.Fuel, 0.05f);
        Assert.Equal(start.Oil - 25, left.Oil, 1f);

        ann.Do(static () => Car.NetworkedObject.ReleaseAuthority());
        town.Run(0.3);
        bob.Do(static () =>
        {
            Car.vehicleManager.SuppressEmptyParkRelease(); // nobody sits in it
            Car.NetworkedObject.RequestAuthority();
        });
        // Authority is granted with a delay. Bob's values count as his own only once he can write
        // the state.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car.carInternalState.CanWriteState)));
        var taken = ConditionAt(bob);
        Assert.Equal(left.Fuel, taken.Fuel, 0.15f); // replicated values are this coarse
        Assert.Equal(left.Heat, taken.Heat, 0.6f);
        Assert.Equal(left.Oil, taken.Oil, 4f);
        Assert.Equal(left.Grime, taken.Grime);
        Assert.Equal(left.Nitro, taken.Nitro, 4f);

        town.Run(5);
        var end = ConditionAt(bob);
        Assert.Equal(taken.Fuel - 1.5f, end.Fuel, 0.1f);
        Assert.Equal(taken.Oil - 25, end.Oil, 2f);
        town.Run(1.2);
        // A copy stuck at the moment of the handover would be about 6.2 × 0.3 = 1.9 litres off by
        // now, far beyond the tolerance.
        Assert.Equal(ConditionAt(bob).Fuel, ConditionAt(ann).Fuel, 0.2f); // Ann only receives the state now
    }
}
