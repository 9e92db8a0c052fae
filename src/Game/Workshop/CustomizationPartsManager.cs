using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;

namespace Kestrava.Game.Workshop;

/// <summary>A heading in the list, before the item with this number.</summary>
public readonly record struct CustomizationListHeaderData(string title, int startItemIndex);

/// <summary>
/// The workshop's item list along the lower edge: cards with headings between them, marked as selected or equipped. Cards are pooled and reused.
/// </summary>
public sealed class CustomizationPartsManager : Component
{
    const float CardWidth = 141.5f; // eight fill 1280 units
    const float Beside = 12;        // units above and below the cards together, for their focus rings

    [Needed] public ScrollView scrollRect = null!;

    readonly List<CustomizationListItemUI> itemPool = [];
    readonly List<Text> headerPool = [];
    readonly HashSet<int> selectedIndices = [], equippedIndices = [];

    Func<int, ListItem> describe = static _ => new("");
    Action<int>? onItemClick;
    int count;
    bool isCompact;
    Routine? scrolling;

    public event Action<bool>? OnItemCountChanged;

    public bool HasItems { get; private set; }
    float CardHeight => isCompact ? WorkshopWidgets.CompactSize : WorkshopWidgets.ListHeight;

    /// <summary>The list scrolls sideways and spans the whole width of the screen.</summary>
    public static CustomizationPartsManager Build(Area screen)
    {
        var window = screen.Child("Items").Band(0, WorkshopWidgets.ListHeight + Beside, y: CategoryBarLook.BarHeight + WorkshopWidgets.ListGap - Beside / 2);
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(Surfaces.CardGap, name: "Cards").Hang(At.BottomLeft, height: WorkshopWidgets.ListHeight + Beside);
        content.Object.Get<Row>()!.Padding = new(Surfaces.Margin, Beside / 2);
        var view = window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        return window.Object.Add<CustomizationPartsManager>(list => list.scrollRect = view);
    }

    // ---- content

    /// <param name="describeItem">what a card shows; called again after each purchase</param>
    public void PopulateList(int itemCount, Func<int, ListItem> describeItem, Action<int> onClick, params ReadOnlySpan<CustomizationListHeaderData> headers)
    {
        (count, describe, onItemClick) = (itemCount, describeItem, onClick);
        selectedIndices.Clear();
        equippedIndices.Clear();
        while (itemPool.Count < count) AddCard(itemPool.Count);
        for (int i = 0; i < itemPool.Count; i++) itemPool[i].Object.SetActive(i < count);
        RefreshCounts();
        ApplyHeaders(headers);
        if (count > 0) Scroll(null);
        if (HasItems == count > 0) return;
        HasItems = count > 0;
        OnItemCountChanged?.Invoke(HasItems);
    }

    public void ClearList() => PopulateList(0, static _ => new(""), static _ => { });

    /// <summary>Updates prices, locks and owned counts on all cards.</summary>
    public void RefreshCounts()
    {
        for (int i = 0; i < count; i++)
        {
            itemPool[i].Area.SizeDelta = new(isCompact ? CardHeight : CardWidth, CardHeight);
            var item = describe(i);
            itemPool[i].Object.SetActive(!item.IsHidden);
            itemPool[i].Show(item, isCompact);
            Mark(i);
        }
    }

    void Mark(int index)
    {
        if ((uint)index < (uint)itemPool.Count)
            (itemPool[index].IsEquipped, itemPool[index].Ground.Control.IsChosen) = (equippedIndices.Contains(index), selectedIndices.Contains(index));
    }

    /// <summary>Puts the list above the tab bar, or in its place while the bar is hidden.</summary>
    public void SetAboveCategories(bool isAbove)
    {
        var area = Area.Of(this);
        area.AnchoredPosition = area.AnchoredPosition with { Y = (isAbove ? CategoryBarLook.BarHeight : 0) + WorkshopWidgets.ListGap - Beside / 2 };
    }

    /// <summary>Compact cards have no names, so more of them fit.</summary>
    public void SetCompactPartItemLayout(bool compact)
    {
        if (isCompact == compact) return;
        isCompact = compact;
        Area.Of(this).SizeDelta = new(0, CardHeight + Beside);
        scrollRect.Content.SizeDelta = new(0, CardHeight + Beside);
        RefreshCounts();
    }

    // ---- selected and equipped cards

    public void HighlightSelection(int index, bool scrollIntoView) => HighlightSelections(index < 0 ? [] : [index], scrollIntoView);

