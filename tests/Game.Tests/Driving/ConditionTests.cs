using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Vehicles;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>What a car uses up, suffers and picks up on its way.</summary>
public sealed class ConditionTests : IDisposable
{
    readonly TestDrive drive = new("coupe");

    public void Dispose()
    {
        GameLoop.Begin();
        GameStart.ResetStatics();
    }

    [Fact]
    public void NitroPushesForFiveSecondsAndComesBackInTwenty()
    {
        var values = drive.Car.carValuesManager!;
        var hands = new SceneObject("hands").Add<InputManager>();
        hands.IsEnabled = false;
        var heard = new List<bool>();
        drive.Car.nitroSystem!.OnNitroActiveChanged += heard.Add;
        Assert.Equal(100, values.NitroCurrent);

        hands.OnNitroDown();
        float start = drive.Time;
        drive.Run(8, () => new(Gas: 1), until: () => !values.NitroActive);
        Assert.Equal(5, drive.Time - start, 0.05f);
        drive.Run(2); // still held: it must be pressed anew
        Assert.False(values.NitroActive);
        Assert.Equal(10, values.NitroCurrent, 0.5f);

        hands.OnNitroUp();
        drive.Run(1 / 60f);
        hands.OnNitroDown();
        drive.Run(0.2f);
        Assert.True(values.NitroActive);
        drive.Run(2 / 60f, () => new(Brake: 1));
        Assert.False(values.NitroActive);
        Assert.Equal([true, false, true, false], heard);
        drive.Run(19);
        Assert.Equal(100, values.NitroCurrent);
    }

    [Fact]
    public void ADryCarLimpsAndIsFilledUpWhereThereIsNoStation()
    {
        var panel = new SceneObject("notices").Add<NotificationPanel>();
        var (car, fuel) = (drive.Car, drive.Car.fuelSystem!);
        fuel.RefuelFull();
        float full = car.carInternalState!.CurrentFuel;
        Assert.Equal(car.carValuesManager!.FuelTankCapacity, full);

        fuel.baselineRedlineLitersPerHour = fuel.baselineIdleLitersPerHour = 20000; // the tank of an hour in seconds
        drive.Run(10, () => new(Gas: 1), until: () => panel.Current is { Main: "LOW FUEL" });
        Assert.InRange(car.carInternalState.CurrentFuel, 1, full * 0.16f);
        drive.Run(10, () => new(Gas: 1), until: () => panel.Current is { Main: "OUT OF FUEL" });
        Assert.Equal((0f, 0f), (car.carInternalState.CurrentFuel, car.carValuesManager.CurrentFuelLiters));
        drive.Run(0.1f);
        Assert.Equal(0.2f * car.heatSystem!.PerformanceScale, car.performanceScale, 0.01f);

        fuel.baselineRedlineLitersPerHour = fuel.baselineIdleLitersPerHour = 0;
        panel.Accept();
        drive.Run(0.1f);
        Assert.Equal(full, car.carInternalState.CurrentFuel);
        Assert.True(car.performanceScale > 0.8f);
    }

    [Fact]
    public void AnEngineWarmsUpAndAHotOneLosesPower()
    {
        var parked = RoomRunner.Spawn(CarTemplate.NameOf("coupe"), car =>
        {
            car.Get<VehicleManager>()!.OwnerUserId = "ann";
            car.Transform.Position = new(8, 0.05f, 0);
        }).Get<CarManager>()!;
        parked.carValuesManager!.InitializeCar();
        parked.SetIgnitionState(true);
        drive.Run(20);
        Assert.Equal(25 + 0.36f * 17, parked.heatSystem!.CurrentTemperature, 0.6f); // the rate itself takes three seconds
        Assert.InRange(parked.performanceScale, 0.85f, 0.9f);

        var (car, heat) = (drive.Car, drive.Car.heatSystem!);
        heat.idleHeatDegPerSec = 20;
        heat.powerHeatMultiplier = 60; // uphill, with a trailer, in a desert
        drive.Run(10, () => new(Gas: 1), until: () => heat.CurrentTemperature > 125);
        Assert.Equal(HeatSystem.TemperatureState.Overheating, heat.GetTemperatureState());
        Assert.InRange(car.performanceScale, 0.5f, 0.85f);
        foreach (var (temperature, scale) in new[] { (25f, 0.85f), (80, 1), (110, 1), (125, 0.5f + 0.5f * (1 - MathF.Pow(0.5f, 1.5f))), (140, 0) })
            Assert.Equal(scale, heat.ScaleAt(temperature), 0.001f);
    }

    [Fact]
    public void OilWearsWithTheEngineAndOnlyTheDriverMayChangeIt()
    {
        var (car, oil) = (drive.Car, drive.Car.engineOilSystem!);
        oil.redlineBytesPerHour = 3600 * 20;
        drive.Run(4);
        byte worn = oil.GetOilConditionByte();
        Assert.InRange(worn, 225, 253); // idling wears a tenth as much
        car.SetIgnitionState(false);
        drive.Run(2);
        Assert.Equal(worn, oil.GetOilConditionByte());

        oil.SetOilCondition01(0.1f, saveImmediately: false);
        Assert.Equal((26, 26), (car.carInternalState!.OilCondition, car.carValuesManager!.OilConditionByte));
        Assert.Equal(0.55f, oil.EvaluatePerformance(25), 0.03f);
        oil.RPC_RequestSetOilCondition(255, false); // nobody sits at the wheel
        Assert.Equal(26, oil.GetOilConditionByte());
        oil.ChangeOilFull();
        Assert.Equal(1, oil.OilQuality01);
    }
}

