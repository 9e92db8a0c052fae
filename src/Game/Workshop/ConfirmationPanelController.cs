using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Workshop;

/// <summary>
/// The confirmation strip beside the car: buy, keep, unlock or undo. All screens that change a car share it. It shows one question at a time and only runs
/// the callbacks that the caller passed in.
/// </summary>
public sealed class ConfirmationPanelController : Component
{
    public enum PanelPlacement { Left, Right }

    /// <summary>Where the strip is anchored while no list or tab bar lies below it.</summary>
    public readonly record struct RectPlacement(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 anchoredPosition);

    const float Height = 60, ButtonHeight = 44, SentenceWidth = 190;
    const int LongestLine = 26; // characters; a longer sentence wraps to two lines

    static readonly Hint yes = new("F", "Y"); // a key of its own, because reaching the button with the arrows would change the selection on the way

    static readonly RectPlacement corner = new(At.BottomRight, At.BottomRight, At.BottomRight, new(-Surfaces.Margin, WorkshopWidgets.ListGap));

    /// <summary>Most screens have their tools on the left, so by default both placements are the lower right corner.</summary>
    public RectPlacement leftPlacement = corner, rightPlacement = corner;
    public float categoriesHeight = CategoryBarLook.BarHeight, partsHeight = WorkshopWidgets.ListHeight + WorkshopWidgets.ListGap;

    Area place = null!, strip = null!, row = null!;
    Button? main;
    Control? askedOn; // the control that had the focus before the question
    Action? onApproveAction, onCancelAction, onDuplicateAction, onRewardedAction, onSequentialLockedAction, onCarShopAction;
    bool _hasItems, _categoriesVisible = true, _usePlacementPositionOnly;
    PanelPlacement _currentPlacement;
    float? _yOverride;

    public static ConfirmationPanelController Build(Area screen)
    {
        screen.Object.Add<FocusFrame>();
        var place = screen.Child("Confirmation");
        var strip = place.Panel("Strip", padding: 8).Hang(At.BottomRight, 0, Height);
        strip.Object.Add<PanelMotion>().Side = 1;
        var row = strip.Row(8);
        row.Grow = 1;
        strip.Object.SetActive(false);
        var controller = screen.Object.Add<ConfirmationPanelController>(made => (made.place, made.strip, made.row) = (place, strip, row));
        controller.UpdatePosition();
        return controller;
    }

    public bool IsShown => strip.Object.IsActiveSelf;
    bool IsChosenHere => Focus.Current is var chosen && chosen != null && chosen.Object.Parent == row.Object;

    // ---- questions

    /// <summary>Asks to confirm a change or to undo it.</summary>
    /// <param name="totalCostText">empty when there is nothing to pay</param>
    /// <param name="removes">cancelling removes the item from the car for good, and shows a bin</param>
    public void Show(Action? onApprove, Action? onCancel, string totalCostText = "", string about = "", Func<bool>? canPay = null, Action? onDuplicate = null,
        bool removes = false, string? approve = null)
    {
        Ask(about, totalCostText, canPay);
        (onApproveAction, onCancelAction, onDuplicateAction) = (onApprove, onCancel, onDuplicate);
        if (removes) row.IconButton(Icons.Delete, ButtonHeight, ButtonKind.Danger).Clicked += Cancel;
        else AddWayBack();
        if (onDuplicate is not null)
        {
            var copy = row.IconButton(Icons.Duplicate, ButtonHeight);
            copy.IsFinal = true; // buys this one first
            copy.Clicked += Duplicate;
        }
        AddMain(approve ?? (totalCostText.Length > 0 ? "Buy" : "Apply"), Approve).IsFinal = true; // even without a price: it may use up an owned decal
    }

    /// <summary>The player pays by watching an advert, so no price is shown.</summary>
    public void ShowRewarded(Action? onRewarded, Action? onCancel, string about)
    {
        Ask(about, "");
        (onRewardedAction, onCancelAction) = (onRewarded, onCancel);
        AddWayBack();
        AddWide("Watch", Icons.Watch, ButtonKind.Main, () => AnswerWith(onRewardedAction));
    }

