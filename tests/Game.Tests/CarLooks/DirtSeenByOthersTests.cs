/*
 * Checks that the dirt on a car looks the same to other players, also to one who joins late.
 * PeerTown runs a game for each player: Do acts in one of them, Ask reads from one, and Car finds
 * the car in whichever game is calling.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Vehicles;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.CarLooks;

public sealed class DirtSeenByOthersTests : IDisposable
{
    readonly PeerTown town = new();

    public void Dispose() => town.Dispose();

    static CarManager Car => SceneLoader.FindFirst<CarManager>()!;

    /// <summary>
    /// Reads the paint material, so it tells what is drawn. Before the car has arrived it gives -1,
    /// which matches neither 0 nor 1 and keeps RunUntil waiting.
    /// </summary>
    static float ShownDirt() => Car == null ? -1 : Car.carPaintManager.MaterialOf(CarMaterial.Paint).GetFloat("_GrimeStrength");

    static void Prepare()
    {
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
    }

    [Fact]
    public void A_washed_car_stays_clean_for_late_joiners_after_a_repaint()
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.5);
        ann.Do(static () =>
        {
            RoomRunner.Spawn(CarTemplate.NameOf("coupe"), static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann");
            Car.carValuesManager.InitializeCar();
            Car.grimeAccumulation.SetGrime(1);
        });
        town.Run(0.5);
        var bob = town.Enter("bob", Prepare);
        Assert.True(town.RunUntil(() => bob.Ask(ShownDirt) == 1));

        ann.Do(static () => Car.grimeAccumulation.SetGrime(0));
        Assert.True(town.RunUntil(() => bob.Ask(ShownDirt) == 0));
        ann.Do(static () => Car.carValuesManager.SetPaint(0, Car.carValuesManager.GetPaint(0) with { color = new("#010203") }));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car.carValuesManager.GetPaint(0).color == new NetworkColor("#010203"))));
        // Leaves time after the new colour has arrived, in case the repaint brings the old dirt
        // back a little later.
        town.Run(0.3);
        Assert.Equal(0, bob.Ask(ShownDirt));
    }
}
