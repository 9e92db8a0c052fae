/*
 * Starts the whole game in the test's own folder and plays it through its public entry points.
 * StartGame sets the data folder first, because the start already reads and writes there; Until
 * then steps the game until a condition holds. What one start must leave for the next, such as the
 * language or the first car, goes through Preferences or the save files, so a test can quit and
 * start again to check it.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Scenes;
using Kestrava.Game.Sessions;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Foundation;

/// <summary>The whole game, without a screen: from nothing to the menu, and from there onto the island.</summary>
public sealed class StartupTests : SaveFolder
{
    void StartGame()
    {
        Storage.DataFolder = Folder;
        GameLoop.Begin();
        GameStart.Begin();
    }

    static void Until(Func<bool> isTrue, string what)
    {
        // The condition is checked before the first step, so one that already holds costs no
        // frame. The short sleep gives loading on other threads real time, and after 60 s on the
        // game's clock the test fails and names what was missing.
        for (double end = Clock.SinceStart + 60; !isTrue(); GameLoop.Step(1f / 30))
        {
            Assert.True(Clock.SinceStart < end, $"Waited in vain for {what}");
            Thread.Sleep(1);
        }
    }

    /// <summary>
    /// The scene alone is not enough, since the loading screen can still cover it.
    /// </summary>
    static bool IsMenuShown =>
        SceneLoader.Active.Name == MainMenuScene.Name && LoadingScreenSingleton.Instance != null && !LoadingScreenSingleton.Instance.isVisible;

    static void SpeakGerman()
    {
        Preferences.SetText("language", "de");
        // Written out at once, so that the start finds the language as an earlier session would
        // have left it.
        Preferences.Flush();
    }

    [Fact]
    public void The_first_screen_uses_the_language_of_the_last_session()
    {
        SpeakGerman();
        StartGame();
        // A single step, because the very first frame must already be in German.
        GameLoop.Step(0.01f);
        Assert.Equal("Unterwegs", Wording.Of("On the way"));
        Until(static () => Wording.Of("On the way") == "On the way", "the language of the device, because none was chosen"); // the settings load meanwhile
    }

    [Theory]
    [InlineData("content/", ".json")]
    [InlineData("Nothing can be saved", "kestrava")]
    public void A_failed_start_shows_the_reason_and_lets_the_player_quit(string what, string where)
    {
        // The folder is static and outlives the test, so it is put back even when an assertion
        // fails.
        string tables = Storage.TablesFolder;
        SpeakGerman();
        try
        {
            if (what == "content/") Storage.TablesFolder = Folder;
            else Directory.CreateDirectory(PathOf("trial.tmp")); // stands in the way of the first file
            StartGame();
            Text? reason = null;
            Until(() => (reason = FindText(what)) != null, "the reason");
            Assert.Contains(where, reason!.Content);
            SceneLoader.FindFirst<Button>()!.Press();
            Assert.True(GameLoop.IsQuitting);
        }
        finally
        {
            Storage.TablesFolder = tables;
        }
    }

    /// <summary>
    /// Returns null while no text matches, which a wait takes as "not yet".
    /// </summary>
    static Text? FindText(string part)
    {
        var texts = new List<Text>();
        SceneLoader.FindAll(texts);
        return texts.Find(text => text.Content.Contains(part));
    }

    /// <summary>Gives the player a first car, as at the end of the introduction.</summary>
    static string GiveFirstCar()
    {
        // The document comes first because it yields the key, which is then registered and
        // selected. The details are saved last, with all of this in them.
        var hatch = CarRegistryHolder.GetCarData(0)!;
        string car = CarOwnershipManager.WriteMintedDocument(hatch, hatch.ToCarValuesData(), null)!;
        CarJsonHandler.RegisterOwnedCarKey(car, setSelected: true);
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return car;
    }

    [Fact]
    public void A_player_can_enter_the_island_leave_and_enter_again()
    {
        StartGame();
        Until(() => IsMenuShown, "the menu");
        Assert.True(GameState.IsInMenu);
        string car = GiveFirstCar();

        // The second round shows whether anything left over from the first drive blocks another
        // one.
        for (int time = 0; time < 2; time++)
        {
            NetworkConnectionManager.Instance!.StartPlayNow();
            Until(() => VehicleManager.UsedInstance != null, "the car");
            var vehicle = VehicleManager.UsedInstance!;
            Assert.True(vehicle.IsOwnedByLocalPlayer && vehicle.carManager!.carValuesManager!.IsReadyForConsumers);
            Until(() => !LoadingScreenSingleton.Instance!.isVisible, "the road");
            NetworkConnectionManager.Instance.LeaveGameAndReturnToMenu();
            Until(() => IsMenuShown, "the menu after the drive");
            Assert.True(VehicleManager.UsedInstance == null && GameState.IsInMenu);
        }
        GameLoop.Quit();

        // After the restart the selected car and the list can only come from the disk.
        StartGame();
        Until(() => IsMenuShown, "the menu again");
        Assert.Equal(car, UserDetails.Instance!.SelectedOwnedCarKey);
        Assert.Single(UserDetails.Instance.OwnedCarKeys);
    }
}
