using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks.Dashboard;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>The visible model of a car that can be driven: the body in one piece, wheels that follow their springs, a steering wheel that turns.</summary>
public static class DrivenCar
{
    const string Body = "body", Cabin = "cabin";
    const float EyeOverWheel = 0.38f, UnderRoof = 0.14f, LowCar = 1.24f; // metres

    static readonly string[] inside = [PartName.Interior, PartName.Windscreen, PartName.RearWindow]; // cannot be dented
    static readonly string[] doors = [PartName.FrontDoorLeft, PartName.FrontDoorRight, PartName.RearDoorLeft, PartName.RearDoorRight];

    static readonly string[] apart = [.. doors, PartName.SteeringWheel, PartName.Scoop]; // separate, because they move or can be removed

    static readonly Shelf<(string Car, string Piece, int Level), Mesh> meshes = new(Join); // shared by all cars of a model

    /// <summary>Builds the body and its moving parts. Parts that players can change have their own components: see <see cref="Wear"/>.</summary>
    public static void Dress(SceneObject car, CarManager hub, CarModel model)
    {
        var paints = hub.carPaintManager;
        paints.Initialize();
        var body = new SceneObject(Body, car);
        var cabin = new SceneObject(Cabin, body);
        var skin = Show(body, model, paints);
        var hung = doors.Select(name => AddDoor(body, hub, model, paints, name, skin)).OfType<CarDoor>().ToDictionary(door => door.Name);
        Show(cabin, model, paints);
        var scoop = model.FindPart(PartName.Scoop) is null ? null : new SceneObject(PartName.Scoop, body);
        if (scoop != null) skin.AddRange(Show(scoop, model, paints));
        hub.carDentDeformer.deformableMeshes = skin;
        hub.carDentDeformer.firmFrom = model.WheelAnchors[2].Z - WellOf(model.WheelAnchors[2]);
        hub.carDentDeformer.firmTo = model.WheelAnchors[0].Z + WellOf(model.WheelAnchors[0]);
        var ground = body.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (model.High.X * 0.9f, (model.High.Z - model.Low.Z) / 2));
        WaterSplash.Add(body, hub, ground);
        var lamps = CarLamps.Add(body, hub.carLightManager, model, CarPaintManager.Unpainted(CarMaterial.Fixed), skin);
        hub.chunkPresentationController.OnPresentationActiveChanged += isThere => lamps.IsThere = isThere;
        AddSteeringWheel(body, hub, model, paints);
        CarSeats.Add(car, body, hub, model, hung.GetValueOrDefault);
        AddViews(car, hub, model);
        if (!GameState.IsInMenu) car.Add<CarMinimapItem>().SetTier(hub.carValuesManager.carScriptableData?.store?.tier ?? default);

