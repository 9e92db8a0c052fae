/*
 * Drives a test car into a wall twice and checks how its body dents, what moves with the metal and
 * what a reset restores. Flat sheets stand in for bodywork, so a dent can be read from the Z of
 * their vertices alone. Show hangs a sheet on the car, the deformer is given the renderers, and
 * the crash then replaces a dented renderer's mesh. The order matters: meshes, badge and plate
 * must be registered before the first blow, and the reset must precede the second crash.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

public sealed class DentTests : IDisposable
{
    public void Dispose()
    {
        GameLoop.Begin();
    }

    [Fact]
    public void A_crash_dents_the_nose_of_a_car_until_it_is_repaired()
    {
        var drive = new TestDrive("coupe", layGround: () =>
        {
            new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
            // The near face of the wall is at Z = 7.5, 5.3 m ahead of the nose sheet. At 15 m/s
            // the car gets there in about 0.35 s, well within the one-second run.
            new SceneObject("wall").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(20, 4, 1), new(0, 2, 8)));
        });
        Mesh nose = Sheet(z: 2.2f), tail = Sheet(z: -2.2f);
        MeshRenderer noseLooks = Show(drive, nose), tailLooks = Show(drive, tail);
        var dents = drive.Car.carDentDeformer;
        // The nose is listed twice on purpose: the reset must still give back the very mesh it
        // started with.
        dents.SetBaseContentMeshes([noseLooks, tailLooks, noseLooks]);
        var badge = new SceneObject("badge", drive.Car.Object).Transform;
        badge.LocalPosition = new(0, 0.6f, 2.21f);
        drive.Car.carSocketManager = drive.Car.Object.Add<CarSocketManager>(places => places.socket_fronthood = badge);
        var plate = new SceneObject("plate", drive.Car.Object).Transform;
        plate.LocalPosition = new(0, 0.55f, 2.21f);
        dents.RegisterBodyKitPart(new SceneObject("bumper", drive.Car.Object).Add<BodyKitPart>(bumper =>
            (bumper.socket_licenseplate, bumper.socketBindings) = (plate, [SocketSurfaceBinding.ToNearestTriangle(plate, noseLooks)])));

        drive.Body.Velocity = new(0, 0, 15);
        drive.Run(1);
        Assert.True(dents.HasAnyDent(0.05f));
        Assert.NotSame(nose, noseLooks.Mesh);
        Assert.Same(tail, tailLooks.Mesh); // only meshes that the blow reaches are changed
        // The sheet starts flat at 2.2 and is pushed towards negative Z, so its lowest Z gives the
        // greatest depth.
        float deepest = 2.2f - noseLooks.Mesh!.Vertices.Min(vertex => vertex.Position.Z);
        Assert.InRange(deepest, 0.1f, dents.maxTotalDentPerVertex + 0.001f);
        Assert.InRange(badge.LocalPosition.Z, 2.21f - deepest - 0.02f, 2.1f); // it sinks in with the metal
        // Picks the ten vertices around the plate: columns from -0.2 to 0.2 at heights 0.5 and
        // 0.6.
        var behindPlate = noseLooks.Mesh.Vertices.Where(vertex => MathF.Abs(vertex.Position.X) < 0.25f && vertex.Position.Y is > 0.48f and < 0.62f);
        Assert.InRange(plate.LocalPosition.Z, behindPlate.Max(vertex => vertex.Position.Z) - 0.001f, 2.2f); // no fold comes through it
        Assert.All(nose.Vertices, vertex => Assert.Equal(2.2f, vertex.Position.Z)); // other cars share it

        drive.Run(1);
        Assert.True(dents.HasAnyDent(0.05f));
        dents.ResetDents();
        Assert.False(dents.HasAnyDent(0.0005f));
        Assert.Same(nose, noseLooks.Mesh);
        Assert.Equal(2.21f, badge.LocalPosition.Z, 3);
        Assert.Equal(2.21f, plate.LocalPosition.Z, 3);

        dents.firmTo = 2.15f;
        // Back at the start, so that the car has its run-up to the same wall again.
        drive.Car.Transform.SetPose(Vector3.UnitY * 0.1f, Quaternion.Identity);
        drive.Body.Velocity = new(0, 0, 15);
        drive.Run(1);
        Assert.InRange(noseLooks.Mesh!.Vertices.Min(vertex => vertex.Position.Z), 2.15f, 2.18f); // firm parts inside never show
    }

    static MeshRenderer Show(TestDrive drive, Mesh mesh) => new SceneObject("sheet", drive.Car.Object).Add<MeshRenderer>(looks => looks.Mesh = mesh);

    /// <summary>Upright across the car, 1.8 by 0.9 metres, a corner every ten centimetres.</summary>
    internal static Mesh Sheet(float z)
    {
        const int Across = 19, Up = 10;
        var mesh = new Mesh { Vertices = new Vertex[Across * Up], Indices = new uint[(Across - 1) * (Up - 1) * 6] };
        for (int i = 0; i < mesh.Vertices.Length; i++)
            mesh.Vertices[i] = new() { Position = new(i % Across * 0.1f - 0.9f, 0.2f + i / Across * 0.1f, z), Normal = Vector3.UnitZ };
        int count = 0;
        for (uint i = 0; i < Across * (Up - 1); i++)
        {
            // The last vertex of a row has no neighbour to its right, so no quad starts there.
            // That leaves 18 × 9 quads of six indices, which is the length of the array.
            if (i % Across == Across - 1) continue;
            foreach (uint corner in (ReadOnlySpan<uint>)[i, i + Across, i + 1, i + 1, i + Across, i + Across + 1]) mesh.Indices[count++] = corner;
        }
        return mesh;
    }
}
