using System.Collections.Concurrent;
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.CarLooks;

/// <summary>The looks of a car that drives: the body in one piece, wheels that follow their springs, a steering wheel that turns.</summary>
public static class DrivenCar
{
    static readonly string[] inside = [PartName.Interior, PartName.Windscreen, PartName.RearWindow]; // a blow does not reach it
    static readonly string[] doors = [PartName.FrontDoorLeft, PartName.FrontDoorRight, PartName.RearDoorLeft, PartName.RearDoorRight];

    static readonly ConcurrentDictionary<(string Car, string Piece, int Level), Mesh> meshes = new(); // shared by all cars of a model

    public static void Dress(SceneObject car, CarManager hub, CarModel model)
    {
        var materials = ShowCar.Materials(model);
        AddPaints(hub, materials);
        var body = new SceneObject("body", car);
        var skin = Show(body, model, materials, level => ShowCar.Body(model, level, without: [PartName.SteeringWheel, .. inside, .. doors]));
        var hung = doors.Select(name => AddDoor(body, model, materials, name, skin)).OfType<CarDoor>().ToDictionary(door => door.Name);
        Show(new("cabin", body), model, materials, level => model.Parts.Where(part => inside.Contains(part.Name)).Select(part => (part.Levels[level], Matrix4x4.Identity)));
        hub.carDentDeformer.deformableMeshes = skin;
        var ground = body.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (model.High.X * 0.9f, (model.High.Z - model.Low.Z) / 2));
        WaterSplash.Add(body, hub, ground);
        CarLamps.Add(body, hub.carLightManager, model, materials[CarMaterial.Fixed]);
        AddSteeringWheel(body, hub, model, materials);
        CarSeats.Add(car, body, hub, model, hung.GetValueOrDefault);
        AddViews(car, hub, model);
        foreach (var pipe in ShowCar.Pipes(model)) ExhaustFlames.Add(car, hub, pipe.Position);

        var wheels = new WheelData[4];
        for (int i = 0; i < wheels.Length; i++) wheels[i] = AddWheel(car, hub, model, materials, i);
        (hub.wheelSetup.frontWheels, hub.wheelSetup.rearWheels) = (wheels[..2], wheels[2..]);
    }

    /// <summary>In the order of the stock paints.</summary>
    static void AddPaints(CarManager hub, Dictionary<string, Material> materials) => hub.carPaintManager.Initialize(
        new() { GroupName = "Body", groupType = RendererGroupType.Paint, sharedMaterial = materials[CarMaterial.Paint] },
        new() { GroupName = "Rims", groupType = RendererGroupType.Rim, sharedMaterial = materials[CarMaterial.Rim] },
        new() { GroupName = "Calipers", groupType = RendererGroupType.Caliper, sharedMaterial = materials[CarMaterial.Caliper] },
        new() { GroupName = "Leather", groupType = RendererGroupType.Leather, sharedMaterial = materials[CarMaterial.Interior] });

    static WheelData AddWheel(SceneObject car, CarManager hub, CarModel model, Dictionary<string, Material> materials, int index)
    {
        var axle = hub.axles[index / 2];
        var home = Matrix4x4.CreateTranslation(-model.WheelAnchors[index]);
        var carrier = new SceneObject($"wheel carrier {index}", car);
        carrier.Transform.LocalPosition = model.WheelAnchors[index];
        Show(carrier, model, materials, level => [Moved(ShowCar.Caliper(model, index, level))]);
        var spinning = new SceneObject($"wheel {index}", carrier);
        Show(spinning, model, materials, level => ShowCar.Turning(model, index, level).Select(Moved));
        carrier.Add<WheelModel>(looks =>
        {
            looks.Wheel = (index % 2 == 0 ? axle.leftWheel : axle.rightWheel)!;
            (looks.Carrier, looks.Spinning) = (carrier.Transform, spinning.Transform);
        });
        return new() { nonRotatingTransform = carrier.Transform, rotatingTransform = spinning.Transform };

        (Mesh, Matrix4x4) Moved((Mesh Mesh, Matrix4x4 Place) piece) => (piece.Mesh, piece.Place * home);
    }

    /// <summary>Its object stands on the hinge.</summary>
    static CarDoor? AddDoor(SceneObject body, CarModel model, Dictionary<string, Material> materials, string name, List<MeshRenderer> skin)
    {
        if (model.FindPart(name) is not { Hinge: { } hinge } part) return null;
        var door = new SceneObject(name, body);
        door.Transform.LocalPosition = hinge.Position;
        var home = Matrix4x4.CreateTranslation(-hinge.Position);
        skin.AddRange(Show(door, model, materials, level => [(part.Levels[level], home)]));
        return door.Add<CarDoor>(swing => swing.Hinge = hinge);
    }

    /// <summary>Its object stands on the column; its forward axis points at the driver.</summary>
    static void AddSteeringWheel(SceneObject body, CarManager hub, CarModel model, Dictionary<string, Material> materials)
    {
        if (model.FindPart(PartName.SteeringWheel) is not { } part) return;
        var wheel = new SceneObject("steering wheel", body);
        var turn = Maths.LookRotation(-model.SteeringWheel.Column);
        wheel.Transform.SetLocalPose(model.SteeringWheel.Center, turn);
        var home = Matrix4x4.CreateTranslation(-model.SteeringWheel.Center) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(turn));
        Show(wheel, model, materials, level => [(part.Levels[level], home)]);
        hub.wheelSetup.steeringWheels = [wheel.Transform];
    }

    static void AddViews(SceneObject car, CarManager hub, CarModel model)
    {
        var holder = car.Add<VehicleCameraHolder>();
        foreach (var anchor in model.Cameras)
        {
            if (anchor.IsInterior && holder.cameraReferences.Exists(view => view.isInterior)) continue; // the passenger's
            var place = new SceneObject(anchor.Name, car);
            place.Transform.SetLocalPose(anchor.Position, Maths.Euler(anchor.Pitch, 0, 0));
            var view = place.Add<CameraReference>();
            (view.cameraName, view.fieldOfView, view.isInterior) = (anchor.Name, anchor.FieldOfView, anchor.IsInterior);
            view.useLocalCharacterAnchor = anchor.IsInterior; // whoever rides along looks from his own seat
            holder.cameraReferences.Add(view);
            if (!anchor.IsInterior || hub.wheelSetup.steeringWheels is not [{ } wheel, ..]) continue;
            view.driverCameraViewCalculator = place.Add<DriverCameraViewCalculator>(eye => // high enough to see the road over the dashboard
                (eye.carManager, eye.targetViewportY, eye.steeringWheelLookAmount) = (hub, -0.1f, 0.2f));
            view.driverCameraViewCalculator.RecalculateDriverCameraView(wheel, model.SteeringWheel.HandRadius);
        }
    }

    static List<MeshRenderer> Show(SceneObject on, CarModel model, Dictionary<string, Material> materials, Func<int, IEnumerable<(Mesh, Matrix4x4)>> piecesAt)
    {
        var levels = new LevelsOfDetail.Level[CarPart.LevelCount];
        var shown = new List<MeshRenderer>(levels.Length);
        for (int level = 0; level < levels.Length; level++)
        {
            var looks = on.Add<MeshRenderer>();
            looks.Mesh = meshes.GetOrAdd((model.Id, on.Name, level), key => MeshJoin.Join($"{key.Car} {key.Piece}", piecesAt(key.Level)));
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
            levels[level] = new(ShowCar.Reaches[level], looks);
            shown.Add(looks);
        }
        on.Add<LevelsOfDetail>().Levels = levels;
        return shown;
    }
}
