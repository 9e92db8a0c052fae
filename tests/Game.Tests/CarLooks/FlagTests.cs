/*
 * Checks two things that dress a car: the cloth of a ProceduralFlag and the borrowed materials of
 * a RuntimeMaterialOwner. The flag test compares the fastest movement of one corner before and
 * after a simulated hour. The material test follows one slot through acquiring, outside
 * replacement, acquiring again and release.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarLooks.Flags;

namespace Kestrava.Game.Tests.CarLooks;

public sealed class FlagTests
{
    /// <summary>In a long bend the wind comes from everywhere. The cloth must wave as calmly after an hour as in the first minute.</summary>
    [Fact]
    public void A_flag_does_not_wave_faster_after_an_hour()
    {
        GameLoop.Begin();
        Vertex[] corners = [new() { Position = default }, new() { Position = Vector3.UnitX }, new() { Position = new(1, 0.6f, 0) }];
        var cloth = new SceneObject("flag").Add<MeshRenderer>(looks => looks.Mesh = new() { Vertices = corners, Indices = [0, 1, 2] });
        cloth.Object.Add<ProceduralFlag>(flag => flag.enableLogs = false);
        float early = FastestIn(20);
        // 28,800 steps of an eighth of a second make 3,600 seconds. FastestIn then measures again
        // with its own 60 steps per second, so both samples are comparable.
        for (int i = 0; i < 3600 * 8; i++) GameLoop.Step(1 / 8f);
        Assert.InRange(FastestIn(20), early * 0.7f, early * 1.3f);

        float FastestIn(int seconds)
        {
            float fastest = 0;
            for (int i = 0; i < seconds * 60; i++)
            {
                cloth.Transform.LocalRotation = Maths.Euler(0, i / 2f, 0);
                var before = cloth.Mesh!.Vertices[1].Position;
                GameLoop.Step(1 / 60f);
                // The mesh is read again after the step, so the distance is right whether the flag
                // edits its vertices or swaps the mesh.
                fastest = MathF.Max(fastest, Vector3.Distance(before, cloth.Mesh!.Vertices[1].Position));
            }
            return fastest;
        }
    }

    [Fact]
    public void Releasing_a_material_slot_restores_the_original_material()
    {
        var original = new Material(null, "paint (Instance) [red] [old]");
        var renderer = new SceneObject("door").Add<MeshRenderer>(door => door.Materials = [original]);
        var owner = new RuntimeMaterialOwner();
        var own = owner.AcquireSlot(renderer, 0);
        Assert.Equal("paint (Instance)", own!.Name);
        Assert.Same(own, owner.AcquireSlot(renderer, 0));

        renderer.Materials = [new Material(null, "stranger")];
        var again = owner.AcquireSlot(renderer, 0, " [new]");
        Assert.Equal("paint [new]", again!.Name); // made from the original, not from the replacement
        // The variable still holds a reference, so this comparison is true because Material
        // reports a destroyed object as equal to null.
        Assert.True(own == null);
        owner.ReleaseSlot(renderer, 0);
        Assert.Same(original, renderer.Materials[0]);
        Assert.True(again == null);
        Assert.Null(owner.AcquireSlot(renderer, 1));
        // The owner did not make this material, so releasing it must leave it alive.
        owner.ReleaseStandalone(original);
        Assert.True(original != null);
    }
}
