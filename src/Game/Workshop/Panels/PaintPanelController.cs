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
    const int defaultMaterialPrice = 100; // of a finish that the store doesn't know

    static readonly PaintCategory[] AllCategories = [PaintCategory.Body, PaintCategory.Wheels, PaintCategory.Interior, PaintCategory.Custom];

    Tintwell colorPicker = null!;
    SelectionPanelController paintGroupSelectionPanel = null!, wheelPlacementPanel = null!;
    TexturePresetsUI texturePresetsUI = null!;

    PaintData[] equippedPaints = []; // as they are saved
    int[] visibleGroupIndices = [];
    RimApplicationMode _rimPaintMode;

    /// <summary>The group of surfaces in hand, which is also its paint slot.</summary>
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
            picker.onColorChange += color => panel.Edit(paint => paint with { color = color });
            picker.onEditEnd += panel.CheckAndNotifyChanges;
            groups.OnSelectionChanged += (index, _) => panel.SetPaintGroup(panel.visibleGroupIndices[index]);
            wheels.OnSelectionChanged += (mode, _) => panel.SetRimPaintMode((RimApplicationMode)mode);
            textures.OnTextureClicked += panel.HandleTexturePresetClicked;
            textures.IsOnCar = texture => panel.IsOnCar(worn => worn.customMaterialId == texture.id);
        });
    }

    static CarPaintManager Paints => References.CurrentVehicle.CarManager!.carPaintManager;

    protected override void Enabled()
    {
        CacheEquippedPaintColors();
        Paints.OnCustomEntriesChanged += UpdateCategoryVisibility;
        UpdateCategoryVisibility();
        colorPicker.SetSelectedCategory(0, silent: true);
        OnPaintCategoryChanged();
    }

    protected override void Disabled()
    {
        if (References.CurrentVehicle.CarManager != null) Paints.OnCustomEntriesChanged -= UpdateCategoryVisibility;
    }

    void CacheEquippedPaintColors()
    {
        equippedPaints = new PaintData[Values.PaintCount];
        for (int i = 0; i < equippedPaints.Length; i++) equippedPaints[i] = Values.GetPaint(i);
    }

    // ---- what is painted

    void UpdateCategoryVisibility() =>
        colorPicker.SetCategoryVisibility(Array.ConvertAll(AllCategories, static category => GroupsOf(category).Length > 0));

    /// <summary>Rear rims have no line of their own, and parts that a player can add only while they are on the car.</summary>
    static int[] GroupsOf(PaintCategory category) => category == PaintCategory.Custom
        ? [.. Enumerable.Range(0, Paints.CustomPaintEntryCount)
            .Select(static entry => Paints.TryGetCustomPaintEntry(entry, out var part) ? part.groupIndex : -1)]
        : [.. Enumerable.Range(0, Paints.rendererGroups.Length)
            .Where(index => Paints.GetGroupCategory(index) == category && Paints.rendererGroups[index].variant == 0)];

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
        visibleGroupIndices = GroupsOf(AllCategories[colorPicker.currentCategoryIndex]);
        paintGroupSelectionPanel.SetOptions([.. visibleGroupIndices.Select(NameOf)], 0);
        SetPaintGroup(visibleGroupIndices[0]);
    }

    RendererGroupType GroupType => Paints.rendererGroups[CurrentPaintIndex].groupType;

    void SetPaintGroup(int index)
    {
        TurnPage();
        CurrentPaintIndex = index;
        _rimPaintMode = RimApplicationMode.Both;
        wheelPlacementPanel.SetSelection(0, silent: true);
        wheelPlacementPanel.Object.SetActive(GroupType == RendererGroupType.Rim);
        colorPicker.IsLow = GroupType == RendererGroupType.Rim; // it has the most lines, and the finishes stand below
        ApplyCameraForCurrentPaintGroup();
        RefreshFromValues();
    }

    void ApplyCameraForCurrentPaintGroup()
    {
        switch (GroupType)
        {
            case RendererGroupType.Rim or RendererGroupType.Caliper:
                Look(_rimPaintMode == RimApplicationMode.Right ? CustomizationViewType.WheelRight : CustomizationViewType.Wheel,
                    WheelPanelController.GetWheelAnchorForMode(_rimPaintMode));
                break;
            case RendererGroupType.Interior or RendererGroupType.Leather:
                Look(CustomizationViewType.Interior);
                break;
            case RendererGroupType.Exterior when Paints.TryGetCustomPaintEntry(Paints.GetCustomPaintEntryIndexForGroup(CurrentPaintIndex), out var part):
                Look(part.cameraView, part.cameraAnchor);
                break;
            default:
                Look(CustomizationViewType.Default);
                break;
        }
    }

    // ---- rims: the second group is painted with the first, or apart from it

    public void SetRimPaintMode(RimApplicationMode mode)
    {
        TurnPage();
        _rimPaintMode = mode;
        DivideRims();
        ApplyCameraForCurrentPaintGroup();
        RefreshFromValues();
        if (!PaintsBothRims) return;
        Edit(static front => front); // the second follows
        CheckAndNotifyChanges();
    }

    void DivideRims() => References.CurrentVehicle.CarManager!.carRimManager.SetRimPaintAxis(
        _rimPaintMode is RimApplicationMode.Left or RimApplicationMode.Right ? CarRimManager.RimPaintAxis.LeftRight : CarRimManager.RimPaintAxis.FrontRear);

    static int SecondRims => Paints.GetGroupIndexForType(RendererGroupType.Rim, variant: 1);

    int GetActivePaintIndex() =>
        GroupType == RendererGroupType.Rim && _rimPaintMode is RimApplicationMode.Rear or RimApplicationMode.Right && SecondRims >= 0
            ? SecondRims : CurrentPaintIndex;

    bool PaintsBothRims => GroupType == RendererGroupType.Rim && _rimPaintMode == RimApplicationMode.Both && SecondRims >= 0;

    // ---- painting

    void Edit(Func<PaintData, PaintData> change)
    {
        if (GroupType == RendererGroupType.Rim) DivideRims(); // what was tried and taken back has left them as they were saved
        int active = GetActivePaintIndex();
        Paint(active, change(Values.GetPaint(active)));
        if (PaintsBothRims) Paint(SecondRims, Values.GetPaint(active));
        Paints.ApplyVisualProperties();
    }

    static void Paint(int index, PaintData paint)
    {
        var before = Values.GetPaint(index);
        Values.SetPaint(index, paint);
        Paints.PropagatePaintEditToLinks(index, before);
    }

    void HandleTexturePresetClicked(PaintTextureItem? texture)
    {
        Edit(paint => paint with { customMaterialId = texture?.id ?? "", color = ColorUnder(texture, paint) });
        colorPicker.SetWithoutNotifying(Values.GetPaint(GetActivePaintIndex()).color);
        CheckAndNotifyChanges();
    }

    /// <summary>A pattern proposes its colour, which goes again with a pattern that was only tried on.</summary>
    NetworkColor ColorUnder(PaintTextureItem? texture, PaintData paint)
    {
        var kept = equippedPaints[GetActivePaintIndex()];
        string worn = kept.customMaterialId ?? "";
        bool isTrying = (paint.customMaterialId ?? "") != worn, goesBack = isTrying && (texture?.id ?? "") == worn;
        if (!goesBack && texture is { defaultColor: { a: > 0 } own }) return own;
        return isTrying && PaintTextureCache.Find(paint.customMaterialId)?.defaultColor == paint.color ? kept.color : paint.color;
    }

    public void OnMaterialChanged(MaterialType newMaterial)
    {
        Edit(paint => paint with { material = newMaterial });
        CheckAndNotifyChanges();
    }

    bool HasAnyChanges() =>
        Enumerable.Range(0, equippedPaints.Length).Any(index => !CarPaintManager.PaintsEqual(Values.GetPaint(index), equippedPaints[index]));

    void CheckAndNotifyChanges()
    {
        var color = Values.GetPaint(GetActivePaintIndex()).color;
        foreach (var finish in CarPaintManager.GetFinishesForType(GroupType)) ItemPhoto.OfPaint(finish, color); // also while one waits to be bought
        if (!HasAnyChanges())
        {
            Tell(null);
            return;
        }
        var change = new LookChange { Kept = ConfirmEquipped, Reverted = RefreshFromValues };
        var (textures, oldTextures) = Compare(static paint => paint.customMaterialId ?? "");
        var (finishes, oldFinishes) = Compare(static paint => paint.material);
        foreach (string texture in textures) change.Exchange.Take(PaintTextureCache.Find(texture));
        foreach (string texture in oldTextures) change.Exchange.Return(PaintTextureCache.Find(texture));
        foreach (var finish in finishes)
        {
            if (GetStoreForMaterial(finish) is { } item) change.Exchange.Take(item);
            else change.Exchange.Charge(CurrencyType.Cash, defaultMaterialPrice);
        }
        foreach (var finish in oldFinishes) change.Exchange.Return(GetStoreForMaterial(finish));
        change.About = string.Join(", ", textures.Select(static texture => PaintTextureCache.Find(texture)?.displayName)
            .Concat(finishes.Select(LabelOf)).Where(static name => name is { Length: > 0 }).Select(static name => Wording.Of(name!)));
        Tell(change);
    }

    /// <summary>One finish serves all surfaces of a kind. So it comes onto the car with the first that wears it, and off with the last.</summary>
    (List<T> Added, List<T> Gone) Compare<T>(Func<PaintData, T> look)
    {
        HashSet<(int, T)> saved = Wear(index => equippedPaints[index]), now = Wear(Values.GetPaint);
        return ([.. now.Except(saved).Select(static worn => worn.Item2)], [.. saved.Except(now).Select(static worn => worn.Item2)]);

        HashSet<(int, T)> Wear(Func<int, PaintData> paintOf) =>
            [.. Enumerable.Range(0, equippedPaints.Length).Select(index => (PaintSlots.KindOf(index), look(paintOf(index))))];
    }

    /// <summary>On any surface of the kind in hand, as the car is saved.</summary>
    bool IsOnCar(Func<PaintData, bool> look) =>
        Enumerable.Range(0, equippedPaints.Length)
            .Any(index => PaintSlots.KindOf(index) == PaintSlots.KindOf(CurrentPaintIndex) && look(equippedPaints[index]));

    void ConfirmEquipped()
    {
        CacheEquippedPaintColors();
        texturePresetsUI.SetEquippedByTextureId(Values.GetPaint(GetActivePaintIndex()).customMaterialId);
    }

    // ---- what is on offer

    public static StoreItem? GetStoreForMaterial(MaterialType material) => References.PaintFinishDatabase?.GetFinish(material);
    string LabelOf(MaterialType finish) => CarPaintManager.GetFinishLabel(GroupType, finish);

    public void RefreshFromValues()
    {
        var paint = Values.GetPaint(GetActivePaintIndex());
        colorPicker.SetAlphaSliderVisible(GroupType == RendererGroupType.Window);
        colorPicker.SetWithoutNotifying(GroupType == RendererGroupType.Window ? paint.color : paint.color with { a = 255 });
        PopulateTextureList(paint.customMaterialId);
        OfferFinishes(paint);
    }

    void PopulateTextureList(string? textureId)
    {
        var textures = References.PaintTextureDatabase?.GetTexturesForGroup(GroupType) ?? [];
        texturePresetsUI.Object.SetActive(textures.Count > 0);
        if (textures.Count > 0) texturePresetsUI.Populate(textures, textureId);
    }

    void OfferFinishes(PaintData paint)
    {
        var finishes = CarPaintManager.GetFinishesForType(GroupType);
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
