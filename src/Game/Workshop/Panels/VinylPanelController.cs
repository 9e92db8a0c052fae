using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Backend;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Saves;
using Kestrava.Game.Workshop.Decals;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>
/// The livery editor: shapes below, layers on the right, tools for the selected decal on the left and on the car itself. The licence plate has a tab of its
/// own, with the plate designs of the countries.
/// </summary>
public sealed partial class VinylPanelController : WorkshopPanel
{
    const float bodyFocusDistance = 2.2f, windowFocusDistance = 1.9f, cameraFocusHorizontalInflation = 1.2f; // metres; the factor lowers the camera's angle

    static readonly NetworkColor belowLetters = new(255, 176, 46, 255); // default for shapes on plates; black and white stand out on it

    VinylSceneController scene = null!;
    DecalTools tools = null!;
    LayerList layers = null!;
    DecalHandles handles = null!;
    Choice mode = null!, source = null!;
    Button undo = null!;
    Text nothingSaved = null!;
    bool isPlate, isGroupModeActive, _mixedGroupToastShown;
    List<(int Id, string Name)> templates = [];

    public static VinylPanelController Build(Area screen, bool isPlate)
    {
        var page = screen.Child(isPlate ? "Plate" : "Vinyls").Fill();
        var handles = DecalHandles.New(page);
        var panel = page.ToolPanel("Decal", 11);
        var mode = isPlate ? AddBackgrounds(panel) : panel.Segments(0, "Body", "Windows");
        var (tools, layers) = (DecalTools.New(panel), LayerList.New(page));
        var source = page.Tabs(0, "All", "Saved");
        float aboveList = WorkshopWidgets.ListGap + WorkshopWidgets.CompactSize + 8;
        source.Area.Hang(At.BottomLeft, x: Surfaces.Margin + 4, y: aboveList);
        var undo = page.IconButton(Icons.Undo, 36);
        undo.Area.Hang(At.BottomLeft, x: Surfaces.Margin + WorkshopWidgets.ToolWidth - 36, y: aboveList);
        var nothingSaved = page.Text("Nothing saved here yet. Group some layers, then save the group.", Letters.Body, Ink.Soft);
        nothingSaved.Area.Hang(At.BottomLeft, x: Surfaces.Margin + 4, y: WorkshopWidgets.ListGap + WorkshopWidgets.CompactSize / 2 - 10);
        var scene = page.Object.Add<VinylSceneController>();
        return page.Object.Add<VinylPanelController>(made =>
        {
            (made.isPlate, made.scene, made.handles, made.mode) = (isPlate, scene, handles, mode);
            (made.tools, made.layers, made.source, made.undo) = (tools, layers, source, undo);
            made.nothingSaved = nothingSaved;
            made.Bind();
        });
    }

    static Choice AddBackgrounds(Area panel)
    {
        var row = panel.Row(12, name: "Background");
        row.Text("Background", Letters.Label, Ink.Soft);
        var backgrounds = row.DropDown(0, "None");
        (backgrounds.Area.Grow, backgrounds.Area.SizeDelta) = (1, new(0, 36));
        return backgrounds;
    }

    void Bind()
    {
        scene.OnVinylsChanged += RefreshSelectionUiFromScene;
        mode.Changed += choice =>
        {
            if (isPlate) OnPlateTemplateChanged(choice);
            else AskToSwitchMode(choice);
        };
        source.Changed += _ => OfferDecals();
        layers.Selected += OnUsedVinylSelected;
        layers.Removed += RemoveVinylAtIndex;
        layers.GroupSwitched += ToggleGroupMode;
        layers.GroupSaved += OnSaveGroupTapped;
        handles.Move.Pressed += scene.OnMoveButtonDown;
        handles.Turn.Pressed += scene.OnRotateButtonDown;
        handles.Size.Pressed += scene.OnScaleButtonDown;
        foreach (var handle in (DecalHandle[])[handles.Move, handles.Turn, handles.Size]) handle.Released += scene.EndGesture;
        handles.Move.Released += FollowMovedDecal;

        tools.Picker.onColorChange += OnColorChanged;
        tools.Picker.onEditEnd += FinishEdit;
        undo.Clicked += scene.Undo;
        tools.FlipAcross.Button.Clicked += scene.OnFlipHorizontal;
        tools.FlipDown.Button.Clicked += scene.OnFlipVertical;
        tools.Forward.Button.Clicked += scene.OnSwapForward;
        tools.Backward.Button.Clicked += scene.OnSwapBackward;
        tools.Text.Changed += OnTextChanged;
        tools.Text.Ended += _ => FinishEdit();
        tools.Font.Changed += OnFontChanged;
        tools.Bold.Button.Clicked += OnBoldToggled;
        tools.Italic.Button.Clicked += OnItalicToggled;
    }

