using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Settings;
using Kestrava.Game.Saves;
using SkiaSharp;

namespace Kestrava.Play.Tests;

/// <summary>
/// Every screen of the menu and of the road on narrow, usual and wide displays: no text is cut. SCREENS=FOLDER dotnet test ... draws them all.
/// </summary>
[Collection(BlindGame.Alone)]
public sealed class ScreenTests : WholeGame
{
    static readonly (int Width, int Height)[] displays = [(1024, 768), (1280, 720), (1720, 720)];
    static readonly string? pictures = Environment.GetEnvironmentVariable("SCREENS");

    readonly List<string> faults = [], times = [];

    [Fact]
    public void No_text_is_cut_on_any_display()
    {
        StartGame();
        var player = UserDetails.Instance!;
        (player.IntroFlowStep, player.Progress.Xp, player.Account.Username) = (IntroFlowStep.Complete, 4_000_000, "Winterfeldt_Max");
        CurrencyManager.AddCurrency(CurrencyType.Cash, 123_456_789);
        BlindGame.BuyCar();
        UserDetailsJsonHandler.SaveUserDetails(player);
        GameLoop.Quit();
        StartGame();
        Until(() => LoadingScreenSingleton.Instance is { isVisible: false } && References.CurrentVehicle.CarManager != null, "the menu's car");
        LookAtMenu(MenuTransitionManager.Instance!);
        MenuTransitionManager.Instance!.GoToMainMenu();
        DriveOut();
        Until(() => LoadingScreenSingleton.Instance is { isVisible: false } && CanvasElementsManager.Instance != null, "the road");
        PressKeys(CanvasElementsManager.Instance!);
        LookAtRoad(CanvasElementsManager.Instance!);
        if (pictures is not null) File.WriteAllLines(Path.Combine(pictures, "times.txt"), times);
        Assert.True(faults.Count == 0, string.Join('\n', faults.Distinct()));
    }

    void LookAtMenu(MenuTransitionManager menu)
    {
        menu.GoToMainMenu();
        Look("main");
        (string Name, Action Open)[] screens =
        [
            ("garage", () => menu.GoGarage()), ("new-cars", () => menu.GoGarage(showNewCarsPanel: true)), ("tuning", menu.GoTuning), ("upgrade", menu.GoUpgrade),
            ("customize", menu.GoCustomize), ("suspension", menu.GoSuspension), ("maintenance", menu.GoMaintenance), ("play", menu.GoPlay),
            ("store", menu.GoStore), ("inventory", menu.GoInventoryTab), ("profile", menu.GoToProfile), ("edit-profile", menu.GoToEditProfile),
            ("friends", menu.GoToFriends), ("tasks", menu.GoToTasks), ("daily", () => menu.GoToDailyReward()),
            ("watch", () => menu.GoToProgressTab(ProgressPanelManager.Tab.Watch)),
        ];
        foreach (var (name, open) in screens)
        {
            menu.GoToMainMenu();
            Steps(2);
            Open(name, open);
        }
        menu.GoToMainMenu();
        menu.GoSettings();
        LookAtSettings("settings");
    }

    /// <summary>Each one opens and closes its screen, again and again, and leaves the driver where he was.</summary>
    static void PressKeys(CanvasElementsManager road)
    {
        foreach (var (name, opens, closes, isOpen) in new (string, Key, Key, Func<bool>)[]
        {
            ("map", Key.Q, Key.Q, () => road.IsMinimapVisible), ("map", Key.Q, Key.Escape, () => road.IsMinimapVisible),
            ("phone", Key.P, Key.P, () => road.phoneUIVisible), ("phone", Key.P, Key.Escape, () => road.phoneUIVisible),
            ("events", Key.U, Key.Escape, () => road.ActiveOverlay == CanvasElementsManager.GameplayOverlay.OfflineEvents),
            ("pause", Key.Escape, Key.Escape, () => CanvasElementsManager.IsSettingsPanelVisible),
        })
            for (int round = 0; round < 2; round++)
            {
                Press(opens);
                Assert.True(isOpen(), $"{opens} does not open the {name}");
                Press(closes);
                Assert.False(isOpen(), $"{closes} does not close the {name}");
                Assert.Equal(CanvasElementsManager.GameplayOverlay.None, road.ActiveOverlay);
            }
    }

    static void Press(Key key)
    {
        Devices.ReportKey(key, true);
        Steps(2);
        Devices.ReportKey(key, false);
        Steps(40);
    }

    void LookAtRoad(CanvasElementsManager road)
    {
        Look("road");
        Open("road-map", road.OpenMinimap);
        road.CloseMinimap();
        Open("road-phone", () => road.SetPhoneUI(true));
        road.SetPhoneUI(false);
        Open("road-events", () => road.OpenOfflineEventMenu());
        Press(Key.Escape);
        road.OpenSettingsPanel();
        LookAtSettings("road-settings");
        road.CloseSettingsPanel();
        DrivingWidgets.ForFingers = true;
        Look("road-touch");
        DrivingWidgets.ForFingers = false;
    }

    void LookAtSettings(string name)
    {
        for (var tab = SettingPanel.Tab.Paused; tab <= SettingPanel.Tab.Control; tab++)
        {
            Find<SettingPanel>().ShowTab((int)tab);
            Look($"{name}-{tab}".ToLowerInvariant());
        }
    }

    void Open(string name, Action open)
    {
        long start = Stopwatch.GetTimestamp();
        open();
        Steps(1);
        double opening = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        Steps(40);
        start = Stopwatch.GetTimestamp();
        for (int i = 0; i < 50; i++)
        {
            Canvases.Layout();
            using var recorder = new SKPictureRecorder();
            Canvases.Draw(recorder.BeginRecording(new(0, 0, Display.Size.X, Display.Size.Y)));
            using var picture = recorder.EndRecording();
        }
        times.Add($"{name,-20} opens in {opening,6:0.0} ms, still picture {Stopwatch.GetElapsedTime(start).TotalMilliseconds / 50:0.00} ms");
        Look(name);
    }

    void Look(string name)
    {
        foreach (var (width, height) in displays)
        {
            Display.Size = new(width, height);
            Steps(45); // until everything has come in
            Canvases.Layout();
            FindCutTexts($"{name} {width}x{height}");
            if (pictures is not null) Draw(Path.Combine(pictures, $"{name}-{width}.png"), width, height);
        }
        Display.Size = new(1280, 720);
    }

    void FindCutTexts(string screen)
    {
        var texts = new List<Text>();
        SceneLoader.FindAll(texts);
        foreach (var text in texts)
        {
            if (!text.IsActiveAndEnabled || text.IsLiteral || text.Content.Length == 0 || text.Wraps || text.Area.Width <= 0) continue;
            if (text.NaturalWidth > text.Area.Width + 1 && text.SmallestSize == 0) faults.Add($"{screen}: \"{text.Content}\" needs {text.NaturalWidth} of {text.Area.Width}");
        }
    }

    static void Draw(string file, int width, int height)
    {
        using var picture = new SKBitmap(width, height);
        using (var canvas = new SKCanvas(picture))
        {
            canvas.Clear(new(0xFF39414F));
            Canvases.Draw(canvas);
        }
        using var target = File.Create(file);
        picture.Encode(target, SKEncodedImageFormat.Png, 100);
    }

    static void Steps(int count)
    {
        for (int i = 0; i < count; i++) GameLoop.Step(1f / 60);
    }

    static T Find<T>() where T : Engine.Objects.Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found.First(one => one.Object.IsActive);
    }
}
