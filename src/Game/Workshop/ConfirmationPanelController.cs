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
/// The strip beside the car that asks for the answer: buy, keep, unlock, or back to how it was. All screens that change a car share it. It shows one
/// question at a time, and only calls back what its asker gave it.
/// </summary>
public sealed class ConfirmationPanelController : Component
{
    public enum PanelPlacement { Left, Right }

    /// <summary>Where the strip hangs, with nothing below it.</summary>
    public readonly record struct RectPlacement(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 anchoredPosition);

    const float Height = 60, ButtonHeight = 44, SentenceWidth = 190;
    const int LongestLine = 26; // letters; a longer sentence takes two lines
    const double PressedTwice = 0.4; // seconds in which a key may still be meant for the last question

    static readonly Hint yes = new("F", "Y"); // arrows would leave the list, and change what stands on their way

    static readonly RectPlacement corner = new(At.BottomRight, At.BottomRight, At.BottomRight, new(-Surfaces.Margin, WorkshopWidgets.ListGap));

    /// <summary>The left edge belongs to the tools of most screens, so both sides begin as the right one.</summary>
    public RectPlacement leftPlacement = corner, rightPlacement = corner;
    public float categoriesHeight = CategoryBarLook.BarHeight, partsHeight = WorkshopWidgets.ListHeight + WorkshopWidgets.ListGap;

    Area place = null!, strip = null!, row = null!;
    Button? main;
    double askedAt;
    Control? askedOn; // where keys and pad stood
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

    /// <summary>Yes or back.</summary>
    /// <param name="totalCostText">empty when there is nothing to pay</param>
    /// <param name="removes">the way back takes the thing off the car for good</param>
    public void Show(Action? onApprove, Action? onCancel, string totalCostText = "", string about = "", Func<bool>? canPay = null, Action? onDuplicate = null,
        bool removes = false, string? approve = null)
    {
        Ask(about, totalCostText, canPay);
        (onApproveAction, onCancelAction, onDuplicateAction) = (onApprove, onCancel, onDuplicate);
        if (removes) row.IconButton(Icons.Delete, ButtonHeight, ButtonKind.Danger).Clicked += Cancel;
        else AddWayBack();
        if (onDuplicate is not null) row.IconButton(Icons.Duplicate, ButtonHeight).Clicked += Duplicate;
        AddMain(approve ?? (totalCostText.Length > 0 ? "Buy" : "Apply"), Approve);
    }

    /// <summary>An advert pays, so no price is named.</summary>
    public void ShowRewarded(Action? onRewarded, Action? onCancel, string about)
    {
        Ask(about, "");
        (onRewardedAction, onCancelAction) = (onRewarded, onCancel);
        AddWayBack();
        AddWide("Watch", Icons.Watch, ButtonKind.Main, () => AnswerWith(onRewardedAction));
    }

    /// <param name="lockText">in place of the usual words: a crate, or what must be bought first</param>
    /// <param name="onSequentialAction">leads to what must be bought first</param>
    public void ShowLocked(ItemLockBadge lockBadge, int requiredLevel, Action? onCancel, string? lockText = null, Action? onSequentialAction = null,
        string about = "")
    {
        lockText ??= lockBadge switch
        {
            ItemLockBadge.LevelLocked => requiredLevel < 1 ? "" : $"LEVEL {requiredLevel}",
            ItemLockBadge.CrateLocked => "CRATES",
            _ => "",
        };
        bool isTooEarly = lockBadge == ItemLockBadge.CrateLocked && ItemLocks.GetPlayerLevel() < requiredLevel; // until then no crate holds it
        if (isTooEarly) about = $"{about}  <color={ProgressPanelRefreshClock.ToRichTextColor(Ink.Gold)}>Level {requiredLevel}".TrimStart();
        Ask(about, lockText, icon: lockBadge == ItemLockBadge.CrateLocked ? Icons.Crate : Icons.Lock);
        (onCancelAction, onSequentialLockedAction) = (onCancel, onSequentialAction);
        if (onCancel is not null) AddWayBack();
        if (lockBadge == ItemLockBadge.CrateLocked) AddWide("Crates", Icons.Next, ButtonKind.Paper, GoToCrates);
        else if (onSequentialAction is not null) AddWide("Show", Icons.Next, ButtonKind.Paper, () => AnswerWith(onSequentialLockedAction));
    }

