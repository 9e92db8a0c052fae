/*
 * Plays through saving and loading with real files in a temporary folder, then damages, deletes,
 * copies or locks those files and checks what the next start makes of them. Many of the tests
 * start the game, change something through the JSON handlers, quit so that pending saves reach the
 * disk, tamper with the files and start again. PlayALittle and Remember boil the game's state down
 * to one text, so that a loss anywhere in it shows as a difference. The state lives in static
 * members such as UserDetails.Instance, so a value needed after a restart has to be taken before
 * it.
 */
using System.Text.Json.Nodes;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Liveries;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Saves;

/// <summary>What the game remembers from one start to the next, and how it handles damaged or foreign files.</summary>
public sealed class SaveTests : SaveFolder
{
    /// <summary>
    /// Looks up the instance at each use, so after a restart it gives the newly loaded player and
    /// not the earlier one. It is null until the account has been loaded, so StartWithAccount has
    /// to come first.
    /// </summary>
    static UserDetails Player => UserDetails.Instance!;

    [Fact]
    public void A_new_player_and_their_car_are_there_after_a_restart()
    {
        StartWithAccount();
        Assert.Equal((AccountInfo.ProvisionalUserId, true, 40000), (Player.Account.UserId, Player.Account.IsGuest, Player.Progress.Cash));
        Assert.False(AccountInfo.IsRealUserId(Player.Account.UserId));
        // Neither value is known in advance, so both are noted while the first game runs. A second
        // start that made another new player would show up as a difference here.
        var (device, name) = (Player.Account.DeviceId, Player.Account.Username);
        string key = Mint();
        GameLoop.Quit();

        StartWithAccount();
        Assert.Equal((device, name, key), (Player.Account.DeviceId, Player.Account.Username, Player.SelectedOwnedCarKey));
        Assert.Equal([3, 2, 1], CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!.iceSystem!.gearRatios!);
        Assert.True(CarJsonHandler.HasSelectedCar());
    }

