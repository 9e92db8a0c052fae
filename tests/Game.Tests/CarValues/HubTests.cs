/*
 * Exercises CarManager on a car spawned in a room with a single player: lights, performance
 * modifiers and the gear shown to others. The constructor builds a fresh room and car for each
 * test, with the player as the car's owner. Changes go through the hub, and the tests read the
 * result there, in its light manager or in the replicated telemetry.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Tests.CarValues;

public class HubTests
{
    readonly CarManager hub;

    public HubTests()
    {
        GameLoop.Begin();
        GameState.IsInMenu = false;
        RoomRunner.AddTemplate("car", CarParts.Build);
        RoomRunner.StartAlone("ann");
        hub = RoomRunner.Spawn("car", car => car.Get<Game.Vehicles.VehicleManager>()!.VehicleOwnerUserId = "ann").Get<CarManager>()!;
    }

    [Fact]
    public void Lights_work_only_with_the_ignition_on()
    {
        Assert.False(hub.ChangeHeadlightState());
        hub.SetIgnitionState(true);
        Assert.True(hub.ChangeHeadlightState() && hub.ChangeBrakeLightState(true) && hub.ChangeRightSignalState());
        // The right signal was just switched on; the left one replaces it.
        Assert.True(hub.ChangeLeftSignalState());
        Assert.False(hub.RightSignal);
        hub.SetIgnitionState(false);
        hub.TryGetLightState(out bool left, out _, out _, out bool brake, out bool head, out _, out bool ignition);
        Assert.Equal((false, false, false, false), (left, brake, head, ignition));
        hub.SetIgnitionState(true);
        // Switching off put everything out, but the headlight's setting was remembered and comes
        // back with the ignition, unlike signal and brake light.
        Assert.Equal((true, false, false), (hub.Headlight, hub.LeftSignal, hub.BrakeLight));
        Assert.True(hub.carLightManager.HeadlightOn);
    }

    [Fact]
    public void Performance_modifiers_multiply()
    {
        hub.SetPerformanceModifier("fuel", 0.5f);
        hub.SetPerformanceModifier("heat", 0.8f);
        // 0.5 times 0.8 is 0.4.
        Assert.Equal(0.4f, hub.performanceScale, 1e-6f);
        hub.RemovePerformanceModifier("fuel");
        // A modifier above 1 counts as 1: with fuel removed, 0.8 remains and not 1.36.
        hub.SetPerformanceModifier("oil", 1.7f);
        Assert.Equal(0.8f, hub.performanceScale);
        hub.ClearPerformanceModifiers();
        Assert.Equal(1, hub.performanceScale);
    }

    [Fact]
    public void Only_the_peer_with_authority_changes_the_displayed_gear()
    {
        var telemetry = hub.carInternalState;
        Assert.True(telemetry.CanWriteState);
        Assert.Equal("1", telemetry.CurrentGear);
        hub.gear = -1;
        Assert.Equal("R", telemetry.CurrentGear);

        // The test gives up authority and lets one step pass before it tries to shift again. The
        // gear then stays at -1, as the write is ignored and not merely kept from the others.
        hub.NetworkedObject.ReleaseAuthority();
        GameLoop.Step(1 / 60f);
        hub.gear = 3; // without authority over the car
        Assert.Equal((-1, false), (hub.gear, telemetry.CanWriteState));
    }
}
