/*
 * Checks that SplineObjectRepeater lines up copies of a prefab along a straight path of 10 m, at
 * equal spacing or joined end to end. The constructor builds path and repeater; a test then sets a
 * prefab, calls Generate and reads Copies. The path stands at (100, 5, 0), so copies placed
 * without regard to its pose would show.
 */
using Kestrava.Game.Spare;

namespace Kestrava.Game.Tests.World;

public sealed class SplineTests
{
    readonly SplineObjectRepeater row;

    public SplineTests()
    {
        GameLoop.Begin();
        var path = new SceneObject("path");
        path.Transform.SetPose(new(100, 5, 0), Quaternion.Identity);
        path.Add<SplineContainer>().Knots.AddRange([Vector3.Zero, new(0, 0, 5), new(0, 0, 10)]);
        row = path.Add<SplineObjectRepeater>();
    }

    IReadOnlyList<SceneObject> Copies => row.generatedRoot!.Object.Children;

    /// <summary>
    /// Start and End lie apart along x while the path runs along z, so the pieces join only if they
    /// are turned.
    /// </summary>
    static SceneObject Rail(float length)
    {
        var rail = new SceneObject("rail");
        new SceneObject("Start", rail);
        new SceneObject("End", rail).Transform.LocalPosition = new(length, 0, 0);
        return rail;
    }

    [Fact]
    public void Copies_are_evenly_spaced_along_the_path_including_its_end()
    {
        (row.prefab, row.placementMode) = (static () => new("post"), SplineObjectRepeater.PlacementMode.Spacing);
        row.Generate();
        row.Generate(); // in place of the first ones
        Assert.Equal([0, 2, 4, 6, 8, 10], Copies.Select(static copy => MathF.Round(copy.Transform.Position.Z, 2)));
    }

    [Fact]
    public void Pieces_join_end_to_end_along_the_path()
    {
        row.prefab = static () => Rail(2.5f);
        row.Generate();
        Assert.Equal(4, Copies.Count);
        for (int i = 0; i < 4; i++)
        {
            Assert.True(Vector3.Distance(new(100, 5, i * 2.5f), Copies[i].Transform.Position) < 0.01f);
            Assert.True(Vector3.Distance(new(100, 5, i * 2.5f + 2.5f), Copies[i].FindChild("End")!.Transform.Position) < 0.01f);
        }
        // With nothing to join by, Generate itself changes the mode to Spacing, and six copies 2 m
        // apart fill the path.
        row.prefab = static () => new("no sockets");
        row.Generate();
        Assert.Equal((6, SplineObjectRepeater.PlacementMode.Spacing), (Copies.Count, row.placementMode));
    }
}
