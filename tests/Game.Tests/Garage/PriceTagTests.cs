/*
 * Checks when TagController.HasTurnedAway becomes true after a price tag was clicked. The camera
 * stands at the origin with three priced cars 8 units ahead, right and left of it. Each case
 * clicks the right one, then leaves the camera alone, turns it or moves it, and reads the flag
 * after one more step.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Garage.Market;

namespace Kestrava.Game.Tests.Garage;

public sealed class PriceTagTests
{
    /// <summary>Otherwise the player's next "yes" would buy the car left behind.</summary>
    [Theory]
    [InlineData("looks on", false)]
    [InlineData("looks at another", true)]
    [InlineData("drives on", true)]
    public void The_buy_prompt_closes_when_the_player_turns_or_drives_away(string then, bool isOver)
    {
        GameLoop.Begin();
        var eye = new SceneObject("eye").Add<Camera>().Transform;
        var (ahead, right, left) = (Offer(new(0, 0, 8)), Offer(new(8, 0, 0)), Offer(new(-8, 0, 0)));
        GameLoop.Step(0.02f);
        right.PointerClicked(new()); // while the player looks ahead
        GameLoop.Step(0.02f);
        // The clicked car is beside the view from the start, so merely not looking at it must not
        // count as turning away.
        Assert.False(TagController.HasTurnedAway);
        if (then == "looks at another") eye.Rotation = Maths.Euler(0, -90, 0);
        if (then == "drives on") eye.Position = new(0, 0, 300);
        GameLoop.Step(0.02f);
        Assert.Equal(isOver, TagController.HasTurnedAway);

        static TagController Offer(Vector3 place)
        {
            var car = new SceneObject("car");
            car.Transform.Position = place;
            var tag = TagController.New(car, 0);
            tag.ShowPrice("5,000", static () => { });
            return tag;
        }
    }
}
