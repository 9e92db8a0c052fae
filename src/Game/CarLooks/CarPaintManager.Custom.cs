using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// Spoilers and hoods that a player adds have a paint of their own. It follows the body until it is chosen apart.
/// </summary>
public sealed partial class CarPaintManager
{
    readonly List<CustomPaintEntry> customPaintEntries = [];
    readonly Dictionary<int, int> customGroupLinks = []; // follower to whom it follows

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

    /// <summary>The player has changed one paint from what it was: followers go along, and a follower painted by itself follows no longer.</summary>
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

    /// <summary>A part that is bought after the body was painted comes in the body's paint.</summary>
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
