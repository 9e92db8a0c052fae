using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>Cars in one another, as at a pump that everybody wants.</summary>
public sealed class GhostTests
{
    [Theory]
    [InlineData(3, 3)]
    [InlineData(2, 1)] // also whoever is no ghost himself stays where he is
    public void GhostsAndOthersDoNotPushEachOther(int count, int ghosts)
    {
        TestDrive.Open(static () => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0))));
        var cars = Enumerable.Range(0, count)
            .Select(static i => TestDrive.SpawnCar("coupe", new(i * 0.6f, 0.05f, i * 0.9f), yaw: i * 20).vehicleManager).ToArray();
        foreach (var ghost in cars[..ghosts]) IntangibilityUtility.SetIntangibleNow(ghost, true);
        Run(1);
        var before = Array.ConvertAll(cars, static car => car.vehicleRigidbody.Position);
        Run(10);
        Assert.All(cars, (car, i) =>
        {
            Assert.InRange(Vector3.Distance(before[i], car.vehicleRigidbody.Position), 0, 0.02f);
            Assert.InRange(Maths.Angle(car.vehicleRigidbody.Up, Vector3.UnitY), 0, 1);
        });
    }

    static void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += TestDrive.Step) GameLoop.Step(TestDrive.Step);
    }
}
