/*
 * Fills the phone's garage screen with one card for each owned car and switches the player to the
 * car that is tapped. RefreshList rebuilds all cards from the saved data; it runs when the screen
 * is enabled, when the speed unit changes and when the set of owned cars changes. _cardUIs and
 * _ownedCars run in parallel, so a card's index is also the index of its car. A tap goes through
 * OnCarSelected, which takes the cars off the market, awaits the switch, and then saves and marks
 * the new car.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Menus.Phone;

/// <summary>The player's cars on the phone. Tapping one brings it in place of the current car.</summary>
public sealed class PhoneGarageApp : Component
{
    [Needed] public Area carCardParent = null!;

    readonly List<Button> _cardUIs = [];
    List<GarageCarUIData> _ownedCars = [];
    /// <summary>
    /// The keys at the last refresh. HearOfTrade compares against them to see whether the list is
    /// out of date.
    /// </summary>
    string[] listedKeys = [];
    /// <summary>
    /// True from an accepted tap until its switch has ended. Taps in between are ignored.
    /// </summary>
    bool _selectionInProgress;

    public static void Build(Area display, Action back)
    {
        var head = display.Row(10, name: "Head").Band(1, 40, 14, 14, 48);
        head.IconButton(Icons.Back, 40).Clicked += back;
        head.Text("Garage", Letters.Title);
        var list = display.List();
        Area.Of(list).Fill(4, 92, 4, 14);
        list.Content.Object.Get<Column>()!.Padding = new(8, 8); // room for the tick on the chosen car
        display.Object.Add<PhoneGarageApp>(garage => garage.carCardParent = list.Content);
    }

    /// <summary>
    /// The list isn't told of changes while disabled, so it is rebuilt on each opening. Centring
    /// comes after that, because it needs the new cards; it is skipped if no card is chosen.
    /// </summary>
    protected override void Enabled()
    {
        GeneralSettingsRuntime.SettingsChanged += HandleSettings;
        UserDetailsJsonHandler.OnUserDetailsChanged += HearOfTrade;
        RefreshList();
        int driven = _cardUIs.FindIndex(static card => card.IsChosen);
        if (driven >= 0) ScrollRectSmoothCenterer.Center(carCardParent.Object.FindInParents<ScrollView>(), _cardUIs[driven].Area, instant: true);
    }

    protected override void Disabled()
    {
        GeneralSettingsRuntime.SettingsChanged -= HandleSettings;
        UserDetailsJsonHandler.OnUserDetailsChanged -= HearOfTrade;
    }

    void HandleSettings(GeneralSettingsRuntime.SettingsChange change)
    {
        // The cards hold finished speed texts, so a new unit needs new cards.
        if (change.SpeedUnitChanged) RefreshList();
    }

    /// <summary>Another player may buy one of the cars while the owner is looking at the list.</summary>
    void HearOfTrade()
    {
        // SetEquals ignores order: with a and b listed, an owned set of b and a changes nothing,
        // while a alone rebuilds the list. Changes to other details thus leave the cards and the
        // scroll position as they are.
        if (UserDetails.Instance is not { } player || player.OwnedCarKeys.SetEquals(listedKeys)) return;
        RefreshList();
    }

    public void RefreshList()
    {
        // A copy of the keys, because a reference to the player's own set would always equal
        // itself. Without a player it is empty.
        listedKeys = [.. UserDetails.Instance?.OwnedCarKeys ?? []];
        _ownedCars = GarageCarDataUtility.GetOwnedCarsData();
        carCardParent.Clear();
        _cardUIs.Clear();
        for (int i = 0; i < _ownedCars.Count; i++) AddCard(_ownedCars[i], i);
        var driven = References.OwnedVehicle.CarValuesManager; // the selected car may be another one that was just won
        SetSelectedCard(driven != null ? driven.ownedCarKey : UserDetails.Instance?.SelectedOwnedCarKey);
    }

    void AddCard(GarageCarUIData car, int index)
    {
        // FormatSpeed is given metres per second, while TopSpeed is in km/h: 180 km/h goes in as
        // 50.
        const float KphToMs = 1 / UnitSettingsUtility.MsToKph;
        var card = carCardParent.Pressable(car.CarName, PressGround.Veil, 12);
        // index is a parameter, so each card's handler keeps its own value. It must be the car's
        // position in _ownedCars.
        card.Clicked += () => OnCarSelected(index);
        var top = card.Area.Row(8);
        top.Text(car.CarName, Letters.BodyBold).Area.Grow = 1;
        top.Plate(car.Score, 19, (StoreTier)car.UpgradedTier);
        var row = card.Area.Row(10);
        row.Car(car.CarId, 120, owned: car.OwnedCarKey, dress: ShownCars.DressOf(car));
        var figures = row.Column(5);
        figures.Grow = 1;
        figures.Text(UnitSettingsUtility.FormatSpeed(car.TopSpeed * KphToMs, "0"), Letters.LabelBold, align: 1);
        var below = figures.Row(8, align: 1);
        below.Text($"{car.HP} HP", Letters.Label, Ink.Soft);
        below.Text(ShownCars.DriveName(car.DriveType), Letters.Label, Ink.Soft);
        _cardUIs.Add(card);
    }

    /// <summary>
    /// Goes through all cards, so the old mark goes as the new one comes. A key that matches no car
    /// leaves every card unmarked.
    /// </summary>
    public void SetSelectedCard(string? ownedCarKey)
    {
        for (int i = 0; i < _cardUIs.Count; i++) _cardUIs[i].SetChosen(_ownedCars[i].OwnedCarKey == ownedCarKey);
    }

    /// <summary>
    /// As async void it has no caller that could catch a fault, so everything awaited stays inside
    /// the try block.
    /// </summary>
    async void OnCarSelected(int index)
    {
        if (_selectionInProgress || OwnedCarSwitchCoordinator.Instance is not OwnedCarSwitchCoordinator cars || cars == null) return;
        if (EventStateController.WhyBusy is { } reason) // an event and its stake belong to the car that started it
        {
            InfoToast.Show(reason);
            return;
        }
        _selectionInProgress = true;
        try
        {
            // Read before the first await, since a refresh during the wait can replace _ownedCars
            // and make the index point to another car.
            string key = _ownedCars[index].OwnedCarKey;
            // Listings are withdrawn only if nothing speaks against the switch, so a refused car
            // doesn't cost the player a listing.
            if (OwnedCarSwitchCoordinator.WhyNot(key) is null) await TakeOffTheMarket();
            var result = await cars.SwitchToOwnedCarAsync(key);
            if (result == OwnedCarSwitchResult.Failed) InfoToast.ShowFailure("Couldn't switch cars. Try again.");
            if (result == OwnedCarSwitchResult.SucceededWithPassengerDrop) InfoToast.Show("Some passengers couldn't fit and were dropped.");
            // Relies on the order of the enum: results below Busy count as a completed switch,
            // while Busy and those after it are only logged. A new result must be placed
            // accordingly.
            if (result < OwnedCarSwitchResult.Busy) Remember(key);
            else GameLog.Warn($"[PhoneGarageApp] Car switch did not complete. result={result}");
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[PhoneGarageApp] Car selection failed: {fault}");
        }
        finally
        {
            // Runs after a fault as well, or the list would ignore every later tap.
            _selectionInProgress = false;
        }
    }

    /// <summary>Takes the player's cars off the market, because a car in use cannot be for sale. If that fails, the player gets the car anyway.</summary>
    static async Task TakeOffTheMarket()
    {
        try
        {
            await MarketplaceService.TryDelistAnyLocalListingsAsync();
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[PhoneGarageApp] Delist before switch failed: {fault}");
        }
    }

    /// <summary>Also selects the car for the next session.</summary>
    void Remember(string ownedCarKey)
    {
        if (UserDetails.Instance is not { } details) return;
        details.SelectedOwnedCarKey = ownedCarKey;
        UserDetailsJsonHandler.SaveUserDetails(details);
        // The phone may have gone during the awaits. The choice is saved either way, and only the
        // marking needs a living list.
        if (this != null) SetSelectedCard(ownedCarKey);
    }
}