    [Fact]
    public void A_car_save_cannot_be_opened_under_another_key()
    {
        string key = Mint(), other = CarJsonHandler.BuildOwnedCarKey("supercar", CarJsonHandler.CreateInstanceId());
        // The bytes stay the same and only the file's name changes. A car save is encrypted with
        // additional data made from its key, so under another key it must count as damaged:
        // nothing is loaded, the file is backed up, and the car it was copied from still opens.
        File.Copy(CarJsonHandler.GetFilePath(key), CarJsonHandler.GetFilePath(other));
        Assert.Null(CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(other)));
        Assert.Single(BackupsOf(CarJsonHandler.GetFilePath(other)));
        Assert.NotNull(CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key)));
    }

    /// <summary>Account, car, settings and progress, each with something to recognise it by. Returns their files and what stands in them.</summary>
    (string[] Files, string Memory) PlayALittle()
    {
        StartWithAccount();
        string car = CarJsonHandler.GetFilePath(Mint());
        GameSettingsJsonHandler.GetData().Quality = 3;
        GameSettingsJsonHandler.Save();
        ProgressionJsonHandler.GetData().QuickQueueIndex = 5;
        ProgressionJsonHandler.Save();
        // The saves above are only requested, so the game has to quit before the files are
        // complete. Remember then starts it again, so the expected text comes from the disk and
        // not from what was still in memory.
        GameLoop.Quit();
        return ([PathOf("userDetails.json"), PathOf("settings.json"), PathOf("progression.json"), car], Remember());
    }

    /// <summary>What the game remembers after a new start.</summary>
    string Remember()
    {
        StartWithAccount();
        // Gives null for a car that cannot be loaded, which prints as nothing. An intact new car
        // adds its key and a 3 for its three gears, so a car that is listed but lost still changes
        // the text.
        static int? GearsOf(string key) => CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key))?.carValues.iceSystem!.gearRatios!.Length;
        string cars = string.Join(' ', Player.OwnedCarKeys.Select(static key => $"{key} {GearsOf(key)}"));
        string memory = $"{Player.Account.DeviceId} {GameSettingsJsonHandler.GetData().Quality} {ProgressionJsonHandler.GetData().QuickQueueIndex} {cars}";
        GameLoop.Quit();
        return memory;
    }

    [Fact]
    public void A_damaged_or_missing_save_is_restored_from_its_copy()
    {
        var (files, memory) = PlayALittle();
        foreach (string path in files)
        {
            byte[] whole = File.ReadAllBytes(path);
            File.Delete(path);
            Assert.Equal(memory, Remember());
            // Tries about a dozen places spread over the file: 600 bytes give steps of 50 and so
            // 12 places. The step is at least 1, because a file under 12 bytes would otherwise
            // give 0 and the loop would never end.
            for (int i = 0; i < whole.Length; i += Math.Max(whole.Length / 12, 1))
            {
                byte[] changed = [.. whole];
                // Byte 4 holds the version. 1 ^ 1 gives 0, an older one, whereas 1 ^ 0x10 would
                // give 17 and be refused as newer instead of being restored.
                changed[i] ^= i == 4 ? (byte)1 : (byte)0x10; // not to a higher version, which is a case of its own
                // Besides the changed byte, the file is also cut off at the same place. At i = 0
                // that leaves an empty file.
                foreach (byte[] damaged in (byte[][])[changed, whole[..i]])
                {
                    File.WriteAllBytes(path, damaged);
                    Assert.Equal(memory, Remember());
                    // The damaged bytes must be set aside unaltered before the copy takes their
                    // place. The backup is deleted afterwards, as the next round would otherwise
                    // find two.
                    string backup = Assert.Single(BackupsOf(path));
                    Assert.Equal(damaged, File.ReadAllBytes(backup));
                    File.Delete(backup);
                }
            }
        }
    }

    [Fact]
    public void A_save_is_moved_aside_when_its_copy_is_damaged_too()
    {
        var (files, memory) = PlayALittle();
        foreach (string path in files)
        {
            byte[] whole = File.ReadAllBytes(path);
            // One missing byte makes the file unreadable and the empty copy cannot replace it, so
            // this part of the memory has to be lost. Only one of the files is spoilt per round,
            // which shows that each of them is reported.
            File.WriteAllBytes(path, whole[..^1]);
            File.WriteAllBytes($"{path}.copy", []);
            Assert.NotEqual(memory, Remember());
            Assert.Single(BackupsOf(path));
            Assert.Contains("could not be opened", ReadAfterLoading());
            // The untouched bytes alone must bring everything back, and a start without a loss
            // must leave the toast empty. The notice therefore belongs to one start and does not
            // carry over.
            File.WriteAllBytes(path, whole);
            Assert.Equal(memory, Remember());
            Assert.Empty(ReadAfterLoading());
        }

        static string ReadAfterLoading()
        {
            // The toast is built anew for each call, so the text read below is what TellOfLoss has
            // just put there. Empty text means there was nothing to tell.
            InfoToast.Build(Canvas.New("toast").Area);
            LocalSaveMaintenance.TellOfLoss();
            return InfoToast.Instance!.infoToastText.Content;
        }
    }

    [Fact]
    public void Damaged_saved_designs_are_restored_from_their_copy()
    {
        StartWithAccount();
        SavedVinylGroupManager.SaveGroup([new() { netId = 7 }]);
        GameLoop.Quit();
        string path = PathOf("saved_vinyl_groups.json");
        byte[] half = File.ReadAllBytes(path)[..^20];

        // The first is cut off by 20 bytes. The other two are valid JSON with a null where a list
        // or a vinyl belongs, so being parseable is not enough for the file to be accepted.
        foreach (byte[] unsound in (byte[][])[half, [.. """{"groups":null}"""u8], [.. """{"groups":[{"vinyls":[null]}]}"""u8]])
        {
            File.WriteAllBytes(path, unsound);
            StartWithAccount();
            Assert.Equal(7, SavedVinylGroupManager.GetAllGroups().Single().vinyls.Single().netId);
            GameLoop.Quit();
        }

        // The file still holds the last unsound text, since reading from the copy does not rewrite
        // it. With the copy cut off as well, the list comes out empty and the file is backed up.
        // That there is one backup shows that the rounds above made none.
        File.WriteAllBytes($"{path}.copy", half);
        StartWithAccount();
        Assert.Empty(SavedVinylGroupManager.GetAllGroups());
        Assert.Single(BackupsOf(path));
        GameLoop.Quit();
    }

    [Fact]
    public void A_save_of_a_newer_game_version_is_refused_and_left_unchanged()
    {
        foreach (string path in PlayALittle().Files)
        {
            byte[] whole = File.ReadAllBytes(path);
            // Puts 2, one above the current version, into byte 4 and leaves the rest as it was. A
            // refused file must keep that byte, as it must be neither replaced by its copy nor
            // saved over.
            File.WriteAllBytes(path, [.. whole[..4], 2, .. whole[5..]]);
            Start();
            GameSettingsJsonHandler.GetData(); // is needed before the saves are checked
            Assert.Contains("newer version", Assert.Throws<IOException>(LocalSaveMaintenance.EnsureReadable).Message);
            Assert.Equal(2, File.ReadAllBytes(path)[4]);
            // The check passes again without a new start, so a refusal is not remembered. It also
            // means that the next round has only its own file to complain about.
            File.WriteAllBytes(path, whole);
            LocalSaveMaintenance.EnsureReadable();
        }
    }

    [Fact]
    public void A_save_of_a_newer_game_version_is_also_refused_when_only_its_copy_is_left()
    {
        string path = PlayALittle().Files[0];
        byte[] whole = File.ReadAllBytes(path);
        // With the file gone and a newer copy beside it, the player must not be taken for a new
        // one, because the next save would then replace the copy.
        File.Delete(path);
        File.WriteAllBytes($"{path}.copy", [.. whole[..4], 2, .. whole[5..]]);
        Start();
        Assert.Contains("newer version", Assert.Throws<IOException>(LocalSaveMaintenance.EnsureReadable).Message);
    }

    [Fact]
    public void A_second_game_in_the_same_folder_is_told_that_one_is_already_running()
    {
        // Opening the lock file without sharing stands in for the first game. The second one must
        // fail to claim the folder and must not write its preferences there either, which is why
        // Flush returns false.
        using (new FileStream(PathOf("running.lock"), FileMode.Create, FileAccess.ReadWrite, FileShare.None))
        {
            Assert.Contains("already running", Assert.Throws<IOException>(Storage.Claim).Message);
            Preferences.SetText("window", "of the second game");
            Assert.False(Preferences.Flush());
        }
        Start();
        Storage.Claim();
        // Claiming twice must not trip over the game's own lock. That the file cannot be opened
        // afterwards shows that the lock is still held, and opening it after Quit shows that it
        // was released.
        Storage.Claim();
        Assert.Throws<IOException>(() => File.OpenRead(PathOf("running.lock")));
        GameLoop.Quit();
        File.OpenRead(PathOf("running.lock")).Dispose();

        File.SetAttributes(PathOf("running.lock"), FileAttributes.ReadOnly); // copied from a disc
        Start();
        Storage.Claim();
        Assert.Throws<IOException>(() => File.OpenRead(PathOf("running.lock")));
        // Windows does not delete a read-only file, so the attribute is taken off before Dispose
        // removes the folder.
        File.SetAttributes(PathOf("running.lock"), FileAttributes.Normal);
    }

    [Fact]
    public void Without_the_key_the_game_starts_fresh_and_backs_up_the_old_saves()
    {
        StartWithAccount();
        string car = CarJsonHandler.GetFilePath(Mint());
        GameLoop.Quit();
        // The key can be recovered from the preferences as well as from saves.key, so all of these
        // files have to go for it to be really lost.
        foreach (string file in (string[])["preferences.json", "preferences.json.bak", "saves.key"]) File.Delete(PathOf(file));

        StartWithAccount();
        Assert.Empty(Player.OwnedCarKeys);
        // The new player owns no cars, yet the old car's file must not stay where it was. It is
        // moved to a backup even though no list names it any more.
        Assert.False(File.Exists(car));
        Assert.Single(BackupsOf(car));
        Assert.Single(BackupsOf(PathOf("userDetails.json")));
    }

    [Theory]
    [InlineData("")]
    [InlineData("{\"a\"")]
    public void Saves_still_open_when_the_preferences_are_damaged(string damaged)
    {
        string memory = PlayALittle().Memory;
        // The preferences and their backup are spoilt alike, once empty and once cut off in the
        // middle, so the key can only come from saves.key. The damaged text is kept under a name
        // of its own.
        File.WriteAllText(PathOf("preferences.json"), damaged);
        File.WriteAllText(PathOf("preferences.json.bak"), damaged);
        Assert.Equal(memory, Remember());
        Assert.Equal(damaged, File.ReadAllText(PathOf("preferences.json.damaged")));
    }

    [Fact]
    public void Saves_still_open_with_preferences_copied_from_another_machine()
    {
        // Makes a first key and keeps its preferences as those of the other machine. Once the
        // files are deleted, PlayALittle starts with a new key, which the foreign preferences do
        // not hold.
        InstallKeyStore.GetOrCreateInstallKey();
        byte[] foreign = File.ReadAllBytes(PathOf("preferences.json"));
        foreach (string file in (string[])["preferences.json", "preferences.json.bak", "saves.key"]) File.Delete(PathOf(file));

        string memory = PlayALittle().Memory;
        // The preferences now offer a well-formed key that opens none of these saves. The one in
        // saves.key has to win, or the saves would be set aside as unreadable.
        File.WriteAllBytes(PathOf("preferences.json"), foreign);
        Assert.Equal(memory, Remember());
        File.Delete(PathOf("saves.key")); // the preferences hold the right one again
        Assert.Equal(memory, Remember());
    }

    [Fact]
    public void No_save_is_deleted_while_the_key_files_are_locked()
    {
        string[] files = PlayALittle().Files;
        // Opened without sharing, the key files exist but cannot be read. This must not be
        // mistaken for a lost key, after which the saves would be moved aside, so both checks
        // below throw instead.
        var held = Array.ConvertAll(["preferences.json", "preferences.json.bak", "saves.key"],
            file => new FileStream(PathOf(file), FileMode.Open, FileAccess.Read, FileShare.None));
        Start();
        Assert.Throws<IOException>(LocalSaveMaintenance.EnsureReadable);
        Assert.Throws<IOException>(LocalSaveMaintenance.RunBootKeyLossSweepIfNeeded);
        GameSettingsJsonHandler.GetData();
        Assert.All(files, path => Assert.True(File.Exists(path)));
        Array.ForEach(held, static file => file.Dispose());
    }

    [Fact]
    public void Missing_and_invalid_entries_get_their_default_values()
    {
        // Write encrypts the text as the game would, with the file's name as additional data, so
        // the file opens and only its content is tested. Of the car keys, null, the empty text,
        // the array, the object and the second "a" are dropped, which leaves one.
        Write("userDetails.json", """{"Progress":{"Xp":10},"Data":null,"OwnedCarKeys":["a",null,"",["b"],{"c":1},"a"],"Unknown":1}""");
        var details = UserDetailsJsonHandler.LoadUserDetails()!;
        Assert.Equal((1, 10, "en", ""), (details.Progress.Rank, details.Progress.Xp, details.LanguageCode, details.SelectedOwnedCarKey));
        Assert.Equal(["a"], details.OwnedCarKeys);
        Assert.Empty(details.Data.CollectedGiftIds);

        // Both spellings stand in the file with different numbers, and the 0.3 of "sensivity" is
        // the one that counts.
        Write("settings.json", """{"sensivity":0.3,"sensitivity":0.7,"qualityOverrides":null}""");
        Assert.Equal(0.3f, GameSettingsJsonHandler.GetData().Sensitivity);
        Assert.Empty(GameSettingsJsonHandler.GetData().QualityOverrides);

        // The stored false for IsRefreshDue does not decide the matter: with these entries the
        // loaded progress still says that a refresh is due. The streak starts at day 1, not 0.
        Write("progression.json", """{"UnlockedAchievements":null,"DailyRewards":null,"IsRefreshDue":false,"TimeUntilRefresh":"11:59:58"}""");
        var progress = ProgressionJsonHandler.GetData();
        Assert.Equal((0, 1, true), (progress.UnlockedAchievements.Count, progress.DailyRewards.CurrentStreakDay, progress.IsRefreshDue));

        Write("userDetails.json", """{"OwnedCarKeys":[1]}"""); // readable, but no valid save: it is kept, so that it can be repaired
        // Unlike the null, the array and the object in the first text, a number among the keys
        // makes the whole load fail. A backup is made, but the file itself stays in place.
        Assert.Null(UserDetailsJsonHandler.LoadUserDetails());
        Assert.True(File.Exists(PathOf("userDetails.json")));
        Assert.Single(BackupsOf(PathOf("userDetails.json")));

        void Write(string name, string json) => File.WriteAllBytes(PathOf(name), LocalSaveCrypto.EncryptUtf8Json(json, name));
    }

    [Fact]
    public void Many_saves_in_a_row_are_written_once_with_the_latest_values()
    {
        StartWithAccount();
        // Quitting and starting again gets the saves of a brand-new player out of the way, so the
        // counter below sees only those of this test.
        GameLoop.Quit();
        StartWithAccount();
        int saves = 0;
        UserDetailsJsonHandler.OnUserDetailsChanged += () => saves++;
        // No frame runs between the requests, so all fifty wait together and end in one write.
        // That write has to take the value of its own moment, 50, and not the one from the first
        // request.
        for (int i = 1; i <= 50; i++)
        {
            Player.Progress.Xp = i;
            UserDetailsJsonHandler.SaveUserDetails(Player);
        }
        GameLoop.Quit(); // lets every save end
        Assert.Equal(1, saves);
        Start();
        Assert.Equal(50, UserDetailsJsonHandler.LoadUserDetails()!.Progress.Xp);
    }

    /// <summary>Saves while the game quits, like things on the road do.</summary>
    sealed class SavesAtTheEnd : Component
    {
        protected override void Quitting() => Earn();
    }

    /// <summary>
    /// Raises Xp by one and asks for a save without waiting for it. The Xp found on the disk later
    /// therefore tells how many of these calls got there.
    /// </summary>
    static void Earn()
    {
        Player.Progress.Xp++;
        UserDetailsJsonHandler.SaveUserDetails(Player);
    }

    [Fact]
    public void Saves_made_while_the_game_quits_reach_the_disk()
    {
        StartWithAccount();
        GameLoop.Quit();
        StartWithAccount();
        // An awaiting save continues in the context that was current when it began to wait. This
        // one is set again further down, so that the game quits outside the context of a frame.
        var elsewhere = SynchronizationContext.Current;
        Earn();
        StartWithAccount(); // the game was killed during its save
        // The save that was cut off by the new start must not hold up later ones, so another
        // document is saved right after it.
        ProgressionJsonHandler.GetData();
        ProgressionJsonHandler.Save();
        GameLoop.Quit();

        StartWithAccount();
        new SceneObject("road").Add<SavesAtTheEnd>();
        SynchronizationContext.SetSynchronizationContext(elsewhere); // the system takes the screen away in the middle of a frame
        GameLoop.Quit();
        Earn(); // in the rest of that frame
        GameLoop.Quit();
        StartWithAccount();
        // One point comes from Quitting and one from the call between the two quits. The point
        // earned before the game was killed is not among them.
        Assert.Equal(2, Player.Progress.Xp);
    }

    [Fact]
    public void A_failing_listener_is_reported_and_does_not_prevent_the_save()
    {
        StartWithAccount();
        var reported = new List<Exception>();
        Log.Faulted += reported.Add;
        UserDetailsJsonHandler.OnUserDetailsChanged += static () => throw new InvalidOperationException();
        Earn();
        // The frame between the two calls keeps them from being merged into one write. The
        // listener therefore throws twice, and both the reports and the Xp come to 2.
        GameLoop.Step(1 / 60f); // writes
        Earn();
        GameLoop.Quit();
        Log.Faulted -= reported.Add;
        StartWithAccount();
        Assert.Equal((2, 2), (Player.Progress.Xp, reported.Count));
    }

    [Fact]
    public void A_save_that_failed_on_a_full_disk_is_written_with_the_next_save()
    {
        StartWithAccount();
        SaveToTheEnd();
        string noRoom = PathOf("userDetails.json.tmp");
        // A folder with the temporary file's name makes it impossible to create that file, so the
        // write fails as it would on a full disk. The earlier save already stands on the disk, and
        // the failure must not cost the new value: saving the progression later has to bring the 7
        // along.
        Directory.CreateDirectory(noRoom);
        Player.Progress.Xp = 7;
        SaveToTheEnd();
        Directory.Delete(noRoom);
        ProgressionJsonHandler.GetData();
        ProgressionJsonHandler.Save();
        GameLoop.Quit();
        Start();
        Assert.Equal(7, UserDetailsJsonHandler.LoadUserDetails()!.Progress.Xp);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_save_that_failed_on_a_full_disk_is_retried_automatically(bool endsAtOnce)
    {
        StartWithAccount();
        SaveToTheEnd();
        var clock = new FixedTime();
        Clock.Source = clock;
        string[] noRoom = [PathOf("userDetails.json.tmp"), PathOf("settings.json.tmp")];
        Array.ForEach(noRoom, static path => Directory.CreateDirectory(path));
        GameSettingsJsonHandler.GetData().Quality = 3;
        bool triedSettings = false;
        // The event also comes when the write has failed, so it tells that the settings were
        // tried. Without waiting for it, the folders could be gone before the first attempt, and
        // nothing would need a retry.
        GameSettingsJsonHandler.OnGameSettingsChanged += () => triedSettings = true;
        GameSettingsJsonHandler.Save();
        Player.Progress.Xp = 7;
        SaveToTheEnd();
        while (!triedSettings) GameLoop.Step(1f / 60);
        byte[] before = File.ReadAllBytes(PathOf("userDetails.json"));
        Array.ForEach(noRoom, Directory.Delete);
        if (endsAtOnce) GameLoop.Quit();
        // The game's clock stands still unless the test moves it, so this jump is what lets the
        // retry come due. The loop below is limited by the system's own tick count instead, and so
        // ends even if nothing is saved.
        clock.Passed = TimeSpan.FromSeconds(10);
        for (long end = Environment.TickCount64 + 10_000; Environment.TickCount64 < end && !IsSaved();) GameLoop.Step(1f / 60);

        Start(); // however the game ended
        Assert.Equal((7, 3), (UserDetailsJsonHandler.LoadUserDetails()!.Progress.Xp, GameSettingsJsonHandler.GetData().Quality));

        // The settings had no copy before, so its existence proves their save. The player's file
        // existed already and has to differ from its earlier bytes.
        bool IsSaved() => File.Exists(PathOf("settings.json.copy")) && !File.ReadAllBytes(PathOf("userDetails.json")).SequenceEqual(before);
    }

    [Fact]
    public void The_warning_that_saving_fails_is_repeated_after_some_minutes()
    {
        StartWithAccount();
        SaveToTheEnd();
        var clock = new FixedTime();
        Clock.Source = clock;
        InfoToast.Build(Canvas.New("toast").Area);
        var toast = InfoToast.Instance!.infoToastText;
        Directory.CreateDirectory(PathOf("userDetails.json.tmp"));
        // The calls run from left to right, so time only moves forward. The first failure is told,
        // the one a minute later is not, and the one at three minutes is told again.
        Assert.Equal((true, false, true), (HearsIt(0), HearsIt(1), HearsIt(3)));

        bool HearsIt(int minute)
        {
            clock.Passed = TimeSpan.FromMinutes(minute);
            toast.Content = "";
            SaveToTheEnd();
            return toast.Content.Length > 0;
        }
    }

    /// <summary>
    /// Steps the game until the save has ended, because it only gets on while frames run. A failed
    /// save ends too, so callers have to look at the file or the toast for the outcome.
    /// </summary>
    static void SaveToTheEnd()
    {
        for (var saving = UserDetailsJsonHandler.SaveUserDetails(Player); !saving.IsCompleted;) GameLoop.Step(1f / 60);
    }

    [Fact]
    public void Several_settings_changes_are_written_in_one_save()
    {
        int saves = 0;
        GameSettingsJsonHandler.OnGameSettingsChanged += () => saves++;
        for (int i = 0; i < 10; i++) GameSettingsJsonHandler.SetQualityOverride($"key{i}", i);
        // Clearing a name that was never set returns false and must cause no write of its own,
        // even with save: true.
        Assert.False(GameSettingsJsonHandler.ClearQualityOverrides(["none"], save: true));
        GameLoop.Quit();
        Assert.Equal(1, saves);
        Start();
        Assert.Equal(10, GameSettingsJsonHandler.GetData().QualityOverrides.Count);
    }

    /// <summary>
    /// The key is split at its last "~", so a model may contain one itself. What follows must be
    /// exactly 12 hexadecimal digits in either case: 11, 13 or a "g" are refused, and so is an
    /// empty model.
    /// </summary>
    [Theory]
    [InlineData("m~0123456789ab", "m")]
    [InlineData("a~b~0123456789AB", "a~b")]
    [InlineData("~0123456789ab", null)]
    [InlineData("m~", null)]
    [InlineData("m~0123456789a", null)]
    [InlineData("m~0123456789abc", null)]
    [InlineData("m~0123456789ag", null)]
    [InlineData("", null)]
    public void The_model_is_parsed_from_an_owned_cars_key(string key, string? model)
    {
        Assert.Equal(model is not null, CarJsonHandler.TryParseOwnedCarKey(key, out string parsed, out _));
        Assert.Equal(model ?? "", parsed);
    }

    [Theory]
    [InlineData("../userDetails")]
    [InlineData("..\\userDetails")]
    [InlineData("C:userDetails")]
    [InlineData("a\0b")]
    public void A_malicious_car_key_cannot_reach_other_files(string key)
    {
        StartWithAccount();
        GameLoop.Quit();
        // The document names the same key as the call, so a mismatch between the two cannot be the
        // reason for the refusal.
        string json = CarJsonHandler.SerializeWrapper(new() { ownedCarKey = key, carValues = NewCar() });
        Assert.False(CarJsonHandler.TryWriteRawCarSaveJson(key, json));
        Assert.False(CarJsonHandler.TryPatchDocument(key, document => document.carValues = NewCar(), createIfMissing: true));
        Assert.False(CarJsonHandler.TryReadRawCarSaveJson(key, out _));
        CarJsonHandler.DeleteCarFile(key);
        Assert.True(File.Exists(PathOf("userDetails.json")));
    }

    [Fact]
    public void A_car_with_impossible_values_is_not_saved()
    {
        string key = Mint();
        byte[] before = File.ReadAllBytes(CarJsonHandler.GetFilePath(key));
        // JSON has no number for infinity. The patch must fail before anything is written, so the
        // file is compared byte for byte.
        Assert.False(CarJsonHandler.TryPatchDocument(key, document => document.carValues.weight = float.PositiveInfinity, createIfMissing: false));
        Assert.Equal(before, File.ReadAllBytes(CarJsonHandler.GetFilePath(key)));
        Assert.False(CarJsonHandler.TryPatchDocument("hatch~000000000000", _ => { }, createIfMissing: false));
    }

    [Fact]
    public void An_unreadable_car_save_is_backed_up_and_can_be_replaced()
    {
        string key = Mint(), path = CarJsonHandler.GetFilePath(key);
        Assert.True(CarJsonHandler.TryReadRawCarSaveJson(key, out string? json));
        // Turns "weight":1 into "weight":"heavy","was":1. That is still valid JSON, but the weight
        // now has the wrong type. Encrypted properly, the file opens and fails only when its
        // content is read.
        string spoilt = json!.Replace("\"weight\":", "\"weight\":\"heavy\",\"was\":");
        Assert.True(SealedFile.Write(path, LocalSaveCrypto.EncryptUtf8Json(spoilt, CarJsonHandler.GetAad(key))));
        Start();
        Assert.Null(CarJsonHandler.LoadAll(path));
        Assert.Single(BackupsOf(path));
        Assert.True(CarJsonHandler.TryPatchDocument(key, document => document.carValues = NewCar(), createIfMissing: true));
    }

    [Fact]
    public void A_car_can_be_exported_as_JSON_and_imported_again()
    {
        string key = Mint();
        Assert.True(CarJsonHandler.TryPatchDocument(key, static document => document.carValues.grimeAmount = 77, createIfMissing: false));
        Assert.True(CarJsonHandler.TryReadRawCarSaveJson(key, out string? json));
        Assert.DoesNotContain("evSystem", json);
        CarJsonHandler.DeleteCarFile(key);

        // The exported text carries its car's key, so it is refused under another one, even though
        // that key is well formed.
        Assert.False(CarJsonHandler.TryWriteRawCarSaveJson("hatch~000000000000", json!));
        Assert.False(CarJsonHandler.TryWriteRawCarSaveJson(key, json!.Replace("\"weight\":", "\"weight\":\"heavy\",\"was\":")));
        Assert.True(CarJsonHandler.TryWriteRawCarSaveJson(key, json!));
        var values = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!;
        // The export leaves out evSystem, and loading has to fill it in again.
        Assert.Equal((77, true), (values.grimeAmount, values.evSystem is not null));
    }

    [Theory]
    [InlineData("[]")]
    [InlineData("null")]
    [InlineData("[null, { \"purchasedTiers\": null }]")]
    [InlineData("{}", 100_000)]
    public void A_bought_car_accepts_changes_even_if_the_seller_sent_invalid_data(string parts, int times = 0)
    {
        string key = Mint(), path = CarJsonHandler.GetFilePath(key);
        Assert.True(CarJsonHandler.TryReadRawCarSaveJson(key, out string? json));
        var papers = JsonNode.Parse(json!)!;
        // The last case repeats "{}" 100,000 times, about 300,000 characters. The file may be at
        // most twice as long as the normal text, so the surplus must be dropped on import.
        string list = times > 0 ? $"[{string.Join(',', Enumerable.Repeat(parts, times))}]" : parts;
        papers["upgrades"]!["partUpgrades"] = JsonNode.Parse(list);
        papers["carValues"]!["upgrades"] = JsonNode.Parse($$"""{ "partUpgrades": {{list}} }""");
        // Nothing is greater than long.MaxValue, so a later change could not be given a higher
        // value. The import has to lower these, or the comparison at the end would fail.
        foreach (string time in (string[])["looksChosen", "buildChosen", "conditionChanged"]) papers["carValues"]![time] = long.MaxValue;
        Assert.True(CarJsonHandler.TryWriteRawCarSaveJson(key, papers.ToJsonString()));
        Assert.InRange(new FileInfo(path).Length, 1, 2 * json!.Length);

        var bought = CarJsonHandler.LoadCarValues(path)!;
        Assert.True(CarJsonHandler.TryPatchDocument(key, static document =>
        {
            document.upgrades.AddPurchasedTier(UpgradePartType.Drivetrain, 1);
            document.upgrades.SetEquippedTier(UpgradePartType.Drivetrain, 1);
            document.NoteChosenLooks();
            document.NoteChosenBuild();
            document.NoteChangedCondition();
        }, createIfMissing: false));
        var (now, upgrades) = (CarJsonHandler.LoadCarValues(path)!, CarJsonHandler.LoadUpgrades(path)!);
        Assert.Equal((1, true), (upgrades.GetEquippedTier(UpgradePartType.Drivetrain), upgrades.HasPurchasedTier(UpgradePartType.Drivetrain, 1)));
        Assert.True(now.looksChosen > bought.looksChosen && now.buildChosen > bought.buildChosen && now.conditionChanged > bought.conditionChanged);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_servers_car_list_replaces_the_local_one_only_when_signed_in(bool isGuest)
    {
        StartWithAccount();
        Player.Account.IsGuest = isGuest;
        string local = Mint(), both = Mint(), server = "suv~0123456789ab";
        CarJsonHandler.RegisterOwnedCarKey(local, setSelected: true);
        // The list mixes a null entry, a car without data that is already on the disk, a complete
        // one, a key with a path in it and a car with empty data. Signed in, only the second and
        // third end up in the player's list.
        CarJsonHandler.SaveAllCarsFromServer([
            null, new() { CarName = both }, new() { CarName = server, CarData = NewCar() },
            new() { CarName = "../x~0123456789ab", CarData = NewCar() }, new() { CarName = "van~0123456789ab", CarData = new() }]);

        Assert.Equal(isGuest ? [local, both] : [both, server], Player.OwnedCarKeys);
        Assert.Equal(isGuest ? local : "", Player.SelectedOwnedCarKey);
        Assert.Equal(isGuest, CarJsonHandler.CarSaveFileExists(local));
        // A car the server does not know is moved to a backup and not simply deleted. For a guest
        // it stays where it is.
        Assert.Equal(isGuest ? 0 : 1, BackupsOf(CarJsonHandler.GetFilePath(local)).Length);
        Assert.True(CarJsonHandler.CarSaveFileExists(server));
        Assert.False(CarJsonHandler.CarSaveFileExists("van~0123456789ab"));
    }

    [Fact]
    public void A_selected_car_without_a_file_is_deselected_only_when_another_has_one()
    {
        StartWithAccount();
        string first = Mint();
        CarJsonHandler.DeleteCarFile(first);
        GameLoop.Quit();
        StartWithAccount();
        Assert.Equal(first, Player.SelectedOwnedCarKey);

        Mint();
        // Mint has just selected the second car, so the first is selected again. Now that another
        // car has a file, the empty selection is expected, not a switch to that car.
        CarJsonHandler.RegisterOwnedCarKey(first, setSelected: true);
        GameLoop.Quit();
        StartWithAccount();
        Assert.Equal("", Player.SelectedOwnedCarKey);
    }

    [Fact]
    public void Offline_events_keep_the_best_result()
    {
        StartWithAccount();
        // Stars are kept within 0 to 3: the 5 is stored as 3, so the following 3 is no
        // improvement. The -1 counts as 0 but is still a first result. The revision rises only
        // with the two accepted calls.
        Assert.True(UserDetailsJsonHandler.TrySetOfflineEventBestStars("loop", 5));
        Assert.False(UserDetailsJsonHandler.TrySetOfflineEventBestStars("loop", 3));
        Assert.True(UserDetailsJsonHandler.TrySetOfflineEventBestStars("pass", -1));
        Player.Data.OfflineEventBestStars["old"] = 7;
        Assert.Equal((3, 0, 3, 0), (Stars("loop"), Stars("pass"), Stars("old"), Stars(" ")));
        Assert.Equal(2, UserDetailsJsonHandler.OfflineEventStarsRevision);

        Player.Data = null!;
        Assert.False(UserDetailsJsonHandler.HasOfflineEventWin("loop"));
        UserDetailsJsonHandler.MarkOfflineEventWin("loop");
        Assert.True(UserDetailsJsonHandler.HasOfflineEventWin("loop"));

        static int Stars(string key) => UserDetailsJsonHandler.GetOfflineEventBestStars(key);
    }

    [Fact]
    public void Backups_made_at_the_same_moment_are_numbered()
    {
        Clock.Source = new FixedTime();
        string path = PathOf("x.json");
        File.WriteAllText(path, "x");
        for (int i = 0; i < 3; i++) LocalSaveFileUtil.TryCreateBackup(path);
        // The time in the name runs from the year to the milliseconds, and a number follows only
        // when that name is taken. In ordinal order "1" comes before "b", so the first backup is
        // listed last.
        Assert.Equal(["x.json.20260102030405006.1.bak", "x.json.20260102030405006.2.bak", "x.json.20260102030405006.bak"],
            BackupsOf(path).Select(Path.GetFileName).Order(StringComparer.Ordinal));
    }

    /// <summary>
    /// Timestamps are counted in ticks, so the time that goes by is exactly what Passed is moved
    /// by. The time of day never changes, which gives backups equal names.
    /// </summary>
    sealed class FixedTime : TimeProvider
    {
        public TimeSpan Passed;
        public override long GetTimestamp() => Passed.Ticks;
        public override long TimestampFrequency => TimeSpan.TicksPerSecond;
        public override DateTimeOffset GetUtcNow() => new(2026, 1, 2, 3, 4, 5, 6, TimeSpan.Zero);
    }

    [Fact]
    public void Decrypted_saves_are_cached_until_the_file_changes()
    {
        string path = PathOf("0");
        for (int i = 0; i <= 128; i++)
        {
            File.WriteAllText(PathOf($"{i}"), "");
            LocalSaveJsonCache.SetJson(PathOf($"{i}"), "text");
            if (i == 127) Assert.True(LocalSaveJsonCache.TryGetUpToDateJson(path, out _));
        }
        // The cache holds 128 texts, and "0" is still there after the last of those. The next one
        // empties it and remains alone, hence 1. An entry is only good while the file's write time
        // is unchanged, so the file has to be written before SetJson.
        Assert.Equal(1, LocalSaveJsonCache.Count);
        File.SetLastWriteTimeUtc(PathOf("128"), new DateTime(2000, 1, 1));
        Assert.False(LocalSaveJsonCache.TryGetUpToDateJson(PathOf("128"), out _));
    }
}
