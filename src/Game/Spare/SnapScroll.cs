/*
 * Drives a scroll view so that one child of its content comes to rest in the middle. A routine
 * begun in Started pads the list and measures a content position for each item; until then
 * itemPositions is null and selections are only remembered. Afterwards Frame waits until dragging
 * and fast scrolling are over, picks the nearest item and eases towards it, while buttons and
 * callers set the target through Select. Both ways share the target, the snapping flag and the
 * index fields.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Spare;

/// <summary>Turns a scroll view into a carousel: it settles with one item in the middle, and two buttons step through the items.</summary>
public sealed class SnapScroll : Component
{
    public enum ScrollDirection { Horizontal, Vertical }

    const float Arrived = 1; // units from the target at which the movement ends

    public ScrollDirection scrollDirection;
    public float snapSpeed = 10;

    /// <summary>Units per second; above this speed the content scrolls on freely before it settles.</summary>
    public float inertiaThreshold = 100;

    public ScrollView? scrollRect;
    public Area? content;
    public Button? leftButton, rightButton;

    public event Action<int>? OnItemSelected;

    /// <summary>
    /// Entry i is the content position at which item i is centred.
    /// </summary>
    float[]? itemPositions;
    float targetPosition;
    LayoutGroup? layoutGroup;
    bool isDragging, isSnapping;
    /// <summary>
    /// An index of -1 means none. The previous index is the item last announced or selected, and
    /// the pending one is a choice made before the positions were measured.
    /// </summary>
    int selectedIndex = -1, previousSelectedIndex = -1, pendingSelectedIndex = -1;
    bool pendingNotify = true;

    public int SelectedIndex => selectedIndex;

    bool IsHorizontal => scrollDirection == ScrollDirection.Horizontal;

    float ContentPosition
    {
        get => IsHorizontal ? content!.AnchoredPosition.X : content!.AnchoredPosition.Y;
        set => content!.AnchoredPosition = IsHorizontal ? content.AnchoredPosition with { X = value } : content.AnchoredPosition with { Y = value };
    }

    protected override void Started()
    {
        if (scrollRect == null || content == null)
        {
            Log.Error("SnapScroll requires ScrollRect and Content to be assigned.");
            IsEnabled = false;
            return;
        }
        layoutGroup = content.Get<LayoutGroup>();
        if (layoutGroup is not (Row or Column))
        {
            Log.Error("SnapScroll requires a LayoutGroup (Horizontal or Vertical) on the content object.");
            IsEnabled = false;
            return;
        }
        scrollRect.PullBegan += BeginDrag;
        scrollRect.PullEnded += EndDrag;
        StartRoutine(SetupPositions());
    }

    protected override void Enabled()
    {
        if (leftButton != null) leftButton.Clicked += SelectPrevious;
        if (rightButton != null) rightButton.Clicked += SelectNext;
    }

    protected override void Disabled()
    {
        if (leftButton != null) leftButton.Clicked -= SelectPrevious;
        if (rightButton != null) rightButton.Clicked -= SelectNext;
    }

    IEnumerator<Wait> SetupPositions()
    {
        yield return Wait.EndOfFrame;
        var items = content!.Object.Children;
        if (items.Count == 0)
        {
            IsEnabled = false;
            yield break;
        }
        float window = IsHorizontal ? scrollRect!.Window.Width : scrollRect!.Window.Height;
        // Half a window of room at both ends lets the first and last items reach the middle, so a
        // window of 400 gives a padding of 200.
        LetEndsReachTheMiddle(Maths.RoundToInt(window / 2));
        // The new padding moves the items, so their places are read only after another layout.
        yield return Wait.EndOfFrame;
        Canvases.Layout();
        yield return Wait.EndOfFrame;

        itemPositions = new float[items.Count];
        for (int i = 0; i < items.Count; i++)
        {
            var place = items[i].Transform.LocalPosition;
            // In a window 400 wide, an item at X 250 gives 200 - 250 = -50: the content must move
            // 50 to the left. In a vertical one, an item at Y -250 gives -200 + 250 = 50.
            itemPositions[i] = IsHorizontal ? window / 2 - place.X : -window / 2 - place.Y; // vertical positions count from the list's upper end
        }
        int index = pendingSelectedIndex >= 0 && pendingSelectedIndex < itemPositions.Length ? pendingSelectedIndex : 0;
        Select(index, instant: true, pendingNotify);
        (pendingSelectedIndex, pendingNotify) = (-1, true);
        UpdateButtonStates();
    }

    void LetEndsReachTheMiddle(int room)
    {
        var padding = layoutGroup!.Padding;
        layoutGroup.Padding = layoutGroup is Row ? padding with { Left = room, Right = room } : padding with { Top = room, Bottom = room };
    }

    protected override void Frame()
    {
        if (itemPositions is null || isDragging) return;
        // While the content still moves fast the old target is dropped, so that the next one is
        // chosen from where it slows down.
        if (scrollRect!.HasInertia && scrollRect.Velocity.Length() > inertiaThreshold)
        {
            isSnapping = false;
            return;
        }
        if (!isSnapping)
        {
            FindSnapTargetAndInvoke();
            isSnapping = true;
        }
        MoveToTarget();
    }

    void MoveToTarget()
    {
        // Each frame covers a share of the remaining way, about 0.16 at 60 frames per second and a
        // speed of 10. Unscaled time keeps this independent of the game's time scale.
        ContentPosition = Maths.Lerp(ContentPosition, targetPosition, Clock.UnscaledFrameTime * snapSpeed);
        if (MathF.Abs(ContentPosition - targetPosition) >= Arrived) return;
        ContentPosition = targetPosition;
        // The next frame searches again, but at rest it finds the same item and the comparison
        // with previousSelectedIndex keeps the event silent.
        isSnapping = false;
    }

    void FindSnapTargetAndInvoke()
    {
        float now = ContentPosition;
        int nearest = 0;
        // The strict comparison lets the lower index win when two items are equally near.
        for (int i = 1; i < itemPositions!.Length; i++)
            if (MathF.Abs(itemPositions[i] - now) < MathF.Abs(itemPositions[nearest] - now)) nearest = i;
        (targetPosition, selectedIndex) = (itemPositions[nearest], nearest);
        if (nearest == previousSelectedIndex) return;
        OnItemSelected?.Invoke(nearest);
        previousSelectedIndex = nearest;
        UpdateButtonStates();
    }

    void BeginDrag() => (isDragging, isSnapping) = (true, false);

    void EndDrag()
    {
        isDragging = false;
        // With inertia the choice is left to Frame, which waits until the content has slowed down.
        if (itemPositions is null || scrollRect!.HasInertia) return;
        FindSnapTargetAndInvoke();
        isSnapping = true;
    }

    void UpdateButtonStates()
    {
        if (leftButton != null) leftButton.IsInteractable = selectedIndex > 0;
        if (rightButton != null) rightButton.IsInteractable = selectedIndex < (itemPositions?.Length ?? 0) - 1;
    }

    // ---- selecting

    public void SelectPrevious() => SelectRelative(-1);
    public void SelectNext() => SelectRelative(1);

    public void SelectRelative(int direction)
    {
        if (itemPositions is null || itemPositions.Length == 0) return;
        // At the last of 3 items a step of 1 is clamped from 3 to 2, which is the current index,
        // so nothing happens.
        int index = Math.Clamp(selectedIndex < 0 ? direction : selectedIndex + direction, 0, itemPositions.Length - 1);
        if (index == selectedIndex) return;
        // Leftover speed above the threshold would make Frame drop this target and choose the
        // nearest item instead.
        scrollRect!.Stop();
        SetSelectedItem(index);
        isDragging = false;
    }

    public void SetSelectedItem(int index, bool instant = false) => Select(index, instant, notify: true);
    public void SetSelectedItemSilently(int index, bool instant = false) => Select(index, instant, notify: false);

    void Select(int index, bool instant, bool notify)
    {
        // Before the measuring only the latest request is kept, and its index is checked when the
        // positions exist.
        if (itemPositions is null)
        {
            (pendingSelectedIndex, pendingNotify) = (index, notify);
            return;
        }
        if (index < 0 || index >= itemPositions.Length) return;
        // Setting both indices keeps the arrival at this item from being announced a second time.
        selectedIndex = previousSelectedIndex = index;
        targetPosition = itemPositions[index];
        if (notify) OnItemSelected?.Invoke(index);
        UpdateButtonStates();
        if (instant) ContentPosition = targetPosition;
        else isSnapping = true; // otherwise the nearest item would be selected instead
    }
}
