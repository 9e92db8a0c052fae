/*
 * Paints the car's surfaces with a colour, a pattern and a finish and works out what the changes
 * cost. Selecting a category fills the group stepper, and selecting a group sets
 * CurrentPaintIndex, the camera and the lists. All edits go through Edit, which writes to Values
 * at once as a preview; CheckAndNotifyChanges then compares all slots with equippedPaints and
 * tells the difference. That copy of the saved paints must be taken before the lists are offered
 * and again when a change is kept. Rims can have a second slot, so edits ask GetActivePaintIndex
 * for the slot to use.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Workshop.Colors;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>
/// Colour, pattern and finish of one group of surfaces. Colours are free and are kept as soon as the player lets go; patterns and finishes may cost.
/// </summary>
public sealed class PaintPanelController : WorkshopPanel
{
    const int defaultMaterialPrice = 100; // for finishes without a store item

    /// <summary>
    /// The picker's category index is a position in this array, also when some categories are
    /// hidden.
    /// </summary>
    static readonly PaintCategory[] AllCategories = [PaintCategory.Body, PaintCategory.Wheels, PaintCategory.Interior, PaintCategory.Custom];

    Tintwell colorPicker = null!;
    SelectionPanelController paintGroupSelectionPanel = null!, wheelPlacementPanel = null!;
    TexturePresetsUI texturePresetsUI = null!;

    PaintData[] equippedPaints = []; // as they are saved
    /// <summary>
    /// Turns a step of the group stepper into the index of a paint slot. With 0 and 3 in it, the
    /// second step selects group 3.
    /// </summary>
    int[] visibleGroupIndices = [];
    RimApplicationMode _rimPaintMode;

    /// <summary>The selected group of surfaces, which is also the index of its paint slot.</summary>
    public int CurrentPaintIndex { get; private set; } = -1;

    public static PaintPanelController Build(Area screen)
    {
        var tools = screen.ToolPanel("Paint", 11);
        var pages = tools.Segments(0, "Body");
        var groups = tools.Stepper("Body");
        var picker = Tintwell.Build(tools);
        var wheels = tools.Stepper("Both", "Front", "Rear", "Left", "Right");
        var textures = TexturePresetsUI.Build(tools);
        return tools.Object.Add<PaintPanelController>(panel =>
        {
            (panel.colorPicker, panel.paintGroupSelectionPanel, panel.wheelPlacementPanel, panel.texturePresetsUI) = (picker, groups, wheels, textures);
            picker.UseCategories(pages);
            picker.SetCategories([.. AllCategories.Select(CarPaintManager.GetCategoryDisplayName)], 0, silent: true);
            picker.OnCategoryChanged += (_, _) => panel.OnPaintCategoryChanged();
            // Runs during the drag and just previews; the comparison and the report wait for the
            // end of the edit below.
            picker.onColorChange += color => panel.Edit(paint => paint with { color = color });
            picker.onEditEnd += () => panel.CheckAndNotifyChanges();
            groups.OnSelectionChanged += (index, _) => panel.SetPaintGroup(panel.visibleGroupIndices[index]);
            // The steps must follow the order of RimApplicationMode, since the index is cast to
            // it.
            wheels.OnSelectionChanged += (mode, _) => panel.SetRimPaintMode((RimApplicationMode)mode);
            textures.OnTextureClicked += panel.HandleTexturePresetClicked;
            textures.IsOnCar = texture => panel.IsOnCar(worn => worn.customMaterialId == texture.id);
        });
    }

    /// <summary>
    /// Read from the current vehicle at each use, so the panel holds no manager of a car that has
    /// been replaced.
    /// </summary>
    static CarPaintManager Paints => References.CurrentVehicle.CarManager!.carPaintManager;

    protected override void Enabled()
    {
        // Comes first, because the lists offered below already ask equippedPaints what is on the
        // car.
        CacheEquippedPaintColors();
        Paints.OnCustomEntriesChanged += UpdateCategoryVisibility;
        // Run once by hand, as the event tells of later changes to the added parts but not of
        // those already there.
        UpdateCategoryVisibility();
        // Silent, because the call below does the work of the selection and also has to run when
        // the category was 0 before.
        colorPicker.SetSelectedCategory(0, silent: true);
        OnPaintCategoryChanged();
    }

    protected override void Disabled()
    {
        // Paints reaches through CarManager, which can already be gone when the panel closes.
        if (References.CurrentVehicle.CarManager != null) Paints.OnCustomEntriesChanged -= UpdateCategoryVisibility;
    }

    void CacheEquippedPaintColors()
    {
        equippedPaints = new PaintData[Values.PaintCount];
        for (int i = 0; i < equippedPaints.Length; i++) equippedPaints[i] = Values.GetPaint(i);
    }

    // ---- categories and groups of surfaces

    void UpdateCategoryVisibility() =>
        colorPicker.SetCategoryVisibility(Array.ConvertAll(AllCategories, static category => GroupsOf(category).Length > 0));

    /// <summary>
    /// The groups that a category lists. The second group of rims has no entry of its own, and added parts have one only while they are on the car.
    /// </summary>
    static int[] GroupsOf(PaintCategory category) => category == PaintCategory.Custom
        ? [.. Enumerable.Range(0, Paints.CustomPaintEntryCount)
            .Select(static entry => Paints.TryGetCustomPaintEntry(entry, out var part) ? part.groupIndex : -1)]
        : [.. Enumerable.Range(0, Paints.rendererGroups.Length)
            .Where(index => Paints.GetGroupCategory(index) == category && Paints.rendererGroups[index].variant == 0)];

    /// <summary>
    /// An added part goes by its own name, or by Parts if it has no entry. Interior surfaces use
    /// the name of their enum value.
    /// </summary>
    static string NameOf(int group) => Paints.rendererGroups[group].groupType switch
    {
        RendererGroupType.Paint => "Body",
        RendererGroupType.Rim => "Rims",
        RendererGroupType.Caliper => "Calipers",
        RendererGroupType.Window => "Windows",
        RendererGroupType.Exterior => Paints.TryGetCustomPaintEntry(Paints.GetCustomPaintEntryIndexForGroup(group), out var part) ? part.displayName : "Parts",
        var inside => inside.ToString(),
    };

    void OnPaintCategoryChanged()
    {
        // The first group is selected below, so the category must have at least one.
        // UpdateCategoryVisibility hides those that are empty.
        visibleGroupIndices = GroupsOf(AllCategories[colorPicker.currentCategoryIndex]);
        paintGroupSelectionPanel.SetOptions([.. visibleGroupIndices.Select(NameOf)], 0);
        SetPaintGroup(visibleGroupIndices[0]);
    }

    RendererGroupType GroupType => Paints.rendererGroups[CurrentPaintIndex].groupType;

    /// <summary>
    /// Selecting a group changes no paint. The rim mode is therefore reset here directly and
    /// silently, since SetRimPaintMode would copy the paint of the first rims to the second.
    /// </summary>
    void SetPaintGroup(int index)
    {
        TurnPage();
        CurrentPaintIndex = index;
        _rimPaintMode = RimApplicationMode.Both;
        wheelPlacementPanel.SetSelection(0, silent: true);
        wheelPlacementPanel.Object.SetActive(GroupType == RendererGroupType.Rim);
        colorPicker.IsLow = GroupType == RendererGroupType.Rim; // rims have the most tools, and the finishes are listed below
        // Both calls depend on the index and the rim mode set above.
        ApplyCameraForCurrentPaintGroup();
        RefreshFromValues();
    }

    void ApplyCameraForCurrentPaintGroup()
    {
        switch (GroupType)
        {
            case RendererGroupType.Rim or RendererGroupType.Caliper:
                // The right wheels are seen from the other side of the car; the other modes share
                // one view and differ in the wheel they focus on.
                Look(_rimPaintMode == RimApplicationMode.Right ? CustomizationViewType.WheelRight : CustomizationViewType.Wheel,
                    WheelPanelController.GetWheelAnchorForMode(_rimPaintMode));
                break;
            case RendererGroupType.Interior or RendererGroupType.Leather:
                Look(CustomizationViewType.Interior);
                break;
            // An added part brings its own view. If its entry is not found, the default view below
            // is used.
            case RendererGroupType.Exterior when Paints.TryGetCustomPaintEntry(Paints.GetCustomPaintEntryIndexForGroup(CurrentPaintIndex), out var part):
                Look(part.cameraView, part.cameraAnchor);
                break;
            default:
                Look(CustomizationViewType.Default);
                break;
        }
    }

    // ---- rims: the second group is painted together with the first or separately

    public void SetRimPaintMode(RimApplicationMode mode)
    {
        TurnPage();
        _rimPaintMode = mode;
        // The second group must cover the right wheels before the camera and the lists are
        // refreshed for the new mode.
        DivideRims();
        ApplyCameraForCurrentPaintGroup();
        RefreshFromValues();
        // The separate modes just show the paint of their own slot. Both has to make the two
        // groups equal first.
        if (!PaintsBothRims) return;
        Edit(static front => front); // copies the paint to the second group
        CheckAndNotifyChanges(asksAlways: true); // which may have had another one, and the player may only be passing this mode
    }

    /// <summary>
    /// One second group serves both ways of dividing: the rear wheels in one, the right wheels in
    /// the other. Both counts as front and rear.
    /// </summary>
    void DivideRims() => References.CurrentVehicle.CarManager!.carRimManager.SetRimPaintAxis(
        _rimPaintMode is RimApplicationMode.Left or RimApplicationMode.Right ? CarRimManager.RimPaintAxis.LeftRight : CarRimManager.RimPaintAxis.FrontRear);

    /// <summary>
    /// Negative if the car has no second group, which the callers check before they use it.
    /// </summary>
    static int SecondRims => Paints.GetGroupIndexForType(RendererGroupType.Rim, variant: 1);

    /// <summary>
    /// Rear and Right use the second slot; Front, Left and Both use the first. Without a second
    /// group all modes paint the first.
    /// </summary>
    int GetActivePaintIndex() =>
        GroupType == RendererGroupType.Rim && _rimPaintMode is RimApplicationMode.Rear or RimApplicationMode.Right && SecondRims >= 0
            ? SecondRims : CurrentPaintIndex;

    bool PaintsBothRims => GroupType == RendererGroupType.Rim && _rimPaintMode == RimApplicationMode.Both && SecondRims >= 0;

    // ---- painting

    void Edit(Func<PaintData, PaintData> change)
    {
        if (GroupType == RendererGroupType.Rim) DivideRims(); // undoing a preview resets the division to the saved one
        int active = GetActivePaintIndex();
        Paint(active, change(Values.GetPaint(active)));
        // Read back after the first slot is painted, so the second gets the same whole paint, with
        // pattern and finish, and not just the one change.
        if (PaintsBothRims) Paint(SecondRims, Values.GetPaint(active));
        Paints.ApplyVisualProperties();
    }

    static void Paint(int index, PaintData paint)
    {
        // Has to be read before SetPaint overwrites it, since the linked slots are updated from
        // the paint that was there before.
        var before = Values.GetPaint(index);
        Values.SetPaint(index, paint);
        Paints.PropagatePaintEditToLinks(index, before);
    }

    void HandleTexturePresetClicked(PaintTextureItem? texture)
    {
        // Pressing the tile for no pattern gives null, which is stored as an empty id. ColorUnder
        // still sees the old paint here, which it needs to recognise a colour that came with the
        // last pattern.
        Edit(paint => paint with { customMaterialId = texture?.id ?? "", color = ColorUnder(texture, paint) });
        // The pattern may have brought its own colour. The picker follows silently, or it would
        // start another edit.
        colorPicker.SetWithoutNotifying(Values.GetPaint(GetActivePaintIndex()).color);
        CheckAndNotifyChanges();
    }

    /// <summary>
    /// The colour to use with a new pattern: the pattern's own default, if it has one. When a previewed pattern is replaced, its default colour goes too.
    /// </summary>
    NetworkColor ColorUnder(PaintTextureItem? texture, PaintData paint)
    {
        // Say the saved paint is red without a pattern. Trying one whose default is green gives
        // green. Going on to one without a default finds that green and returns to red, but a blue
        // chosen by the player in between is kept.
        var kept = equippedPaints[GetActivePaintIndex()];
        string worn = kept.customMaterialId ?? "";
        // Going back to the saved pattern is no new choice, so its default colour must not replace
        // the saved colour.
        bool isTrying = (paint.customMaterialId ?? "") != worn, goesBack = isTrying && (texture?.id ?? "") == worn;
        // A default colour with zero alpha counts as none.
        if (!goesBack && texture is { defaultColor: { a: > 0 } own }) return own;
        return isTrying && PaintTextureCache.Find(paint.customMaterialId)?.defaultColor == paint.color ? kept.color : paint.color;
    }

    public void OnMaterialChanged(MaterialType newMaterial)
    {
        Edit(paint => paint with { material = newMaterial });
        CheckAndNotifyChanges();
    }

    /// <summary>
    /// Looks at all slots, because changes to other groups or to the second rims may be waiting
    /// too.
    /// </summary>
    bool HasAnyChanges() =>
        Enumerable.Range(0, equippedPaints.Length).Any(index => !CarPaintManager.PaintsEqual(Values.GetPaint(index), equippedPaints[index]));

    /// <summary>
    /// Builds the whole change anew from the saved and the current paints, so several edits in a
    /// row do not add up their prices.
    /// </summary>
    void CheckAndNotifyChanges(bool asksAlways = false)
    {
        var color = Values.GetPaint(GetActivePaintIndex()).color;
        foreach (var finish in CarPaintManager.GetFinishesForType(GroupType)) ItemPhoto.OfPaint(finish, color); // updates their pictures
        // The player may have gone back to the saved look by hand, and an earlier report must then
        // be withdrawn.
        if (!HasAnyChanges())
        {
            Tell(null);
            return;
        }
        var change = new LookChange { AsksAlways = asksAlways, Kept = ConfirmEquipped, Reverted = RefreshFromValues };
        // What is new is charged and what has gone is given back in the same exchange, so both
        // sides are needed.
        var (textures, oldTextures) = Compare(static paint => paint.customMaterialId ?? "");
        var (finishes, oldFinishes) = Compare(static paint => paint.material);
        foreach (string texture in textures) change.Exchange.Take(PaintTextureCache.Find(texture));
        foreach (string texture in oldTextures) change.Exchange.Return(PaintTextureCache.Find(texture));
        foreach (var finish in finishes)
        {
            // A finish with a store item is taken as that item; without one it costs the fixed
            // price in cash.
            if (GetStoreForMaterial(finish) is { } item) change.Exchange.Take(item);
            else change.Exchange.Charge(CurrencyType.Cash, defaultMaterialPrice);
        }
        foreach (var finish in oldFinishes) change.Exchange.Return(GetStoreForMaterial(finish));
        // New patterns come first, then finishes, and those without a name are left out.
        change.About = string.Join(", ", textures.Select(static texture => PaintTextureCache.Find(texture)?.displayName)
            .Concat(finishes.Select(LabelOf)).Where(static name => name is { Length: > 0 }).Select(static name => Wording.Of(name!)));
        // Nothing to name means that no pattern or finish was added, so the change is described by
        // its colour.
        if (change.About.Length == 0) change.About = "New color";
        Tell(change);
    }

    /// <summary>
    /// A finish is paid once for all surfaces of a kind: it counts as added with the first surface that uses it and as removed with the last.
    /// </summary>
    (List<T> Added, List<T> Gone) Compare<T>(Func<PaintData, T> look)
    {
        // Take two slots of one kind, both saved as matte. Painting one in chrome adds chrome and
        // removes nothing; painting the second too also removes matte. If two kinds gain chrome,
        // it is in the list twice and counts twice.
        HashSet<(int, T)> saved = Wear(index => equippedPaints[index]), now = Wear(Values.GetPaint);
        return ([.. now.Except(saved).Select(static worn => worn.Item2)], [.. saved.Except(now).Select(static worn => worn.Item2)]);

        // Pairs each look with the kind of its slot. The set drops equal pairs, so several slots
        // of one kind with the same look count once.
        HashSet<(int, T)> Wear(Func<int, PaintData> paintOf) =>
            [.. Enumerable.Range(0, equippedPaints.Length).Select(index => (PaintSlots.KindOf(index), look(paintOf(index))))];
    }

    /// <summary>Whether any surface of the selected kind has this look on the saved car.</summary>
    bool IsOnCar(Func<PaintData, bool> look) =>
        Enumerable.Range(0, equippedPaints.Length)
            .Any(index => PaintSlots.KindOf(index) == PaintSlots.KindOf(CurrentPaintIndex) && look(equippedPaints[index]));

    void ConfirmEquipped()
    {
        // From here on the kept paints are what later edits are compared with. Without this the
        // same change would be reported again.
        CacheEquippedPaintColors();
        texturePresetsUI.SetEquippedByTextureId(Values.GetPaint(GetActivePaintIndex()).customMaterialId);
    }

    // ---- the lists of patterns and finishes

    public static StoreItem? GetStoreForMaterial(MaterialType material) => References.PaintFinishDatabase?.GetFinish(material);
    /// <summary>
    /// The same finish can have another label on another type of surface, so the selected group is
    /// passed along.
    /// </summary>
    string LabelOf(MaterialType finish) => CarPaintManager.GetFinishLabel(GroupType, finish);

    /// <summary>
    /// Shows the paint of the active slot in all tools and changes nothing on the car. It runs
    /// after a new group or rim mode and when a change is reverted.
    /// </summary>
    public void RefreshFromValues()
    {
        var paint = Values.GetPaint(GetActivePaintIndex());
        colorPicker.SetAlphaSliderVisible(GroupType == RendererGroupType.Window);
        // Only windows can be transparent, so for the others the picker gets full alpha and a
        // lower stored one has no effect on it.
        colorPicker.SetWithoutNotifying(GroupType == RendererGroupType.Window ? paint.color : paint.color with { a = 255 });
        PopulateTextureList(paint.customMaterialId);
        OfferFinishes(paint);
    }

    void PopulateTextureList(string? textureId)
    {
        // Without a database, or without patterns for this type of surface, the list is empty and
        // the row is hidden.
        var textures = References.PaintTextureDatabase?.GetTexturesForGroup(GroupType) ?? [];
        texturePresetsUI.Object.SetActive(textures.Count > 0);
        if (textures.Count > 0) texturePresetsUI.Populate(textures, textureId);
    }

    /// <summary>
    /// The pictures are taken in the colour of the given paint. Later colours reach them through
    /// CheckAndNotifyChanges.
    /// </summary>
    void OfferFinishes(PaintData paint)
    {
        var finishes = CarPaintManager.GetFinishesForType(GroupType);
        // Worn covers all slots of the kind on the saved car, while Marked is the saved finish of
        // the active slot. If two slots of a kind are saved as matte and chrome, both finishes
        // count as worn and one is marked. AsksItself fits the preview, which already reports its
        // change through OnMaterialChanged.
        Offer(new()
        {
            Choices =
            [
                .. finishes.Select(finish => new PartChoice(GetStoreForMaterial(finish), LabelOf(finish))
                {
                    Photo = ItemPhoto.OfPaint(finish, paint.color), Price = GetStoreForMaterial(finish) is null ? defaultMaterialPrice : 0,
                }),
            ],
            Worn = () => Enumerable.Range(0, finishes.Length).Where(index => IsOnCar(worn => worn.material == finishes[index])),
            Marked = () => Found(Array.IndexOf(finishes, equippedPaints[GetActivePaintIndex()].material)),
            Preview = index => OnMaterialChanged(finishes[index]),
            AsksItself = true,
        });
    }
}
