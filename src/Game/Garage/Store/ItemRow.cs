using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Garage.Store;

/// <summary>A row that shows something the player owns or has won: its picture, its name, how much, and its tier.</summary>
public sealed class ItemRow : Component
{
    public const float Height = 68;
    public const string RightToBuy = "The right to buy it"; // some items can only be unlocked for buying
    const float PictureWidth = 74, PictureHeight = 44;

    [Needed] public Area Picture = null!;
    [Needed] public Text Title = null!, Kind = null!, Amount = null!;
    [Needed] public WordTag Tier = null!;

    public static ItemRow New(Area parent)
    {
        var row = parent.Panel("Item", Ground.DialogGlass, 0);
        row.SizeDelta = new(0, Height);
        row.Object.Get<Surface>()!.Radius = Surfaces.Card;
        var inside = row.Child("Content");
        inside.Grow = 1;
        inside.Object.Add<Row>(layout => (layout.Gap, layout.Padding) = (12, new(8, 0, 20, 0)));
        var picture = inside.Column(name: "Picture");
        picture.SizeDelta = new(PictureWidth, PictureHeight);
        var words = inside.Column(4, "Words");
        words.Grow = 1;
        var title = words.Text("", Letters.Lead);
        var kind = words.Text("", Letters.Label, Ink.Soft);
        title.Cuts = kind.Cuts = true;
        var amount = inside.Text("", Letters.Lead, Ink.Soft);
        var tier = inside.Tag("");
        return row.Object.Add<ItemRow>(item => (item.Picture, item.Title, item.Kind, item.Amount, item.Tier) = (picture, title, kind, amount, tier));
    }

    /// <summary>Shows a picture of the item and its kind or car, because a name such as "Swan neck" says little.</summary>
    public void Bind(StoreItem item, int count)
    {
        Bind(PictureOf(item), item.displayName, RewardTextFormatter.ItemQuantity(count), item.tier);
        string kind = item.requiresPreOwnership ? RightToBuy
            : InventoryPanelManager.CompatibleCarName(item) is { } car ? $"For {car}" : StoreItemTitleUtility.GetTitle(item);
        if (item.category == StoreCategory.Car || kind == item.displayName) return;
        Kind.Content = kind;
        Kind.Object.SetActive(true);
    }

    static Picture PictureOf(StoreItem item) => frame =>
    {
        if (item.category == StoreCategory.Car) frame.Car(item.id[(item.id.IndexOf('/') + 1)..], PictureWidth);
        else if (item.category != StoreCategory.BodyKit && ItemPhoto.Of(item) is var photo && photo != null) // thin skirts can't be made out this small
            frame.Child<Image>("Photo", image => (image.Texture, image.KeepsAspect) = (photo, true)).Area.SizeDelta = new(PictureWidth, PictureHeight);
        else Pictures.Sign(ItemIcons.Of(item), ColorSheet.Instance.GetTierColor(item.tier))(frame);
    };

    public void Bind(Picture? icon, string title, string amount, StoreTier tier)
    {
        Picture.Clear();
        icon?.Invoke(Picture);
        (Title.Content, Amount.Content) = (title, amount);
        Kind.Object.SetActive(false);
        (Tier.Content, Tier.Color) = (tier.ToString(), ColorSheet.Instance.GetTierColor(tier));
        Tier.Object.SetActive(tier != StoreTier.F); // the lowest tier is not worth mentioning
    }
}
