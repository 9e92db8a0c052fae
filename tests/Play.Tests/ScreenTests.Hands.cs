/*
 * Plays the screens of the menu and the road with a simulated gamepad, and finds the way back to
 * the menu with simulated touches. Input goes in through Devices and takes effect only when frames
 * are run, so the helpers report a press, step the game, report the release and step again. The
 * checks then read the state of the game's own screens. PlayMenuWithPad, PlayRoadWithPad and
 * LeaveRoadWithFingers are called by the big test in that order, each on the screen the earlier
 * steps have left open.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Settings;
using Kestrava.Game.Social;
using Kestrava.Game.Social.Room;

namespace Kestrava.Play.Tests;

// Uses screens that once needed a mouse with a gamepad alone, and returns to the menu by touch alone.
public sealed partial class ScreenTests
{
    /// <summary>
    /// The button is held for two frames, so that the game sees it down, and then released. The
    /// frames afterwards give the screen time to react, half a second at the default of 30.
    /// </summary>
    static void Press(PadButton button, int frames = 30)
    {
        Devices.ReportPad(button, true);
        Steps(2);
        Devices.ReportPad(button, false);
        Steps(frames);
    }

    /// <summary>
    /// The stick must return to zero, or it would go on steering whatever comes next.
    /// </summary>
    static void Push(PadAxis axis, float value, int frames)
    {
        Devices.ReportPad(axis, value);
        Steps(frames);
        Devices.ReportPad(axis, 0);
        Steps(1);
    }

    void PlayMenuWithPad(MenuTransitionManager menu)
    {
        InboxPanel.Open();
        var inbox = Find<InboxPanel>().Object;
        // The three presses before East move about in the news and use what has the focus; East
        // must close the panel even then.
        foreach (var away in (PadButton[])[PadButton.Up, PadButton.Right, PadButton.South, PadButton.East]) Press(away);
        Assert.False(inbox.IsActive, "A pad cannot close the news");
        Assert.Equal(MenuState.Main, menu.CurrentState);

        menu.GoCustomize();
        Until(static () => Shown<ColorPicker>() != null, "the paint shop", 20);
        Steps(30);
        MixColor();
        var tabs = new HashSet<string>();
        for (int i = 0; i < 9; i++)
        {
            // The first round starts on the Customize tab itself. When the shoulder button comes
            // round to it again, South on the list of choices leads on to the next tab.
            if (i > 0 && menu.CurrentTitle == "Customize") // shoulders only pass a tab that needs the whole screen
            {
                Focus.Set(Shown<Choice>());
                Press(PadButton.South);
            }
            string tab = menu.CurrentTitle;
            tabs.Add(tab);
            // Left and right may change values here, so controls beside a slider are found too.
            // The tab is part of the name, so a fault tells where it was.
            FindUnreachable($"customize-{tab}", keepsValues: false);
            if (tab is "Plate" or "Vinyls") Press(PadButton.East);
            Press(PadButton.RightShoulder);
        }
        // Nine rounds must have met nine different tabs. One that is passed twice or skipped
        // leaves the set short.
        Assert.Equal(["Customize", "Body kit", "Wheels", "Brakes", "Plate", "Parts", "Lights", "Spoiler", "Vinyls"], tabs);
    }

    /// <summary>The A button grabs the colour field, the stick moves it, and A releases it.</summary>
    static void MixColor()
    {
        var picker = Find<ColorPicker>();
        // Read before the field is touched, so that the last check shows that the paint on the car
        // has changed and not just the picker.
        var before = References.CurrentVehicle.CarValuesManager!.GetPaint(0).color;
        Focus.Set(picker.Field.Grip);
        Press(PadButton.South);
        Push(PadAxis.LeftX, 1, 40);
        Push(PadAxis.LeftY, -1, 40);
        Press(PadButton.South);
        // The grip must be free again, or the stick would go on mixing colour instead of moving
        // the focus.
        Assert.False(picker.Field.Grip.IsHeld);
        Assert.NotEqual(before, References.CurrentVehicle.CarValuesManager!.GetPaint(0).color);
    }

    static void PlayRoadWithPad(CanvasElementsManager road)
    {
        // Each button must both open and close its screen. The conditions are functions because
        // they are asked twice, after each press.
        foreach (var (button, isOpen) in new (PadButton, Func<bool>)[]
        {
            (PadButton.Start, () => CanvasElementsManager.IsSettingsPanelVisible), (PadButton.LeftStick, () => road.IsMinimapVisible),
            (PadButton.RightStick, () => road.phoneUIVisible),
        })
        {
            Press(button);
            Assert.True(isOpen(), $"{button} opens nothing");
            Press(button);
            Assert.False(isOpen(), $"{button} does not close what it opened");
        }
        Press(PadButton.LeftStick);
        Assert.True(road.IsMinimapVisible);
        var view = road.minimapRuntime!.expandedRenderer;
        Focus.Set(Find<MinimapNavigationAdapter>()._navigateButton);
        Press(PadButton.Up); // shows the focus
        // Up may also have moved the focus, so it is set once more before South.
        Focus.Set(Find<MinimapNavigationAdapter>()._navigateButton);
        Press(PadButton.South);
        Push(PadAxis.LeftY, 1, 60);
        // The aim is noted before South confirms it, as the view may move afterwards.
        var aimed = view.Centre;
        Press(PadButton.South);
        // The destination may lie up to 400 units from the cross, since it need not be the very
        // point aimed at.
        Assert.True(view.Destination is { } found && Vector2.Distance(found, aimed) < 400, $"The cross over {aimed} leads to {view.Destination}");
        Find<MinimapNavigationAdapter>().ToggleNavigation();
        Press(PadButton.East);
        Assert.False(road.IsMinimapVisible);

        // the list of players, opened from the phone, also at the wheel: the phone makes room for it
        var players = ButtonWith(Game.Interface.Style.Icons.Players);
        foreach (bool isInside in (bool[])[true, false])
        {
            // North goes through the cameras. Eight presses at most keep a missing view from
            // looping forever, and the check below then reports it.
            for (int i = 0; i < 8 && CameraManager.Instance!.IsInside != isInside; i++) Press(PadButton.North, 60);
            Assert.Equal(isInside, CameraManager.Instance!.IsInside);
            Press(PadButton.RightStick);
            // Walks left through the phone until the button for the players has the focus, in five
            // steps at most. If it is not reached, South presses something else and the next check
            // fails.
            for (int i = 0; i < 5 && Focus.Current != players; i++) Press(PadButton.Left);
            Press(PadButton.South);
            // The two values are compared together, so a failure shows both: the phone has gone
            // and the list has come.
            Assert.Equal((false, true), (road.phoneUIVisible, Shown<PlayerListController>() != null));
            Press(PadButton.East);
            Assert.Null(Shown<PlayerListController>());
        }

        road.OpenDroneMode();
        Steps(30);
        var drone = road.droneModeManager!;
        // Kept from before the stick is pushed, to compare the directions afterwards.
        var looked = References.camera!.Transform.Forward;
        Push(PadAxis.RightX, 1, 60);
        // For directions of length one, a product below 0.9 means a turn of more than about 26
        // degrees.
        Assert.True(Vector3.Dot(looked, References.camera!.Transform.Forward) < 0.9f, "The stick does not turn the drone's view");
        Press(PadButton.LeftStick);
        Assert.Equal(DroneCameraMode.DroneViewMode.LookAt, drone.droneCameraMode!.CurrentViewMode);
        Press(PadButton.East);
        Assert.False(drone.IsActive);
    }

    static void LeaveRoadWithFingers()
    {
        // Brings up the controls for touch. It is a static setting that outlasts this method, so
        // it is switched off again at the end.
        DrivingWidgets.ForFingers = true;
        Steps(2);
        TapOn(static () => ButtonWith(Game.Interface.Style.Icons.Players));
        // Presses the first button found inside the list, which has to be the one that closes it.
        TapOn(static () => Shown<PlayerListController>()!.Object.FindInChildren<Button>()!);
        Assert.True(Shown<PlayerListController>() == null, "Fingers cannot close the list of players");
        TapOn(static () => ButtonWith(Game.Interface.Style.Icons.Pause));
        Assert.True(CanvasElementsManager.IsSettingsPanelVisible, "Fingers find no pause");
        TapOn(static () => Named("Graphics"));
        Assert.True(Find<SettingPanel>().tabPanels[(int)SettingPanel.Tab.Graphics].IsActive);
        TapOn(static () => Named("Main menu"));
        Until(static () => GameState.IsInMenu && MenuTransitionManager.Instance != null, "the way home");
        DrivingWidgets.ForFingers = false;
    }

    /// <summary>
    /// Touches the middle of the button's area, so the tap also works after a change of layout. The
    /// button is looked up at the moment of the tap and must be usable.
    /// </summary>
    static void TapOn(Func<Button> find)
    {
        var at = find().Area.ScreenPoint(new(0.5f));
        Finger(TouchPhase.Began, at);
        Finger(TouchPhase.Ended, at);
        Steps(30);
    }

    /// <summary>
    /// One finger with the same number for the beginning and the end, so that both belong to one
    /// touch.
    /// </summary>
    static void Finger(TouchPhase phase, Vector2 at)
    {
        Devices.ReportTouch(1, phase, at);
        Steps(2);
    }

    static Button Named(string name) => Buttons().First(button => button.Name == name);
    /// <summary>
    /// Looks at the icon inside the button, which works for buttons without a text. First throws if
    /// no usable button carries it.
    /// </summary>
    static Button ButtonWith(Icon icon) =>
        Buttons().First(button => button.Object.FindInChildren<IconSign>() is IconSign sign && sign.Icon == icon);

    /// <summary>
    /// Collected anew on each call, because screens come and go between the steps.
    /// </summary>
    static IEnumerable<Button> Buttons()
    {
        var all = new List<Button>();
        SceneLoader.FindAll(all);
        return all.Where(static button => button.IsUsable);
    }

    /// <summary>
    /// Gives null where Find throws, so it can also show that a screen is closed.
    /// </summary>
    static T? Shown<T>() where T : Engine.Objects.Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found.Find(static one => one.Object.IsActive);
    }
}
