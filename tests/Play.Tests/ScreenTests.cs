/*
 * Walks through the menu, the settings and the road in one long game, and looks at each screen on
 * three display sizes. Look changes the size and searches for cut texts, FindUnreachable tries the
 * pad on the controls, and Open adds the time a screen needs to appear. Layout and reach problems
 * are gathered in a list and reported together at the end, while wrong behaviour fails at once.
 * The order matters, as each part continues from the screen and state the previous one left.
 * Pictures, times and the driving measurements are written only when a folder is given.
 */
using System.Diagnostics;
using System.Numerics;
using System.Runtime;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Settings;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Play.Tests;

/// <summary>
/// Every screen of the menu and of the road on narrow, usual and wide displays: no text is cut, and a pad reaches everything.
/// SCREENS=FOLDER dotnet test ... draws them all, with SPEAK=ar in that language.
/// </summary>
[Collection(BlindGame.Alone)]
public sealed partial class ScreenTests : WholeGame
{
    /// <summary>
    /// Proportions of 4:3, 16:9 and about 2.4:1. Look returns to the middle one after each round.
    /// </summary>
    static readonly (int Width, int Height)[] displays = [(1024, 768), (1280, 720), (1720, 720)];
    /// <summary>
    /// Null when the variable is not set; then nothing is drawn, or the language stays as it is.
    /// </summary>
    static readonly string? pictures = Environment.GetEnvironmentVariable("SCREENS"), language = Environment.GetEnvironmentVariable("SPEAK");

    /// <summary>
    /// Both grow during the whole run. One run thus lists all cut texts and unreachable controls
    /// instead of stopping at the first.
    /// </summary>
    readonly List<string> faults = [], times = [];

    [Fact]
    public void On_every_display_texts_fit_and_a_gamepad_reaches_all_controls()
    {
        long start = Stopwatch.GetTimestamp();
        if (pictures is not null) CompileAhead.Begin().Join(); // as for a player who looks at the menu before opening anything
        times.Add($"compiled ahead in {Stopwatch.GetElapsedTime(start).TotalSeconds:0.0} s");
        // Has to be in the folder before the game starts below, so that the start can find it.
        if (language is not null) File.WriteAllText(Path.Combine(folder, AppPlatform.RemoteConfigFile), """{ "enable_localization": true }""");
        // A high level, a long name and a large sum give the texts long contents, which are the
        // ones that would be cut.
        StartGameAgain(static player =>
        {
            if (language is not null) (player.LanguageCode, player.IsLanguageDifferentFromPhone) = (language, true);
            (player.Progress.Xp, player.Account.Username) = (4_000_000, "Winterfeldt_Max");
            CurrencyManager.AddCurrency(CurrencyType.Cash, 123_456_789);
        });
        LookAtMenu(MenuTransitionManager.Instance!);
        var settings = GameSettingsJsonHandler.GetData(); // sixty frames a second are too few for presets that want more
        Assert.Equal((0, false, false), (settings.Quality, settings.AutoQualityValidationPending, settings.HasUserGraphicsPreference));
        MenuTransitionManager.Instance!.GoToMainMenu();
        DriveOut();
        Until(() => LoadingScreenSingleton.Instance is { isVisible: false } && CanvasElementsManager.Instance != null, "the road");
        PressKeys(CanvasElementsManager.Instance!);
        TapOnMap(CanvasElementsManager.Instance!);
        PlayRoadWithPad(CanvasElementsManager.Instance!);
        if (pictures is not null) DriveHard();
        LookAtRoad(CanvasElementsManager.Instance!);
        LeaveRoadWithFingers();
        if (pictures is not null) File.WriteAllLines(Path.Combine(pictures, "times.txt"), times);
        // The same control or text can be noted more than once under one screen name, and is then
        // listed once.
        Assert.True(faults.Count == 0, string.Join('\n', faults.Distinct()));
    }

