/*
 * Lets the owner tune the current car's suspension and see each change on the car before saving
 * it. Build lays out the screen and wires its events; Enabled then takes hold of the current car,
 * and ShowCar loads its settings. A slider move goes through OnSliderValueChanged into
 * previewSettings and on to the car by Preview; SaveSettings commits the preview and Disabled
 * discards what is left. A change of category or axle rebuilds the sliders from previewSettings,
 * so edits made on another page survive. Edits, reverts and saves first ask CanEditSuspension, as
 * the car may have changed since opening.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Suspension;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage;

/// <summary>
/// The screen for wheel alignment and suspension. The car shows every change at once, but only to its owner. Saving makes the changes permanent; leaving
/// discards them.
/// </summary>
public sealed class SuspensionPanelManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    /// <summary>
    /// Order matters: currentCategory casts the chosen position straight to SuspensionCategory, so
    /// an entry moved here must move in that enum too.
    /// </summary>
    static readonly (Icon, string)[] categories =
        [(Icons.Wheel, "Alignment"), (Icons.Scale, "Spacers"), (Icons.Flip, "Anti-roll"), (Icons.Suspension, "Damping")];

    Area sliders = null!;
    Choice axle = null!, category = null!;
    AxleSign car = null!;
    Button save = null!;

    CarValuesManager? carValuesManager;
    CarSuspensionManager? _suspensionManager;
    /// <summary>
    /// Sliders edit previewSettings. enteredSettings is what the car held when last loaded or
    /// saved, and HasPreviewChanges compares against it; stockSettings feeds the marks and Revert.
    /// </summary>
    SuspensionSettings stockSettings, enteredSettings, previewSettings;
    readonly ScreenVisit _visit = new();
    bool _wasStockAtEntry, _madeChangeDuringVisit;
    (string Car, SuspensionSettings Entered, SuspensionSettings Tried, int Category)? unsaved; // previewed changes when the screen was last closed

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 150);
        var category = screen.CategoryBar(0, categories);
        var panel = screen.Panel("Settings", gap: 16).Hang(At.TopRight, 348, x: Surfaces.Margin, y: 88);
        var head = panel.Row(18);
        var car = head.Child<AxleSign>("Car");
        var side = head.Column(8);
        side.Grow = 1;
        side.Text("Axle", Letters.Label, Ink.Soft);
        var axle = side.Segments(0, "Front", "Rear");
        axle.Area.SizeDelta = new(0, 38);
        var sliders = panel.Column(16, "Sliders");
        var buttons = panel.Row(8);
        var revert = buttons.Button("Revert", Icons.Undo);
        revert.Area.SizeDelta = new(0, 48);
        var save = buttons.MainButton("Save", hint: Hint.Confirm);
        (save.Area.Grow, save.Area.SizeDelta) = (1, new(0, 48));
        screen.Object.Add<SuspensionPanelManager>(made =>
        {
            (made.sliders, made.axle, made.category, made.car, made.save) = (sliders, axle, category, car, save);
            revert.Clicked += made.RevertToOriginalSettings;
            save.Clicked += made.SaveSettings;
            axle.Changed += _ => made.ShowSliders();
            category.Changed += _ => made.ShowSliders();
        });
    }

    public static bool CanOpenForCurrentVehicle() => VehicleTuningAccess.CanOwnerTune(References.CurrentVehicle.VehicleManager);

    /// <summary>The player may have got into another car, or lost this one, while the panel was open.</summary>
    bool CanEditSuspension => carValuesManager != null && carValuesManager == References.CurrentVehicle.CarValuesManager && CanOpenForCurrentVehicle();

    SuspensionCategory currentCategory => (SuspensionCategory)category.Chosen;
    public bool HasPreviewChanges => !SliderData.AreAlike(previewSettings, enteredSettings);
    public bool HasSavedChangesDuringVisit { get; private set; }

    // ---- opening and closing

    protected override void Enabled()
    {
        carValuesManager = References.CurrentVehicle.CarValuesManager;
        _suspensionManager = References.CurrentVehicle.CarManager is var car && car != null ? car.carSuspensionManager : null;
        // Closing itself is how a refusal reaches TuningDetailsManager.Open, which checks IsActive
        // straight after activating the panel. No visit has begun and no event is subscribed at
        // this point.
        if (!CanEditSuspension)
        {
            LogRefusal("Opening");
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            Object.SetActive(false);
            return;
        }
        stockSettings = carValuesManager!.carScriptableData?.ToStockSuspensionSettings() ?? SuspensionSettings.Default;
        _visit.Begin();
        _madeChangeDuringVisit = HasSavedChangesDuringVisit = false;
        // Silent, because the Changed handler would run ShowSliders before ShowCar has loaded this
        // car's settings.
        category.SetWithoutNotifying(0);
        CarValuesManager.ChosenElsewhere += ShowCar;
        ShowCar();
        _wasStockAtEntry = SliderData.AreAlike(enteredSettings, stockSettings);
    }

    /// <summary>
    /// Runs at opening and again on ChosenElsewhere, when unsaved edits are dropped. The order
    /// holds it together: entered settings first, then the preview reset to them, then the sliders,
    /// which read the preview.
    /// </summary>
    void ShowCar()
    {
        enteredSettings = carValuesManager!.SuspensionSettings;
        DiscardPreviewChanges();
        ShowSliders();
    }

    protected override void Disabled()
    {
        // If still subscribed, a closed panel would run ShowCar with carValuesManager already
        // null.
        CarValuesManager.ChosenElsewhere -= ShowCar;
        EndVisitIfActive();
        // Taken before DiscardPreviewChanges makes the preview equal to the entered settings,
        // which would leave nothing to keep. Closing without changes stores null, so ComeBack then
        // restores nothing.
        unsaved = carValuesManager != null && HasPreviewChanges
            ? (carValuesManager.ownedCarKey, enteredSettings, previewSettings, category.Chosen) : null;
        DiscardPreviewChanges();
        (carValuesManager, _suspensionManager) = (null, null);
    }

    void LogRefusal(string what)
    {
        if (_suspensionManager != null && _suspensionManager.suspensionLogging) GameLog.Info($"[SuspensionPanel] {what} blocked - not editable.");
    }

    // ---- sliders

    void ShowSliders()
    {
        bool isByAxle = currentCategory is SuspensionCategory.Alignment or SuspensionCategory.Damping;
        axle.Object.Parent!.SetActive(isByAxle);
        (car.IsFront, car.IsBoth) = (axle.Chosen == 0, !isByAxle);
        sliders.Clear();
        foreach (var setting in SliderData.For(currentCategory, isFront: axle.Chosen == 0)) AddSlider(setting);
        if (_suspensionManager != null) _suspensionManager.ResetSteeringPreview();
        save.IsInteractable = HasPreviewChanges;
    }

    /// <summary>A name, a value and a slider with a mark at the stock value.</summary>
    void AddSlider(SliderData setting)
    {
        var row = sliders.Column(4, setting.Name);
        var words = row.Row();
        words.Text(setting.Name, Letters.Label, Ink.Soft).Area.Grow = 1;
        float now = setting.Read(previewSettings);
        var value = words.Text(setting.Write(now), Letters.BodyBold);
        var line = row.Child("Line");
        line.SizeDelta = new(0, 30);
        // The mark's place as a part of the range: from 10 to 50, a stock value of 35 gives (35 -
        // 10) / 40 = 0.625. A stock value of 60 would give 1.25 and is held at 1, so the mark
        // stays on the line.
        line.Child<StockMark>("Stock", mark =>
            mark.Part = Math.Clamp((setting.Read(stockSettings) - setting.Low) / (setting.High - setting.Low), 0, 1)).Area.Fill();
        var slider = line.Slider(setting.Low, setting.High, now);
        slider.Area.Fill();
        slider.Changed += _ => OnSliderValueChanged(setting, slider, value);
    }

    void OnSliderValueChanged(SliderData setting, Slider slider, Text value)
    {
        if (!CanEditSuspension)
        {
            LogRefusal("Slider change");
            // Puts the slider back on the last accepted value, silently, or this handler would run
            // again.
            slider.SetWithoutNotifying(setting.Read(previewSettings));
            return;
        }
        value.Content = setting.Write(slider.Value);
        setting.Set(ref previewSettings, slider.Value);
        _madeChangeDuringVisit = true;
        Preview(setting.Steers);
    }

    /// <summary>
    /// Save is updated before the null check, so it is right even with no suspension manager to
    /// show the change. Steering is previewed from the front axle's angle, whichever axle is
    /// chosen.
    /// </summary>
    void Preview(bool steers)
    {
        save.IsInteractable = HasPreviewChanges;
        if (_suspensionManager == null) return;
        _suspensionManager.ApplyPreviewSettings(previewSettings);
        if (steers) _suspensionManager.PreviewSteering(previewSettings.front.alignment.steeringAngle);
        else _suspensionManager.ResetSteeringPreview();
    }

    // ---- saving or discarding

    public void RevertToOriginalSettings()
    {
        if (!CanEditSuspension)
        {
            LogRefusal("Revert");
            return;
        }
        // Goes to stock, not to the settings at opening, and only for the category and axle on
        // show. With -4.5 entered and -1.2 stock, the preview becomes -1.2; that differs from the
        // entered value, so Save turns on and is still needed to keep it.
        foreach (var setting in SliderData.For(currentCategory, isFront: axle.Chosen == 0)) setting.Set(ref previewSettings, setting.Read(stockSettings));
        Preview(steers: false);
        ShowSliders();
    }

    public void SaveSettings()
    {
        if (!CanEditSuspension)
        {
            LogRefusal("Save");
            return;
        }
        if (!HasPreviewChanges) return;
        // The commit takes no settings, so the car must hold the new ones first. If it fails, the
        // entered ones are put back on the car but previewSettings is left alone, so the edits
        // stay on the sliders and Save stays on for another try.
        carValuesManager!.SuspensionSettings = previewSettings;
        if (carValuesManager.CommitSuspensionFromLive())
        {
            enteredSettings = previewSettings;
            HasSavedChangesDuringVisit = true;
            InfoToast.Show("Suspension configured!");
        }
        else
        {
            carValuesManager.SuspensionSettings = enteredSettings;
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
        }
        ShowSliders();
    }

    /// <summary>Discards changes that were only previewed: whenever the player leaves, and when another device of theirs has changed the car.</summary>
    void DiscardPreviewChanges()
    {
        previewSettings = enteredSettings;
        if (_suspensionManager == null) return;
        _suspensionManager.ClearGameplayPreviewVisualsAfterAccessLoss();
        _suspensionManager.ResetSteeringPreview();
    }

    // ---- the way back

    public bool HasInternalBack => false;
    public string InternalBackLabel => "";
    public string? QuestionBeforeBack => HasPreviewChanges ? "Leave without saving the suspension?" : null;

    public bool HandleBackButton() => false;

    /// <summary>Restores the previewed changes when the player returns from the store.</summary>
    public void ComeBack()
    {
        // Restores only onto the same owned car, still editable, whose settings are like those the
        // edits started from; otherwise old edits would overwrite a newer setup. The pattern also
        // fails when unsaved is null.
        if (unsaved is not var (car, entered, tried, page) || !CanEditSuspension || car != carValuesManager!.ownedCarKey
            || !SliderData.AreAlike(entered, enteredSettings)) return;
        previewSettings = tried;
        category.SetWithoutNotifying(page);
        ShowSliders();
        // ShowSliders only redraws the panel; this call puts the restored settings on the car.
        Preview(steers: false);
    }

    public void EndVisitIfActive()
    {
        if (!_visit.TryEnd(out int seconds)) return;
        GameAnalytics.LogSuspensionVisit(_wasStockAtEntry, _madeChangeDuringVisit, madePurchase: false, seconds);
    }
}
