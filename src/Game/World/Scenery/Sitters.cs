using Kestrava.Engine.Drawing;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Motions;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// People sitting on benches. They are the game's own characters, each frozen in a single pose, so that a street full of them costs no more than its
/// benches.
/// </summary>
public static class Sitters
{
    public const string Prefix = "sitter ";

    /// <summary>The number of different sitters.</summary>
    public const int Count = 8;

    static readonly (int Body, float Reach)[] levels = [(2, 12), (3, 30), (4, 110)]; // index into a person's detail levels, and its range in metres

    public static bool Knows(string thing) => thing.StartsWith(Prefix, StringComparison.Ordinal);

    /// <summary>Poses the meshes of one sitter, so call it on a worker thread.</summary>
    public static MeshLevel[] LevelsOf(string thing)
    {
        int number = int.Parse(thing.AsSpan(Prefix.Length), System.Globalization.CultureInfo.InvariantCulture);
        var model = CharacterContent.Person(1 + number * 5 % CharacterContent.Count);
        var (skeleton, stance, pose) = (model.NewSkeleton(), new Stance(), new Pose());
        Sitting.Fill(stance, number * 4.7f);
        stance.Head.Y += number * 37 % 70 - 35; // degrees, so that each looks in a different direction
        new StanceSolver(skeleton).Solve(stance, pose);
        var moves = new PlacedBones(skeleton).Place(pose).Moves().ToArray();
        var material = new Material(Shader.Person, model.Name);
        CharacterPaintManager.Color(material, model);
        return [.. levels.Select(level => new MeshLevel(model.GetLevels()[level.Body].InPose(moves), [material], level.Reach))];
    }
}
