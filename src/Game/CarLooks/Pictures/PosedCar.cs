/*
 * Builds a car as one root object with a joined mesh for the body and one for each wheel, because
 * body and wheels are posed separately.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>A standing car whose front wheels are turned and whose wheels lean, low or high on its springs, and dirty if need be.</summary>
static class PosedCar
{
    public static SceneObject Build(string id, float steer = 0, float camber = 0, float lower = 0, float dirt = 0)
    {
        var car = CarContent.Car(id);
        var standing = new SceneObject(id);
        var materials = ShowCar.Materials(car);
        // Body and wheels look their materials up in this one dictionary, so the dirt is set once
        // for both.
        foreach (var material in materials.Values)
            if (material.HasProperty("_GrimeStrength")) material.SetFloat("_GrimeStrength", dirt);
        // Moves the body alone: a positive value sinks it over wheels that stay at their anchors,
        // a negative one lifts it.
        var drop = Matrix4x4.CreateTranslation(0, -lower, 0);
        Add("Body", ShowCar.Body(car, 0).Select(piece => (piece.Item1, piece.Item2 * drop)));
        for (int wheel = 0; wheel < car.WheelAnchors.Length; wheel++)
        {
            var anchor = car.WheelAnchors[wheel];
            float side = anchor.X > 0 ? 1 : -1;
            // The wheel goes to the origin first, so that it leans and steers about its own hub,
            // and then back. The side mirrors the lean: a camber of 2 tips the tops of left and
            // right wheels 2 degrees inwards.
            var pose = Matrix4x4.CreateTranslation(-anchor) * Matrix4x4.CreateRotationZ(side * camber * Maths.Radians)
                * Matrix4x4.CreateRotationY(wheel < 2 ? steer * Maths.Radians : 0) * Matrix4x4.CreateTranslation(anchor);
            var pieces = ShowCar.Turning(car, wheel, 0).Append(ShowCar.Caliper(car, wheel, 0));
            Add("Wheel", pieces.Select(piece => (piece.Item1, piece.Item2 * pose)));
        }
        standing.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (car.High.X * 0.9f, (car.High.Z - car.Low.Z) / 2));
        return standing;

        void Add(string name, IEnumerable<(Mesh, Matrix4x4)> pieces) => new SceneObject(name, standing).Add<MeshRenderer>(looks =>
        {
            looks.Mesh = MeshJoin.Join(name, pieces);
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
        });
    }
}
