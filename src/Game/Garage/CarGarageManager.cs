/*
 * Switches the garage between owned and new cars, and records what the player does during a visit
 * for analytics. The ways in lead to Show, which stores the state, fills the panel and refreshes
 * the back button. EnterGarage also begins a visit; the Note methods add to it only while it is
 * on, and EndGarageVisitIfActive logs and clears it. Choosing the first car does not begin a
 * visit.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

/// <summary>The garage: the player's cars and new ones. A new player chooses the first car here.</summary>
public sealed class CarGarageManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    public enum GarageState { Owned, New, GlobalSale }

    [Needed] public CarsPanelManager carsPanelManager = null!;

    /// <summary>
    /// A set, so that looking at the same car twice counts once.
    /// </summary>
    readonly HashSet<string> _ownedCarsBrowsed = new(StringComparer.Ordinal);
    GarageState _currentState;
    readonly ScreenVisit _garageVisit = new();
    bool _viewedMyCars, _viewedNewCars;
    string _enteredCarModelId = GameAnalytics.None;
    int _carsBoughtCount;

    public event Action? InitialSelectionCompleted;

    public static void Build(Area screen)
    {
        var cars = CarsPanelManager.Build(screen);
        screen.Object.Add<CarGarageManager>(garage => garage.carsPanelManager = cars);
    }

    /// <summary>True while a new player chooses the first car; nothing else can be opened until then.</summary>
    public bool IsInitialCarSelection { get; private set; }

    // ---- ways in

    public void EnterGarage(GarageState initialState)
    {
        IsInitialCarSelection = false;
        // Comes before Show, because a panel noted while no visit is on would not be counted.
        BeginVisit();
        Show(initialState);
    }

    public void EnterGarageForInitialSelection(GarageState initialState)
    {
        IsInitialCarSelection = true;
        Show(initialState);
    }

    public void GoToNewCars() => Show(GarageState.New);
    public void GoToOwnedCars() => Show(GarageState.Owned);

    public void GoToTuning()
    {
        MenuTransitionManager.Instance?.GoTuning();
    }

    public void CompleteInitialSelection()
    {
        if (!IsInitialCarSelection) return;
        // Cleared before the event, so that its handlers already see the choice as finished and a
        // second call does nothing.
        IsInitialCarSelection = false;
        InitialSelectionCompleted?.Invoke();
    }

    void Show(GarageState state)
    {
        // Stored before the back button is refreshed, because HasInternalBack, InternalBackLabel
        // and PageTitle depend on it.
        _currentState = state;
        carsPanelManager.Initialize(this);
        carsPanelManager.ShowPanel(state);
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    // ---- the way back

    public bool HasInternalBack => IsInitialCarSelection || _currentState != GarageState.Owned;
    public string InternalBackLabel => IsInitialCarSelection ? "Profile" : "Garage";
    public string? PageTitle => _currentState == GarageState.New ? "New cars" : null;

    /// <summary>A new player who does not buy a car yet returns to choosing a name and looks.</summary>
    public bool HandleBackButton()
    {
        // Among the owned cars there is no inner step left to undo, and false says so.
        if (!HasInternalBack) return false;
        // IsInitialCarSelection stays true here, since the player has yet to choose a car.
        if (IsInitialCarSelection) MenuTransitionManager.Instance!.GoToMainMenu();
        else Show(GarageState.Owned);
        return true;
    }

    /// <summary>Called on return from another screen. Refreshes the cards, because parts may have been bought or money received.</summary>
    public void ComeBack() => carsPanelManager.ShowAgain(_currentState);

    // ---- what the player did here

    static string EquippedModel => GameAnalytics.GetOwnedCarModelId(UserDetails.Instance?.SelectedOwnedCarKey);

    /// <summary>
    /// Buying a car is enough, and so is leaving with another model selected than on entering.
    /// Changing to a second car of the same model does not count.
    /// </summary>
    public bool HasMeaningfulChangesDuringVisit => _garageVisit.IsOn && (_carsBoughtCount >= 1 || EquippedModel != _enteredCarModelId);

    void BeginVisit()
    {
        // Entering again during a visit keeps its counts and the car it began with.
        if (_garageVisit.IsOn) return;
        ForgetVisit();
        _garageVisit.Begin();
        // Must follow ForgetVisit, which resets this to None.
        _enteredCarModelId = EquippedModel;
    }

    public void NotePanelViewed(GarageState state)
    {
        if (!_garageVisit.IsOn) return;
        // Only ever turns the flag on, so going back and forth between the panels loses nothing.
        _viewedNewCars |= state == GarageState.New;
        _viewedMyCars |= state == GarageState.Owned;
    }

    public void NoteOwnedCarBrowsed(string? ownedCarKey)
    {
        if (_garageVisit.IsOn && !string.IsNullOrWhiteSpace(ownedCarKey)) _ownedCarsBrowsed.Add(ownedCarKey);
    }

    public void NoteCarPurchased()
    {
        if (_garageVisit.IsOn) _carsBoughtCount++;
    }

    public void EndGarageVisitIfActive()
    {
        // Several paths lead here, such as leaving the screen and being disabled. Only the first
        // finds a visit to end, so it is logged once.
        if (!_garageVisit.TryEnd(out int seconds)) return;
        GameAnalytics.LogGarageVisit(_enteredCarModelId, EquippedModel, EquippedModel != _enteredCarModelId, _viewedMyCars, _viewedNewCars,
            _ownedCarsBrowsed.Count, _carsBoughtCount, seconds);
        // Must come after the log call, which still reads these values.
        ForgetVisit();
    }

    void ForgetVisit()
    {
        _ownedCarsBrowsed.Clear();
        _viewedMyCars = _viewedNewCars = false;
        (_enteredCarModelId, _carsBoughtCount) = (GameAnalytics.None, 0);
    }

    void IMenuVisit.EndVisitIfActive() => EndGarageVisitIfActive();
    /// <summary>
    /// Logs a visit that is still on when the component is switched off.
    /// </summary>
    protected override void Disabled() => EndGarageVisitIfActive();
}
