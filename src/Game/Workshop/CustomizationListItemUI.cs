using System.Globalization;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>An item of a list, with everything that its card shows.</summary>
public sealed record ListItem(string Name, Texture? Photo = null)
{
    /// <summary>In place of a photo: for decals, plates and paint, which are drawn.</summary>
    public SKImage? Picture;

    /// <summary>Shown when there is neither photo nor picture. A cross stands for "no part".</summary>
    public Icon Sign = Icons.Close;

    public StoreTier? Tier;
    public int Price;
    public CurrencyType Currency;
    public ItemLockBadge Lock;
    public int Level;

    /// <summary>In the player's inventory, or free.</summary>
    public bool IsOwned;

    /// <summary>How many the player has in the inventory.</summary>
    public int Count;

    /// <summary>Can be paid for by watching an advert.</summary>
    public bool ForAdvert;

    /// <summary>Fits other cars only, so it gets no card.</summary>
    public bool IsHidden;

    /// <summary>If set, the card has a bin that calls this.</summary>
    public Action? Remove;
}

/// <summary>The card of an item for the car: its picture, its name, and a last line that says what a press does.</summary>
public sealed class CustomizationListItemUI : Graphic
{
    [Needed] public PressLook Ground = null!;
    [Needed] public Image Photo = null!;
    [Needed] public Text Label = null!;
    [Needed] public CardCover Cover = null!;

    const float BinSize = 26;

    Button? bin;
    ListItem item = new("");
    bool isCompact, isEquipped;
    string price = "";

    /// <summary>Equipped items show no lock, even if buying another one would be locked.</summary>
    public bool IsEquipped
    {
        get => isEquipped;
        set
        {
            if (isEquipped == value) return;
            isEquipped = value;
            ShowLock();
        }
    }

    float Below => isCompact ? 26 : 50; // units under the picture

    public void Show(ListItem shown, bool asCompact)
    {
        (item, isCompact) = (shown, asCompact);
        price = item.Price.ToString("N0", CultureInfo.InvariantCulture);
        (Photo.Texture, Photo.Picture, Photo.KeepsAspect) = (item.Photo, item.Picture, true);
        Photo.Object.SetActive(item.Photo != null || item.Picture is not null);
        float sides = isCompact ? 16 : 8;
        Photo.Area.Fill(sides, isCompact ? 12 : 8, sides, Below);
        Cover.Area.Fill(bottom: Below);
        (Label.Content, Label.Cuts) = (item.Name, true);
        Label.Area.Band(0, 18, 7, 7, 29);
        Label.Object.SetActive(!isCompact);
        ShowBin();
        ShowLock();
    }

    void ShowBin()
    {
        if (item.Remove is not null && bin == null)
        {
            bin = Area.IconButton(Icons.Delete, BinSize);
            bin.Area.Hang(At.TopRight, BinSize, BinSize, 4, 4);
            bin.Card = Ground.Control;
            bin.Clicked += () => item.Remove?.Invoke();
        }
        if (bin != null) bin.Object.SetActive(item.Remove is not null);
    }

    void ShowLock()
    {
        bool isLocked = item.Lock != ItemLockBadge.None && !isEquipped;
        Photo.Color = isLocked ? new SKColor(0xFFA4AABC).WithAlpha(150) : SKColors.White;
        Label.Color = isLocked ? Ink.Soft : Ink.Text;
        Cover.Show(item, isLocked);
    }

    protected override void Draw(Pen pen)
    {
        if (item.Photo == null && item.Picture is null) DrawWithoutPhoto(pen, (pen.Height - Below) / 2 + 4);
        float y = pen.Height - (isCompact ? 14 : 18);
        if (IsEquipped) Line(pen, y, isCompact ? "" : "Equipped", Ink.Rising, Icons.Check, Ink.Rising);
        else if (item.Lock == ItemLockBadge.CrateLocked) Line(pen, y, "Crate", Ink.Gold);
        else if (item.Lock == ItemLockBadge.SequentialLocked) return;
        else if (item.IsOwned || item.Price < 1) Line(pen, y, "Equip", Ink.Soft);
        else
        {
            var (icon, color) = item.Currency switch
            {
                CurrencyType.Gold => (Icons.Gold, Ink.Gold),
                CurrencyType.Gem => (Icons.Gem, Ink.Gem),
                _ => (Icons.Cash, Ink.Cash),
            };
            var ink = !CurrencyManager.HasEnough(item.Currency, item.Price) ? Ink.Falling : item.Lock != ItemLockBadge.None || item.ForAdvert ? Ink.Soft : Ink.Text;
            Line(pen, y, price, ink, icon, color, item.ForAdvert);
        }
    }

