/*
 * Puts a character into a car and out again on the running game loop, and watches the height of
 * the eyes. Begin lays the ground, registers cars and people, spawns one of each and steps frames
 * until the body is loaded. The tests then switch the animator off and step it themselves, because
 * the outcome must not depend on a camera. Eye positions are compared in the space of the car, so
 * that its own movement drops out.
 */
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Characters;

public class ClimbingTests
{
    const float Frame = 1 / 60f;

    static void Run(int frames)
    {
        for (int i = 0; i < frames; i++) GameLoop.Step(Frame);
    }

    /// <summary>Ann stands not far from her car.</summary>
    static (CharacterManager Ann, VehicleManager Car) Begin()
    {
        GameLoop.Begin();
        // The box is 10 m thick with its centre at −5, so its top lies at height 0.
        new SceneObject("plain").Add<BoxCollider>(static box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0)));
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        new SceneObject("people").Add<CharacterRegistryHolder>(static holder => holder.characterRegistry = CharacterContent.Register());
        // Registered before the room starts, because the spawns below ask for the templates by
        // name or number.
        CarTemplate.Register(models);
        CharacterTemplate.Register();
        RoomRunner.StartAlone("ann");
        var car = RoomRunner.Spawn(CarTemplate.NameOf("hatch"), static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann", RoomRunner.LocalPlayer)
            .Object.Get<VehicleManager>()!;
        car.carManager.carValuesManager.InitializeCar();
        var ann = CharacterTemplate.Spawn(1);
        ann.Transform.Position = new(20, 0, 0);
        ann.SetCharacterVisibleState(true);
        // Gives up after 6000 rounds, which is at least 6 s of waiting and 100 s of game time. It
        // does not fail by itself then.
        for (int i = 0; i < 6000 && !ann.characterVisualSwapper!.IsContentLoaded; i++)
        {
            Thread.Sleep(1); // bodies are loaded in the background
            Run(1);
        }
        return (ann, car);
    }

    static Vector3 EyesIn(VehicleManager car, Animator body) => car.Transform.InverseTransformPoint(body.Transform.TransformPoint(body.Bones.Eyes));

    [Fact]
    public void The_head_of_a_character_stays_below_the_roof_while_getting_out()
    {
        var (ann, car) = Begin();
        ann.Sit(car);
        Run(180);
        var body = ann.characterAnimator.animator!;
        body.IsEnabled = false; // people off screen are not animated, so the test does it
        // A second of steps lets the seated pose settle before it becomes the reference.
        for (int i = 0; i < 60; i++) body.Step(Frame);
        var sits = Eyes();
        float highest = 0;
        ann.ExitVehicle();
        for (int i = 0; i < 180; i++)
        {
            Run(1);
            body.Step(Frame);
            // The 13th frame, about 0.22 s in. Without this check an exit that skips the movement
            // would pass as well.
            if (i == 12) Assert.True(ann.IsGettingOut);
            // Frames count only while the eyes are within 0.2 m of the seat sideways. Further out
            // she is beside the roof, where she may stand up.
            if (MathF.Abs(Eyes().X - sits.X) < 0.2f) highest = MathF.Max(highest, Eyes().Y);
        }
        Assert.False(ann.IsInVehicle);
        Assert.InRange(highest, sits.Y - 0.05f, sits.Y + 0.05f);

        Vector3 Eyes() => EyesIn(car, body);
    }

    [Fact]
    public void A_character_who_enters_a_rolling_car_is_seated_at_once()
    {
        var (ann, car) = Begin();
        // Forward has length 1, so the car rolls at 1 m/s.
        car.vehicleRigidbody.Velocity = car.Transform.Forward;
        ann.Sit(car);
        var body = ann.characterAnimator.animator!;
        body.IsEnabled = false;
        body.Step(Frame);
        float first = EyesIn(car, body).Y;
        for (int i = 0; i < 60; i++) body.Step(Frame);
        // If she had to climb in first, the height after one step would differ from the one a
        // second later.
        Assert.Equal(EyesIn(car, body).Y, first, 0.05f);
    }
}
