/*
 * Checks how a car's live values, its JSON file and a copy from another device stay in step.
 * CarInMenu and CarInWorld set up the static CarParts.Values in one of its two modes; a test then
 * changes that live car and compares it with CarParts.Saved. Live edits reach the file only
 * through a commit, a save or an autosave, and most cases turn on that gap. The game state is
 * static, so Restart has to run before a car is set up, and a second Restart on the same folder
 * plays the part of closing and reopening the game.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>The car's document as a player without others sees it, in the menu and in a room of their own.</summary>
public sealed class DocumentTests : IDisposable
{
    /// <summary>
    /// xUnit creates a new instance for each test, so no two tests share car files, while a Restart
    /// within one test finds the files written before it.
    /// </summary>
    readonly string folder = Directory.CreateTempSubdirectory("kestrava").FullName;

    public DocumentTests() => Restart();
    public void Dispose() => Folders.Remove(folder);

    /// <summary>
    /// Begins the loop anew but leaves the folder alone: saved values come back, unsaved ones are
    /// lost. The fuel test depends on this when grime of 60 returns as 52.
    /// </summary>
    void Restart()
    {
        GameLoop.Begin();
        CarParts.Prepare(folder);
    }

    /// <summary>
    /// The menu flag comes first because it selects which set of values the properties reach, and
    /// the key has to be set before InitializeCar, which looks up the car's file by it.
    /// </summary>
    static CarValuesManager CarInMenu()
    {
        GameState.IsInMenu = true;
        Templates.Build(CarParts.Build);
        CarParts.Values.ownedCarKey = CarParts.Key;
        CarParts.Values.InitializeCar();
        return CarParts.Values;
    }

    /// <summary>
    /// The room's player and the owner of the spawned car carry the same id, so the car counts as
    /// this player's own.
    /// </summary>
    static CarValuesManager CarInWorld()
    {
        GameState.IsInMenu = false;
        RoomRunner.StartAlone("ann");
        CarParts.SpawnOwned("ann");
        return CarParts.Values;
    }

    [Fact]
    public void Menu_and_room_keep_separate_car_values()
    {
        var car = CarInWorld();
        car.Weight = 1200;
        GameState.IsInMenu = true;
        // The menu's set is still untouched here, so it shows zeros and not the 1200 just written
        // in the room.
        Assert.Equal((0f, false, (ushort)0), (car.Weight, car.IsInitialized, car.ChangeFlags));
        car.Weight = 900;
        car.SetPaint(3, new(new(9, 9, 9, 9), default, default));
        car.CurrentFuelType = (FuelType)7;
        GameState.IsInMenu = false;
        Assert.Equal((1200, true), (car.Weight, car.IsInitialized));
        Assert.NotEqual(9, car.GetPaint(3).color.r);
        // Slots outside the paint range give a default paint and do not throw, at the upper end as
        // well as below zero.
        Assert.Equal((default, default), (car.GetPaint(16), car.GetPaint(-1)));
    }

    [Fact]
    public void Values_that_make_a_car_undrivable_are_rejected()
    {
        var car = CarInMenu();
        car.Weight = 0;
        // A weight of 0 leaves IsInitialized as it was; the live check alone makes the car
        // unready.
        Assert.Equal((CarDriveReadyFail.Weight, true, false), (car.EvaluateLiveDriveReady(), car.IsInitialized, car.IsReadyForConsumers));
        // The flag has to go off first, because the rule is enforced when it is switched on: with
        // a weight of 0 the setter refuses and it stays false.
        car.IsInitialized = false;
        car.IsInitialized = true;
        Assert.False(car.IsInitialized);
        car.InitializeCar(); // the file is still good
        Assert.True(car.IsReadyForConsumers);

        // A tyre without width fails the commit as a whole, and the file keeps the 235 it had.
        car.FrontWheel = car.FrontWheel with { tireWidth = 0 };
        Assert.False(car.CommitAppearanceFromLive());
        Assert.Equal(235, CarParts.Saved!.visual!.frontWheel.tireWidth);
    }

    [Fact]
    public void A_broken_car_file_is_repaired_from_the_stock_model()
    {
        CarInMenu();
        string path = CarJsonHandler.GetFilePath(CarParts.Key);
        // Gives the file recognisable values, so that the check after the repair can tell what was
        // kept (spoiler 5, fuel 17) from what was taken from the model (weight 1300 in place of
        // 555).
        CarJsonHandler.TryPatchDocument(CarParts.Key, file =>
        {
            file.carValues.visual!.spoilerId = 5;
            file.carValues.visual.rearWheel = new(2, 305, 30, 20);
            file.carValues.currentFuelLiters = 17;
            file.carValues.weight = 555;
            file.carValues.looksChosen = file.carValues.buildChosen = 7;
        }, createIfMissing: false);
        // The ride height of 0 is what makes the file undrivable; a weight of 555 alone would be
        // an ordinary value.
        BreakSuspension(path);

        Restart();
        var car = CarInMenu();
        Assert.Equal((1300, 5, 17, 0.35f), (car.Weight, car.SpoilerId, car.CurrentFuelLiters, car.SuspensionSettings.front.damping.rideHeight));
        // The radius follows the rear wheel that was kept: 30 % of 305 mm is 0.0915 m, plus half
        // of 20 inches, 0.254 m, makes 0.3455 m.
        Assert.Equal(0.3f * 0.305f + 10 * 0.0254f, car.WheelRadius, 1e-5f);
        Assert.True(CarParts.Saved!.IsDriveReady());
        // The looks survived and keep their mark of 7, while the build was reset and loses its
        // mark, so a copy from elsewhere can replace it.
        Assert.Equal((7, CarValuesData.NeverChosen), (CarParts.Saved.looksChosen, CarParts.Saved.buildChosen)); // the reset springs may come from elsewhere
    }

    [Fact]
    public void A_lost_car_file_is_restored_from_the_server()
    {
        var car = CarInMenu();
        // Loaded before the file is deleted, this separate object plays the server's copy.
        var there = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(CarParts.Key))!;
        there.carValues.looksChosen = there.carValues.buildChosen = 0; // as it came, without any choice of the player
        there.carValues.visual!.spoilerId = 5;
        there.carValues.iceSystem!.turbo = 1.35f;
        // The file holds the upgrades beside the car values, but Follow receives only the car
        // values, so they have to be carried inside them.
        there.carValues.upgrades = there.upgrades;
        CarJsonHandler.DeleteCarFile(CarParts.Key);

        // With no file left, this creates a new one without spoiler 5. Follow must then prefer the
        // server's copy even though its marks are 0.
        car.InitializeCar();
        Assert.NotEqual(5, CarParts.Saved!.visual!.spoilerId);
        Assert.Equal(CarNews.Choice, CarJsonHandler.Follow(CarParts.Key, there.carValues));
        Assert.Equal((5, 1.35f), (CarParts.Saved.visual!.spoilerId, CarParts.Saved.iceSystem!.turbo));
    }

    [Fact]
    public void The_latest_fuel_and_oil_levels_win_across_devices()
    {
        var car = CarInMenu();
        car.SaveFuelGrimeAndOilState();
        Assert.Equal(0, CarParts.Saved!.conditionChanged); // it was only parked here
        var there = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(CarParts.Key))!;
        (there.carValues.currentFuelLiters, there.carValues.oilCondition) = (21, 77);
        // Stamps the other device's levels as changed; the local file still has 0 there, so the
        // other copy is the later one.
        there.NoteChangedCondition();
        var news = CarJsonHandler.Follow(CarParts.Key, there.carValues);
        Assert.Equal(CarNews.Condition, news); // does not interrupt work on the car
        // Brings the followed levels into the live car. Without it the save below would write the
        // old live levels over 21 and 77. As nothing differs after it, the save also leaves the
        // stamp alone.
        car.TakeNews(news);
        car.SaveFuelGrimeAndOilState();
        Assert.Equal((21f, (byte)77, there.carValues.conditionChanged),
            (CarParts.Saved!.currentFuelLiters, CarParts.Saved.oilCondition, CarParts.Saved.conditionChanged));

        // A change made here gets a later stamp than the other copy, so following that same copy
        // again brings no news and the 40 litres stay.
        car.CurrentFuelLiters = 40;
        Assert.True(car.SaveFuelStateOnly());
        Assert.Equal(CarNews.None, CarJsonHandler.Follow(CarParts.Key, there.carValues));
        Assert.Equal(40, CarParts.Saved!.currentFuelLiters);
    }

    [Fact]
    public void Fuel_dirt_and_oil_survive_a_restart()
    {
        var car = CarInWorld();
        car.MarkFuelInitialized();
        // Saves fall at 57, 54 and 51 litres. The last litre down to 50 is too small a change, so
        // 51 is what the restart finds. Steps of 0.25 are exact in a float, so the loop really
        // ends on 50.
        for (float liters = 60; liters >= 50; liters -= 0.25f) // 5 % of the tank are 3 litres
        {
            car.CurrentFuelLiters = liters;
            car.MaybeAutoSaveFuel();
        }
        // A save every 26 steps gives 26 and 52; the 8 steps from there to 60 stay unsaved.
        for (int grime = 0; grime <= 60; grime++)
        {
            car.GrimeAmountByte = (byte)grime;
            car.MaybeAutoSaveGrime();
        }
        car.OilConditionByte = 230; // 25 steps: not yet worth a save
        car.MaybeAutoSaveOil();

        Restart();
        var again = CarInWorld();
        Assert.Equal((51f, (byte)52, (byte)255), (again.CurrentFuelLiters, again.GrimeAmountByte, again.OilConditionByte));

        // One litre and 25 oil steps are both too little for an autosave, so the values checked
        // below can only come from leaving the room.
        again.MarkFuelInitialized();
        again.CurrentFuelLiters = 50;
        again.OilConditionByte = 230;
        RoomRunner.Leave(); // saves all of it
        Assert.Equal((50f, (byte)230), (CarParts.Saved!.currentFuelLiters, CarParts.Saved.oilCondition));
    }

    [Fact]
    public void A_save_that_failed_on_a_full_disk_is_retried_later()
    {
        var car = CarInWorld();
        car.MarkFuelInitialized();
        string noRoom = CarJsonHandler.GetFilePath(CarParts.Key) + ".tmp";
        // A directory under the temporary file's name makes the write fail, much as a full disk
        // would, without filling one.
        Directory.CreateDirectory(noRoom);
        int tries = 0;
        void Hear(LogLevel level, string line) => tries += line.Contains("write failed") ? 1 : 0;
        Log.Written += Hear;
        BuildLoggingRuntime.LogsEnabled = true;
        Drive(seconds: 2);
        BuildLoggingRuntime.LogsEnabled = false;
        Log.Written -= Hear;
        // Two seconds are about 120 steps with three autosave calls each, yet just one write was
        // tried: after a failure, fuel, grime and oil all wait before the next attempt.
        Assert.Equal(1, tries);

        Directory.Delete(noRoom);
        Drive(seconds: 5);
        Assert.Equal((50f, (byte)60, (byte)100), (CarParts.Saved!.currentFuelLiters, CarParts.Saved.grimeAmount, CarParts.Saved.oilCondition));

        // Sets the same levels after each step, so the unsaved change stays equally large
        // throughout. The steps move the game's time on, which the retry waits for; the loop
        // itself takes hardly any real time.
        void Drive(float seconds)
        {
            for (float time = 0; time < seconds; time += 1 / 60f)
            {
                GameLoop.Step(1 / 60f);
                (car.CurrentFuelLiters, car.GrimeAmountByte, car.OilConditionByte) = (50, 60, 100);
                car.MaybeAutoSaveFuel();
                car.MaybeAutoSaveGrime();
                car.MaybeAutoSaveOil();
            }
        }
    }

    [Fact]
    public void Only_confirmed_changes_are_saved()
    {
        var car = CarInMenu();
        // Taken before the edits, as the state that the revert at the end returns to.
        var before = car.CopyLiveVisual();
        car.SpoilerId = 4;
        car.RearWheel = new(1, 255, 35, 18);
        car.Vinyls = [new() { netId = 7 }];
        // The setters change only the live car; the file still has no spoiler.
        Assert.Equal(-1, CarParts.Saved!.visual!.spoilerId);

        Assert.True(car.CommitAppearanceFromLive());
        // The general commit stores spoiler and wheels but leaves out the vinyls, hence the length
        // of 0; they need the commit of their own below.
        Assert.Equal((4, 0, car.WheelRadius), (CarParts.Saved.visual!.spoilerId, CarParts.Saved.visual.vinyls!.Length, CarParts.Saved.wheelRadius));
        // 35 % of 255 mm is 0.08925 m, plus half of 18 inches, 0.2286 m, makes 0.31785 m.
        Assert.Equal(0.35f * 0.255f + 9 * 0.0254f, car.WheelRadius, 1e-5f);

        Assert.True(car.CommitVinylAppearanceFromLive(VinylTarget.CarBody));
        Assert.Equal(7, CarParts.Saved.visual!.vinyls![0]!.netId);

        // The result is dropped on purpose: the call empties the record, so the one below lists
        // only what the revert raised.
        CarParts.WhatWasHeard();
        // The request only notes the wanted look; the flush applies it and clears the pending
        // mark.
        car.RequestPendingVisualRevert(before);
        car.TryFlushPendingVisualRevert();
        Assert.Equal((-1, false), (car.SpoilerId, car.HasPendingVisualRevert));
        Assert.Equal("Values Rim Tire Paint BodyKit Brake Spoiler LicensePlate Parts Lights", CarParts.WhatWasHeard());

        // Without a key there is no file to write to, so a commit reports false.
        car.ownedCarKey = "";
        Assert.False(car.CommitSuspensionFromLive());
    }

    [Fact]
    public void Gears_after_the_first_invalid_ratio_are_ignored()
    {
        var car = CarInWorld();
        // The 0 ends the list, so the valid 1 behind it is dropped too.
        car.ApplyCustomGearRatios([3.2f, 2.1f, 0, 1]);
        Assert.Equal([3.2f, 2.1f], car.CustomGearRatios!);
        // With an invalid first ratio nothing usable is left, and the earlier two gears stay in
        // force.
        car.ApplyCustomGearRatios([0, 5]);
        Assert.Equal((3.2f, 2), (car.LeadingDriveGear, car.CustomGearRatios!.Length));
        // All twelve ratios are valid, from 5 down to about 0.42, so only the upper limit shortens
        // the list.
        car.ApplyCustomGearRatios([.. Enumerable.Range(1, 12).Select(static gear => 5f / gear)]);
        Assert.Equal(CarValuesManager.MaxCustomGearRatios, car.CustomGearRatios!.Length);
    }

    [Fact]
    public void The_nitro_level_is_replicated_in_steps()
    {
        var car = CarInWorld();
        Assert.True(car.TryGetInternalState(out var telemetry));
        Assert.Equal((100f, (byte)255), (car.NitroCurrent, telemetry.NitroAmount));
        (float Level, byte Told)[] moves = [(50, 128), (49.2f, 128), (48.4f, 123), (0.9f, 2), (0, 0), (200, 255)];
        foreach (var (level, told) in moves)
        {
            car.NitroCurrent = level;
            Assert.Equal(told, telemetry.NitroAmount);
        }
    }

    [Fact]
    public void Reading_and_changing_values_allocates_no_memory()
    {
        var car = CarInWorld();
        GameLoop.Step(1 / 60f);
        int heard = 0;
        var listening = RoomRunner.Spawn("car").Get<CarValuesManager>()!;
        listening.OnEngineChanged += _ => heard++;
        // The rounds below read the length of the custom material's name, so this paint has to
        // have one.
        listening.SetPaint(2, new(NetworkColor.White, MaterialType.Pearl, BaseMaterialType.BodyPaint, "flake"));
        // The first hundred rounds take the one-time allocations, such as those of compiling, out
        // of the measurement. The counter covers this thread alone, so tests on other threads do
        // not disturb it.
        float sum = Use(listening, 100);
        long before = GC.GetAllocatedBytesForCurrentThread();
        sum += Use(listening, 1000);
        long garbage = GC.GetAllocatedBytesForCurrentThread() - before;
        // 100 and 1000 rounds with one engine event each make 1100.
        Assert.Equal((0, 1100), (garbage, heard));
        Assert.NotEqual(0, sum);

        static float Use(CarValuesManager car, int times)
        {
            float sum = 0;
            for (int i = 1; i <= times; i++)
            {
                // Alternates between two values so that every round is a real change and raises
                // the event.
                car.MaxRPM = car.MaxRPM == 7500 ? 7000 : 7500;
                sum += car.MaxRPM + car.SuspensionSettings.front.damping.rideHeight + car.RearWheel.tireWidth
                    + car.LeadingDriveGear + car.GetPaint(2).customMaterialId!.Length;
                // Emptying the list each round keeps it from growing, which would itself allocate.
                CarParts.Heard.Clear();
            }
            return sum;
        }
    }

    /// <summary>
    /// Rewrites the whole file with a ride height of 0, and asserts the write so that a failure
    /// shows here and not as a puzzling repair.
    /// </summary>
    static void BreakSuspension(string path)
    {
        var file = CarJsonHandler.LoadAll(path)!;
        file.carValues.suspensionSettings.front.damping.rideHeight = 0;
        Assert.True(CarJsonHandler.WriteWrapper(CarParts.Key, path, file));
    }
}