    /// <param name="lockText">replaces the default text, e.g. by the crate that contains the item or by what must be bought first</param>
    /// <param name="onSequentialAction">shows the item that must be bought first</param>
    public void ShowLocked(ItemLockBadge lockBadge, int requiredLevel, Action? onCancel, string? lockText = null, Action? onSequentialAction = null,
        string about = "")
    {
        lockText ??= lockBadge switch
        {
            ItemLockBadge.LevelLocked => requiredLevel < 1 ? "" : $"LEVEL {requiredLevel}",
            ItemLockBadge.CrateLocked => "CRATES",
            _ => "",
        };
        bool isTooEarly = lockBadge == ItemLockBadge.CrateLocked && ItemLocks.GetPlayerLevel() < requiredLevel; // below that level no crate contains it
        if (isTooEarly) about = $"{about}  <color={ProgressPanelRefreshClock.ToRichTextColor(Ink.Gold)}>Level {requiredLevel}".TrimStart();
        Ask(about, lockText, icon: lockBadge == ItemLockBadge.CrateLocked ? Icons.Crate : Icons.Lock);
        (onCancelAction, onSequentialLockedAction) = (onCancel, onSequentialAction);
        if (onCancel is not null) AddWayBack();
        if (lockBadge == ItemLockBadge.CrateLocked) AddWide("Crates", Icons.Next, ButtonKind.Paper, GoToCrates);
        else if (onSequentialAction is not null) AddWide("Show", Icons.Next, ButtonKind.Paper, () => AnswerWith(onSequentialLockedAction));
    }

    /// <summary>The crate that contains an item which money cannot buy.</summary>
    public static string GetCrateSourceText(StoreItem? item) => item switch
    {
        null => "CRATES",
        { category: StoreCategory.BodyKit } => "FOCUSED CRATE",
        { category: StoreCategory.Upgrade } => "PRO TUNER CRATE",
        { scope: StoreScope.CarSpecific } => "FOCUSED CRATE",
        { tier: StoreTier.A or StoreTier.S } => "EXOTIC CRATE",
        _ => "JUNKYARD CRATE",
    };

    /// <summary>Pays with upgrade tokens. Shows "cost of owned", or "owned of cost" while the player has too few.</summary>
    public void ShowToken(Texture? upgradeIcon, string title, int totalOwned, int costForStep, Action? onApprove, Action? onCancel)
    {
        Ask("", "");
        (onApproveAction, onCancelAction) = (onApprove, onCancel);
        if (upgradeIcon != null)
        {
            var photo = row.Child<Image>("Picture");
            (photo.Texture, photo.KeepsAspect) = (upgradeIcon, true);
            photo.Area.SizeDelta = new(58, 40);
        }
        AddWords(title, $"{Math.Min(costForStep, totalOwned)} of {Math.Max(costForStep, totalOwned)}", () => totalOwned >= costForStep, null);
        AddWayBack();
        AddMain("Use", Approve).IsFinal = true;
    }

    public void ShowConsume(string itemName, Action? onApprove, Action? onCancel) =>
        Show(onApprove, onCancel, itemName.Length == 0 ? "Use 1 item? It will be consumed." : $"Use 1 {itemName}? It will be consumed.", approve: "Use");

    /// <summary>
    /// A car in the shop. "Level locked" without a required level means that the player cannot afford it: its price is shown and buying is disabled.
    /// </summary>
    public void ShowCar(CurrencyAmount price, Action? onBuy, ItemLockBadge lockBadge = ItemLockBadge.None, int requiredLevel = 0, StoreItem? store = null)
    {
        bool isTooDear = lockBadge == ItemLockBadge.LevelLocked && requiredLevel < 1;
        if (lockBadge != ItemLockBadge.None && !isTooDear)
        {
            ShowLocked(lockBadge, requiredLevel, null, lockBadge == ItemLockBadge.CrateLocked ? GetCrateSourceText(store) : null);
            return;
        }
        Ask(isTooDear ? "You cannot afford it" : "", price.ToFormattedString(), () => price.CanAfford(), icon: isTooDear ? Icons.Lock : null);
        onCarShopAction = isTooDear ? null : onBuy;
        var buy = AddMain("BUY", () => onCarShopAction?.Invoke());
        (buy.IsFinal, buy.IsInteractable) = (true, !isTooDear);
    }

    public void Hide()
    {
        if (IsChosenHere && askedOn != null && askedOn.IsActiveAndEnabled) Focus.Set(askedOn); // otherwise the focus would move to the first card
        _yOverride = null;
        Forget();
        strip.Object.SetActive(false);
    }

    // ---- answers

    void Approve() => AnswerWith(onApproveAction);
    void Cancel() => AnswerWith(onCancelAction);

    /// <summary>If the callback asks the next question, the strip stays open.</summary>
    void AnswerWith(Action? answer)
    {
        int asked = questions;
        answer?.Invoke();
        if (this == null) return;
        if (asked == questions) Hide();
        else if (main != null) main.Renew(); // the player cannot have read the next price yet
    }

