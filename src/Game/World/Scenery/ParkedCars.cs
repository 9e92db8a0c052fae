using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// Parked cars that nobody drives. The island places them like its other things, but their meshes are made from the game's own cars.
/// </summary>
static class ParkedCars
{
    const string Prefix = "car ";
    static readonly float[] reaches = [14, 45, 260]; // metres

    public static bool Knows(string thing) => thing.StartsWith(Prefix, StringComparison.Ordinal);

    /// <summary>Adds a contact shadow below a parked car, so that it does not seem to float at night.</summary>
    public static void AddShadow(in ThingPlace place, Box car, SceneObject parent)
    {
        var ground = new SceneObject("parked", parent);
        ground.Transform.SetLocalPose(place.Position, Maths.Euler(0, place.Yaw * Maths.Degrees, 0));
        ground.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (car.Max.X * 0.9f, car.Size.Z / 2));
    }

    /// <summary>Reads and merges a whole car, so call it on a worker thread.</summary>
    public static MeshLevel[] LevelsOf(string thing)
    {
        var levels = ShowCar.Levels(thing[Prefix.Length..], reaches);
        foreach (var level in levels) level.Mesh.IsOnlyDrawn = true;
        return levels;
    }
}