    /// <summary>Where a thing comes from that no money buys.</summary>
    public static string GetCrateSourceText(StoreItem? item) => item switch
    {
        null => "CRATES",
        { category: StoreCategory.BodyKit } => "FOCUSED CRATE",
        { category: StoreCategory.Upgrade } => "PRO TUNER CRATE",
        { scope: StoreScope.CarSpecific } => "FOCUSED CRATE",
        { tier: StoreTier.A or StoreTier.S } => "EXOTIC CRATE",
        _ => "JUNKYARD CRATE",
    };

    /// <summary>Tokens pay: so many of those in the backpack, or how many there are of those it takes.</summary>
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
        AddMain("Use", Approve);
    }

    public void ShowConsume(string itemName, Action? onApprove, Action? onCancel) =>
        Show(onApprove, onCancel, itemName.Length == 0 ? "Use 1 item? It will be consumed." : $"Use 1 {itemName}? It will be consumed.", approve: "Use");

    /// <summary>A car of the shop. Locked without a level, it shows its price and why it cannot be bought.</summary>
    public void ShowCar(CurrencyAmount price, Action? onBuy, ItemLockBadge lockBadge = ItemLockBadge.None, int requiredLevel = 0, StoreItem? store = null)
    {
        bool isTooDear = lockBadge == ItemLockBadge.LevelLocked && requiredLevel < 1;
        if (lockBadge != ItemLockBadge.None && !isTooDear)
        {
            ShowLocked(lockBadge, requiredLevel, null, lockBadge == ItemLockBadge.CrateLocked ? GetCrateSourceText(store) : null);
            return;
        }
        Ask(isTooDear ? "You have too little for it" : "", price.ToFormattedString(), () => price.CanAfford(), icon: isTooDear ? Icons.Lock : null);
        onCarShopAction = isTooDear ? null : onBuy;
        AddMain("BUY", () => onCarShopAction?.Invoke()).IsInteractable = !isTooDear;
    }

    public void Hide()
    {
        if (IsChosenHere && askedOn != null && askedOn.IsActiveAndEnabled) Focus.Set(askedOn); // or the next press would take the first card of the list
        _yOverride = null;
        Forget();
        strip.Object.SetActive(false);
    }

    // ---- answers

    void Approve() => AnswerWith(onApproveAction);
    void Cancel() => AnswerWith(onCancelAction);

    /// <summary>The question has come up together with its page, or after an answer: whoever pressed twice has not seen it.</summary>
    public void ShieldUnread() => strip.Object.Shield(DoubleClick.Unread);

    /// <summary>An answer that leads to another question keeps the strip open, and a second click doesn't buy the next thing too.</summary>
    void AnswerWith(Action? answer)
    {
        int asked = questions;
        answer?.Invoke();
        if (this == null) return;
        if (asked == questions) Hide();
        else ShieldUnread();
    }

    protected override void Frame()
    {
        place.Object.SetActive(StoreManager.Active == null); // it covers the screen that has asked
        if (!IsShown || Clock.UnscaledTime < askedAt + PressedTwice || !Devices.WasPressed(Key.F) && !Devices.WasPressed(PadButton.North)
            || !Focus.Reaches(strip.Object) || !Focus.IsOpenToTouches(strip.Object)) return;
        Focus.UseUpKey();
        if (Focus.IsShown && Focus.Current is Button other && other != askedOn && IsAnotherCard(other)) other.Press(); // and sees first what it costs
        else if (main != null) main.Press(); // a level that isn't reached has no answer
    }

    /// <summary>Keys or pad have gone on from the card in question. What has a <see cref="ButtonLook"/> is a tool: it may delete something.</summary>
    static bool IsAnotherCard(Button button)
    {
        if (button.Get<ButtonLook>() != null) return false;
        var cards = new List<Control>();
        button.Object.Parent!.FindInChildren(cards);
        return !button.IsChosen && cards.Exists(static card => card.IsChosen);
    }

    void Duplicate()
    {
        onDuplicateAction?.Invoke();
        if (this != null) strip.Object.Shield();
    }

    void GoToCrates() => AnswerWith(StoreRouting.OpenCrates);

    int questions; // asked so far

    void Forget() =>
        onApproveAction = onCancelAction = onDuplicateAction = onRewardedAction = onSequentialLockedAction = onCarShopAction = null;

    // ---- place

    /// <summary>A list lies below.</summary>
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

    /// <summary>A height above the lower edge that replaces the reckoned one until the strip is hidden; −1 gives it back.</summary>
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

    // ---- what it is made of

    void Ask(string about, string line, Func<bool>? canPay = null, Icon? icon = null)
    {
        questions++;
        askedAt = Clock.UnscaledTime;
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
