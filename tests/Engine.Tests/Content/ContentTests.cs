/*
 * Checks how files, assets and preferences behave when they are loaded, replaced, released or
 * damaged. The test framework builds a new instance for each test, so each gets a running game
 * loop and an empty data folder of its own, deleted afterwards. Loads finish in later frames, so
 * tests advance them with StepUntil before looking at results.
 */
using Kestrava.Engine.Content;

namespace Kestrava.Engine.Tests.Content;

public sealed class ContentTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava").FullName;

    public ContentTests()
    {
        GameLoop.Begin();
        Storage.DataFolder = folder;
    }

    public void Dispose() => Directory.Delete(folder, recursive: true);

    sealed record Paint(string Name);

    /// <summary>
    /// Gives up after 500 frames and then fails the test. The frames pass no game time, while the
    /// sleep leaves real time for work on other threads.
    /// </summary>
    static void StepUntil(Func<bool> isTrue)
    {
        for (int i = 0; i < 500 && !isTrue(); i++)
        {
            GameLoop.Step(0);
            Thread.Sleep(1);
        }
        Assert.True(isTrue());
    }

    /// <summary>The reader may be a virus scanner. Only on Windows does the writer have to wait.</summary>
    [Fact]
    public void A_save_can_replace_a_file_that_is_open_elsewhere()
    {
        string path = Path.Combine(folder, "save");
        Storage.WriteAtomically(path, "old"u8);
        var reader = File.OpenRead(path);
        // Closes the reader after 50 ms, while the second write may still be waiting for it.
        using var leaves = new Timer(_ => reader.Dispose(), null, dueTime: 50, Timeout.Infinite);
        Storage.WriteAtomically(path, "new"u8);
        Assert.Equal("new", File.ReadAllText(path));
        // The save is the only file left, so the write leaves no temporary file behind.
        Assert.Equal([path], Directory.GetFiles(folder));
    }

    [Fact]
    public void An_asset_is_loaded_once_and_Completed_is_raised_in_a_later_frame()
    {
        int loads = 0;
        Assets.Register("paint/red", () => { loads++; return new Paint("red"); });
        var first = Assets.Load<Paint>("paint/red");
        var second = Assets.Load<Paint>("paint/red");
        bool told = false;
        first.Completed += _ => told = true;
        StepUntil(() => told && second.IsDone);
        Assert.Same(first.Result, second.Result);
        // The handle is already done here, and a listener attached this late must still be told,
        // one frame on.
        told = false;
        first.Completed += _ => told = true;
        Assert.False(told); // never inside the call that attaches
        GameLoop.Step(0);
        Assert.True(told);

        // Releasing one handle invalidates only that handle. The second still holds the asset, so
        // a third load gets the same object and the loader has run once.
        Assets.Release(first);
        Assert.False(first.IsValid);
        Assert.Same(second.Result, Assets.Load<Paint>("paint/red") is var third ? Wait(third) : null);
        Assert.Equal(1, loads);

        static Paint? Wait(AssetHandle<Paint> handle)
        {
            StepUntil(() => handle.IsDone);
            return handle.Result;
        }
    }

    [Fact]
    public void Instances_are_built_in_a_later_frame_and_destroyed_with_their_handle()
    {
        Assets.RegisterTemplate("cone", () => new SceneObject("cone"));
        var parent = new SceneObject("street");
        var one = Assets.Instantiate("cone", parent);
        var two = Assets.Instantiate("cone", parent, made => made.Transform.LocalPosition = Vector3.UnitX);
        Assert.Empty(parent.Children);
        StepUntil(() => one.IsDone && two.IsDone);
        Assert.Equal(2, parent.Children.Count);
        Assets.Release(one);
        // No frame is stepped in between: the release itself takes the instance out of its parent.
        Assert.Equal([two.Result!], parent.Children);
    }

    [Fact]
    public void Loading_a_missing_asset_fails_and_logs_its_address()
    {
        string said = "";
        void Listen(LogLevel level, string line) => said += line;
        Log.Written += Listen;
        // Nothing is registered under this address, so the load fails within the call and the
        // listener is needed only around it.
        var handle = Assets.Load<Paint>("paint/none");
        Log.Written -= Listen;
        Assert.Equal(AssetStatus.Failed, handle.Status);
        Assert.Contains("paint/none", said);
    }

    [Fact]
    public void A_damaged_preferences_file_is_restored_from_backup_or_set_aside()
    {
        Preferences.SetText("key", "secret");
        Preferences.SetInt("count", -7);
        Assert.True(Preferences.Flush());
        string file = Path.Combine(folder, "preferences.json");

        // Text cut off in the middle, as after an interrupted write. Setting the data folder
        // again, even to the same path, makes the preferences read their files anew, and the
        // values come from the backup.
        File.WriteAllText(file, "{ \"key\": \"sec");
        Storage.DataFolder = folder;
        Assert.Equal("secret", Preferences.GetText("key"));
        Assert.Equal(-7, Preferences.GetInt("count"));

        // With the backup emptied too, nothing can be restored: the key is gone, but preferences
        // stay readable and can be saved again, and the broken text is kept beside them.
        File.WriteAllText(file + ".bak", "");
        Storage.DataFolder = folder;
        Assert.False(Preferences.Has("key"));
        Assert.True(Preferences.IsReadable);
        Preferences.SetText("key", "another");
        Assert.True(Preferences.Flush());
        Assert.Equal("{ \"key\": \"sec", File.ReadAllText(file + ".damaged"));
    }
}
