using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// Cars that stand at kerbs and nobody drives: the island names them like its other things, their looks come from the cars of the game.
/// </summary>
static class ParkedCars
{
    const string Prefix = "car ";
    static readonly float[] reaches = [14, 45, 260]; // metres

    public static bool Knows(string thing) => thing.StartsWith(Prefix, StringComparison.Ordinal);

    /// <summary>The dark under a car that stands there, so that it does not float at night.</summary>
    public static void AddShadow(in ThingPlace place, Box car, SceneObject parent)
    {
        var ground = new SceneObject("parked", parent);
        ground.Transform.SetLocalPose(place.Position, Maths.Euler(0, place.Yaw * Maths.Degrees, 0));
        ground.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (car.Max.X * 0.9f, car.Size.Z / 2));
    }

    /// <summary>Reads and joins a whole car: call it on a worker thread.</summary>
    public static MeshLevel[] LevelsOf(string thing)
    {
        var levels = ShowCar.Levels(thing[Prefix.Length..], reaches);
        foreach (var level in levels) level.Mesh.IsOnlyDrawn = true;
        return levels;
    }
}
