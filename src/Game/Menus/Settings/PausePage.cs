/*
 * Shows the current drive and offers the photo mode, a paid advert and fast travel. Build lays out
 * the page, and Refresh must be called to fill it: ShowTravels makes the destinations and pins,
 * then ShowDrive writes the figures. Frame repeats ShowDrive once a second. A click in the list
 * and a tap on the map both end in OnTeleportSelected, which checks for a running event before it
 * requests the journey.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Progression;
using Kestrava.Game.Sessions;
using Kestrava.Game.Settings;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Menus.Settings;

/// <summary>The first tab of the pause screen: the current drive, the photo mode, and destinations for fast travel.</summary>
public sealed class PausePage : Component, IPointerClick
{
    const string Placement = "settings_pause";

    const float KmForAdvert = 1;
    const float LooksEvery = 1; // second
    const float LeastDrive = 50; // metres before an average speed is shown; putting a car back on its wheels also moves it

    static readonly ProgressionReward rewardedAdReward = ProgressionReward.Currency(50, 0, 0, 0, useCustomXp: true); // less than driving pays in the same time
    /// <summary>
    /// Static, so it outlasts the page and closing the menu does not reset the wait. It starts at
    /// 0, so the first advert needs no driving.
    /// </summary>
    static float nextAdvertAtKm; // in terms of the player's total distance
    /// <summary>
    /// Ground coordinates, used as the centre of the map and as the player's place when there is no
    /// camera.
    /// </summary>
    static readonly Vector2 islandMiddle = new(4350, 3330);

    [Needed] public Text distanceText = null!, averageSpeedText = null!;
    [Needed] public Area Travels = null!;
    [Needed] public IslandMap Map = null!;

    /// <summary>
    /// One entry for each row in the list, with the label whose distance ShowDrive keeps up to
    /// date.
    /// </summary>
    readonly List<(Vector2 Place, Text Away)> travels = [];
    double nextLook;

    public static PausePage Build(Area room)
    {
        var row = room.Row().Band(1, 84);
        var distance = AddFigure(row, "This drive");
        var speed = AddFigure(row, "Average speed");
        var photo = row.Pressable("Photo mode", PressGround.Card, 16).AsRow(14);
        (photo.Area.Grow, photo.Area.SizeDelta) = (1, new(1, 76));
        photo.Clicked += OnPhotoModeClicked;
        photo.Area.Icon(Icons.Photo, 24);
        var words = photo.Area.Column(4);
        words.Grow = 1;
        words.Text("Photo mode", Letters.BodyBold);
        words.Text("Look around freely", Letters.Label, Ink.Soft);
        AddAdvert(row);

        room.Text("Travel to", Letters.BodyBold).Area.Hang(At.TopLeft, y: 108);
        var list = room.List(6);
        Area.Of(list).Pillar(0, 300, 138);
        var map = room.Child<IslandMap>("Map");
        // The list is 300 wide, so starting at 316 leaves a gap of 16.
        map.Area.Fill(316, 108);
        (map.Radius, map.Zoom, map.Centre, map.PinSize, map.CatchesTouches) = (Surfaces.Panel, 0.105f, islandMiddle, 20, true);
        return room.Object.Add<PausePage>(page =>
            (page.distanceText, page.averageSpeedText, page.Travels, page.Map) = (distance, speed, list.Content, map));
    }

    /// <summary>The advert can be watched any number of times, but only after some driving in between.</summary>
    static void AddAdvert(Area row)
    {
        var advert = row.Pressable("Advert", PressGround.Card, 16).AsRow(14);
        (advert.Area.Grow, advert.Area.SizeDelta) = (1, new(1, 76));
        advert.Clicked += OnRewardedAdClicked;
        advert.Area.Icon(Icons.Watch, 24);
        var words = advert.Area.Column(4);
        words.Grow = 1;
        words.Text("Watch ad", Letters.BodyBold);
        words.Text($"Earn + {rewardedAdReward.cash:N0} {CurrencyManager.GetCurrencyIcon(CurrencyType.Cash)}", Letters.Label, Ink.Soft);
    }

    /// <summary>
    /// Without save data the distance counts as 0.
    /// </summary>
    static float DrivenKm => ProgressionSaveData.Instance?.Statistics.DriveDistanceKm ?? 0;

    static void OnRewardedAdClicked()
    {
        float left = nextAdvertAtKm - DrivenKm;
        // Rounded up to a tenth, so that it does not say 0 while some driving is left. With the
        // next advert at 13 km and 12.34 driven, 0.66 is shown as 0.7.
        if (left > 0) InfoToast.Show($"Drive {MathF.Ceiling(left * 10) / 10:0.#} km for the next advert.");
        else AdsManager.ShowRewardedAd(Placement, PayForAdvert, static () => InfoToast.Show(InfoToast.ToastId.AdNotAvailable));
    }

    static void PayForAdvert()
    {
        // The wait starts only here, once the advert has paid, so an advert that was not available
        // costs no driving.
        nextAdvertAtKm = DrivenKm + KmForAdvert;
        if (rewardedAdReward.TryGrant(out var won)) ProgressPage.ShowWon(won);
    }

    /// <summary>
    /// Ends a wait for an advert together with the page, so that it does not start later during the
    /// drive.
    /// </summary>
    protected override void Disabled() => AdsManager.CancelRewardedWaitIfAny(Placement);

    static Text AddFigure(Area row, string name)
    {
        var column = row.Column(5, name);
        column.SizeDelta = new(132, 0);
        var figure = column.Text("", Letters.Title);
        figure.SmallestSize = 16;
        column.Text(name, Letters.Label, Ink.Soft);
        return figure;
    }

    public void Refresh()
    {
        // Must come first, because it creates the empty distance labels that ShowDrive fills.
        ShowTravels();
        ShowDrive();
    }

    /// <summary>Updates the figures, because a passenger travels on while the page is open.</summary>
    protected override void Frame()
    {
        // Unscaled time runs on even if the game's own time is stopped.
        if (Clock.UnscaledTime >= nextLook) ShowDrive();
    }

    void ShowDrive()
    {
        // Set here and not in Frame, so that a call from Refresh also puts off the next update by
        // a full second.
        nextLook = Clock.UnscaledTime + LooksEvery;
        var drive = StatisticsTracker.GetCurrentSessionStats();
        distanceText.Content = FormatDistance(drive.DistanceMeters);
        float average = drive.DistanceMeters < LeastDrive ? 0 : drive.AverageSpeedMetersPerSecond;
        averageSpeedText.Content = UnitSettingsUtility.FormatSpeed(average, "0");
        var you = WhereIsPlayer();
        Map.You = you;
        foreach (var (place, away) in travels) away.Content = FormatDistance(Vector2.Distance(you, place));
    }

    /// <summary>"12.3 KM", and from a hundred on without a fraction.</summary>
    public static string FormatDistance(float distanceMeters)
    {
        float distance = UnitSettingsUtility.GetDisplayDistance(distanceMeters);
        return $"{distance.ToString(distance >= 100 ? "0" : "0.0")} {UnitSettingsUtility.GetDistanceUnitLabel()}";
    }

    void ShowTravels()
    {
        // Cleared before the layout is checked, so without a map no old destinations stay in the
        // list.
        Travels.Clear();
        travels.Clear();
        var layout = MapRegistry.ActiveLayout;
        if (layout == null) return;
        var places = layout.TeleportDestinationMarkers;
        for (int i = 0; i < places.Count; i++)
        {
            // Each handler needs its own copy. The loop shares one i, which would equal the number
            // of places by the time of a click.
            int index = i;
            var travel = Travels.Pressable($"Travel {i}", PressGround.Card, 14).AsRow(12);
            travel.Clicked += () => OnTeleportSelected(index);
            travel.Area.SizeDelta = new(0, 44);
            travel.Area.Icon(Icons.Pin, 18, Ink.Soft);
            // A place without a name is numbered from 1, so index 0 reads "Teleport 1".
            var name = travel.Area.Text(places[i].DisplayName.Length > 0 ? places[i].DisplayName : $"Teleport {i + 1}", Letters.BodyBold);
            (name.Cuts, name.Area.Grow) = (true, 1);
            travels.Add((Flat(places[i].WorldPosition), travel.Area.Text("", Letters.Label, Ink.Soft)));
        }
        // The pins keep the order of the markers, so the index of a pin is also that of its
        // destination.
        Map.Pins = [.. places.Select(static place => new MapPin(Flat(place.WorldPosition), Icons.Pin, Ink.Light))];
    }

    /// <summary>
    /// Also turns the arrow on the map by setting Map.Heading, which stays as it was if there is no
    /// camera.
    /// </summary>
    Vector2 WhereIsPlayer()
    {
        if (References.cameraTransform is not Transform eye || !eye.IsThere) return islandMiddle;
        var vehicle = References.CurrentVehicle.VehicleManager;
        // Without a vehicle, the camera stands for the player.
        var player = vehicle != null ? vehicle.Transform : eye;
        Map.Heading = Maths.ToEuler(player.Rotation).Y;
        // Positions in the scene are relative to a movable origin, while the destinations are in
        // world coordinates, so this one is converted before they are compared.
        return Flat(WorldOriginManager.WorldFromLocal(player.Position));
    }

    /// <summary>A tap on a pin does the same as its entry in the list.</summary>
    public void PointerClicked(PointerEvent e)
    {
        var place = Map.PlaceAt(Map.Area.PartAt(e.Position));
        // Zoom turns a distance in the world into one on the map, which must be less than half a
        // pin. With the values from Build that is 10 on the map, or about 95 in the world. A tap
        // beside all pins gives -1 and is ignored.
        int index = Map.Pins.FindIndex(pin => Vector2.Distance(pin.At, place) * Map.Zoom < Map.PinSize / 2);
        if (index >= 0) OnTeleportSelected(index);
    }

    /// <summary>
    /// Drops the height: X stays and Z becomes the second coordinate.
    /// </summary>
    static Vector2 Flat(Vector3 place) => new(place.X, place.Z);

    static void OnTeleportSelected(int teleportIndex)
    {
        var layout = MapRegistry.ActiveLayout;
        // The layout is read again, as it may have changed since the list was made. Cast to uint,
        // a negative index becomes a huge one, so one comparison covers both ends.
        if (layout == null || (uint)teleportIndex >= (uint)layout.TeleportDestinationMarkers.Count) return;
        // Taken now, so that Travel still has the chosen destination if it runs only after a
        // question.
        MapLayoutData.GetWorldPose(layout.TeleportDestinationMarkers[teleportIndex], out var position, out var rotation);
        // Any state other than the wait of an online race goes through AskBeforeEndingEvent, which
        // receives Travel. During that wait the player may leave only once their finish has been
        // heard; otherwise a message appears if there is a connection, and nothing happens if
        // there is none.
        if (EventStateController.WhyBusy != OnlineRaceEventManager.Waits) EventStateController.AskBeforeEndingEvent(Travel);
        else if (OnlineRaceEventManager.IsFinishHeard) Travel(); // a player who has finished keeps their place
        else if (NetworkConnectionManager.IsHeard()) InfoToast.Show(OnlineRaceEventManager.Waits);

        void Travel()
        {
            // If the request is refused, the page stays open and no message is shown.
            if (!TeleportManager.RequestCurrentPlayerToWorldPose(position, rotation)) return;
            InfoToast.Show($"On the way to {layout.TeleportDestinationMarkers[teleportIndex].DisplayName}"); // loading the ground there takes a moment
            CanvasElementsManager.Instance!.CloseSettingsPanel();
        }
    }

    internal static void OnPhotoModeClicked()
    {
        // The settings panel is closed before the drone mode opens.
        CanvasElementsManager.Instance!.CloseSettingsPanel();
        CanvasElementsManager.Instance!.OpenDroneMode();
    }
}
