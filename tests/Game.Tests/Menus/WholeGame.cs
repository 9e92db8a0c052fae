/*
 * Starts, restarts and steps the complete game for tests that derive from it, with saves going to
 * the test's own folder. A test calls one of the start methods first, which returns once the
 * loading screen has gone and the menu is open. It then advances frames with the stepping helpers,
 * because nothing moves between calls to the game loop.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Menus;

/// <summary>The whole game without a screen, from a start to the menu.</summary>
public abstract class WholeGame : SaveFolder
{
    protected void StartGame(Action? beforeTheMenu = null)
    {
        Storage.DataFolder = Folder;
        GameLoop.Begin();
        GameStart.Begin();
        beforeTheMenu?.Invoke();
        // The instance is tested for null on each try, since it may not exist in the first frames.
        Until(() => LoadingScreenSingleton.Instance != null && !LoadingScreenSingleton.Instance.isVisible && GameState.IsInMenu, "something to see");
    }

    protected void Restart()
    {
        GameLoop.Quit();
        StartGame();
    }

    /// <summary>Starts as an experienced player with a new car.</summary>
    protected void StartGameAsRichPlayer(string car)
    {
        StartGame();
        var player = UserDetails.Instance!;
        (player.IntroFlowStep, player.Progress.Xp, player.SeenLevel) = (IntroFlowStep.Complete, 100_000_000, null);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 1_000_000);
        CurrencyManager.AddCurrency(CurrencyType.Gem, 1_000);
        Assert.True(CarRegistryHolder.TryGetCarById(car, out var model));
        Assert.NotEmpty(CarOwnershipManager.AcquireCar(model));
        // The restart begins from the same folder, so the changes have to be written there first.
        UserDetailsJsonHandler.SaveUserDetails(player);
        Restart();
        Until(() => References.CurrentVehicle.CarValuesManager is var values && values != null && values.ownedCarKey.Length > 0, "the car");
    }

    protected static void Until(Func<bool> isTrue, string what)
    {
        // Tests the condition before it steps, so one that already holds costs no frame. The clock
        // allows 60 seconds.
        for (double end = Clock.SinceStart + 60; !isTrue(); GameLoop.Step(1f / 30))
        {
            Assert.True(Clock.SinceStart < end, $"Waited in vain for {what}");
            Thread.Sleep(1);
        }
    }

    protected static void Steps(int count)
    {
        for (int i = 0; i < count; i++) GameLoop.Step(1f / 30);
    }

    protected static void ClickTwice(Vector2 at)
    {
        Devices.ReportMouse(at, Vector2.One);
        // Even passes press and odd ones release, two frames each, so both clicks take eight
        // frames.
        for (int i = 0; i < 4; i++)
        {
            Devices.ReportMouse(MouseButton.Left, i % 2 == 0);
            Steps(2);
        }
    }

    protected static T Find<T>() where T : Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        // Throws if no active component is found, or more than one.
        return found.Single(component => component.Object.IsActive);
    }
}
