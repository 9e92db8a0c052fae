/*
 * Builds a car for tests, records the events it raises and gives access to its live and saved
 * values. Prepare comes first, because it registers the model and the "car" template that
 * SpawnOwned needs. The template is Build, which attaches the listeners, so a copy that appears in
 * another player's world is heard too. The recorded events and the refund count are static and
 * start afresh with Prepare.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>An invisible car, of a model called "testcar".</summary>
static class CarParts
{
    /// <summary>
    /// Starts with the carId of the model below. SpawnOwned gives this key to the car and Saved
    /// looks up the same one, so both mean the same save.
    /// </summary>
    public const string Key = "testcar~0123456789ab";

    public static readonly List<string> Heard = []; // events of the car, in their order
    public static int Refunds;

    /// <summary>
    /// The room tests expect the weight of 1300 and the four gears to reach other players, so a
    /// change here must be made there too.
    /// </summary>
    static readonly CarScriptableData model = new()
    {
        carId = "testcar", carName = "Test Car", weight = 1300, driveTrain = 2, clutch = 3,
        iceSystem = new() { gearRatios = [3.2f, 2.1f, 1.4f, 1], peakTorqueNm = 350, peakTorqueRpm = 4000, peakPowerHp = 300, peakPowerRpm = 6500 },
    };

    /// <summary>Sets up what a game needs before a car can stand in its rooms.</summary>
    public static void Prepare(string dataFolder)
    {
        Storage.DataFolder = dataFolder;
        GameState.IsInMenu = false;
        var models = new CarRegistry();
        models.cars.Add(model);
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        RoomRunner.AddTemplate("car", Build);
        Heard.Clear();
        Refunds = 0;
    }

    /// <summary>
    /// The listeners are attached before the car is spawned and initialised, so the events of its
    /// first load are recorded as well.
    /// </summary>
    public static SceneObject Build()
    {
        var car = CarTemplate.Build(model, CarChassis.Of(model), isSeen: false);
        ListenTo(car.Get<CarValuesManager>()!);
        return car;
    }

    static void ListenTo(CarValuesManager values)
    {
        values.OnValuesChanged += _ => Heard.Add("Values");
        values.OnAerodynamicsChanged += _ => Heard.Add("Aerodynamics");
        values.OnEngineChanged += _ => Heard.Add("Engine");
        values.OnTransmissionChanged += _ => Heard.Add("Transmission");
        values.OnRimChanged += _ => Heard.Add("Rim");
        values.OnTireChanged += _ => Heard.Add("Tire");
        values.OnPaintChanged += _ => Heard.Add("Paint");
        values.OnBodyKitChanged += _ => Heard.Add("BodyKit");
        values.OnBrakeChanged += _ => Heard.Add("Brake");
        values.OnChassisChanged += _ => Heard.Add("Chassis");
        values.OnPowertrainChanged += _ => Heard.Add("Powertrain");
        values.OnDrivetrainChanged += _ => Heard.Add("Drivetrain");
        values.OnSuspensionChanged += _ => Heard.Add("Suspension");
        values.OnSpoilerChanged += _ => Heard.Add("Spoiler");
        values.OnLicensePlateChanged += _ => Heard.Add("LicensePlate");
        values.OnPartsChanged += _ => Heard.Add("Parts");
        values.OnLightsChanged += _ => Heard.Add("Lights");
        values.OnMaintenanceChanged += _ => Heard.Add("Maintenance");
    }

    /// <summary>
    /// Tests compare this text exactly, so the order matters. Of the events that ListenTo records,
    /// Maintenance is the one that a full load does not raise.
    /// </summary>
    public const string Everything = "Values Aerodynamics Engine Transmission Rim Tire Paint BodyKit Brake Chassis Powertrain Drivetrain "
        + "Suspension Spoiler LicensePlate Parts Lights";

    /// <summary>The events since the last call.</summary>
    public static string WhatWasHeard()
    {
        // Reading also empties the list, so tests can call this just to discard what happened
        // earlier.
        string heard = string.Join(' ', Heard);
        Heard.Clear();
        return heard;
    }

    /// <summary>
    /// Null until a car is in this world, despite the exclamation mark, so tests that wait for a
    /// car compare it with null.
    /// </summary>
    public static CarValuesManager Values => SceneLoader.FindFirst<CarValuesManager>()!;

    /// <summary>Puts the local player's car into the room and loads it from its save file.</summary>
    public static void SpawnOwned(string userId)
    {
        // The owner is set while the car is being spawned, and the key before InitializeCar, which
        // needs it to find the save.
        RoomRunner.Spawn("car", car => car.Get<VehicleManager>()!.VehicleOwnerUserId = userId);
        Values.ownedCarKey = Key;
        Values.InitializeCar();
    }

    /// <summary>
    /// Comes from the save and not from the live car, so a test can tell a stored value from one
    /// that was just set. It is null in a world that has not saved the car.
    /// </summary>
    public static CarValuesData? Saved => CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(Key))?.carValues;
}