    protected override void Frame()
    {
        place.Object.SetActive(StoreManager.Active == null); // the store covers the screen that asked
        if (!IsShown || !Devices.WasPressed(Key.F) && !Devices.WasPressed(PadButton.North) || !Focus.Reaches(strip.Object)) return;
        Focus.UseUpKey();
        if (Focus.IsShown && Focus.Current is Button other && other != askedOn && IsAnotherCard(other)) other.Press(); // selects it first, to show its price
        else if (main != null && main.WasSeenBy(Key.F, PadButton.North)) main.Press(); // level-locked items have no main button
    }

    /// <summary>
    /// Whether the focus has moved to another card than the one in question. Buttons with a <see cref="ButtonLook"/> are tools, which may delete something,
    /// not cards.
    /// </summary>
    static bool IsAnotherCard(Button button)
    {
        if (button.Get<ButtonLook>() != null) return false;
        var cards = new List<Control>();
        button.Object.Parent!.FindInChildren(cards);
        return !button.IsChosen && cards.Exists(static card => card.IsChosen);
    }

    void Duplicate() => onDuplicateAction?.Invoke();

    void GoToCrates() => AnswerWith(StoreRouting.OpenCrates);

    int questions; // number of questions asked so far

    void Forget() =>
        onApproveAction = onCancelAction = onDuplicateAction = onRewardedAction = onSequentialLockedAction = onCarShopAction = null;

    // ---- place

    /// <summary>Whether an item list is shown below the strip.</summary>
    public void SetHasItems(bool hasItems)
    {
        _hasItems = hasItems;
        UpdatePosition();
    }

    public void SetCategoriesVisible(bool visible)
    {
        _categoriesVisible = visible;
        UpdatePosition();
    }

    /// <summary>Overrides the computed height above the lower edge until the strip is hidden; −1 removes the override.</summary>
    public void SetPositionY(float y)
    {
        _yOverride = y == -1 ? null : y;
        UpdatePosition();
    }

    public void SetPlacementMode(PanelPlacement targetPlacement, bool usePlacementPositionOnly) =>
        (_currentPlacement, _usePlacementPositionOnly) = (targetPlacement, usePlacementPositionOnly);

    public RectPlacement GetPlacement(PanelPlacement targetPlacement) => targetPlacement == PanelPlacement.Right ? rightPlacement : leftPlacement;

    public void UpdatePosition()
    {
        var (anchorMin, anchorMax, pivot, at) = GetPlacement(_currentPlacement);
        if (!_usePlacementPositionOnly) at.Y += (_categoriesVisible ? categoriesHeight : 0) + (_hasItems ? partsHeight : 0);
        (place.AnchorMin, place.AnchorMax, place.Pivot) = (anchorMin, anchorMax, pivot);
        place.AnchoredPosition = at with { Y = _yOverride ?? at.Y };
    }

    // ---- building the strip

    void Ask(string about, string line, Func<bool>? canPay = null, Icon? icon = null)
    {
        questions++;
        if (!IsChosenHere) askedOn = Focus.Current;
        Forget();
        row.Clear();
        if (about.Length + line.Length > 0) AddWords(about, line, canPay, icon);
        strip.Object.SetActive(true);
        UpdatePosition();
    }

    void AddWords(string about, string line, Func<bool>? canPay, Icon? icon)
    {
        var words = row.Column(3, "Words");
        words.Object.Get<Column>()!.Padding = new(10, 0, 14, 0);
        if (about.Length > 0) words.Text(about, Letters.LabelBold, line.Length > 0 ? Ink.Soft : null);
        if (line.Length == 0) return;
        var below = words.Row(8);
        if (icon is not null) below.Icon(icon, 17, icon == Icons.Crate ? Ink.Gold : Ink.Text);
        bool isSentence = line.Length > LongestLine && about.Length == 0;
        var text = below.Price(line, canPay, isSentence ? Letters.LabelBold : about.Length > 0 ? Letters.BodyBold with { Size = 16 } : Letters.Lead);
        if (isSentence) (text.Wraps, text.Area.SizeDelta) = (true, new(SentenceWidth, 0));
    }

    void AddWayBack() => row.IconButton(Icons.Undo, ButtonHeight).Clicked += Cancel;
    Button AddMain(string label, Action pressed) => AddWide(label, null, ButtonKind.Main, pressed);

    Button AddWide(string label, Icon? icon, ButtonKind kind, Action pressed)
    {
        var button = main = row.Button(label, icon, kind, yes);
        button.Get<ButtonLook>()!.IconBehind = icon == Icons.Next;
        button.Area.SizeDelta = new(MathF.Max(120, button.Get<ButtonLook>()!.NaturalWidth), ButtonHeight);
        button.Clicked += pressed;
        return button;
    }
}
