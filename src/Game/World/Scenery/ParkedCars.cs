using Kestrava.Engine.Drawing;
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

    /// <summary>Reads and joins a whole car: call it on a worker thread.</summary>
    public static MeshLevel[] LevelsOf(string thing) => ShowCar.Levels(thing[Prefix.Length..], reaches);
}
