/*
 * Builds the interface over the road, then keeps it in step with the player's input and situation
 * in each frame. New makes the canvas manager and fills the screen in a fixed order: parts for
 * everybody, for the car, on foot, then messages. These steps hand their objects to the shared
 * CanvasElementsManager, and later ones extend a list that the first one starts. Controls for one
 * kind of input are collected in forKeys or forFingers, and Frame calls Arrange to swap them when
 * DrivingWidgets.ForFingers changes. PlayerCount runs on its own, from the network manager's event
 * and a check per frame.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud.Gauges;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Hud;

/// <summary>
/// The interface over the road: the parts that everybody has, those for drivers, passengers and players on foot, and the zones for messages. Keyboard and
/// touch each have their own controls; the screen switches when the player does.
/// </summary>
public sealed class GameplayScreen : Component
{
    /// <summary>
    /// Arrange overwrites the active flag of whatever is in these lists. To hide such a part for
    /// another reason, hide its parent.
    /// </summary>
    readonly List<SceneObject> forKeys = [], forFingers = [];
    [Needed] public GameplayMinimapBinder minimap = null!;
    [Needed] public HudPlaces places = null!;
    [Needed] public CanvasElementsManager canvas = null!;
    [Needed] public Group news = null!;

    /// <summary>
    /// Null until the first frame. Null differs from both true and false, so Arrange runs once even
    /// if the input never changes.
    /// </summary>
    bool? isForFingers;

    /// <summary>Builds the interface on an empty canvas. <paramref name="panels"/> is the drawing order of the screens that open over it.</summary>
    public static CanvasElementsManager New(Area screen, int panels)
    {
        // Assigned inside the callback and returned after it, so Build must have run the callback
        // by the time it returns.
        CanvasElementsManager canvas = null!;
        Templates.Build(() =>
        {
            canvas = new SceneObject("Screens over the road").Add<CanvasElementsManager>();
            // News is a sibling of this area, not a child, so hiding the instruments leaves the
            // messages alone.
            var instruments = screen.Child("Instruments").Fill();
            canvas.gameObjectsToHideForDroneUI = [instruments.Object]; // hidden in drone mode, for photos
            screen.Object.Add<GameplayScreen>(made =>
            {
                made.canvas = canvas;
                // Must come before the car and walker parts: it assigns
                // gameObjectsToHideForPhoneUI, which they extend. Called later, it would throw
                // their entries away.
                made.AddForEverybody(instruments.Child("Everybody").Fill());
                made.AddForCar(instruments.Child("Car").Fill());
                made.AddForWalker(instruments.Child("On foot").Fill());
                made.AddNews(screen.Child("News").Fill());
            });
            // Needs the minimap that AddForEverybody has made, so it follows the screen. The map
            // screen uses the minimap's renderer.
            canvas.minimapRuntime = MapScreen.New(panels, canvas.Object, screen.Object.Get<GameplayScreen>()!.minimap.minimapRenderer);
        });
        return canvas;
    }

    protected override void Frame()
    {
        if (isForFingers != DrivingWidgets.ForFingers) Arrange(DrivingWidgets.ForFingers);
        // Worked out anew in each frame, so switching this zone from elsewhere lasts only until
        // the next one.
        places[HudZone.Timing].Object.SetActive((canvas.vehicleUI!.IsActive || canvas.characterUI!.IsActive) // hidden together with the gauge below it
            && places.Right.Object.IsActiveSelf); // and while the player list needs the space
        news.CatchesTouches = !CanvasElementsManager.HasOwnHead && !CanvasElementsManager.IsProgressPanelVisible; // it would shine through that panel
        // Made transparent instead of inactive, because the messages have to keep running while
        // they can't be seen.
        news.Alpha = news.CatchesTouches ? 1 : 0;
    }

    void Arrange(bool fingers)
    {
        isForFingers = fingers;
        foreach (var part in forKeys) part.SetActive(!fingers);
        foreach (var part in forFingers) part.SetActive(fingers);
        minimap.Arrange(fingers);
    }

    Area ForKeys(Area parent) => Variant(parent, forKeys, "For keys");
    Area ForFingers(Area parent) => Variant(parent, forFingers, "For fingers");

    /// <summary>
    /// Each call adds another full-size layer and registers it. A ForKeys and a ForFingers layer
    /// under one parent overlap, and Arrange leaves one of them active.
    /// </summary>
    static Area Variant(Area parent, List<SceneObject> all, string name)
    {
        var part = parent.Child(name).Fill();
        all.Add(part.Object);
        return part;
    }

    // ---- balances, phone and map

    void AddForEverybody(Area screen)
    {
        canvas.genericUI = screen.Object;
        var above = screen.Child<Shade>();
        above.Strength = 0.16f; // the balances have a shade of their own, and a whole one would turn every blue sky grey
        above.Area.Band(1, 130);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.36f);
        below.Area.Band(0, 230);
        AddStatus(screen);
        minimap = GameplayMinimapBinder.New(screen);
        StepsBack.Add(below.Area);
        StepsBack.Add(Area.Of(minimap));
        screen.Object.Add<CarMap>(map => map.source = minimap.minimapRenderer);
    }

    void AddStatus(Area screen)
    {
        var row = screen.Row(18, name: "Status").Hang(At.TopRight, x: Surfaces.Margin, y: 26);
        StepsBack.Add(row);
        BalanceText.AddAll(row);
        PlayerCount.Add(row);
        // Starts the list; AddForCar and AddForWalker copy it and append their own objects.
        canvas.gameObjectsToHideForPhoneUI = [row.Object];
        var pause = row.RoundButton(Icons.Pause, size: 40);
        pause.Clicked += static () => CanvasElementsManager.Instance!.OpenSettingsPanel();
        // This button sits directly in the shared row, not in a layer from ForFingers, so it has
        // to be registered by hand.
        forFingers.Add(pause.Object);
        row.RoundButton(DrivingWidgets.Phone, RoadKeys.Phone, 40).Clicked += static () => CanvasElementsManager.Instance!.TogglePhoneUI();
    }

    // ---- in the car

    void AddForCar(Area screen)
    {
        canvas.vehicleUI = screen.Object;
        // The margins are part of this area, so its children hang close to its edges. The driver's
        // area below has none, which is why its parts add Surfaces.Margin themselves.
        var shared = screen.Child("Instruments").Fill(Surfaces.Margin, 0, Surfaces.Margin, Surfaces.Margin);
        canvas.passengerDriverSharedUI = shared.Object;
        StepsBack.Add(shared);
        var gauge = ForKeys(shared).Child<Gauge>();
        gauge.Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size, x: 2);
        var readout = ForFingers(shared).Child<SpeedReadout>("Speed");
        readout.Area.Hang(At.Bottom, SpeedReadout.Width, SpeedReadout.Height, y: -8);
        // Sits on the shared object, so it serves drivers and passengers alike. It gets both
        // displays and fills both, whichever is visible.
        canvas.speedometerController = shared.Object.Add<SpeedometerUIController>(speed => (speed.gauge, speed.readout) = (gauge, readout));

        var driver = screen.Child("Driver").Fill();
        var (keys, fingers) = (ForKeys(driver), ForFingers(driver));
        canvas.nitroFillImage = keys.Child<NitroBar>();
        // Counted from the margin, the gauge takes 2 to 186, this bar 203 to 221 and the gear
        // plate starts at 235. A wider gauge or bar means moving its neighbours here.
        canvas.nitroFillImage.Area.Hang(At.BottomRight, NitroBar.Width, NitroBar.Height, x: 203 + Surfaces.Margin, y: Surfaces.Margin);
        StepsBack.Add(canvas.nitroFillImage.Area);
        canvas.gearPlate = keys.Child<GearPlate>();
        canvas.gearPlate.Area.Hang(At.BottomRight, GearPlate.Size, GearPlate.WithOthers, x: 235 + Surfaces.Margin, y: Surfaces.Margin);
        StepsBack.Add(canvas.gearPlate.Area);
        // Starts 26 above the gear plate's full height, which includes the other lever positions
        // drawn over the plate.
        var shifting = canvas.manualKeys = keys.Column(6, "Manual gears")
            .Hang(At.BottomRight, x: 235 + Surfaces.Margin, y: GearPlate.WithOthers + 26 + Surfaces.Margin);
        shifting.KeyHint(RoadKeys.ManualGears, "Manual gears"); // the same key switches back
        shifting.KeyHint(RoadKeys.ShiftUp, "Shift up");
        shifting.KeyHint(RoadKeys.ShiftDown, "Shift down"); // below first gear this selects reverse
        StepsBack.Add(shifting, isLearnt: true, namesKeys: true);
        // these would stick out from under the phone
        canvas.gameObjectsToHideForPhoneUI =
            [.. canvas.gameObjectsToHideForPhoneUI, gauge.Object, canvas.nitroFillImage.Object, canvas.gearPlate.Object];
        canvas.switches = [DriversControls.AddRow(keys), DriversControls.AddForFingers(fingers)];
        FirstDriveKeys.Add(keys, canvas);
        canvas.nitroPad = TouchControls.New(fingers);

        var passenger = screen.Child("Passenger").Fill();
        canvas.passengerUI = passenger.Object;
        DriversControls.AddForPassenger(passenger);
    }

    // ---- on foot

    void AddForWalker(Area screen)
    {
        canvas.characterUI = screen.Object;
        StepsBack.Add(screen);
        var express = screen.Row(12, name: "Express").Hang(At.BottomRight, x: Surfaces.Margin, y: Surfaces.Margin);
        EmotePanelController.New(screen, express);
        // Raised by 100 to stay clear of the express row in the same corner, which both kinds of
        // input have.
        var cursor = ForKeys(screen).Row(name: "Cursor").Hang(At.BottomRight, x: Surfaces.Margin, y: 100);
        cursor.KeyHint(RoadKeys.Cursor, "Show cursor"); // nothing can be clicked without the cursor
        canvas.gameObjectsToHideForPhoneUI = [.. canvas.gameObjectsToHideForPhoneUI, express.Object, cursor.Object];
        (canvas.getInOutButton, canvas.getInOutCar) = OnFootHud.AddGetIn(screen);
        WalkersControls.New(ForFingers(screen));
        // Players on foot get this only once something activates canvas.characterUI; until then
        // the walker's parts stay hidden.
        screen.Object.SetActive(false);
    }

    // ---- temporary messages; they keep running while a menu covers the road

    void AddNews(Area screen)
    {
        // One group on the root lets Frame fade all messages and stop their touches together.
        news = screen.Object.Add<Group>();
        screen.Object.Add<TopHudController>();
        places = HudPlaces.Of(screen);
        (canvas.driftHud, canvas.airborneHud, canvas.speedCheckHud) = (DriftHud.New(screen), AirborneHud.New(screen), SpeedCheckHud.New(screen));
        (canvas.eventInfoHud, canvas.eventScoreHud) = (EventInfoHud.New(screen), EventScoreHud.New(screen));
        CountdownHud.New(screen);
        LeaveEventButton.Add(screen);
        RewardHud.New(screen);
        LevelHud.New(screen);
        UnlockedItemHud.New(screen);
        TrapHud.New(screen);
        CollectibleHud.New(screen);
        RoomFlashHud.New(screen);
        DailyTaskHud.Build(screen);
    }

    /// <summary>Shows the number of players in the room, or that the connection is down. Hidden in single player.</summary>
    sealed class PlayerCount : Component
    {
        Text playerCountText = null!;
        IconSign sign = null!;
        /// <summary>
        /// The state shown last, so that Frame redraws only on a change.
        /// </summary>
        bool isCutOff;

        public static void Add(Area row)
        {
            var place = row.Row(6, name: "Players");
            var sign = place.Icon(Icons.Players, 18);
            var count = place.Text("", Letters.BodyBold);
            count.HasShadow = true;
            // Decided once, when the row is built. In single player, or without a manager, the
            // component isn't even added and the empty place is hidden.
            bool isOnline = NetworkConnectionManager.Instance?.IsMultiplayer == true;
            if (isOnline) place.Object.Add<PlayerCount>(players => (players.playerCountText, players.sign) = (count, sign));
            else place.Object.SetActive(false);
        }

        protected override void Enabled()
        {
            var sessions = NetworkConnectionManager.Instance;
            if (sessions == null) return;
            sessions.OnPlayerCountChanged += Show;
            // The event reports changes only, so the present count is fetched here; it may have
            // changed while this was disabled.
            Show(sessions.PlayerCount);
        }

        protected override void Disabled()
        {
            NetworkConnectionManager.Instance?.OnPlayerCountChanged -= Show;
        }

        protected override void Frame()
        {
            var sessions = NetworkConnectionManager.Instance;
            if (sessions == null || sessions.IsCutOff == isCutOff) return;
            // Both flags are known to differ here, so flipping takes over the new state. Show
            // reads it and must come after.
            isCutOff = !isCutOff;
            Show(sessions.PlayerCount);
        }

        /// <summary>
        /// While the connection is down the count is ignored, so a late change of the count can't
        /// replace the warning.
        /// </summary>
        void Show(int count)
        {
            playerCountText.Content = isCutOff ? "No connection" : count.ToString();
            playerCountText.Color = sign.Color = isCutOff ? Ink.Gold : Ink.Text;
            sign.Icon = isCutOff ? Icons.Warning : Icons.Players;
        }
    }
}
