using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>A car as it leaves the factory, in one piece: for traffic, pictures and whoever only needs to look at it.</summary>
public static class ShowCar
{
    static readonly float[] reaches = [16, 55, 600]; // metres

    public static SceneObject Build(string id)
    {
        var car = CarContent.Car(id);
        var standing = new SceneObject(id);
        var materials = Materials(car);
        var levels = new LevelsOfDetail.Level[CarPart.LevelCount];
        for (int level = 0; level < levels.Length; level++)
        {
            var looks = standing.Add<MeshRenderer>();
            looks.Mesh = Join(car, level);
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
            levels[level] = new(reaches[level], looks);
        }
        standing.Add<LevelsOfDetail>().Levels = levels;
        standing.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (car.High.X * 0.9f, (car.High.Z - car.Low.Z) / 2));
        return standing;
    }

    /// <summary>All parts of one level with the standard kit and wheels.</summary>
    public static Mesh Join(CarModel car, int level)
    {
        var pieces = car.Parts.Select(part => (part.Levels[level], Matrix4x4.Identity)).ToList();
        foreach (string slot in PartName.Slots) pieces.Add((CarContent.Kit(car.Id, slot, 0).Levels[level], Matrix4x4.Identity));
        for (int wheel = 0; wheel < car.WheelAnchors.Length; wheel++) pieces.AddRange(Wheel(car, wheel, level));
        return MeshJoin.Join(car.Id, pieces);
    }

    static IEnumerable<(Mesh, Matrix4x4)> Wheel(CarModel car, int index, int level)
    {
        var size = index < 2 ? car.FrontWheels : car.RearWheels;
        bool right = index % 2 == 1;
        float across = size.tireWidth / TireShape.Width * (index < 2 ? 0.8f : 1), up = size.tireDiameter / TireShape.Diameter;
        var place = Matrix4x4.CreateTranslation(car.WheelAnchors[index]);
        var side = right ? Matrix4x4.CreateRotationY(MathF.PI) * place : place;
        var wheel = Matrix4x4.CreateScale(across, up, up) * side;
        yield return (TireShape.At(size, level), wheel);
        yield return (CarContent.Shared($"rim_{size.rimId}").Levels[level], wheel);
        float brake = car.BrakeDiscDiameter / 245;
        var inside = Matrix4x4.CreateScale(right ? brake : -brake, brake, brake) * place;
        yield return (CarContent.Shared("disc_1").Levels[level], inside);
        yield return (CarContent.Shared("caliper_2").Levels[level], inside);
    }

    static Dictionary<string, Material> Materials(CarModel car)
    {
        Material New(string name, NetworkColor color)
        {
            var material = new Material(CarMaterial.ShaderOf(name), name);
            material.SetColor("_BaseColor", color.ToColor());
            return material;
        }
        var rims = New(CarMaterial.Rim, car.Colors.Rims);
        rims.SetFloat("_Metallic", 0.9f);
        rims.SetFloat("_Smoothness", 0.72f);
        rims.SetFloat("_ClearCoatStrength", 0.3f);
        var interior = New(CarMaterial.Interior, NetworkColor.White);
        interior.SetColor("_InteriorColor", car.Colors.Panels.ToColor());
        interior.SetColor("_LeatherColor", car.Colors.Leather.ToColor());
        return new()
        {
            [CarMaterial.Paint] = New(CarMaterial.Paint, car.Colors.Body),
            [CarMaterial.Rim] = rims,
            [CarMaterial.Caliper] = New(CarMaterial.Caliper, car.Colors.Calipers),
            [CarMaterial.Interior] = interior,
            [CarMaterial.Window] = New(CarMaterial.Window, new(40, 44, 46, 150)),
            [CarMaterial.Cover] = New(CarMaterial.Cover, NetworkColor.White),
            [CarMaterial.Fixed] = New(CarMaterial.Fixed, NetworkColor.White),
        };
    }
}
