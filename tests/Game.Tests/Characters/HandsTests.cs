/*
 * Checks how the hands of a driver go with the steering wheel and change their grip on it. The
 * constructor spawns a coupe and finds its hand controller; Turn then sets the steering, steps one
 * frame and reads both hands. The test compares readings of successive frames, so the wheel must
 * turn by one degree a call.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Driving;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Characters;

public class HandsTests
{
    const float Frame = 1 / 60f;

    readonly CarManager car;
    readonly SteeringWheelIKController hands;

    public HandsTests()
    {
        GameLoop.Begin();
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        RoomRunner.StartAlone("ann");
        car = RoomRunner.Spawn(CarTemplate.NameOf("coupe")).Get<CarManager>()!;
        hands = car.Object.FindInChildren<SteeringWheelIKController>()!;
        GameLoop.Step(Frame);
    }

    /// <summary>Where a hand is on the rim as the driver sees it: −90 left, 90 right.</summary>
    float AngleOf(Transform hand, float steer) =>
        Maths.DeltaAngle(0, MathF.Atan2(-hand.LocalPosition.X, hand.LocalPosition.Y) * Maths.Degrees + steer);

    (float Left, float Right) Turn(float wheel)
    {
        // The wheel on screen turns by a multiple of the steering angle. Dividing by it lets the
        // test speak in degrees of the visible wheel.
        car.steerAngle = wheel / car.carController!.steeringWheelVisualMultiplier;
        GameLoop.Step(Frame);
        // Hands are placed relative to the wheel, so its turn is added: a hand at −90 on the rim
        // is seen at −36 once the wheel stands at 54.
        return (AngleOf(hands.seatIkHandler!.leftHand!, wheel), AngleOf(hands.seatIkHandler.rightHand!, wheel));
    }

    [Fact]
    public void One_hand_holds_the_steering_wheel_while_the_other_changes_its_grip()
    {
        float wheel = 0;
        (float Left, float Right) at = (0, 0);
        while (wheel < 54) at = Turn(wheel += 1);
        Assert.Equal(-90 + 54, at.Left, 1f);
        Assert.Equal(90 + 54, at.Right, 1f);

        bool movedTogether = false;
        for (var last = at; wheel < 130; last = at)
        {
            at = Turn(wheel += 1);
            // A hand that holds on goes along by 1 degree a frame. More than half a degree off
            // that means it is sliding along the rim.
            bool leftMoves = MathF.Abs(at.Left - last.Left - 1) > 0.5f, rightMoves = MathF.Abs(at.Right - last.Right - 1) > 0.5f;
            movedTogether |= leftMoves && rightMoves;
        }
        Assert.False(movedTogether);
        // That is −90 give or take 54.5. Had the left hand never let go, it would be at −90 + 130
        // = 40.
        Assert.InRange(at.Left, -144.5f, -35.5f);

        for (int i = 0; i < 150; i++) at = Turn(wheel); // held still, both hands return
        Assert.Equal(-90, at.Left, 1f);
        Assert.Equal(90, at.Right, 1f);
    }
}