    // ---- the selected decal

    public override bool IsHalfDone => (scene.IsChanged || scene.HasAnyUnpaidVinyl) && !HasOnlyDefaultText;

    /// <summary>An empty plate starts with default text, which is there again next time.</summary>
    bool HasOnlyDefaultText => isPlate && Values.LicensePlateVinyls.Length == 0 && scene.GetVinylCount() == 1
        && DefaultText is [var text] && LocalSaveJsonSerializer.Serialize(text) == LocalSaveJsonSerializer.Serialize(scene.GetVinylDataAtIndex(0));

    static VinylDecalData?[] DefaultText => CarValuesManager.NewPlateText(Values.LicensePlateTemplateId);

    bool IsInWork => scene.HasSelection && scene.CanUndo;

    void OnColorChanged(NetworkColor color) => scene.EditSelected(decal => decal.color = color.ToColor());

    void OnTextChanged(string text) => scene.EditSelected(decal => decal.text = text);
    void OnFontChanged(int font) => EditWords(decal => decal.fontId = font);
    void OnBoldToggled() => EditWords(static decal => decal.isBold = !decal.isBold);
    void OnItalicToggled() => EditWords(static decal => decal.isItalic = !decal.isItalic);

    void EditWords(Action<VinylDecalData> edit)
    {
        scene.EditSelected(edit);
        FinishEdit();
    }

    void FinishEdit()
    {
        scene.Remember();
        RefreshSelectionUiFromScene();
    }

    // ---- opening the editor, and switching layers

    protected override void Enabled()
    {
        isGroupModeActive = false;
        source.SetWithoutNotifying(0);
        if (isPlate)
        {
            APIManager.OnCountryIso2Ready += HandleCountryIso2Ready;
            PopulatePlateTemplateDropdown();
            Look(CustomizationViewType.LicensePlate);
            scene.EnterLiveryMode(VinylTarget.LicensePlate);
            PlaceDefaultLicensePlateText();
        }
        else
        {
            mode.SetWithoutNotifying(0);
            Look(CustomizationViewType.SideFront);
            scene.EnterLiveryMode(VinylTarget.CarBody);
        }
        OfferDecals();
    }

    protected override void Disabled() => APIManager.OnCountryIso2Ready -= HandleCountryIso2Ready;

    /// <summary>Rebuilds the list, because the design of the player's country comes first and the country may become known late.</summary>
    void HandleCountryIso2Ready(string country) => PopulatePlateTemplateDropdown();

    void PopulatePlateTemplateDropdown()
    {
        templates = VinylSceneController.GetPlateTemplateDropdownData();
        mode.SetOptions([.. templates.Select(static template => template.Name)], templates.FindIndex(template => template.Id == Values.LicensePlateTemplateId));
    }

    /// <summary>An empty plate starts with default text, free of charge.</summary>
    void PlaceDefaultLicensePlateText()
    {
        if (scene.GetVinylCount() > 0) scene.SelectVinylAtIndex(scene.GetVinylCount() - 1);
        else scene.PlaceGroup(DefaultText.OfType<VinylDecalData>());
    }

    /// <summary>Switching between body and windows drops unpaid decals, so the player is asked first.</summary>
    void AskToSwitchMode(int choice)
    {
        if (IsHalfDone) ConfirmationDialog.Show(QuestionBeforeLeaving, "Leave", "Stay", Switch, isLoss: true);
        else Switch(isSure: true);

        void Switch(bool isSure)
        {
            if (isSure) SwitchModeInternal(choice == 0 ? VinylTarget.CarBody : VinylTarget.Window);
            else mode.SetWithoutNotifying(1 - choice);
        }
    }