    void LookAtMenu(MenuTransitionManager menu)
    {
        Until(() => menu.CurrentState == MenuState.Progress, "the reward of the day"); // otherwise it would open again and again
        Look("daily-ready");
        // Once the reward is claimed, the menu can be left for the main page and stays there,
        // which the check of the state confirms.
        Assert.True(DailyRewardsManager.Instance!.TryClaim(1, out _));
        menu.GoToMainMenu();
        Look("main");
        Assert.Equal(MenuState.Main, menu.CurrentState);
        (string Name, Action Open)[] screens =
        [
            ("garage", () => menu.GoGarage()), ("new-cars", () => menu.GoGarage(showNewCarsPanel: true)),
            ("tuning", menu.GoTuning), ("upgrade", menu.GoUpgrade), ("customize", menu.GoCustomize), ("suspension", menu.GoSuspension),
            ("maintenance", menu.GoMaintenance), ("play", menu.GoPlay), ("store", menu.GoStore), ("inventory", menu.GoInventoryTab),
            ("profile", menu.GoToProfile), ("edit-profile", menu.GoToEditProfile), ("friends", menu.GoToFriends), ("tasks", menu.GoToTasks),
            ("daily", () => menu.GoToDailyReward()), ("watch", () => menu.GoToProgressTab(ProgressPanelManager.Tab.Watch)),
        ];
        foreach (var (name, open) in screens)
        {
            Open(name, open, menu.GoToMainMenu);
        }
        // The last screen in the list is still open here, because Open ends with its screen
        // showing. The pad's walk needs the main page.
        menu.GoToMainMenu();
        PlayMenuWithPad(menu);
        menu.GoToMainMenu();
        menu.GoSettings();
        LookAtSettings("settings");
    }

    /// <summary>Each key opens and closes its screen, again and again, and leaves the driver in place.</summary>
    static void PressKeys(CanvasElementsManager road)
    {
        // A screen appears twice if two keys can close it. The second round shows that closing
        // left nothing behind that keeps it from opening again.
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
        Press(Key.Enter);
        Press(Key.Tab);
        Assert.Equal("Write to your friends", ChatUIController.Instance!.inputField.Placeholder);
        // With the chat open, P must still reach the phone, so both are up at the same time.
        foreach (var key in (Key[])[Key.Enter, Key.P]) Press(key); // a message is sent, and the chat stays open
        Assert.True(ChatUIController.IsOpen && road.phoneUIVisible);
        // Escape closes one thing at a time: first the phone, then the chat. The second press must
        // not open the pause as well.
        Press(Key.Escape);
        Assert.Equal((true, false), (ChatUIController.IsOpen, road.phoneUIVisible));
        Press(Key.Escape);
        Assert.False(ChatUIController.IsOpen || CanvasElementsManager.IsSettingsPanelVisible);
    }

