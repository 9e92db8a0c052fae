/*
 * Feeds simulated keys, pads, touches and tilt into the input system and checks the steering, gas
 * and brake that come out. Devices and VirtualControls take the reports, InputManager turns them
 * into axes while frames are stepped by Run, and Axes reads the static results. A reported key or
 * finger stays down until its release is reported, so later assertions in a test build on earlier
 * presses. Other tests cover what cuts the driver off: menus, typing, locks, adverts, open panels
 * and walking.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Adverts;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Settings;
using Kestrava.Game.Tests.Saves;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

/// <summary>How keys, pads and fingers move the three axes.</summary>
public sealed class InputTests : SaveFolder
{
    readonly InputManager input;

    public InputTests() => input = new SceneObject("input").Add<InputManager>();

    /// <summary>
    /// Steps whole frames at 60 a second: 0.25 s makes 15 frames, 0.1 s makes 6. Reports take
    /// effect on the axes only when frames are run.
    /// </summary>
    static void Run(float seconds)
    {
        for (int i = 0; i < MathF.Round(seconds * 60); i++) GameLoop.Step(1f / 60);
    }

    static (float Steering, float Gas, float Brake) Axes => (InputManager.HorizontalInput, InputManager.GasInput, InputManager.BrakeInput);

    [Fact]
    public void Keys_steer_smoothly_and_press_the_pedals()
    {
        Devices.ReportKey(Key.A, true);
        Devices.ReportKey(Key.W, true);
        Run(1);
        Assert.Equal((-1, 1, 0), Axes);
        // Steering now has to travel from -1 to 1, which takes half a second, while the pedals
        // switch over at once.
        Devices.ReportKey(Key.A, false);
        Devices.ReportKey(Key.D, true);
        Devices.ReportKey(Key.W, false);
        Devices.ReportKey(Key.S, true);
        Run(0.25f);
        Assert.Equal(0, Axes.Steering, 0.01f); // half way after half the time
        Run(0.3f);
        Assert.Equal((1, 0, 1), Axes);
        // The keys stay down all the while, so input must return by itself when typing ends,
        // without a new press.
        Devices.IsTyping = true;
        Run(0.5f);
        Assert.Equal((0, 0, 0), Axes);
        Devices.IsTyping = false;
        Run(0.5f);
        Assert.Equal((1, 0, 1), Axes);
        GameState.IsInMenu = true; // the car on the stage stays there
        Run(0.5f);
        Assert.Equal((0, 0, 0), Axes);
    }

    [Fact]
    public void Gamepad_and_touch_input_is_analogue()
    {
        Devices.ReportPad(PadAxis.RightTrigger, 0.56f); // half of the way that counts
        // A stick this close to its centre counts as released, so a worn pad does not steer the
        // car.
        Devices.ReportPad(PadAxis.LeftX, 0.05f);
        Run(0.5f);
        Assert.Equal((0, 0.5f, 0), (Axes.Steering, MathF.Round(Axes.Gas, 3), Axes.Brake));
        Devices.ReportPad(PadAxis.LeftX, -1);
        // The trigger is still pulled to half, so 0.7 shows that the stronger of the two sources
        // wins.
        VirtualControls.SetAxis("Gas", this, 0.7f);
        VirtualControls.SetAxis("Brake", this, 0.2f);
        Run(0.5f);
        Assert.Equal((-1, 0.7f, 0.2f), Axes);
        // Without progressive gas the same 0.7 becomes full gas.
        ControlSettingsRuntime.SetIsProgressiveGas(false);
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
    }

    [Fact]
    public void Touch_buttons_steer_and_press_the_pedals()
    {
        var screen = Canvas.New("screen").Area;
        TouchControls.New(screen);
        Run(0.1f);
        var keys = new List<TouchPad>();
        // The buttons carry no names here, so they are picked out by their icons. Single fails if
        // an icon is missing or used twice.
        screen.Object.FindInChildren(keys);
        Touch(1, keys.Single(key => key.Icon == Icons.Throttle));
        Touch(2, keys.Single(key => key.Icon == Icons.Next));
        Run(0.6f);
        Assert.Equal((1, 1, 0), Axes);
        // A release is matched by finger number, so the position does not matter.
        Devices.ReportTouch(1, TouchPhase.Ended, default);
        Devices.ReportTouch(2, TouchPhase.Ended, default);
        Run(0.6f);
        Assert.Equal((0, 0, 0), Axes);

        static void Touch(int finger, TouchPad key) => Devices.ReportTouch(finger, TouchPhase.Began, key.Area.ScreenPoint(At.Middle));
    }

    [Fact]
    public void The_lower_half_of_the_gas_pedal_gives_less_gas_on_touch_screens()
    {
        var screen = Canvas.New("screen").Area;
        TouchControls.New(screen);
        Run(0.1f);
        var keys = new List<TouchPad>();
        screen.Object.FindInChildren(keys);
        var pedal = keys.Single(key => key.Icon == Icons.Throttle).Area;
        // The point is given as a share of the pedal's area: 0.2 is low on the pedal, and 0.8
        // below is in its upper half.
        Devices.ReportTouch(1, TouchPhase.Began, pedal.ScreenPoint(new(0.5f, 0.2f)));
        Run(0.1f);
        Assert.InRange(Axes.Gas, 0.2f, 0.6f);
        Devices.ReportTouch(1, TouchPhase.Moved, pedal.ScreenPoint(new(0.5f, 0.8f)));
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
        // The finger goes back to the low spot that gave part gas before, and now has to give full
        // gas.
        ControlSettingsRuntime.SetIsProgressiveGas(false);
        Devices.ReportTouch(1, TouchPhase.Moved, pedal.ScreenPoint(new(0.5f, 0.2f)));
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
    }

    [Theory]
    [InlineData(0.04f, 0f)]
    [InlineData(0.5f, 0.4737f)]
    [InlineData(-2f, -1f)]
    public void Tilt_steering_is_relative_to_how_the_device_was_held(float tilt, float steering)
    {
        // This first reading is how the device is held. It must come before tilt is chosen,
        // because that position then counts as straight ahead. The steering is what differs from
        // it: 0.04 is ignored, 0.5 gives (0.5 - 0.05) / 0.95 = 0.4737, and -2 is cut off at -1.
        Devices.ReportAcceleration(new(0.1f, -1, 0));
        Run(0.1f);
        ControlSettingsRuntime.SetControlMethod((int)InputManager.ControlMethod.Tilt);
        Devices.ReportAcceleration(new(0.1f + tilt, -1, 0));
        Run(0.1f);
        Assert.Equal(steering, Axes.Steering, 0.001f);
    }

    [Fact]
    public void The_pedals_do_nothing_on_foot_or_while_input_is_locked()
    {
        input.playerStateManager = input.Object.Add<PlayerVehicleStateManager>(player => player.CurrentState = PlayerState.Walk);
        Devices.ReportKey(Key.W, true);
        Devices.ReportKey(Key.Space, true);
        Run(0.5f);
        Assert.Equal((0, 0, 0), Axes);
        // A press of the jump key can be consumed once. The second call returns false although the
        // key is still down.
        Assert.True(InputManager.ConsumeJump());
        Assert.False(InputManager.ConsumeJump());

        input.playerStateManager.CurrentState = PlayerState.Driver;
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
        input.LockInput(input, true);
        Run(0.1f);
        Assert.Equal(0, Axes.Gas);
        // Locks are kept per owner, so what the drone locks and unlocks must not lift the lock
        // held by the input object.
        var drone = new SceneObject("drone").Add<CanvasElementsManager>();
        input.LockInput(drone, true);
        input.LockInput(drone, false); // another object still locks the car
        Run(0.1f);
        Assert.Equal(0, Axes.Gas);
        // Going to the menu drops the remaining locks. Their owners may be gone by then, and the
        // pedals would otherwise stay dead.
        GameState.IsInMenu = true; // the room was lost meanwhile
        Run(0.1f);
        GameState.IsInMenu = false;
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);

        // W is still down but is ignored from here on. It has to be released and pressed again
        // before it gives gas.
        input.ForgetPedals();
        Run(0.5f);
        Assert.Equal(0, Axes.Gas);
        Devices.ReportKey(Key.W, false);
        Run(0.1f);
        Devices.ReportKey(Key.W, true);
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
    }

    [Fact]
    public void The_gas_is_released_while_an_advert_is_shown()
    {
        Action<bool> end = static _ => { };
        // Shows no advert but keeps the callback that ends it, so the test decides when it closes.
        AdvertService.Screen = finished => end = finished;
        new SceneObject("adverts").Add<AdsManager>();
        Devices.ReportKey(Key.W, true);
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
        AdsManager.ShowRewardedAd("fuel", static () => { }, null);
        Run(0.1f);
        Assert.Equal(0, Axes.Gas);
        // W was held throughout, so the gas comes back without a new press.
        end(true);
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
    }

    [Fact]
    public void Cruise_control_ends_when_an_advert_is_shown()
    {
        var drive = new TestDrive("coupe");
        new SceneObject("input").Add<InputManager>();
        // This advert never finishes, so it is still showing when cruise control is checked.
        AdvertService.Screen = static _ => { };
        new SceneObject("adverts").Add<AdsManager>();
        Manoeuvres.Reach(drive, 60);
        drive.Car.carController.ActivateCruiseControl();
        Run(0.1f);
        Assert.True(drive.Car.carController.IsCruiseControlActive);
        AdsManager.ShowRewardedAd("fuel", static () => { }, null);
        Run(0.1f);
        Assert.False(drive.Car.carController.IsCruiseControlActive);
    }

    [Fact]
    public void An_open_panel_takes_the_arrow_keys_but_the_letter_keys_still_steer()
    {
        input.playerStateManager = input.Object.Add<PlayerVehicleStateManager>(player => player.CurrentState = PlayerState.Walk);
        var panel = new SceneObject("panel").Add<FocusPanel>().Object;
        Devices.ReportKey(Key.Space, true);
        Run(0.1f);
        // The open panel has taken Space, so the walking character must not jump.
        Assert.False(InputManager.ConsumeJump());
        Devices.ReportKey(Key.Space, false);

        input.playerStateManager.CurrentState = PlayerState.Driver;
        Run(0.1f);
        int presses = 0;
        new SceneObject("back", panel).Add<Button>().Clicked += () => presses++;
        Run(0.4f); // a new button ignores the first presses
        // The count runs on from key to key: it is still 0 after Space and 1 after Enter. The keys
        // are not released in between.
        foreach (var (key, pressed) in ((Key, int)[])[(Key.Space, 0), (Key.Enter, 1)]) // Space is the handbrake, and no answer
        {
            Devices.ReportKey(key, true);
            Run(0.1f);
            Assert.Equal(pressed, presses);
        }
        // Up and E would both give gas while driving, but the panel takes them. D is not used by
        // the panel and still steers.
        Devices.ReportKey(Key.Up, true);
        Devices.ReportKey(Key.E, true); // nitro, or the next tab
        Devices.ReportKey(Key.D, true);
        Run(1);
        Assert.Equal((1, 0, 0), Axes);
        // The keys are still held, so they must reach the car as soon as the panel has gone.
        panel.Destroy();
        Run(1);
        Assert.Equal((1, 1, 0), Axes);
    }

    /// <summary>The keys for walking then fly the drone, or do nothing.</summary>
    [Theory]
    [InlineData("a screen takes the keys")]
    [InlineData("the player rides along")]
    [InlineData("the world is unloaded")]
    public void A_character_stops_walking_when_its_player_loses_control(string why)
    {
        input.playerStateManager = input.Object.Add<PlayerVehicleStateManager>(player => player.CurrentState = PlayerState.Walk);
        Devices.ReportKey(Key.W, true);
        Run(0.1f);
        // Makes sure that the character was walking at first, or the zero at the end would prove
        // nothing.
        Assert.Equal(1, VirtualControls.Axis("Vertical"));
        // Each way of losing control leaves W pressed. The axis is static and would keep its last
        // value, even without the input object, unless it is set back to zero.
        if (why == "a screen takes the keys") input.LockInput(input, true);
        else if (why == "the world is unloaded") input.Object.Destroy();
        else input.playerStateManager.CurrentState = PlayerState.Passenger;
        Run(0.1f);
        Assert.Equal(0, VirtualControls.Axis("Vertical"));
    }

    [Fact]
    public void The_nitro_button_also_presses_the_gas()
    {
        // Called directly, as the button on the screen would do, with no gas key held.
        input.OnNitroDown();
        Run(0.1f);
        Assert.Equal(1, Axes.Gas);
        input.OnNitroUp();
        Run(0.1f);
        Assert.Equal(0, Axes.Gas);

        Devices.ReportKey(Key.E, true);
        Run(0.1f);
        Assert.True(InputManager.GetNitroHeld());
        input.LockInput(input, true); // the same key lifts the drone
        // No frame is run after the lock, so the answer must take the lock into account at the
        // moment of asking.
        Assert.False(InputManager.GetNitroHeld());
    }
}