    void SwitchModeInternal(VinylTarget target)
    {
        TurnPage();
        isGroupModeActive = false;
        scene.EnterLiveryMode(target);
        OfferDecals(); // ready-made designs are only offered for the body
    }

    /// <summary>Plate designs are free and saved at once; unpaid text still waits to be bought.</summary>
    void OnPlateTemplateChanged(int choice)
    {
        scene.SetPlateTemplate(templates[choice].Id);
        Tell(new() { Commit = scene.TryBakeAndCommitCurrentTarget, Kept = RefreshSelectionUiFromScene, Reverted = HandleCancel });
    }

    // ---- the list of decals

    void OfferDecals()
    {
        if (source.Chosen == 0) SwitchToAllShopMode();
        else SwitchToSavedShopMode();
        TickTried();
    }

    void SwitchToAllShopMode()
    {
        var all = References.VinylDatabase!.vinyls;
        nothingSaved.Object.SetActive(false);
        Offer(new()
        {
            Choices = [.. all.Select(static vinyl => new PartChoice(vinyl.store))], Worn = static () => [],
            Preview = index => OnVinylSelected(all[index]), AsksItself = true,
        });
    }

    void SwitchToSavedShopMode()
    {
        SavedVinylGroup[] own = [.. SavedVinylGroupManager.GetAllGroups().Where(group => isPlate || !group.isOfPlate)];
        SavedVinylGroup[] groups = [.. own, .. scene.target == VinylTarget.CarBody ? References.Content!.Designs : []];
        nothingSaved.Object.SetActive(groups.Length == 0);
        Offer(new()
        {
            Choices = [.. groups.Select((group, index) => new PartChoice(null, group.name)
            {
                Photo = VinylPictures.Of(group.vinyls), Price = PriceOf(group), LockedBy = LockOf(group),
                Remove = index < own.Length ? () => OnRemoveGroupTapped(group) : null,
            })],
            Worn = static () => [], AsksItself = true,
            Preview = index =>
            {
                OnSavedVinylGroupSelected(groups[index]);
                TellTried([index]);
            },
        });
    }

    /// <summary>
    /// Places a saved group instead of everything unpaid, even if only part of that is selected. A group may spread over the whole body, so the camera
    /// shows the side of the car; on windows it focuses on the new decals.
    /// </summary>
    void OnSavedVinylGroupSelected(SavedVinylGroup group)
    {
        if (scene.HasSelection && !scene.IsAnySelectedVinylCommitted)
        {
            scene.SelectUnpaid();
            scene.CancelVinyl();
        }
        var decals = isPlate && !group.isOfPlate ? VinylSceneController.FitOntoPlate(group.vinyls) : group.vinyls;
        if (References.Content!.Designs.Contains(group)) scene.PlaceGroup(decals, scene.FindWayOntoSkin(decals)); // made for every car; must stay in one piece
        else scene.PlaceGroup(scene.FitOntoSkin(decals), bringsWords: group.isOfPlate);
        if (scene.target == VinylTarget.CarBody) Look(CustomizationViewType.SideFront);
        else FocusCameraOnHit();
    }

    static IEnumerable<StoreItem?> ItemsOf(SavedVinylGroup group) =>
        group.vinyls.Select(static decal => References.VinylDatabase!.GetVinylByNetId(decal.netId)?.store);

    static int PriceOf(SavedVinylGroup group) => ItemsOf(group).GroupBy(static item => item)
        .Sum(static same => same.Select(PartExchange.GetDisplayPrice).Sum()); // each item in the inventory pays for one decal only

    /// <summary>Of the locked decals, the one with the highest required level.</summary>
    static StoreItem? LockOf(SavedVinylGroup group) =>
        ItemsOf(group).Where(static item => ItemLocks.ResolveLockBadge(item) != ItemLockBadge.None).MaxBy(static item => item!.requiredLevel);

    void OnVinylSelected(VinylInfo vinyl)
    {
        var inHand = scene.GetVinylDataAtIndex(scene.selectedVinylIndex);
        if (scene.GetGroupSelectionIndices().Count > 1) LetGroupGo();
        var looks = vinyl.isText && inHand is { isText: true } ? inHand : new VinylDecalData { text = "Text" };
        looks.color = isPlate && inHand?.isText != vinyl.isText ? (vinyl.isText ? new NetworkColor(0, 0, 0, 255) : belowLetters).ToColor()
            : inHand?.color ?? SeenOnCar(vinyl.defaultColor).ToColor();
        if (!scene.PlaceVinyl(vinyl, looks)) FocusCameraOnHit();
    }

