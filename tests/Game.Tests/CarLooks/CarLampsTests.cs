/*
 * Checks which groups of lamps shine for each light switch of a car. The constructor hangs one
 * car's lamps under a body, the tests set switches on its CarLightManager, and Shining steps a
 * frame and names the active groups.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.Tests.CarLooks;

public class CarLampsTests
{
    readonly SceneObject body;
    readonly CarLightManager switches;

    public CarLampsTests()
    {
        GameLoop.Begin();
        body = new("body");
        switches = body.Add<CarLightManager>();
        CarLamps.Add(body, switches, CarContent.Car("coupe"), new(Shader.Lit), []);
    }

    /// <summary>
    /// The step lets the lamps follow the switches, so each call also moves the blinking on by 1/60
    /// s. The names come in the order of the children.
    /// </summary>
    string Shining()
    {
        GameLoop.Step(1 / 60f);
        return string.Join(", ", body.Children.Where(group => group.IsActive).Select(group => group.Name));
    }

    [Fact]
    public void Each_switch_lights_its_own_lamps()
    {
        Assert.Equal("", Shining());
        switches.SetHeadlightState(true);
        Assert.Equal("Head lamps, Tail lamps", Shining());
        switches.SetHeadlightState(false);
        switches.SetBrakeLightState(true);
        Assert.Equal("Brake lamps", Shining());
        switches.SetBrakeLightState(false);
        // This switch works the reverse lamps; the tail lamps come on with the head lamps.
        switches.SetRearLightState(true);
        Assert.Equal("ReverseLeft lamps, ReverseRight lamps", Shining());
    }

    /// <summary>The reverse light shares its glass with the signals.</summary>
    [Fact]
    public void The_reverse_light_shines_while_the_blinking_signal_is_dark()
    {
        switches.SetRearLightState(true);
        switches.SetSignalState(left: false, right: false, hazard: true);
        Assert.Equal("Left lamps, Right lamps", Shining());
        // Together with the steps in Shining this makes a little over 0.6 s, which lies in the
        // dark part of the blink.
        for (int frame = 0; frame < 36; frame++) GameLoop.Step(1 / 60f);
        Assert.Equal("ReverseLeft lamps, ReverseRight lamps", Shining());
        switches.SetSignalState(left: true, right: false, hazard: false);
        Assert.Equal("Left lamps, ReverseRight lamps", Shining());
    }

    [Fact]
    public void A_turn_signal_blinks_only_on_its_own_side()
    {
        switches.SetSignalState(left: true, right: false, hazard: false);
        Assert.Equal("Left lamps", Shining());
        for (int frame = 0; frame < 36; frame++) GameLoop.Step(1 / 60f);
        Assert.Equal("", Shining());
    }
}