    public void HighlightSelections(IEnumerable<int> indices, bool scrollIntoView, int scrollTargetIndex = -1) =>
        Show(selectedIndices, indices, scrollIntoView, scrollTargetIndex);

    public void UpdateEquippedItem(int index, bool scrollIntoView) => UpdateEquippedItems(index < 0 ? [] : [index], scrollIntoView);

    public void UpdateEquippedItems(IEnumerable<int> indices, bool scrollIntoView, int scrollTargetIndex = -1) =>
        Show(equippedIndices, indices, scrollIntoView, scrollTargetIndex);

    void Show(HashSet<int> marked, IEnumerable<int> indices, bool scrollIntoView, int target)
    {
        marked.Clear();
        marked.UnionWith(indices);
        int first = -1;
        for (int i = count - 1; i >= 0; i--)
        {
            Mark(i);
            if (marked.Contains(i)) first = i;
        }
        if (target < 0) target = first;
        if (scrollIntoView && (uint)target < (uint)count) Scroll(itemPool[target].Area);
    }

    /// <summary>Scrolls to a card in the next frame, when the layout is done. Null scrolls to the start.</summary>
    void Scroll(Area? card)
    {
        if (!IsActiveAndEnabled) return;
        if (scrolling != null) StopRoutine(scrolling);
        scrolling = StartRoutine(ScrollSoon(card));
    }

    IEnumerator<Wait> ScrollSoon(Area? card)
    {
        yield return Wait.NextFrame;
        BringFocus(card);
        if (card != null) ScrollRectSmoothCenterer.Center(scrollRect, card);
        else
        {
            scrollRect.Stop();
            scrollRect.NormalizedPosition = new(0, 1);
        }
    }

    /// <summary>Moves the keyboard and gamepad focus to the cards.</summary>
    public void TakeFocus()
    {
        if (HasItems) Focus.Set(itemPool[0].Ground.Control);
    }

    /// <summary>All tabs share the pooled cards, so the focused one may be hidden or out of sight in the new list. Moves the focus to a visible one.</summary>
    void BringFocus(Area? card)
    {
        if (Focus.Current is not Control now || now.Object.Parent != scrollRect.Content.Object) return;
        var shown = itemPool.Find(item => card == null ? item.Object.IsActive : item.Area == card);
        if (shown != null) Focus.Set(shown.Ground.Control);
    }

    // ---- cards and headings

    void ApplyHeaders(ReadOnlySpan<CustomizationListHeaderData> headers)
    {
        while (headerPool.Count < headers.Length) AddHeader();
        for (int i = headerPool.Count - 1; i >= 0; i--) // backwards, so that earlier cards keep their sibling indices
        {
            var header = headerPool[i].Object.Parent!;
            bool isNeeded = i < headers.Length && (uint)headers[i].startItemIndex < (uint)count;
            header.SetActive(isNeeded);
            header.SiblingIndex = scrollRect.Content.Object.Children.Count - 1;
            if (!isNeeded) continue;
            headerPool[i].Content = headers[i].title;
            header.SiblingIndex = itemPool[headers[i].startItemIndex].Object.SiblingIndex;
        }
    }

    void AddHeader()
    {
        var heading = scrollRect.Content.Column(8, "Heading");
        heading.SizeDelta = new(0, CardHeight); // the layout makes it as wide as its title, which must not wrap in any language
        heading.Object.Get<Column>()!.Padding = new(6, 0, 0, 12);
        heading.Object.Get<Column>()!.Across = Across.Start;
        heading.Object.Get<Column>()!.Align = 1;
        var title = heading.Text("", Letters.LabelBold);
        title.HasShadow = true;
        heading.Child<Image>("Mark", mark => (mark.Color, mark.Radius) = (Ink.Light, 1)).Area.SizeDelta = new(28, 3);
        headerPool.Add(title);
    }

    void AddCard(int index) => Templates.Build(() =>
    {
        var element = scrollRect.Content.Child("Item").Object;
        var button = element.Add<Button>();
        ButtonTapSound.Add(button, ButtonTapSound.Tap);
        button.Clicked += () => onItemClick?.Invoke(index);
        var ground = element.Add<PressLook>(look => look.Control = button);
        var area = Area.Of(element);
        var (photo, label, cover) = (area.Child<Image>("Photo"), area.Text("", Letters.LabelBold, align: 0.5f), area.Child<CardCover>("Cover"));
        itemPool.Add(element.Add<CustomizationListItemUI>(card => (card.Ground, card.Photo, card.Label, card.Cover) = (ground, photo, label, cover)));
    });
}
