using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Adverts;
using Kestrava.Game.Analytics;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Workshop.Panels;

namespace Kestrava.Game.Workshop;

public enum CustomizationCategoryType { Paint, BodyKit, Wheel, Brakes, LicensePlate, CarParts, Lights, Spoiler, Vinyl }

/// <summary>One tab of the workshop. Its panel stands on its own object, which the session switches on and off.</summary>
public sealed record CategoryTab(string categoryName, Icon icon, CustomizationCategoryType categoryType, WorkshopPanel panel)
{
    /// <summary>The tab needs the space: it hides the tab bar, and the back button returns to the bar.</summary>
    public bool hideCategoryPanel;
    public bool compactPartItemLayout;
}

/// <summary>
/// The workshop, where players customise a car. Previews show on the car at once; only what the player keeps is saved, and every way out of the workshop
/// undoes the rest.
/// </summary>
public sealed partial class CustomizePanelManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    CategoryTab[] categoryTabs = [];
    Choice categoriesPanel = null!;
    CustomizationPartsManager partsManager = null!;
    SceneObject wayIn = null!; // shows the key that opens a closed tab

    CarValuesManager? carValuesManager;
    CarRimManager? carRimManager;
    VisualData? initialVisualData; // the car's looks as they are saved
    bool initialized;
    int _selectedCategoryIndex = -1;
    bool isTabClosed; // the tab bar is visible again and still marks the tab
    bool wasBroughtToBar; // closing the tab moved the focus to the bar

    /// <summary>The workshop is open, even if its car has not spawned yet.</summary>
    public static bool SessionOpen { get; private set; }

    static CustomizePanelManager() => Statics.ResetWith(static () => SessionOpen = false);

    public static void Build(Area screen)
    {
        screen.Child<Shade>(prepare: above => above.Strength = 0.66f).Area.Band(1, 120);
        screen.Child<Shade>(prepare: below => (below.From, below.Strength) = (At.Bottom, 0.8f)).Area.Band(0, 300);
        var list = CustomizationPartsManager.Build(screen);
        CategoryTab[] tabs =
        [
            new("Paint", Icons.Paint, CustomizationCategoryType.Paint, PaintPanelController.Build(screen)),
            new("Body kit", Icons.BodyKit, CustomizationCategoryType.BodyKit, BodyKitPanelController.Build(screen)),
            new("Wheels", Icons.Wheel, CustomizationCategoryType.Wheel, WheelPanelController.Build(screen)),
            new("Brakes", Icons.Brakes, CustomizationCategoryType.Brakes, BrakeCaliperPanelController.Build(screen)),
            new("Plate", Icons.Plate, CustomizationCategoryType.LicensePlate, VinylPanelController.Build(screen, isPlate: true))
            {
                hideCategoryPanel = true, compactPartItemLayout = true,
            },
            new("Parts", Icons.Parts, CustomizationCategoryType.CarParts, CarPartsPanelController.Build(screen)),
            new("Lights", Icons.Headlight, CustomizationCategoryType.Lights, CarLightsPanelController.Build(screen)),
            new("Spoiler", Icons.Spoiler, CustomizationCategoryType.Spoiler, SpoilerPanelController.Build(screen)),
            new("Vinyls", Icons.Vinyl, CustomizationCategoryType.Vinyl, VinylPanelController.Build(screen, isPlate: false))
            {
                hideCategoryPanel = true, compactPartItemLayout = true,
            },
        ];
        var categories = screen.CategoryBar(0, [.. tabs.Select(static tab => (tab.icon, tab.categoryName))]);
        var wayIn = screen.Row(name: "Way in").Hang(At.Bottom, y: 84);
        wayIn.KeyHint(Hint.Confirm, "Select");
        screen.Object.Add<CustomizePanelManager>(session =>
        {
            session.wayIn = wayIn.Object;
            (session.categoryTabs, session.categoriesPanel, session.partsManager) = (tabs, categories, list);
            categories.Changed += session.SelectCategory;
            categories.Passed += session.PassCategory;
            categories.Confirmed += () => session.SelectCategory(session._selectedCategoryIndex);
            list.OnItemCountChanged += static hasItems => Confirmation.SetHasItems(hasItems);
            foreach (var tab in tabs)
            {
                tab.panel.Object.SetActive(false);
                tab.panel.OnRequestList += session.ShowList;
                tab.panel.OnLookChanged += session.HandleLookChanged;
                tab.panel.OnRemovalWanted += session.AskToRemove;
                tab.panel.OnSubCategoryChanged += session.DropPreview;
                tab.panel.OnTried += tried => session.partsManager.HighlightSelections(tried, scrollIntoView: false);
            }
        });
    }

    static ConfirmationPanelController Confirmation => PersistentReferenceHolder.ConfirmationPanel;

    CategoryTab? SelectedTab => (uint)_selectedCategoryIndex < (uint)categoryTabs.Length ? categoryTabs[_selectedCategoryIndex] : null;

    // ---- a session begins when the car has spawned

    protected override void Enabled()
    {
        SessionOpen = true;
        References.OnCurrentVehicleChanged += TryInitializeForCurrentVehicle;
        CarValuesManager.ChosenElsewhere += BeginAnew;
        ProgressionManager.OnLevelUp += HearOfLevel;
        TryInitializeForCurrentVehicle(null);
    }

    /// <summary>Also called when another car replaces the current one, for example because that one was sold.</summary>
    void TryInitializeForCurrentVehicle(VehicleManager? vehicle)
    {
        if (!Object.IsActive) return; // another listener of this event has already closed the workshop
        var car = References.CurrentVehicle;
        if (initialized)
        {
            End();
            if (ConfirmationDialog.Instance is { } question) question.Hide(); // it was about the previous car
        }
        if (car.VehicleManager == null) return;
        if (!VehicleTuningAccess.CanOwnerTune(car.VehicleManager))
        {
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            Object.SetActive(false);
            return;
        }
        (carValuesManager, carRimManager) = (car.CarValuesManager, car.CarManager!.carRimManager);
        if (carValuesManager == null || carRimManager == null)
        {
            Log.Error("[CustomizePanelManager] Required car managers are missing on the current vehicle.");
            return;
        }
        InitializeAfterVehicleReady();
    }

    void BeginAnew()
    {
        initialVisualData = null; // the car already has its new looks, which must not be reverted
        TryInitializeForCurrentVehicle(null);
    }

    void TakeAsSaved()
    {
        initialVisualData = carValuesManager!.CopyLiveVisual();
        foreach (var tab in categoryTabs) tab.panel.Saved = initialVisualData;
    }

    void InitializeAfterVehicleReady()
    {
        TakeAsSaved();
        initialized = true;
        BeginVisitIfNeeded();
        Confirmation.SetHasItems(partsManager.HasItems);
        SelectCategory(0);
    }

    // ---- tabs

    public void SelectCategory(int categoryIndex)
    {
        if ((uint)categoryIndex >= (uint)categoryTabs.Length || categoryIndex == _selectedCategoryIndex && !isTabClosed) return;
        LeaveTab();
        (_selectedCategoryIndex, isTabClosed) = (categoryIndex, false);
        categoriesPanel.SetWithoutNotifying(categoryIndex);
        var tab = categoryTabs[categoryIndex];
        _visit.Browsed.Add(GetCurrentAnalyticsTab());
        carRimManager!.SetRimsActive(tab.categoryType != CustomizationCategoryType.Brakes); // rims hide the brakes
        Confirmation.partsHeight = WorkshopWidgets.ListGap + (tab.compactPartItemLayout ? WorkshopWidgets.CompactSize : WorkshopWidgets.ListHeight);
        ApplyLayoutForCategory(tab.hideCategoryPanel);
        partsManager.SetCompactPartItemLayout(tab.compactPartItemLayout);
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.SetCustomTarget(null);
        tab.panel.Object.SetActive(true);
        if (wasBroughtToBar && Focus.Current == categoriesPanel && !Focus.IsLed) partsManager.TakeFocus(); // not while arrow keys move along the bar
        wasBroughtToBar = false;
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    /// <summary>
    /// Called when the focus moves along the bar. A tab that hides the bar opens only when it is pressed; otherwise keyboard and gamepad could not move
    /// past it.
    /// </summary>
    void PassCategory(int categoryIndex)
    {
        if (!categoryTabs[categoryIndex].hideCategoryPanel)
        {
            SelectCategory(categoryIndex);
            return;
        }
        CloseTab();
        _selectedCategoryIndex = categoryIndex;
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    void LeaveTab()
    {
        if (SelectedTab is not { } left) return;
        DropPreview();
        left.panel.Object.SetActive(false);
    }

    void ApplyLayoutForCategory(bool hideCategories)
    {
        categoriesPanel.Object.SetActive(!hideCategories);
        wayIn.SetActive(isTabClosed);
        partsManager.SetAboveCategories(!hideCategories);
        Confirmation.SetCategoriesVisible(!hideCategories);
    }

    // ---- the back button returns to the first tab before it leaves the workshop

    public bool HasInternalBack => _selectedCategoryIndex > 0 && !isTabClosed;
    public string InternalBackLabel => "Customize";
    public string? QuestionBeforeBack => SelectedTab is { } tab && !isTabClosed && tab.panel.IsHalfDone ? WorkshopPanel.QuestionBeforeLeaving : null;
    public string? PageTitle => SelectedTab?.categoryName;

    /// <summary>From a tab that hides the bar, this goes back to the bar first; otherwise keyboard and gamepad could not reach the tabs after it.</summary>
    public bool HandleBackButton()
    {
        if (!HasInternalBack) return false;
        if (SelectedTab!.hideCategoryPanel) CloseTab();
        else SelectCategory(0);
        return true;
    }

    void CloseTab()
    {
        LeaveTab();
        isTabClosed = true;
        carRimManager!.SetRimsActive(true); // the brakes tab hides them
        partsManager.ClearList();
        ApplyLayoutForCategory(hideCategories: false);
        wasBroughtToBar = Focus.Current != categoriesPanel;
        Focus.Set(categoriesPanel); // with the focus left on "Back", the key that opens the tab would leave the workshop
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.SetCustomizationView(CustomizationViewType.Default);
    }

    // ---- and ends by reverting to the saved car

    protected override void Disabled()
    {
        AdsManager.CancelRewardedWaitIfAny(AdvertPlace);
        EndVisitIfActive();
        References.OnCurrentVehicleChanged -= TryInitializeForCurrentVehicle;
        CarValuesManager.ChosenElsewhere -= BeginAnew;
        ProgressionManager.OnLevelUp -= HearOfLevel;
        if (initialized) End();
        SessionOpen = false;
        if (References.CurrentVehicle.CarManager is var car && car != null) car.carLicensePlateManager.ApplyPlateOverlay(); // not updated during a session
    }

    void End()
    {
        pending = null;
        Confirmation.Hide();
        RevertLiveVisualOrPend();
        SelectedTab?.panel.Object.SetActive(false);
        if (carRimManager != null) carRimManager.SetRimsActive(true);
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.SetCustomTarget(null);
        (_selectedCategoryIndex, isTabClosed) = (-1, false);
        initialVisualData = null;
        initialized = false;
    }

    /// <summary>While another peer has authority over the car, the revert is postponed.</summary>
    void RevertLiveVisualOrPend()
    {
        if (carValuesManager == null || initialVisualData is null) return;
        bool canPublish = carValuesManager.CanPublishToWire;
        carValuesManager.RequestPendingVisualRevert(canPublish ? null : initialVisualData);
        if (canPublish) carValuesManager.ApplyVisualData(initialVisualData, notify: true);
    }

    // ---- statistics of the visit

    TabVisit _visit = new();

    public bool HasSavedChangesDuringVisit => _visit.Changed.Count > 0;

    string GetCurrentAnalyticsTab() => GameAnalytics.NormalizeToken(SelectedTab?.categoryName);

    void MarkCurrentCustomizeTabChanged(bool purchased) => _visit.NoteChange(GetCurrentAnalyticsTab(), purchased);

    void BeginVisitIfNeeded()
    {
        if (_visit.IsOn) return;
        _visit = new();
        _visit.Begin();
        if (SelectedTab is not null) _visit.Browsed.Add(GetCurrentAnalyticsTab());
    }

    public void EndVisitIfActive()
    {
        if (_visit.TryEnd(out int seconds)) GameAnalytics.LogCustomizeVisit(_visit.Browsed, _visit.Changed, _visit.Purchased, seconds);
    }
}
