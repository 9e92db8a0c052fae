/*
 * Turns the models of the registry into templates from which cars are built on demand. Register
 * works out a chassis once for each model, and the functions it hands to RoomRunner and Assets
 * pass that chassis to Build. Build creates the root object and its CarManager, the hub, and then
 * runs the Add methods one after another. They share the hub: one step stores a component there
 * and a later step hands it to another component, so their order matters. Body, colliders and most
 * components sit on the root, while the wheels, the telemetry and the local and remote scripts get
 * objects of their own.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Driving.Dents;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Recovery;
using Kestrava.Game.Driving.Steering;
using Kestrava.Game.Driving.Suspension;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Liveries;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Sounds;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World.Spawning;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Builds a car that drives: body, wheels, values, engine, gearbox and everything that listens to them. Its origin lies on the ground, midway between
/// the axles.
/// </summary>
public static class CarTemplate
{
    // ---- the body, with each car's own figures from its model
    static readonly Vector3 Inertia = new(1.45f, 1.6f, 0.42f); // m², times the mass: about pitch, yaw and roll
    const float LowestMassCentre = 0.42f, HighestMassCentre = 0.56f; // m; with the value from its model, a pickup would tip over
    const float BodyFriction = 0.35f;
    const float HandbrakeTorque = 4900; // N·m, enough to lock a wheel
    const float CommonLoad = 560; // kg·m, weight times wheel radius, up to which the standard brakes are strong enough
    const float FullPowerHeat = 2; // constant full throttle overheats the engine after about a minute
    const float DownshiftHysteresis = 1000; // rpm; with less, a slow clutch would keep shifting back and forth

    /// <summary>
    /// OwnedCarSpawnService spawns by this name, so templates and spawns must both get it from
    /// here. The prefix also keeps it apart from the bare car id under which Assets holds its
    /// template.
    /// </summary>
    public static string NameOf(string carId) => $"car/{carId}";

    /// <summary>Registers a template for every model on this peer. Without a picture, the looks can be left out.</summary>
    public static void Register(CarRegistry registry, bool areSeen = true)
    {
        // Comes before the loop, which asks CarContent about each car.
        CarContent.RegisterContent();
        foreach (var model in registry.Cars)
        {
            if (model is null) continue;
            // Worked out once and shared by all cars of this model, so a build must not change its
            // arrays. The model also receives the wheel anchors that follow from it.
            var chassis = CarChassis.Of(model);
            (model.spawnInfoBaked, model.bakedRigidbodyMass, model.bakedWheelAnchors) = (true, model.weight, chassis.HangWheels(model));
            // The functions capture the model and chassis of their own turn of the loop, so each
            // template keeps building its own car. Read is passed along only if the looks are
            // wanted and the car has a baked body.
            RoomRunner.AddTemplate(NameOf(model.carId), () => Build(model, chassis, areSeen), areSeen && CarContent.HasCar(model.carId) ? Read : null);
            // This second template has the bare car id as its name and leaves isSeen at its
            // default. PreloadOwnedCarAsync looks for that name before it prepares the looks.
            if (areSeen) Assets.RegisterTemplate(model.carId, () => Build(model, chassis), Read);

            void Read() => DrivenCar.Prepare(model.carId);
        }
    }

    public static SceneObject Build(CarScriptableData model, CarChassis chassis, bool isSeen = true)
    {
        var car = new SceneObject(model.carId) { Layer = Layers.Car };
        car.Add<NetworkedObject>();
        var body = car.Add<Rigidbody>();
        var vehicle = car.Add<VehicleManager>();
        var hub = car.Add<CarManager>();
        var values = car.Add<CarValuesManager>();
        hub.motionSync = car.Add<MotionSync>(motion => motion.body = body);
        (vehicle.carManager, vehicle.vehicleRigidbody) = (hub, body);
        (hub.vehicleManager, hub.carRigidbody, hub.carValuesManager) = (vehicle, body, values);
        (values.vehicleManager, values.carId, values.carScriptableData) = (vehicle, model.carId, model);

        // The order counts from here on: AddConditions passes on the paint manager that AddLooks
        // has stored in the hub, and each step needs the body, values and vehicle that were linked
        // above.
        AddBody(car, hub, model, chassis);
        AddWheels(car, hub, model, chassis);
        AddPhysics(car, hub);
        AddLooks(car, hub);
        AddConditions(car, hub);
        // Without a picture or a baked body this is left out. The car still gets its colliders,
        // wheels and managers, because those come from the chassis and the other steps.
        if (isSeen && CarContent.HasCar(model.carId)) DrivenCar.Dress(car, hub, CarContent.Car(model.carId));
        AddTelemetry(car, hub);
        AddLocalScripts(car, hub, model);
        CarSounds.Add(car, hub, model);
        car.Add<HologramEntryHandler>(visits => visits.vehicle = vehicle);
        vehicle.remoteScripts = new SceneObject("remote scripts", car);
        vehicle.remoteScripts.Add<RemoteWheelController>().carManager = hub;
        return car;
    }

    static void AddBody(SceneObject car, CarManager hub, CarScriptableData model, CarChassis chassis)
    {
        var body = hub.carRigidbody;
        body.Mass = model.weight;
        // A car of 1500 kg gets 2175, 2400 and 630 kg·m² about pitch, yaw and roll, so it rolls
        // far more readily than it pitches or turns.
        body.Inertia = Inertia * model.weight;
        // With a wheelbase of 2.66 m, a ratio of 0.2 gives a height of 0.532 m, which is kept,
        // while 0.25 gives 0.665 m, which is cut to 0.56 m. Lengthwise, a front share of 0.6 puts
        // the centre 0.266 m ahead of the midpoint between the axles.
        body.CentreOfMass = new(0, Math.Clamp(model.weightTransferRatio * chassis.Wheelbase, LowestMassCentre, HighestMassCentre), chassis.MassCentreZ);
        body.AngularDamping = 0;
        foreach (var points in chassis.Hulls)
            car.Add<ConvexCollider>(hull => (hull.Points, hull.Friction) = (points, BodyFriction));
        hub.carContactDetector = car.Add<CarContactDetector>();
        hub.carDentDeformer = car.Add<CarDentDeformer>(dents => dents.carManager = hub);
    }

    static void AddWheels(SceneObject car, CarManager hub, CarScriptableData model, CarChassis chassis)
    {
        var anchors = chassis.HangWheels(model);
        // For rear-wheel drive the rear value grows with downforce: a factor of 1 gives 0.58, 2
        // gives 0.595 and 3 gives 0.61, against 0.655 at the front.
        var hold = SideHoldOf(model);
        // Relies on the order of HangWheels: front left, front right, rear left, rear right. Each
        // step takes one left and right pair, so the first axle is the steerable front one. An odd
        // number of anchors would run past the end of the list.
        for (int i = 0; i < anchors.Count; i += 2)
            hub.axles.Add(new(AddWheel(anchors[i], isRight: false), AddWheel(anchors[i + 1], isRight: true)) { isSteerable = anchors[i].isFront });
        // Gathers the wheels from the axles filled by the loop above.
        hub.wheels = car.Add<FourWheels>(all => (all.Body, all.Wheels) = (hub.carRigidbody, [.. hub.axles.SelectMany(static axle => axle.Wheels)]));

        Wheel AddWheel(WheelSpawnAnchor anchor, bool isRight)
        {
            // This object marks the upper end of the strut, not the middle of the wheel:
            // HangWheels has already added the length of the loaded spring to the height.
            var top = new SceneObject($"{(anchor.isFront ? "front" : "rear")} {(isRight ? "right" : "left")} wheel", car) { Layer = Layers.WheelController };
            top.Transform.LocalPosition = anchor.localPosition;
            var wheel = top.Add<Wheel>();
            (wheel.Body, wheel.IsRight, wheel.Radius) = (hub.carRigidbody, isRight, model.wheelRadius);
            // A share of the whole car's weight, not of the axle's: with 0.6 in front, each front
            // wheel has 0.3 and each rear wheel 0.2.
            wheel.WeightShare = anchor.weightShare;
            // The first half of the heights belongs to the front axle and the second to the rear,
            // so the length must be even and at least two. With a single height, the chunk size
            // would be zero and Chunk would throw.
            var wings = chassis.Wings.Chunk(chassis.Wings.Length / 2).ElementAt(anchor.isFront ? 0 : 1);
            // The chassis measures these heights from the ground, but the wheel needs them from
            // its own object. A wing at 0.74 m above an anchor at 0.53 m becomes 0.21 m.
            wheel.Wings = [.. wings.Select(height => height - anchor.localPosition.Y)];
            wheel.SideHold = anchor.isFront ? hold.Front : hold.Rear;
            // The second term wins once weight times radius exceeds CommonLoad. With a radius of
            // 0.35 m, 1500 kg gives 525 kg·m and the servo stays at 1 / 0.35, about 2.86; 2000 kg
            // gives 700 kg·m and raises it to about 3.57.
            wheel.BrakeServo = MathF.Max(1 / model.wheelRadius, model.weight / CommonLoad);
            // The handbrake acts on the rear wheels only; front wheels keep the default torque.
            if (!anchor.isFront) wheel.LockingTorque = HandbrakeTorque;
            return wheel;
        }
    }

    /// <summary>Such a car can be steered at full throttle without help, and needs all its power to hold a drift.</summary>
    internal static bool IsWeak(CarScriptableData model) => model.vehicleType != VehicleType.EV && model.iceSystem.peakPowerHp < 200;

    /// <summary>
    /// Sideways grip of the front and rear tyres. Which end slides first gives a car its character: with front-wheel drive both go together; with
    /// rear-wheel drive the rear goes well before, unless downforce holds it.
    /// </summary>
    static (float Front, float Rear) SideHoldOf(CarScriptableData model) => model.driveTrain switch
    {
        0 => (0.63f, 0.62f),
        1 => (0.655f, Maths.Lerp(0.58f, 0.61f, (model.downforceFactor - 1) / 2)),
        _ => (0.645f, 0.61f),
    };

    static void AddPhysics(SceneObject car, CarManager hub)
    {
        var tyres = car.Add<CarValuesApplier>();
        tyres.carManager = hub;
        hub.driftController = car.Add<DriftController>();
        hub.carDrag = car.Add<CarDrag>();
        hub.carDrag.vehicleManager = hub.vehicleManager;
        hub.carDownforce = car.Add<CarDownforce>();
        hub.carDownforce.carManager = hub;
        hub.driftDetector = car.Add<DriftDetector>();
        hub.driftDetector._carManager = hub;
        hub.jumpDetector = car.Add<JumpDetector>();
        hub.jumpDetector._carManager = hub;
        hub.wheelBumpDetector = car.Add<WheelBumpDetector>();
        hub.wheelBumpDetector.carManager = hub;
        // Takes the jump detector from the hub, so it has to be added after that one.
        var stabilizer = car.Add<CarAirStabilizer>();
        (stabilizer._jumpDetector, stabilizer._rigidbody) = (hub.jumpDetector, hub.carRigidbody);
        hub.carRolloverRecovery = car.Add<CarRolloverRecovery>(recovery => recovery.carManager = hub);
        car.Add<SubmergedRespawnDetector>(detector => detector.vehicleManager = hub.vehicleManager);
        hub.gradualStopHandler = car.Add<VehicleGradualStopHandler>();
        hub.gradualStopHandler.vehicleManager = hub.vehicleManager;
    }

    /// <summary>
    /// Runs even for cars without a picture, as other components are given these managers through
    /// the hub.
    /// </summary>
    static void AddLooks(SceneObject car, CarManager hub)
    {
        hub.vehicleManager.vehicleVisualChanger = car.Add<VehicleVisualChanger>(views => views.carManager = hub);
        hub.wheelSetup = car.Add<WheelSetup>();
        hub.chunkPresentationController = car.Add<CarChunkPresentationController>(shown => shown.carManager = hub);
        hub.carSuspensionManager = car.Add<CarSuspensionManager>();
        hub.carSuspensionManager.carManager = hub;
        hub.carRimManager = car.Add<CarRimManager>();
        hub.carRimManager.carManager = hub;
        hub.carLightManager = car.Add<CarLightManager>();
        hub.carPaintManager = car.Add<CarPaintManager>(paints => paints.carManager = hub);
        hub.carVinylManager = car.Add<CarVinylManager>(vinyls => vinyls.carManager = hub);
        hub.carLicensePlateManager = car.Add<CarLicensePlateManager>(plates => plates.carManager = hub);
    }

    /// <summary>What is used up, wears or gets dirty on the way.</summary>
    static void AddConditions(SceneObject car, CarManager hub)
    {
        var values = hub.carValuesManager;
        hub.nitroSystem = car.Add<NitroSystem>(nitro => (nitro.carManager, nitro.carValuesManager) = (hub, values));
        hub.fuelSystem = car.Add<FuelSystem>(fuel => (fuel.carManager, fuel.carValuesManager) = (hub, values));
        hub.heatSystem = car.Add<HeatSystem>(heat => (heat.carManager, heat.carValuesManager, heat.powerHeatMultiplier) = (hub, values, FullPowerHeat));
        hub.engineOilSystem = car.Add<EngineOilSystem>(oil => (oil.carManager, oil.carValuesManager) = (hub, values));
        // Needs the paint manager as well, which is why AddLooks has to run before this method.
        hub.grimeAccumulation = car.Add<GrimeAccumulation>(grime =>
            (grime.carManager, grime.carValuesManager, grime.carPaintManager) = (hub, values, hub.carPaintManager));
    }

    static void AddTelemetry(SceneObject car, CarManager hub)
    {
        var telemetry = new SceneObject("telemetry", car);
        // The telemetry has a NetworkedObject of its own, besides the one on the root.
        telemetry.Add<NetworkedObject>();
        hub.carInternalState = telemetry.Add<CarInternalState>();
        hub.carInternalState.carManager = hub;
    }

    /// <summary>The scripts that read the local player's input. They run only in the car that the player drives.</summary>
    static void AddLocalScripts(SceneObject car, CarManager hub, CarScriptableData model)
    {
        // Both kinds of engine go into the same field of the hub. The calculator sits on the car
        // itself, outside the local scripts.
        if (model.vehicleType == VehicleType.EV) hub.engineCalculator = car.Add<EVTorqueCalculator>(motor => motor.carManager = hub);
        else hub.engineCalculator = car.Add<ICETorqueCalculator>(engine => engine.carManager = hub);

        var scripts = new SceneObject("local scripts", car);
        var gearbox = scripts.Add<Transmission>();
        (gearbox.vehicleManager, gearbox.downshiftHysteresisRpm) = (hub.vehicleManager, DownshiftHysteresis);
        hub.transmission = gearbox;
        hub.carController = scripts.Add<CarController>();
        hub.carController.vehicleManager = hub.vehicleManager;
        // Added after the car controller, which it is handed on the next line.
        hub.roadFlowSteeringAssist = scripts.Add<RoadFlowSteeringAssist>();
        (hub.roadFlowSteeringAssist._carController, hub.roadFlowSteeringAssist._carManager) = (hub.carController, hub);
        scripts.Add<TightSpotExit>().carManager = hub;
        hub.vehicleManager.localScripts = scripts;
    }
}
