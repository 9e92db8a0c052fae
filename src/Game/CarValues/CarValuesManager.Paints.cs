using Kestrava.Game.Backend;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using Kestrava.Game.Saves;

namespace Kestrava.Game.CarValues;

/// <summary>Sixteen paint slots, one for each group of the car's surfaces, and the design of its licence plate.</summary>
public sealed partial class CarValuesManager
{
    public const int MaxPaintSlotCount = 16;
    const int MaxPaintSlots = MaxPaintSlotCount;

    static readonly PaintData whitePaint = new(NetworkColor.White, MaterialType.Gloss, BaseMaterialType.BodyPaint);

    public PaintData GetPaint(int index) => IsSlot(index) ? NetworkedPaints[index] : default;

    /// <summary>Raises no event on this peer; other peers are notified with the next tick.</summary>
    public void SetPaint(int index, PaintData value)
    {
        if (!IsSlot(index) || NetworkedPaints[index] == value) return;
        NetworkedPaints[index] = value;
        if (isSilent) untoldFlags |= PAINT_FLAG;
        if (IsNetworkedMode && HasNetworkStateAuthority) pendingNetworkChangeFlags |= PAINT_FLAG;
    }

    static bool IsSlot(int index) => (uint)index < MaxPaintSlots;

    public RendererGroup[] GetPaintRendererGroups() => Hub.carPaintManager.rendererGroups;

    /// <summary>
    /// Assigns saved paints to the slots: by the names of their groups if they have any, otherwise in order. Slots without a saved paint get the body's colour,
    /// the model's own paint or white.
    /// </summary>
    public void ApplyPaints(PaintDataJson?[]? saved)
    {
        saved ??= [];
        var groups = GetPaintRendererGroups();
        int count = Math.Min(MaxPaintSlots, Math.Max(groups.Length, saved.Length));
        PaintCount = (byte)count;
        bool byName = groups.Length > 0 && SavedPaintsHaveNames(saved);
        int body = FindBodyGroupIndex(groups, count);
        PaintDataJson?[]? stock = null;
        for (int i = 0; i < count; i++)
        {
            var group = i < groups.Length ? groups[i] : null;
            var paint = byName && group is { GroupName.Length: > 0 } ? FindPaintByName(saved, group.GroupName) : saved.ElementAtOrDefault(i);
            if (paint is not null) SetPaint(i, paint.ToPaintData());
            else if (group is { category: PaintCategory.Custom } && body >= 0 && body < i) SetPaint(i, GetPaint(body));
            else
            {
                stock ??= StockPaints();
                SetPaint(i, stock.ElementAtOrDefault(i)?.ToPaintData() ?? whitePaint);
            }
        }
    }

    /// <summary>What the groups were called in older saves.</summary>
    static readonly Dictionary<string, string> earlierNames = new()
    {
        ["Body"] = "Paint", ["Rims"] = "Rim", ["Calipers"] = "Caliper", ["Leather"] = "Leather1",
    };

    static bool SavedPaintsHaveNames(PaintDataJson?[] saved) => saved.Any(static paint => !string.IsNullOrEmpty(paint?.groupName));
    static PaintDataJson? FindPaintByName(PaintDataJson?[] saved, string name) =>
        Array.Find(saved, paint => paint?.groupName == name)
        ?? Array.Find(saved, paint => paint?.groupName is { } old && earlierNames.GetValueOrDefault(old) == name);

    static int FindBodyGroupIndex(RendererGroup[] groups, int count)
    {
        var seen = groups.AsSpan(0, Math.Min(count, groups.Length));
        for (int i = 0; i < seen.Length; i++)
            if (seen[i].groupType == RendererGroupType.Paint) return i;
        for (int i = 0; i < seen.Length; i++)
            if (CarPaintManager.GetGroupCategory(seen[i]) == PaintCategory.Body) return i;
        return -1;
    }

    // ---- decals and plate; not replicated, other players receive only their baked pictures

    VinylDecalData?[] localVinyls = [], localLicensePlateVinyls = [], localWindowVinyls = [];

    [System.Diagnostics.CodeAnalysis.AllowNull]
    public VinylDecalData?[] Vinyls { get => localVinyls; set => localVinyls = value ?? []; }

    [System.Diagnostics.CodeAnalysis.AllowNull]
    public VinylDecalData?[] LicensePlateVinyls { get => localLicensePlateVinyls; set => localLicensePlateVinyls = value ?? []; }

    [System.Diagnostics.CodeAnalysis.AllowNull]
    public VinylDecalData?[] WindowVinyls { get => localWindowVinyls; set => localWindowVinyls = value ?? []; }

    /// <summary>0 is the default design.</summary>
    public int LicensePlateTemplateId { get; private set; }

    public void SetLicensePlateTemplate(int templateId)
    {
        int known = NormalizeLicensePlateTemplateId(templateId);
        if (known == LicensePlateTemplateId) return;
        LicensePlateTemplateId = known;
        OnLicensePlateChanged?.Invoke(this);
    }

    /// <summary>0 for a design that doesn't exist.</summary>
    public static int NormalizeLicensePlateTemplateId(int id)
    {
        if (id < 1) return 0;
        return TryGetPlateTemplateDatabase() is { } designs && designs.GetTemplateByNetId(id) is null ? 0 : id;
    }

    public static PlateTemplateDatabase? TryGetPlateTemplateDatabase() => References.PlateTemplateDatabase;

    /// <summary>The design of a plate until the player has chosen one; 0 until their country is known.</summary>
    public static int ResolvePreviewLicensePlateTemplateId() =>
        APIManager.HasCountryIso2 ? ResolveBestDefaultPlateTemplateId(UserDetails.Instance?.CountryIso2) : 0;

    public const string DefaultLicensePlateText = "KV-57X4";

    /// <summary>The text of a plate until its owner changes it, placed and coloured as its design specifies.</summary>
    public static VinylDecalData?[] NewPlateText(int templateId)
    {
        if (References.VinylDatabase?.GetFirstTextVinyl() is not { } words) return [];
        var design = TryGetPlateTemplateDatabase()?.GetTemplateByNetId(templateId) ?? new(0, "", "");
        return [new()
        {
            netId = words.netId, isText = true, text = DefaultLicensePlateText, isBold = true, fontId = VinylPainter.PlateFont,
            color = design.defaultTextColor.ToColor(),
            position = new(VinylPainter.PlaceOnPlate(design.defaultTextPositionNormalized), 0),
            scale = new(VinylSceneController.PlateLetters * design.defaultTextScaleMultiplier),
        }];
    }

    /// <summary>The plainest design of a country: if possible one that is not a variant, which has a "-" in its name.</summary>
    public static int ResolveBestDefaultPlateTemplateId(string? iso2)
    {
        if (string.IsNullOrWhiteSpace(iso2) || TryGetPlateTemplateDatabase() is not { } designs) return 0;
        return designs.templates
            .Where(design => design.netId > 0 && PlateTemplateDatabase.IsTemplateMatchForIso2(design, iso2))
            .OrderBy(static design => design.templateSprite.Contains('-')).ThenBy(static design => design.netId)
            .FirstOrDefault()?.netId ?? 0;
    }
}
