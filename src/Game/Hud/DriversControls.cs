/*
 * Builds the car's switches in three layouts: a row with key hints, round buttons with a folding
 * panel for touch, and a short row for a passenger. Two tables pair an icon with its key and
 * action; a press travels from a button through Operate, which finds the action by icon. The horn
 * differs: its table action is empty, and Sound starts and stops it as the button is held and
 * released. Managers are looked up at the moment of the press, so the controls can be built before
 * those exist.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>The car's switches at the bottom of the screen: one row for keyboard and mouse, round buttons and pedals for touch.</summary>
public static class DriversControls
{
    /// <summary>
    /// The order here is the order on screen, because the strip is filled by walking the table;
    /// that keeps the two signals at the outer ends. An icon must occur once per table, as Operate
    /// takes the first match.
    /// </summary>
    static readonly (Icon Icon, Hint Key, Action<InputManager> Press)[] lamps =
    [
        (Icons.SignalLeft, RoadKeys.SignalLeft, static hands => hands.SetLeftSignal()),
        (Icons.Headlight, RoadKeys.Headlights, static hands => hands.SetHeadlight()),
        (Icons.Hazard, RoadKeys.Hazard, static hands => hands.SetHazardSignal()),
        (Icons.Ignition, RoadKeys.Ignition, static hands => hands.ToggleIgnition()),
        (Icons.Lock, RoadKeys.Lock, static hands => hands.SetLock()),
        (Icons.Cruise, RoadKeys.Cruise, static hands => hands.ToggleCruiseControl()),
        (Icons.Drift, RoadKeys.Drift, static hands => hands.ToggleDriftMode()),
        (Icons.SignalRight, RoadKeys.SignalRight, static hands => hands.SetRightSignal()),
    ];

    static readonly (Icon Icon, Hint Key, Action<InputManager> Press)[] others =
    [
        (Icons.Horn, RoadKeys.Horn, static _ => { }), // sounds while it is held
        (Icons.Recover, RoadKeys.Recover, static _ => CanvasElementsManager.Instance!.SnapRecoverCurrentDriverCar()),
        (Icons.Camera, RoadKeys.Camera, static hands => hands.CycleCamera()),
        (Icons.Events, RoadKeys.Events, static _ => CanvasElementsManager.Instance!.AskForEvents()),
        (Icons.Door, RoadKeys.InAndOut, static _ => InputManager.InOutVehicle()),
    ];

    // ---- keys and mouse

    public static Switchboard AddRow(Area screen)
    {
        // The row holds two strips side by side, but only the board with the lamps is returned, so
        // a caller can set lamp states there and not on the second strip.
        var row = screen.Row(10, name: "Switches").Hang(At.Bottom, x: -12, y: Surfaces.Margin);
        var board = AddBoard(row, lamps, hasKeys: true);
        board.Changed += StepsBack.Add(row, isLearnt: true).Recall;
        AddBoard(row, others, hasKeys: true);
        return board;
    }

    static Switchboard AddBoard(Area parent, (Icon Icon, Hint Key, Action<InputManager> Press)[] switches, bool hasKeys)
    {
        var board = parent.Switches(switches.Select(static one => new CarSwitch(one.Icon, one.Key)), hasKeys);
        // The lambda captures the table, so each board searches only the switches it was built
        // from.
        board.Pressed += icon => Operate(switches, icon);
        board.Held += static (icon, isHeld) => Sound(icon, isHeld);
        return board;
    }

    static void Operate((Icon Icon, Hint Key, Action<InputManager> Press)[] switches, Icon icon)
    {
        // Without an InputManager the press is dropped, even for entries that ignore their
        // argument. The icon must be in the given table: Find otherwise returns an empty tuple
        // whose Press is null, and the call throws.
        if (InputManager.Instance is { } hands) Array.Find(switches, one => one.Icon == icon).Press(hands);
    }

    static void Sound(Icon icon, bool isHeld)
    {
        var canvas = CanvasElementsManager.Instance;
        // Hold events arrive for every switch, so all icons but the horn are filtered out here.
        if (icon != Icons.Horn || canvas == null) return;
        if (isHeld) canvas.OnHornDown();
        else canvas.OnHornUp();
    }

    // ---- touch

    /// <summary>The headlight button opens the panel with all switches.</summary>
    public static Switchboard AddForFingers(Area screen)
    {
        var around = screen.Row(6, name: "Around the car").Hang(At.TopRight, x: Surfaces.Margin, y: 78);
        var lights = around.RoundButton(Icons.Headlight);
        // The keys are left out because touch players see no hints. The loop variable is new in
        // each pass, so each button's handlers keep their own icon.
        foreach (var (icon, _, _) in others)
        {
            var button = around.RoundButton(icon);
            button.Clicked += () => Operate(others, icon);
            // Click and hold are wired separately: for the horn the click does nothing and this
            // event makes the sound, while for the others only the click matters.
            button.Object.Add<HeldButton>().Changed += isHeld => Sound(icon, isHeld);
        }
        var board = AddBoard(screen, lamps, hasKeys: false);
        // The switchboard component sits on the row inside its panel, so the parent is taken to
        // move and hide the background along with the switches. The round buttons start at 78 and
        // are 48 high, ending at 126, which leaves a gap of 10 above the panel.
        var panel = Area.Of(board.Object.Parent!).Hang(At.TopRight, x: Surfaces.Margin, y: 136);
        panel.Object.SetActive(false);
        lights.Clicked += () => panel.Object.SetActive(!panel.Object.IsActiveSelf);
        screen.Child<GearSelector>("Lever").Area.Hang(At.BottomRight, GearSelector.Width, GearSelector.Height, 222 + Surfaces.Margin, Surfaces.Margin);
        return board;
    }

    // ---- passengers

    public static void AddForPassenger(Area screen)
    {
        var row = screen.Row(12, name: "Passenger").Hang(At.Bottom, y: Surfaces.Margin);
        // The icon passed to Operate must stay in the table named beside it; moving the camera or
        // door entry to the other table would break these buttons.
        row.RoundButton(Icons.Camera, RoadKeys.Camera).Clicked += static () => Operate(others, Icons.Camera);
        row.RoundButton(Icons.Door, RoadKeys.InAndOut).Clicked += static () => Operate(others, Icons.Door);
        FreeWheel.Add(row);
    }

    /// <summary>Offers the wheel to the passenger in front when the driver has got out.</summary>
    sealed class FreeWheel : Component
    {
        Button offer = null!;

        /// <summary>
        /// The component is added to the row and not to the button, since Frame switches the button
        /// off and must not switch off its own object with it.
        /// </summary>
        public static void Add(Area row)
        {
            var offer = row.Pressable("Free wheel", padding: 12).AsRow(12);
            offer.Area.SizeDelta = new(0, 48);
            offer.Area.Icon(Icons.Steering, 24, Ink.Success);
            offer.Area.Text("Take the wheel", Letters.BodyBold);
            offer.Area.Cap(RoadKeys.Throttle, rests: true);
            // The player is not checked for null here because Frame shows the button only while a
            // local player exists.
            offer.Clicked += static () => CharacterManager.LocalInstance!.vehicleInOutController.TakeFreeWheel();
            row.Object.Add<FreeWheel>(made => made.offer = offer);
        }

        /// <summary>
        /// Checked every frame, so the offer appears and goes with the state of the wheel; with no
        /// local player it stays hidden.
        /// </summary>
        protected override void Frame() =>
            offer.Object.SetActive(CharacterManager.LocalInstance is var player && player != null && player.vehicleInOutController.IsWheelFree);
    }
}
