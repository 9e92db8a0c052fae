using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Separate paint for spoilers and hoods that a player adds. It follows the body's paint until the player chooses another one.
/// </summary>
public sealed partial class CarPaintManager
{
    readonly List<CustomPaintEntry> customPaintEntries = [];
    readonly Dictionary<int, int> customGroupLinks = []; // from a group to the group whose paint it follows

    public event Action? OnCustomEntriesChanged;

    public int CustomPaintEntryCount => customPaintEntries.Count;

    public bool TryGetCustomPaintEntry(int entryIndex, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out CustomPaintEntry? entry) =>
        (entry = (uint)entryIndex < (uint)customPaintEntries.Count ? customPaintEntries[entryIndex] : null) is not null;

    public int GetCustomPaintEntryIndexForGroup(int groupIndex) => customPaintEntries.FindIndex(entry => entry.groupIndex == groupIndex);

    public void RegisterCustomPaintPart(string customKey)
    {
        UnregisterCustomPaintPart(customKey);
        int group = GetGroupIndexForMaterialName(CustomPaintParts.GroupOf(customKey));
        if (group < 0) return;
        LinkToBody(group);
        var (view, anchor) = CustomPaintParts.ViewOf(customKey);
        customPaintEntries.Add(new(customKey, CustomPaintParts.DisplayNameOf(customKey), group, view, anchor));
        OnCustomEntriesChanged?.Invoke();
        ApplyVisualProperties();
    }

    public void UnregisterCustomPaintPart(string customKey)
    {
        if (customPaintEntries.RemoveAll(entry => entry.customKey == customKey) > 0) OnCustomEntriesChanged?.Invoke();
    }

    void LinkToBody(int group)
    {
        var values = carManager.carValuesManager;
        int body = GetGroupIndexForType(RendererGroupType.Paint);
        for (int i = values.PaintCount; i <= group; i++)
        {
            values.SetPaint(i, values.GetPaint(body));
            values.PaintCount = (byte)(i + 1);
        }
        if (PaintsEqual(values.GetPaint(group), values.GetPaint(body))) customGroupLinks[group] = body;
    }

    /// <summary>A part that has the body's paint again, because a preview was undone, follows it again.</summary>
    void RestoreLinks()
    {
        foreach (var entry in customPaintEntries) LinkToBody(entry.groupIndex);
    }

    /// <summary>Call this after the player changed a paint: groups that follow it change too. If it followed another group itself, it stops doing so.</summary>
    public void PropagatePaintEditToLinks(int editedGroupIndex, PaintData previousValue)
    {
        var values = carManager.carValuesManager;
        if ((uint)editedGroupIndex >= values.PaintCount) return;
        var paint = values.GetPaint(editedGroupIndex);
        if (PaintsEqual(paint, previousValue)) return;
        if (editedGroupIndex == GetGroupIndexForType(RendererGroupType.Paint)) PaintAbsentParts(previousValue, paint);
        foreach (var (follower, source) in customGroupLinks.ToArray())
        {
            if (follower == editedGroupIndex && !PaintsEqual(paint, values.GetPaint(source))) customGroupLinks.Remove(follower);
            if (source == editedGroupIndex && follower < values.PaintCount && PaintsEqual(values.GetPaint(follower), previousValue))
                values.SetPaint(follower, paint);
        }
    }

    /// <summary>Parts that are bought later come in the body's current paint.</summary>
    void PaintAbsentParts(PaintData before, PaintData now)
    {
        var values = carManager.carValuesManager;
        for (int group = 0; group < Math.Min(rendererGroups.Length, values.PaintCount); group++)
        {
            bool isAbsent = GetGroupCategory(group) == PaintCategory.Custom && GetCustomPaintEntryIndexForGroup(group) < 0;
            if (isAbsent && PaintsEqual(values.GetPaint(group), before)) values.SetPaint(group, now);
        }
    }
}
