/*
 * Keeps the categories, the selected one and the tabs that show them. currentCategoryIndex counts
 * in the full list, while the tab control counts visible tabs only; shownCategories translates
 * from tab to category in UseCategories and back in RefreshButtons. The tabs are refreshed before
 * OnCategoryChanged is raised, so its handlers find the new state in place.
 */
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Workshop.Colors;

/// <summary>Tabs above the picker that say what the colour is applied to. Hidden categories keep their indices.</summary>
public sealed partial class Tintwell
{
    Choice? categoryButtons;
    string[] currentCategories = [];
    int[] shownCategories = []; // the category index of each visible tab

    public int currentCategoryIndex { get; private set; } = -1;

    public event Action<int, string>? OnCategoryChanged;

    public int GetSelectedCategoryIndex() => currentCategoryIndex;
    public string GetSelectedCategory() => currentCategoryIndex >= 0 ? currentCategories[currentCategoryIndex] : "";

    public void UseCategories(Choice tabs)
    {
        categoryButtons = tabs;
        tabs.Changed += tab => SetSelectedCategory(shownCategories[tab], silent: false);
    }

    public void SetCategories(string[]? categories, int selectedIndex, bool silent)
    {
        currentCategories = categories ?? [];
        // Shows all the new categories, so a caller that hides some must call
        // SetCategoryVisibility again afterwards.
        SetCategoryVisibility(null);
        int old = currentCategoryIndex;
        // With three categories, a selectedIndex of 5 becomes 2; -1 is kept for an empty list.
        currentCategoryIndex = currentCategories.Length == 0 ? -1 : Math.Clamp(selectedIndex, 0, currentCategories.Length - 1);
        RefreshButtons();
        if (!silent && currentCategoryIndex != old && currentCategoryIndex >= 0) OnCategoryChanged?.Invoke(currentCategoryIndex, GetSelectedCategory());
    }

    public void SetCategoryVisibility(bool[]? visible)
    {
        // Categories beyond the end of the array count as visible: four categories with [true,
        // false] give 0, 2, 3.
        shownCategories = [.. Enumerable.Range(0, currentCategories.Length).Where(index => visible is null || index >= visible.Length || visible[index])];
        RefreshButtons();
    }

    public void SetSelectedCategory(int index, bool silent)
    {
        if (currentCategories.Length == 0) return;
        index = Math.Clamp(index, 0, currentCategories.Length - 1);
        if (!shownCategories.Contains(index)) return;
        bool isNew = index != currentCategoryIndex;
        currentCategoryIndex = index;
        RefreshButtons();
        if (isNew && !silent) OnCategoryChanged?.Invoke(index, GetSelectedCategory());
    }

    void RefreshButtons()
    {
        // Hiding the current category does not move the selection; IndexOf then passes -1 as the
        // selected tab.
        if (categoryButtons != null)
            categoryButtons.SetOptions(
                [.. shownCategories.Select(index => currentCategories[index])], Array.IndexOf(shownCategories, currentCategoryIndex));
    }
}