    /// <summary>
    /// Two frames down and forty after the release, 0.7 seconds in all, so that a screen has
    /// finished opening or closing before it is checked.
    /// </summary>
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
        Open("road-map", road.OpenMinimap, road.CloseMinimap);
        // Open leaves the screen up for its pictures, so it is closed here before the next one is
        // opened.
        road.CloseMinimap();
        Open("road-phone", () => road.SetPhoneUI(true), () => road.SetPhoneUI(false));
        road.SetPhoneUI(false);
        Open("road-events", () => road.OpenOfflineEventMenu(), () => Press(Key.Escape));
        Press(Key.Escape);
        road.OpenSettingsPanel();
        // Looking at the settings runs many frames, and the game's clock must show exactly the
        // same time afterwards.
        double paused = Clock.Time;
        LookAtSettings("road-settings");
        Assert.Equal(paused, Clock.Time); // time stands still when no other player is there
        road.CloseSettingsPanel();
        DrivingWidgets.ForFingers = true;
        Look("road-touch");
        DrivingWidgets.ForFingers = false;
    }

    void LookAtSettings(string name)
    {
        // Goes by the numbers of the enum from Paused to Control, so a tab outside that range is
        // not looked at.
        for (var tab = SettingPanel.Tab.Paused; tab <= SettingPanel.Tab.Control; tab++)
        {
            Find<SettingPanel>().ShowTab((int)tab);
            Look($"{name}-{tab}".ToLowerInvariant());
            FindUnreachable($"{name}-{tab}");
        }
    }

    /// <summary>
    /// Opens a screen three times and times it, then looks at it and tries the pad. The first time
    /// includes compiling, the last shows the usual cost. Leave must also work when the screen is
    /// not open, since it is called before the first opening. The screen stays open on return.
    /// </summary>
    void Open(string name, Action open, Action leave)
    {
        leave();
        if (GameState.IsInMenu)
            Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null && car.ownedCarKey.Length > 0,
                "the player's own car");
        double first = 0, again = 0, compiling = 0;
        for (int round = 0; round < 3; round++)
        {
            leave();
            Steps(10);
            // Compiling is counted for this thread only and read before the clock starts, so that
            // the difference covers just the opening and its first frame.
            var compiled = JitInfo.GetCompilationTime(currentThread: true);
            long start = Stopwatch.GetTimestamp();
            open();
            Steps(1);
            again = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            // Again is overwritten in each round and ends as the third time; first and compiling
            // keep the values of the first round.
            if (round == 0) (first, compiling) = (again, (JitInfo.GetCompilationTime(currentThread: true) - compiled).TotalMilliseconds);
            Steps(20);
        }
        times.Add($"{name,-20} opens in {first,6:0.0} ms, {compiling:0.0} of them for compiling, later {again,6:0.0} ms; "
            + $"still picture {MeasureDrawing().Time:0.00} ms");
        Look(name);
        FindUnreachable(name);
    }

    /// <summary>Finds controls that cannot be reached with a pad, by trying its four directions on everything that was reached.</summary>
    /// <param name="keepsValues">nothing is changed on the way, so what stands beside a slider counts as reached only from elsewhere</param>
    void FindUnreachable(string screen, bool keepsValues = true)
    {
        var all = new List<Control>();
        SceneLoader.FindAll(all);
        // What is left should be reachable. Controls that are unusable, shut out by the focus, or
        // have their own pad button are not expected to be.
        all.RemoveAll(static control => !control.IsUsable || !Focus.Reaches(control.Object)
            || control.Get<KeyPress>() is KeyPress keys && keys.Pad is not null); // some have a button of their own
        // A search in breadth from the control that has the focus. Reached holds what has been
        // seen, open what still has to be tried; each control is queued once, so the search ends.
        var reached = new HashSet<Control>();
        var open = new Queue<Control>();
        Note(Focus.Current);
        while (open.TryDequeue(out var from))
            foreach (var direction in (PadButton[])[PadButton.Up, PadButton.Down, PadButton.Left, PadButton.Right])
            {
                // A press may have closed or replaced the control, and then its remaining
                // directions are given up.
                if (from == null || !from.IsActiveAndEnabled) break;
                // Left and right act on some controls instead of moving the focus. With
                // keepsValues these are arrow choices, sliders and toggles; otherwise only choices
                // that would turn a page, so sliders may change.
                bool movesAlong = keepsValues
                    ? from is Choice { FollowsArrows: true } or Slider or Toggle
                    : from is Choice { FollowsShoulders: true } or Choice { LiesOpen: false, FollowsArrows: true };
                // Relies on Up and Down coming before Left and Right in the enum: the comparison
                // is true for the last two only.
                if (direction >= PadButton.Left && movesAlong) continue; // another page would come
                // The focus has moved since the last press, so each direction starts again from
                // the same control.
                Focus.Set(from);
                Devices.ReportPad(direction, true);
                Steps(1);
                Devices.ReportPad(direction, false);
                Steps(1);
                Note(Focus.Current);
            }
        // A control can be gone or unusable by now, as frames have run since the list was made.
        // Only those still usable count as faults.
        foreach (var control in all)
            if (control != null && control.IsUsable && !reached.Contains(control)) faults.Add($"{screen}: no pad reaches \"{control.Name}\"");

        // Add is false for a control that is already known, which keeps it from being queued
        // again.
        void Note(Control? control)
        {
            if (control != null && reached.Add(control)) open.Enqueue(control);
        }
    }

    /// <summary>What the interface costs the processor: the median of a frame in milliseconds, and its garbage in bytes.</summary>
    static (double Time, double Garbage) MeasureDrawing(int frames = 60, Action? before = null)
    {
        // Drawing goes into a recording, so only the work of issuing the commands is timed.
        using var recorder = new SKPictureRecorder(); // filling the pixels is the graphics card's work
        var canvas = recorder.BeginRecording(SKRect.Create(Display.Size.X, Display.Size.Y));
        double[] all = new double[frames];
        long garbage = 0;
        for (int i = 0; i < frames; i++)
        {
            // Runs before the clock and the byte count are read, so the game's own frame is not
            // charged to the interface.
            before?.Invoke();
            long start = Stopwatch.GetTimestamp(), bytes = GC.GetAllocatedBytesForCurrentThread();
            Canvases.Layout();
            Canvases.Draw(canvas);
            garbage += GC.GetAllocatedBytesForCurrentThread() - bytes;
            all[i] = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }
        Array.Sort(all);
        // The time is the middle of the sorted values, all[30] for 60 frames, so a few slow frames
        // do not spoil it. The garbage is the mean over all frames, so rare allocations do count.
        return (all[frames / 2], garbage / (double)frames);
    }

    /// <summary>Full throttle, from side to side.</summary>
    void DriveHard()
    {
        int frame = 0;
        Devices.ReportKey(Key.W, true);
        void Drive()
        {
            // Steers left for frames 0 to 39, right for 40 to 79, and so on. The counter is raised
            // only in the second line, so both keys are decided by the same frame and are never
            // down together.
            Devices.ReportKey(Key.A, frame / 40 % 2 == 0);
            Devices.ReportKey(Key.D, frame++ / 40 % 2 == 1);
            Steps(1);
        }
        // The condition itself drives: each time it is asked, the keys are set and a frame is run,
        // until the car is faster than 12 m/s.
        Until(() =>
        {
            Drive();
            return Car.vehicleRigidbody.Velocity.Length() > 12;
        }, "speed");
        var (time, garbage) = MeasureDrawing(600, Drive);
        times.Add($"hard driving at {Car.vehicleRigidbody.Velocity.Length():0} m/s: interface {time:0.00} ms and {garbage:0} bytes of garbage a frame");
        double part = MeasureDrawing(200, Drive).Garbage; // by now every notice has been drawn once
        times.Add($"later on: {part:0} bytes");
        // Counts whole frames on this thread, including the game's logic, where the measurements
        // above count only layout and drawing.
        long bytes = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 600; i++) Drive();
        times.Add($"the whole game meanwhile: {(GC.GetAllocatedBytesForCurrentThread() - bytes) / 600} bytes of garbage a frame");
        // Keys stay down until they are released, and would steer the car through the screens that
        // follow.
        foreach (var key in (Key[])[Key.W, Key.A, Key.D]) Devices.ReportKey(key, false);
        Steps(1);
    }

    /// <summary>At every zoom a tap must find the road that is drawn there.</summary>
    void TapOnMap(CanvasElementsManager road)
    {
        road.OpenMinimap();
        Steps(30);
        var map = road.minimapRuntime!;
        var views = new List<MapPin>();
        // Single demands exactly one kind of this name. Each of the three places must then be
        // among its pins once.
        MapPlaces.Kinds.Single(static kind => kind.Name == "Views").Add(views);
        Assert.All(["Eagle View", "Skywatch Observatory", "Big Wheel Pier"], name => Assert.Single(views, view => view.Name == name));
        foreach (float zoom in (float[])[300, 700, 1500])
        {
            // The previous round has set a destination and may have moved the view, so each zoom
            // starts at the player again.
            map.RecenterOnPlayer();
            map.SetFieldOfView(zoom);
            var view = map.expandedRenderer;
            // Takes the point of the tours whose distance from the centre is closest to 0.7 times
            // the zoom: about 210 m at 300 and 1050 m at 1500. It lies on a road, is away from the
            // centre and still near enough to be shown.
            var wanted = BakedWorld.Placements.Tours.SelectMany(static tour => tour.Line).Select(MapPlaces.Flat)
                .MinBy(place => MathF.Abs(Vector2.Distance(place, view.Centre) - zoom * 0.7f));
            var shown = view.Shown(wanted);
            Find<MinimapNavigationAdapter>().ToggleNavigation();
            Find<MapAim>().Take(); // the keys were used before
            // Turns the position in the view into fractions of its area. The vertical one is
            // turned round, because the two count from opposite edges: 0 becomes 1.
            Click(view.Area.ScreenPoint(new(shown.X / view.Area.Width, 1 - shown.Y / view.Area.Height)));
            // The limit stays at 25 m for each zoom, so the far view has to be as exact as the
            // near one.
            Assert.True(view.Destination is { } found && Vector2.Distance(found, wanted) < 25, $"At {zoom} m a tap on {wanted} leads to {view.Destination}");
            Assert.True(view.Route.Length > 1 && !Find<MapAim>().IsHeld);
            times.Add($"map at {zoom} m with a route: {MeasureDrawing().Time:0.00} ms");
            Look($"road-map-{zoom}");
            // Ends the navigation, so that the next round's toggle starts it again instead of
            // switching it off.
            Find<MinimapNavigationAdapter>().ToggleNavigation();
        }
        road.CloseMinimap();
        Steps(2);
    }

    /// <summary>
    /// The pointer is put in place before the button goes down, so that press and release both fall
    /// on the same point.
    /// </summary>
    static void Click(Vector2 at)
    {
        Devices.ReportMouse(at, Vector2.One);
        Devices.ReportMouse(MouseButton.Left, true);
        Steps(2);
        Devices.ReportMouse(MouseButton.Left, false);
        Steps(4);
    }

    /// <summary>
    /// Leaves the display at 1280 by 720, so the steps that follow start from a known size. The
    /// name of each fault carries the size at which it was found.
    /// </summary>
    void Look(string name)
    {
        foreach (var (width, height) in displays)
        {
            Display.Size = new(width, height);
            Steps(45); // until everything has come in
            // Lays out once more after the last frame, so that the widths measured next belong to
            // this size.
            Canvases.Layout();
            FindCutTexts($"{name} {width}x{height}");
            if (pictures is not null) Draw(Path.Combine(pictures, $"{name}-{width}.png"), width, height);
        }
        Display.Size = new(1280, 720);
        Steps(1);
    }

    void FindCutTexts(string screen)
    {
        var texts = new List<Text>();
        SceneLoader.FindAll(texts);
        foreach (var text in texts)
        {
            // Left out are texts that are hidden, empty or literal, those that break into lines,
            // and those whose area has no width yet.
            if (!text.IsActiveAndEnabled || text.IsLiteral || text.Content.Length == 0 || text.Wraps || text.Area.Width <= 0) continue;
            // One unit of excess is allowed for rounding. A text with a smallest size may shrink
            // to fit and is not a fault.
            if (text.NaturalWidth > text.Area.Width + 1 && text.SmallestSize == 0)
                faults.Add($"{screen}: \"{text.Content}\" needs {text.NaturalWidth} of {text.Area.Width}");
        }
    }

    static void Draw(string file, int width, int height)
    {
        using var picture = new SKBitmap(width, height);
        // The canvas is closed before the bitmap is encoded, so that its drawing is complete.
        using (var canvas = new SKCanvas(picture))
        {
            canvas.Clear(new(0xFF39414F));
            Canvases.Draw(canvas);
        }
        using var target = File.Create(file);
        picture.Encode(target, SKEncodedImageFormat.Png, 100);
    }

    /// <summary>
    /// Runs frames of a sixtieth of a second without waiting for real time: 30 steps are half a
    /// second in the game.
    /// </summary>
    static void Steps(int count)
    {
        for (int i = 0; i < count; i++) GameLoop.Step(1f / 60);
    }

    /// <summary>
    /// Takes the first active component and throws if there is none, so a missing screen ends the
    /// test at this point.
    /// </summary>
    static T Find<T>() where T : Engine.Objects.Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found.First(one => one.Object.IsActive);
    }
}