    /// <summary>Only neon lights have a tier but no photo; a glowing tube is drawn for them.</summary>
    void DrawWithoutPhoto(Pen pen, float middle)
    {
        if (item.Tier is null)
        {
            pen.Icon(item.Sign, pen.Width / 2, middle, 26, Ink.Light.WithAlpha(70));
            return;
        }
        var tube = SKRect.Create(pen.Width * 0.2f, middle - 2, pen.Width * 0.6f, 4);
        pen.Shadow(tube, Ink.Gem, 2, 22, 0);
        pen.Shadow(tube, Ink.Gem, 2, 8, 0);
        pen.Box(tube, Ink.Light, 2);
    }

    static void Line(Pen pen, float y, string text, SKColor ink, Icon? icon = null, SKColor iconInk = default, bool forAdvert = false)
    {
        const float IconRoom = 20, TagRoom = 30;
        float width = Pen.WidthOf(text, Letters.LabelBold), x = (pen.Width - width - (icon is null ? 0 : IconRoom) - (forAdvert ? TagRoom : 0)) / 2;
        if (icon is not null)
        {
            pen.Icon(icon, x + 7.5f, y, 15, iconInk);
            x += IconRoom;
        }
        pen.Text(text, x, y, Letters.LabelBold, ink);
        if (!forAdvert) return;
        pen.Box(SKRect.Create(x - 1, y - 0.75f, width + 2, 1.5f), ink, 0.75f);
        pen.Box(SKRect.Create(x + width + 7, y - 8.5f, 24, 17), Ink.Success, Surfaces.Tag);
        pen.Icon(Icons.Watch, x + width + 19, y, 13, Ink.Dark);
    }
}

/// <summary>Drawn over a card's picture: the item's tier, how many the player owns, and why it is locked.</summary>
public sealed class CardCover : Graphic
{
    const float Inset = 9, TagHeight = 19;

    StoreTier? tier;
    string count = "", reason = "";
    Icon? barrier;
    bool isInCrate;

    public void Show(ListItem item, bool isLocked)
    {
        (tier, count) = (item.Tier, item.Count > 0 ? $"x{item.Count}" : "");
        isInCrate = item.Lock == ItemLockBadge.CrateLocked;
        barrier = !isLocked ? null : isInCrate ? Icons.Crate : Icons.Lock;
        reason = isLocked && item.Lock == ItemLockBadge.LevelLocked ? $"LVL {item.Level}" : "";
    }

    protected override void Draw(Pen pen)
    {
        if (tier is { } letter)
        {
            var color = ColorSheet.Instance.GetTierColor(letter);
            pen.Box(SKRect.Create(Inset, Inset, TagHeight, TagHeight), color, Surfaces.Tag);
            pen.Text(letter.ToString(), Inset + TagHeight / 2, Inset + TagHeight / 2,
                Letters.Micro with { Weight = Weight.Bold, Track = 0 }, Ink.On(color), 0.5f);
        }
        if (count.Length > 0)
        {
            float width = Pen.WidthOf(count, Letters.Micro) + 11, left = pen.Width - Inset - width;
            pen.Box(SKRect.Create(left, Inset, width, TagHeight), Ink.Steel, Surfaces.Tag);
            pen.Text(count, left + width / 2, Inset + TagHeight / 2, Letters.Micro, Ink.Text, 0.5f);
        }
        if (barrier is null) return;
        float x = pen.Width / 2, y = pen.Height / 2 + 4;
        pen.Icon(barrier, x, reason.Length > 0 ? y - 9 : y, reason.Length > 0 ? 20 : 25, isInCrate ? Ink.Gold : Ink.Text, shadow: true);
        if (reason.Length > 0) pen.Text(reason, x, y + 13, Letters.LabelBold, Ink.Text, 0.5f, shadow: true);
    }
}