    /// <summary>A new decal cannot replace a whole group, so the group is deselected, or removed if it is unpaid.</summary>
    void LetGroupGo()
    {
        isGroupModeActive = false;
        if (scene.IsAnySelectedVinylCommitted) scene.ClearSelection();
        else scene.CancelVinyl();
    }

    /// <summary>Replaces a default colour that could hardly be seen on the paint or on the decal below.</summary>
    NetworkColor SeenOnCar(NetworkColor color)
    {
        const float Alike = 0.45f; // distance in RGB, each channel 0 to 1
        var below = scene.FindNextPlace() is { } place ? scene.GetVinylDataAtIndex(scene.FindVinylAt(place, isFrameEnough: false)) : null;
        var ground = below?.color ?? (scene.target == VinylTarget.Window ? Vector4.UnitW : Values.GetPaint(0).color.ToColor()); // glass is dark
        return Vector4.Distance(color.ToColor(), ground) < Alike ? new(16, 24, 42, 255) : color;
    }

    // ---- layers

    void OnUsedVinylSelected(int index)
    {
        if (isGroupModeActive) scene.ToggleGroupSelection(index);
        else
        {
            scene.SelectVinylAtIndex(index);
            FocusCameraOnHit();
        }
    }

    void RemoveVinylAtIndex(int index)
    {
        if (!scene.IsVinylCommittedAt(index))
        {
            scene.RemoveVinylAtIndex(index);
            return;
        }
        scene.SelectVinylAtIndex(index);
        AskToRemove();
    }

    /// <summary>Group mode starts with all unpaid decals selected, so that a design is selected as a whole again after one of its layers was edited.</summary>
    void ToggleGroupMode()
    {
        isGroupModeActive = !isGroupModeActive;
        if (!isGroupModeActive && scene.HasSelection) scene.SelectVinylAtIndex(scene.selectedVinylIndex);
        else if (isGroupModeActive && scene.HasAnyUnpaidVinyl && !scene.IsAnySelectedVinylCommitted) scene.SelectUnpaid();
        else RefreshSelectionUiFromScene();
    }

    /// <summary>In layer order, whatever order they were selected in.</summary>
    List<VinylDecalData> GroupedDecals => [.. scene.GetGroupSelectionIndices().Order().Select(scene.GetVinylDataAtIndex).OfType<VinylDecalData>()];

    void OnSaveGroupTapped() => ConfirmationDialog.Show("Are you sure you want to save this group?", "Save", "Cancel", isSure =>
    {
        if (!isSure || GroupedDecals is not { Count: > 1 } decals) return;
        SavedVinylGroupManager.SaveGroup(decals, isPlate);
        if (source.Chosen == 1) OfferDecals();
        RefreshSelectionUiFromScene();
    });

    void OnRemoveGroupTapped(SavedVinylGroup group) => ConfirmationDialog.Show("Are you sure you want to remove this group?", "Remove", "Cancel", isSure =>
    {
        if (!isSure) return;
        SavedVinylGroupManager.RemoveGroup(group.id);
        OfferDecals();
        RefreshSelectionUiFromScene();
    }, isLoss: true);

    // ---- updating the panels and the camera

    void RefreshSelectionUiFromScene()
    {
        if (!Object.IsActive) return;
        undo.IsInteractable = scene.CanUndo;
        var decals = Enumerable.Range(0, scene.GetVinylCount()).Select(index => scene.GetVinylDataAtIndex(index)!).ToList();
        bool isGroup = scene.GetGroupSelectionIndices().Count > 1;
        tools.Show(scene.GetVinylDataAtIndex(scene.selectedVinylIndex), isGroup);
        layers.Object.SetActive(decals.Count > 0);
        var body = Values.GetPaint(0).color;
        layers.Show(isPlate ? SKColors.White : new(body.r, body.g, body.b), decals, [.. scene.SelectedIndices],
            isGroupModeActive, isGroup && !SavedVinylGroupManager.IsGroupAlreadySaved(GroupedDecals));
        TickTried();
        NotifyPreviewForCurrentSelection();
    }