/// <summary>Dirt, marks, flights, bumps and what else happens between wheels and ground.</summary>
public sealed class GroundTests : IDisposable
{
    public void Dispose()
    {
        GameLoop.Begin();
        GameStart.ResetStatics();
    }

    static void LayGround(string tag, Vector3 size, Vector3 centre) =>
        new SceneObject(tag) { Tag = tag }.Add<BoxCollider>(box => (box.Size, box.Centre) = (size, centre));

    [Fact]
    public void GrassMakesTheCarDirtyAndAWashCleansIt()
    {
        var drive = new TestDrive("coupe", layGround: () => LayGround(GroundTags.Grass, new(4000, 10, 4000), new(0, -5, 0)));
        var grime = drive.Car.grimeAccumulation!;
        drive.Body.Velocity = new(0, 0, 55);
        drive.Run(5, () =>
        {
            drive.Body.Velocity = drive.Body.Velocity with { Z = 55 };
            return new(Gas: 1);
        });
        Assert.InRange(grime.GetCurrentGrimeAmountForSave(), 11, 14); // 2.55 steps a second
        grime.CleanNow();
        Assert.Equal(0, drive.Car.carValuesManager!.GrimeAmountByte);
    }

    [Fact]
    public void MarksRunOnOverAKerbAndAShiftOfTheOrigin()
    {
        var marks = new SceneObject[1];
        var drive = new TestDrive("coupe", layGround: () =>
        {
            LayGround(GroundTags.Asphalt, new(4000, 10, 4000), new(0, -5, 0));
            LayGround(GroundTags.Asphalt, new(20, 0.05f, 1), new(0, 0.025f, 12));
            marks[0] = new SceneObject("marks");
            marks[0].Add<SkidmarkManager>();
        });
        var manager = marks[0].Get<SkidmarkManager>()!;
        var looks = marks[0].Get<Kestrava.Engine.Drawing.MeshRenderer>()!;
        drive.Body.Velocity = new(0, 0, 20);
        drive.Run(0.25f, () => new(Handbrake: true));
        int strips = StripsIn(looks.Mesh!, manager.ActiveMarkCount);
        drive.Run(0.25f, () => new(Handbrake: true));
        int before = manager.ActiveMarkCount;
        Assert.InRange(before, 40, 200);
        var first = looks.Mesh!.Vertices[40].Position;

        var shift = new Vector3(0, 0, 250);
        PhysicsWorld.Shift(shift, () =>
        {
            foreach (var listener in new Kestrava.Game.World.IWorldShiftListener[] { manager, drive.Car.vehicleManager! }) listener.OnWorldShifted(shift);
        });
        Assert.Equal(first - shift, looks.Mesh.Vertices[40].Position);
        drive.Run(0.5f, () => new(Handbrake: true));
        Assert.True(manager.ActiveMarkCount > before + 10);
        Assert.Equal(strips, StripsIn(looks.Mesh, manager.ActiveMarkCount)); // never broken
    }

    /// <summary>Every strip begins with a section that has no quad.</summary>
    static int StripsIn(Kestrava.Engine.Drawing.Mesh mesh, int marks) =>
        Enumerable.Range(0, marks).Count(mark => mesh.Indices.AsSpan(mark * 6, 6).IndexOfAnyExcept(0u) < 0);

    [Fact]
    public void AJumpIsMeasuredAndTheLandingIsFelt()
    {
        var drive = new TestDrive("coupe");
        float bump = 0, flight = 0;
        drive.Car.wheelBumpDetector!.OnWheelBump += intensity => bump = MathF.Max(bump, intensity);
        drive.Car.jumpDetector!.OnJumpEnded += metres => flight = metres;
        drive.Body.Velocity = new(0, 5, 20);
        drive.Run(2.5f);
        Assert.InRange(flight, 14, 24);
        Assert.True(bump > 0.3f, $"felt {bump}");
        Assert.Equal((0, 25, 525), (drive.Car.jumpDetector.GetJumpCashPreview(4.9f), drive.Car.jumpDetector.GetJumpCashPreview(12.3f), drive.Car.jumpDetector.GetJumpCashPreview(300)));
        Assert.Equal((0, 4, 1875), (drive.Car.driftDetector!.GetComboCashPreview(24), drive.Car.driftDetector.GetComboCashPreview(25), drive.Car.driftDetector.GetComboCashPreview(20000)));
    }

    [Fact]
    public void ACarOnItsRoofIsSetDownBesideTheWall()
    {
        var drive = new TestDrive("coupe", layGround: () =>
        {
            LayGround(GroundTags.Asphalt, new(400, 10, 400), new(0, -5, 0));
            LayGround(GroundTags.Asphalt, new(1, 4, 60), new(-3.6f, 2, 0));
        });
        var upsideDown = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.PI);
        drive.Body.Teleport(new(-1.6f, 1.5f, 0), upsideDown);
        drive.Run(2.9f);
        Assert.True(drive.Body.Up.Y < -0.8f); // not yet
        drive.Run(3);
        Assert.True(drive.Body.Up.Y > 0.99f);
        Assert.Equal(4, drive.Last.WheelsDown);
        Assert.InRange(drive.Body.Position.X, -1, 6); // away from the wall, not in it
        Assert.InRange(drive.Body.Position.Z, -6, 6);
        Assert.False(drive.Body.IsKinematic);
    }
}
