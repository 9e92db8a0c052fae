/*
 * Plays a shared car through several game worlds in one PeerTown and checks which events, values
 * and saves each world ends up with. The constructor lets Ann and Bob enter, spawns Ann's car and
 * waits until Bob's copy is ready. Do and Ask run code inside one world, and town.Run gives
 * messages the time to travel, so a result in another world is read after a run. Each world has
 * its own CarParts state and data folder. HandOver moves authority over the car, but does not tell
 * the owner who drives: tests do that with NoteDriver.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>Ann owns a car; others in the room see it, and sometimes drive it.</summary>
public sealed class DocumentInRoomTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava").FullName;
    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly PeerWorld ann, bob;

    public DocumentInRoomTests()
    {
        (ann, bob) = (Enter("ann"), Enter("bob"));
        town.Run(1);
        ann.Do(static () => CarParts.SpawnOwned("ann"));
        // Bob's copy appears some time after Ann's spawn. The half second that follows lets late
        // events arrive before a test starts to read them.
        Assert.True(town.RunUntil(() => bob.Ask(static () => CarParts.Values != null && CarParts.Values.IsReadyForConsumers)));
        town.Run(0.5);
    }

    public void Dispose()
    {
        // The worlds keep their saves in this folder, so they are shut down before it is removed.
        town.Dispose();
        Folders.Remove(folder);
    }

    PeerWorld Enter(string name)
    {
        var world = town.Enter(name);
        world.Do(CarParts.Prepare, Path.Combine(folder, name));
        return world;
    }

    static string WhatWasHeard(PeerWorld world) => world.Ask(CarParts.WhatWasHeard);

    [Fact]
    public void A_change_raises_its_events_once_for_the_owner_and_for_others()
    {
        Assert.Equal(CarParts.Everything, WhatWasHeard(ann));
        // Bob may hear more after the full load, so just the beginning is compared. Both calls
        // also empty the lists for the steps below.
        Assert.StartsWith(CarParts.Everything, WhatWasHeard(bob));

        ann.Do(static () =>
        {
            CarParts.Values.SpoilerId = 3;
            CarParts.Values.MaxRPM = 8000;
            CarParts.Values.MaxRPM = 8000;
            CarParts.Values.Clutch = 5;
        });
        town.Run(0.5);
        // The spoiler gives Values Spoiler, the engine speed Values Engine Drivetrain and the
        // clutch Values Powertrain Drivetrain. Setting 8000 a second time raises nothing.
        Assert.Equal("Values Spoiler Values Engine Drivetrain Values Powertrain Drivetrain", WhatWasHeard(ann));
        // The three changes reach Bob together, so Values and Drivetrain are raised once, and the
        // order is that of a full load.
        Assert.Equal("Values Engine Powertrain Drivetrain Spoiler", WhatWasHeard(bob));
        Assert.Equal((3, 8000, 5), bob.Ask(static () => (CarParts.Values.SpoilerId, CarParts.Values.MaxRPM, CarParts.Values.Clutch)));

        ann.Do(static () => CarParts.Values.SetPaint(0, new(new(1, 2, 3, 4), MaterialType.Chrome, BaseMaterialType.BodyPaint, "flake")));
        ann.Do(static () => CarParts.Values.GrimeAmountByte = 9);
        town.Run(0.5);
        Assert.Equal("Maintenance", WhatWasHeard(ann));
        // SetPaint raised nothing in Ann's own world, but Bob hears Paint and Values. The names
        // are sorted because their order is not part of the rule, though a duplicate would still
        // fail.
        Assert.Equal("Maintenance Paint Values", string.Join(' ', WhatWasHeard(bob).Split(' ').Order()));
        Assert.Equal("flake", bob.Ask(static () => CarParts.Values.GetPaint(0).customMaterialId));

        ann.Do(static () => CarParts.Values.RimPaintAxis = 1); // the same two paints on other wheels
        town.Run(0.5);
        Assert.Equal(("Values Rim", "Values Rim"), (WhatWasHeard(ann), WhatWasHeard(bob)));

        bob.Do(static () => CarParts.Values.Weight = 500); // Bob does not own the car
        town.Run(0.5);
        Assert.Equal(("", ""), (WhatWasHeard(ann), WhatWasHeard(bob)));
        Assert.Equal(1300, ann.Ask(static () => CarParts.Values.Weight));
    }

    [Fact]
    public void Changes_made_during_a_connection_hitch_still_raise_their_events()
    {
        WhatWasHeard(bob);
        // The second change follows 0.2 seconds after the first, inside the half second of
        // interruption. Bob may then see both as one new state, and must still hear about the
        // spoiler.
        PeerTown.Interrupt(bob, 0.5);
        ann.Do(static () => CarParts.Values.SpoilerId = 3);
        town.Run(0.2);
        ann.Do(static () => CarParts.Values.Clutch = 5);
        town.Run(1);
        Assert.Contains("Spoiler", WhatWasHeard(bob));
    }

    [Fact]
    public void A_late_joiner_receives_the_complete_car()
    {
        var carl = Enter("carl");
        Assert.True(town.RunUntil(() => carl.Ask(static () => CarParts.Values != null)));
        town.Run(0.5);
        // Carl enters when the car already stands there, and must hear one full load and nothing
        // more.
        Assert.Equal(CarParts.Everything, WhatWasHeard(carl));
        Assert.Equal((1300, 4, 100, false), carl.Ask(static () =>
            (CarParts.Values.Weight, CarParts.Values.CustomGearRatios!.Length, CarParts.Values.NitroCurrent, CarParts.Values.CanEdit)));
    }

    [Fact]
    public void Only_the_owner_saves_the_car_whoever_drives_it()
    {
        HandOver(ann, bob);
        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveFuelState(77, 0)); // the owner has not seen Bob drive
        town.Run(0.5);
        // A report from someone whom Ann has not noted as driver is ignored, so the full 60 litres
        // stay saved.
        Assert.Equal(60, ann.Ask(static () => CarParts.Saved!.currentFuelLiters));

        // Bob's player number is asked in his world and handed to Ann's as an argument.
        ann.Do(static bob => CarParts.Values.NoteDriver(new(bob)), bob.Ask(static () => RoomRunner.LocalPlayer.Number));
        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveFuelGrimeAndOilState(77, 0, 0, 0)); // within a second
        town.Run(0.5);
        // Bob reported an empty tank and no oil, but in so short a time he can have used little.
        // The report is limited to a believable loss and not rejected.
        Assert.InRange(ann.Ask(static () => CarParts.Saved!.currentFuelLiters), 50, 60);
        Assert.InRange(ann.Ask(static () => (int)CarParts.Saved!.oilCondition), 200, 255);

        bob.Do(static () =>
        {
            var values = CarParts.Values;
            values.CurrentFuelLiters = 58;
            values.MarkFuelInitialized();
            values.MaybeAutoSaveFuel(); // the first message to the owner
            values.CurrentFuelLiters = 55.5f;
            values.MaybeAutoSaveFuel(); // too small a change to send
            values.OilConditionByte = 220;
            values.MaybeAutoSaveOil();
        });
        town.Run(0.5);
        // 58 and not 55.5 shows that the second fuel message, a change of 2.5 litres, was not
        // sent. The oil report also updates Ann's live car.
        Assert.Equal((58f, (byte)220, (byte)220), ann.Ask(static () =>
            (CarParts.Saved!.currentFuelLiters, CarParts.Saved!.oilCondition, CarParts.Values.OilConditionByte)));
        // Bob drove the car, yet his own data folder holds no save of it.
        Assert.True(bob.Ask(static () => CarParts.Saved is null));

        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveFuelState(77, float.NaN));
        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveFuelState(77, 1e9f));
        town.Run(0.5);
        // Neither NaN nor the unknown fuel type 77 gets into the save, and 1e9 litres are cut down
        // to 60.
        Assert.Equal(((byte)FuelType.Octane95, 60f), ann.Ask(static () => ((byte)CarParts.Saved!.fuelType, CarParts.Saved!.currentFuelLiters)));

        bob.Do(static () => CarParts.Values.GrimeAmountByte = 20);
        bob.Do(static () => CarParts.Values.MaybeAutoSaveGrime()); // too little dirt to send, so it waits for the next driver
        HandOver(bob, ann);
        Assert.Equal((true, true), ann.Ask(static () => (CarParts.Values.CanPublishToWire, CarParts.Values.IsReadyForConsumers)));
        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveGrimeState(255)); // Bob is no longer allowed to
        town.Run(0.5);
        // The 20 that Bob left came over with the live car, but was not saved. His later report of
        // 255 changed neither value.
        Assert.Equal((0, 20), ann.Ask(static () => ((int)CarParts.Saved!.grimeAmount, (int)CarParts.Values.GrimeAmountByte)));
        // Compared with the saved 0, 20 was too little to store, but 26 is enough. Ann saves it
        // herself, without a message.
        ann.Do(static () => CarParts.Values.GrimeAmountByte = 26);
        ann.Do(static () => CarParts.Values.MaybeAutoSaveGrime());
        Assert.Equal(26, ann.Ask(static () => CarParts.Saved!.grimeAmount));
    }

    [Fact]
    public void Fuel_used_by_a_friend_is_checked_against_the_level_that_the_owner_left()
    {
        int bobsNumber = bob.Ask(static () => RoomRunner.LocalPlayer.Number);
        ann.Do(static () => CarParts.Values.NoteDriver(RoomRunner.LocalPlayer));
        ann.Do(static () => CarParts.Values.vehicleManager.carManager.carInternalState.CurrentFuel = 12); // another kind of fuel, without buying more
        HandOver(ann, bob);
        ann.Do(static bob => CarParts.Values.NoteDriver(new(bob)), bobsNumber);
        bob.Do(static () => CarParts.Values.RPC_RequestOwnerSaveFuelState((byte)FuelType.Octane98, 9));
        town.Run(0.5);
        // 9 is 3 litres below the 12 that Ann left, so it is accepted as reported. Measured from
        // the 60 of a full tank, it would be a loss of 51 litres and be limited.
        Assert.Equal(9, ann.Ask(static () => CarParts.Saved!.currentFuelLiters));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_friends_fuel_and_oil_report_is_limited_to_what_they_can_have_used(bool ownerGetsIn)
    {
        int bobsNumber = bob.Ask(static () => RoomRunner.LocalPlayer.Number);
        HandOver(ann, bob);
        ann.Do(static bob => CarParts.Values.NoteDriver(new(bob)), bobsNumber);
        bob.Do(static () =>
        {
            // An almost empty tank, ruined oil and another fuel type, all within moments of taking
            // over, are more than Bob can have caused.
            var telemetry = CarParts.Values.vehicleManager.carManager.carInternalState;
            (telemetry.CurrentFuel, telemetry.OilCondition) = (0.5f, 1);
            CarParts.Values.CurrentFuelType = FuelType.Octane92;
            CarParts.Values.SaveFuelStateOnly();
        });
        town.Run(1);
        if (ownerGetsIn)
        {
            HandOver(bob, ann);
            ann.Do(static () => CarParts.Values.NoteDriver(RoomRunner.LocalPlayer));
            town.Run(1);
        }
        // This save starts from Ann's side, so it would expose Bob's raw 0.5 litres if her world
        // had kept them. It must hold whether or not she has taken the car back.
        ann.Do(static () => CarParts.Values.vehicleManager.SaveWhatDrivingChanged()); // as when she quits
        Assert.InRange(ann.Ask(static () => CarParts.Saved!.currentFuelLiters), 45, 60);
        Assert.InRange(ann.Ask(static () => (int)CarParts.Saved!.oilCondition), 200, 255);
        Assert.Equal((byte)FuelType.Octane95, ann.Ask(static () => (byte)CarParts.Saved!.fuelType));
        if (ownerGetsIn) Assert.InRange(ann.Ask(static () => CarParts.Values.CurrentFuelLiters), 45, 60);
    }

    [Theory]
    [InlineData(true, false)]
    [InlineData(false, false)]
    [InlineData(true, true)]
    [InlineData(false, true)]
    public void A_payment_for_a_friends_car_is_refunded_if_the_owner_never_receives_it(bool hears, bool leaves)
    {
        HandOver(ann, bob);
        // Ann confirms a payment if she knows Bob as the driver. Without that no receipt comes,
        // and the refund is due.
        if (hears) ann.Do(static bob => CarParts.Values.NoteDriver(new(bob)), bob.Ask(static () => RoomRunner.LocalPlayer.Number));
        bob.Do(static () => CarParts.Values.AwaitReceipt(static () => CarParts.Refunds++));
        // A receipt gets a second to arrive before the car or Bob disappears.
        town.Run(1);
        if (leaves) bob.Do(static () => RoomRunner.Leave());
        else bob.Do(static () => RoomRunner.Despawn(CarParts.Values.NetworkedObject)); // the owner has vanished, and the car goes too
        town.Run(1);
        // The count is kept in Bob's world, where the callback runs. Exactly 1 also rules out a
        // second refund for the same payment.
        Assert.Equal(hears ? 0 : 1, bob.Ask(static () => CarParts.Refunds));
    }

    void HandOver(PeerWorld from, PeerWorld to)
    {
        // Authority is given up first and has time to become free before the other world asks for
        // it.
        from.Do(static () => CarParts.Values.NetworkedObject.ReleaseAuthority());
        town.Run(0.3);
        to.Do(static () =>
        {
            // Comes before the request, so that the empty car does not give the new authority away
            // again.
            CarParts.Values.vehicleManager.SuppressEmptyParkRelease(); // nobody sits in it
            CarParts.Values.NetworkedObject.RequestAuthority();
        });
        // Waits until the new holder can write the telemetry, which the tests do next. A hand-over
        // that does not finish fails here and not in a later, less clear assertion.
        Assert.True(town.RunUntil(() => to.Ask(static () => CarParts.Values.TryGetInternalState(out var telemetry) && telemetry.CanWriteState)));
    }
}