        var wheels = new WheelModel[4];
        for (int i = 0; i < wheels.Length; i++) wheels[i] = HangWheel(car, hub, model, i);
        Wear(car, hub, model, body, cabin, scoop, wheels);
        hub.carContentLoader!.OnVisualSuppressionStarted += () => ground.IsEnabled = false;
        hub.carContentLoader.OnVisualSuppressionReleased += () => ground.IsEnabled = true;
    }

    /// <summary>The radius of a wheel well. A wheel stands on the ground, so its centre is as high as its radius.</summary>
    static float WellOf(Vector3 wheel) => wheel.Y + 0.09f;

    /// <summary>Adds a component for each kind of part that the car's values choose.</summary>
    static void Wear(SceneObject car, CarManager hub, CarModel model, SceneObject body, SceneObject cabin, SceneObject? scoop,
        WheelModel[] wheels)
    {
        Transform[] spinning = [.. wheels.Select(static wheel => wheel.Spinning)];
        Transform[] still = [.. wheels.Select(static wheel => wheel.Carrier)];
        var together = car.Add<JoinedRenderer>(all => (all.Reaches, all.LookFromAfar) = (ShowCar.Reaches, hub.carPaintManager.LookFromAfar));
        hub.carContentLoader = car.Add<CarContentLoader>(loader =>
            (loader.carManager, loader.exteriorRoot, loader.interiorRoot, loader.joined) = (hub, body.Transform, cabin.Transform, together));
        hub.carSocketManager = car.Add<CarSocketManager>(sockets =>
        {
            sockets.socket_fronthood = SocketOn(body, model, "socket_fronthood");
            sockets.socket_headhood = SocketOn(body, model, "socket_headhood");
            sockets.socket_lightbar = SocketOn(body, model, "socket_lightbar");
        });
        // hidden from the seats: a scoop would stick through the lining of a round roof, and in an open car a light bar would hide the road uphill
        Transform?[] onRoof = [hub.carSocketManager.socket_headhood, hub.carSocketManager.socket_lightbar];
        hub.vehicleManager.vehicleVisualChanger.extraExteriorVisuals = [.. onRoof.OfType<Transform>().Select(static socket => socket.Object)];
        hub.carRimManager.rimAttachmentPoints = spinning;
        hub.carBrakeManager = car.Add<CarBrakeManager>(brakes =>
            (brakes.carManager, brakes.discAttachmentPoints, brakes.caliperAttachmentPoints) = (hub, spinning, still));
        hub.carSpoilerManager = car.Add<CarSpoilerManager>(spoiler => spoiler.carManager = hub);
        hub.carPartsManager = car.Add<CarPartsManager>(parts => (parts.carManager, parts.pressedScoop) = (hub, scoop));
        hub.carLightsManager = car.Add<CarLightsManager>(lights => (lights.carManager, lights.model) = (hub, model));
        DriversDials.Add(cabin, hub, model);
        hub.carBodyKitManager = car.Add<CarBodyKitManager>(kits => kits.carManager = hub); // last, so that the others are told about its sockets
    }

    static Transform? SocketOn(SceneObject body, CarModel model, string name)
    {
        if (model.FindPart(PartName.Body)?.FindSocket(name) is not { } socket) return null;
        var place = new SceneObject(name, body);
        place.Transform.SetLocalPose(socket.Position, socket.Rotation);
        return place.Transform;
    }

    /// <summary>A carrier that moves with the suspension, and in it the parts that turn with the wheel.</summary>
    static WheelModel HangWheel(SceneObject car, CarManager hub, CarModel model, int index)
    {
        var carrier = new SceneObject($"wheel carrier {index}", car);
        carrier.Transform.LocalPosition = model.WheelAnchors[index];
        var spinning = new SceneObject($"wheel {index}", carrier);
        return carrier.Add<WheelModel>(looks =>
        {
            (looks.Wheel, looks.Carrier, looks.Spinning) = (hub.wheels.Wheels[index], carrier.Transform, spinning.Transform);
        });
    }

    static CarDoor? AddDoor(SceneObject body, CarManager hub, CarModel model, CarPaintManager paints, string name, List<MeshRenderer> skin)
    {
        if (model.FindPart(name) is not { Hinge: { } hinge }) return null;
        var door = new SceneObject(name, body);
        skin.AddRange(Show(door, model, paints));
        return door.Add<CarDoor>(swing => (swing.Car, swing.Hinge) = (hub, hinge));
    }

    /// <summary>Its object is on the steering column, with the forward axis towards the driver.</summary>
    static void AddSteeringWheel(SceneObject body, CarManager hub, CarModel model, CarPaintManager paints)
    {
        if (model.FindPart(PartName.SteeringWheel) is null) return;
        var wheel = new SceneObject(PartName.SteeringWheel, body);
        wheel.Transform.SetLocalPose(model.SteeringWheel.Center, Maths.LookRotation(-model.SteeringWheel.Column));
        Show(wheel, model, paints);
        hub.wheelSetup.steeringWheels = [wheel.Transform];
    }

    static void AddViews(SceneObject car, CarManager hub, CarModel model)
    {
        var holder = car.Add<VehicleCameraHolder>();
        foreach (var anchor in model.Cameras)
        {
            if (anchor.IsInterior && holder.cameraReferences.Exists(view => view.isInterior)) continue; // the passenger's view is not needed
            var place = new SceneObject(anchor.Name, car);
            place.Transform.SetLocalPose(anchor.Position, Maths.Euler(anchor.Pitch, 0, 0));
            var view = place.Add<CameraReference>();
            (view.cameraName, view.fieldOfView, view.isInterior) = (anchor.Name, anchor.FieldOfView, anchor.IsInterior);
            view.useLocalCharacterAnchor = anchor.IsInterior; // passengers look from their own seats
            holder.cameraReferences.Add(view);
            if (!anchor.IsInterior || hub.wheelSetup.steeringWheels is not [{ } wheel, ..]) continue;
            view.driverCameraViewCalculator = place.Add<DriverCameraViewCalculator>(eye =>
            {
                // high enough to see the road over the dashboard, but under the roof; in the lowest cars the eye is further back,
                // otherwise the windscreen would end behind it
                (eye.carManager, eye.targetScreenHeight, eye.steeringWheelLookAmount) = (hub, model.High.Y < LowCar ? 0.52f : 0.72f, 0.16f);
                eye.PlaceAbove(model.SteeringWheel, MathF.Min(EyeOverWheel, model.High.Y - UnderRoof - model.SteeringWheel.Center.Y));
            });
            view.driverCameraViewCalculator.RecalculateDriverCameraView(wheel, model.SteeringWheel.HandRadius);
        }
    }

    static List<MeshRenderer> Show(SceneObject on, CarModel model, CarPaintManager paints)
    {
        var levels = new LevelsOfDetail.Level[CarPart.LevelCount];
        var shown = new List<MeshRenderer>(levels.Length);
        for (int level = 0; level < levels.Length; level++)
        {
            var looks = on.Add<MeshRenderer>();
            looks.Mesh = MeshOf(model, on.Name, level);
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => paints.MaterialOf(part.Name))];
            levels[level] = new(ShowCar.Reaches[level], looks);
            shown.Add(looks);
        }
        on.Add<LevelsOfDetail>(all => (all.Levels, all.KeepsNearest) = (levels, true));
        return shown;
    }

    // ---- shapes

    /// <summary>Loads and joins the meshes that all cars of a model share, so that the first car does not delay a frame. Can run on any thread.</summary>
    public static void Prepare(string carId)
    {
        var model = CarContent.Car(carId);
        foreach (string piece in (string[])[Body, Cabin, .. apart])
            for (int level = 0; level < CarPart.LevelCount; level++) MeshOf(model, piece, level);
        CarLamps.Prepare(model);
        foreach (string slot in PartName.Slots) CarContent.Kit(carId, slot, 0);
    }

    static Mesh MeshOf(CarModel model, string piece, int level) => meshes[(model.Id, piece, level)];

    static Mesh Join((string Car, string Piece, int Level) key)
    {
        var model = CarContent.Car(key.Car);
        return MeshJoin.Join($"{key.Car} {key.Piece}", model.Parts.Where(part => PieceOf(part.Name) == key.Piece)
            .Select(part => (part.Levels[key.Level], HomeOf(part, model))));
    }

    static string PieceOf(string part) => apart.Contains(part) ? part : inside.Contains(part) ? Cabin : Body;

    /// <summary>The steering wheel is relative to its column. Doors stay relative to the car, as their dirt depends on the height above its sills.</summary>
    static Matrix4x4 HomeOf(CarPart part, CarModel model) => part.Name != PartName.SteeringWheel
        ? Matrix4x4.Identity
        : Matrix4x4.CreateTranslation(-model.SteeringWheel.Center)
            * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(Maths.LookRotation(-model.SteeringWheel.Column)));
}