    /// <summary>Marks the previewed decal in the list. A saved design stays marked while any part of it is previewed.</summary>
    void TickTried()
    {
        var tried = scene.IsAnySelectedVinylCommitted ? null : scene.GetVinylDataAtIndex(scene.selectedVinylIndex);
        if (tried is null || source.Chosen == 0) TellTried(Found(References.VinylDatabase!.vinyls.FindIndex(vinyl => vinyl.netId == tried?.netId)));
    }

    /// <param name="turns">false keeps the camera's angle and distance</param>
    void FocusCameraOnHit(bool turns = true)
    {
        var decal = scene.GetVinylDataAtIndex(scene.selectedVinylIndex);
        var view = References.vehicleOrbitMode;
        if (isPlate || decal is null || view == null || !scene.TryFindPoint(new(decal.position.X, decal.position.Y), out var point)) return;
        if (!turns)
        {
            view.MoveFocus(point);
            return;
        }
        var away = (point - References.CurrentVehicle.CarManager!.Transform.Position)
            * new Vector3(cameraFocusHorizontalInflation, 1, cameraFocusHorizontalInflation);
        view.FocusOnPointWithDirection(point, away, scene.target == VinylTarget.Window ? windowFocusDistance : bodyFocusDistance);
    }

    /// <summary>
    /// Called after a drag, so that the view turns around the decal and not around its old place. Groups are not followed, as they may spread over the whole
    /// car, nor are clicks on the car: the second one of a double click would hit another place.
    /// </summary>
    void FollowMovedDecal()
    {
        if (scene.GetGroupSelectionIndices().Count < 2) FocusCameraOnHit(turns: false);
    }

    // ---- buying and removing

    void NotifyPreviewForCurrentSelection()
    {
        if (scene.HasMixedCommittedSelection)
        {
            if (!_mixedGroupToastShown) InfoToast.Show("Apply unpaid decals separately.");
            _mixedGroupToastShown = true;
            Tell(null);
            return;
        }
        _mixedGroupToastShown = false;
        if (!scene.HasSelection)
        {
            Tell(null);
            return;
        }
        int[] chosen = [.. scene.SelectedIndices];
        var change = new LookChange
        {
            AsksAlways = true, Commit = scene.CommitVinyl, Kept = Deselect, Reverted = HandleCancel,
            About = chosen.Length > 1 ? $"{chosen.Length} decals" : "", Duplicate = HandleDuplicate,
        };
        if (scene.AreAllSelectedVinylsCommitted) change.Remove = scene.TakeOff;
        foreach (int index in chosen)
        {
            var store = References.VinylDatabase!.GetVinylByNetId(scene.GetVinylDataAtIndex(index)!.netId)?.store;
            if (!scene.IsVinylCommittedAt(index)) change.Exchange.Take(store);
            if (chosen.Length > 1) continue;
            change.About = store?.displayName ?? "";
            if (scene.FindReplaced(index) is { } replaced) change.About += $" instead of {replaced.store?.displayName}";
        }
        Tell(change);
    }

    void Deselect()
    {
        isGroupModeActive = false;
        scene.ClearSelection();
        LookAtWholeCar();
        RefreshSelectionUiFromScene();
    }

    /// <summary>Ends the camera's focus on a decal.</summary>
    static void LookAtWholeCar()
    {
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.ClearFocus();
    }

    /// <summary>Removes unpaid decals and undoes changes to paid ones.</summary>
    void HandleCancel()
    {
        if (isPlate) scene.SetPlateTemplate(Values.LicensePlateTemplateId); // saving another design may have failed
        if (scene.IsAnySelectedVinylCommitted || !scene.HasSelection) scene.EnterLiveryMode(scene.target);
        else scene.CancelVinyl();
        LookAtWholeCar();
        if (isPlate) mode.SetWithoutNotifying(templates.FindIndex(template => template.Id == Values.LicensePlateTemplateId));
    }

    Action HandleDuplicate()
    {
        var copies = scene.CopySelection();
        return () =>
        {
            scene.PlaceGroup(copies);
            FocusCameraOnHit();
        };
    }
}
