using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Workshop;

/// <summary>
/// The strip above a list that asks for the answer: buy, keep, unlock, or back to how it was. It shows one question at a time and only reports what is pressed.
/// </summary>
public sealed class ConfirmationStrip : Component
{
    /// <summary>Where it stands over a list with names and the bar of categories.</summary>
    public const float AboveList = CategoryBarLook.BarHeight + WorkshopWidgets.ListHeight + 2 * WorkshopWidgets.ListGap;

    const float Height = 60, ButtonHeight = 44, SentenceWidth = 190;
    const int LongestLine = 26; // letters; a longer sentence takes two lines

    Area row = null!;

    public event Action? Approved, Cancelled, Duplicated, Rewarded, CheckedOut, WentToEarlier, CarBought;

    /// <param name="y">above the lower edge of the screen</param>
    public static ConfirmationStrip New(Area screen, float y = AboveList)
    {
        var strip = screen.Panel("Confirmation", padding: 8).Hang(At.BottomRight, 0, Height, x: Surfaces.Margin, y: y);
        strip.Object.Add<PanelMotion>().Side = 1;
        return strip.Object.Add<ConfirmationStrip>(confirmation => confirmation.row = strip.Row(8));
    }

    /// <summary>Yes or back. Without words it only holds the buttons.</summary>
    /// <param name="cost">empty when there is nothing to pay</param>
    /// <param name="removes">the way back takes the thing off the car for good</param>
    public void Show(string cost, string about = "", bool canPay = true, bool canDuplicate = false, bool removes = false, string? approve = null)
    {
        Begin(about, cost, canPay);
        if (removes) row.IconButton(Icons.Delete, ButtonHeight, ButtonKind.Danger).Clicked += () => Cancelled?.Invoke();
        else Quiet(Icons.Undo, () => Cancelled?.Invoke());
        if (canDuplicate) Quiet(Icons.Duplicate, () => Duplicated?.Invoke());
        Main(approve ?? (cost.Length > 0 ? "Buy" : "Apply"), null, () => Approved?.Invoke());
    }

    /// <summary>An advert pays.</summary>
    public void ShowRewarded(string about, string price)
    {
        Begin(about, price);
        Quiet(Icons.Undo, () => Cancelled?.Invoke());
        Main("Watch", Icons.Watch, () => Rewarded?.Invoke());
    }

    public void ShowLevelLocked(string text, string about = "")
    {
        Begin(about, text, icon: Icons.Lock);
        Quiet(Icons.Undo, () => Cancelled?.Invoke());
    }

    /// <summary>Leads to the crates of the store.</summary>
    public void ShowCrateLocked(string crate, string about = "")
    {
        Begin(about, crate, icon: Icons.Crate);
        Quiet(Icons.Undo, () => Cancelled?.Invoke());
        Wide("Crates", Icons.Next, ButtonKind.Paper, () => CheckedOut?.Invoke());
    }

    /// <summary>Something earlier must be bought first.</summary>
    public void ShowSequentialLocked(string earlier, string about = "")
    {
        Begin(about, earlier, icon: Icons.Lock);
        Quiet(Icons.Undo, () => Cancelled?.Invoke());
        Wide("Show", Icons.Next, ButtonKind.Paper, () => WentToEarlier?.Invoke());
    }

    /// <summary>Tokens pay: how many there are, and how many it takes.</summary>
    public void ShowToken(Texture? picture, string title, string owned, string cost, bool canPay = true)
    {
        row.Clear();
        if (picture != null)
        {
            var photo = row.Child<Image>("Picture");
            (photo.Texture, photo.KeepsAspect) = (picture, true);
            photo.Area.SizeDelta = new(58, 40);
        }
        Words(title, $"{cost}  <color=#F5F7FA80>of {owned}", canPay, null);
        Quiet(Icons.Undo, () => Cancelled?.Invoke());
        Main("Use", null, () => Approved?.Invoke());
    }

    /// <summary>A car of the shop. Locked without a level, it shows its price and cannot be bought.</summary>
    public void ShowCar(string price, bool canBuy = true, string about = "")
    {
        Begin(about, price, icon: canBuy ? null : Icons.Lock);
        Main("BUY", null, () => CarBought?.Invoke(), canBuy);
    }

    public void Hide() => Object.SetActive(false);

    // ---- how

    void Begin(string about, string line, bool canPay = true, Icon? icon = null)
    {
        row.Clear();
        if (about.Length + line.Length > 0) Words(about, line, canPay, icon);
    }

    void Words(string about, string line, bool canPay, Icon? icon)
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

    void Quiet(Icon icon, Action pressed) => row.IconButton(icon, ButtonHeight).Clicked += pressed;

    void Main(string label, Icon? icon, Action pressed, bool isOn = true) => Wide(label, icon, ButtonKind.Main, pressed).IsInteractable = isOn;

    Button Wide(string label, Icon? icon, ButtonKind kind, Action pressed)
    {
        var button = row.Button(label, icon, kind);
        button.Get<ButtonLook>()!.IconBehind = icon == Icons.Next;
        button.Area.SizeDelta = new(MathF.Max(120, button.Get<ButtonLook>()!.NaturalWidth), ButtonHeight);
        button.Clicked += pressed;
        return button;
    }
}
