using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Garage.Store;

/// <summary>A line that shows something one owns or has won: its picture, its name, how much, and its tier.</summary>
public sealed class ItemRow : Component
{
    public const float Height = 68;
    const float PictureSize = 44;

    [Needed] public Area Picture = null!;
    [Needed] public Text Title = null!, Amount = null!;
    [Needed] public WordTag Tier = null!;

    public static ItemRow New(Area parent)
    {
        var row = parent.Panel("Item", Ground.DialogGlass, 0);
        row.SizeDelta = new(0, Height);
        row.Object.Get<Surface>()!.Radius = Surfaces.Card;
        var inside = row.Child("Content");
        inside.Grow = 1;
        inside.Object.Add<Row>(layout => (layout.Gap, layout.Padding) = (16, new(12, 0, 20, 0)));
        var picture = inside.Column(name: "Picture");
        picture.SizeDelta = new(PictureSize, PictureSize);
        var title = inside.Text("", Letters.Lead);
        (title.Cuts, title.Area.Grow) = (true, 1);
        var amount = inside.Text("", Letters.Lead, Ink.Soft);
        var tier = inside.Tag("");
        return row.Object.Add<ItemRow>(item => (item.Picture, item.Title, item.Amount, item.Tier) = (picture, title, amount, tier));
    }

    public void Bind(StoreItem item, int count) =>
        Bind(Pictures.Sign(Icons.Star, ColorSheet.Instance.GetTierColor(item.tier)), item.displayName, $"x {count}", item.tier);

    public void Bind(Picture? icon, string title, string amount, StoreTier tier)
    {
        Picture.Clear();
        icon?.Invoke(Picture);
        (Title.Content, Amount.Content) = (title, amount);
        (Tier.Content, Tier.Color) = (tier.ToString(), ColorSheet.Instance.GetTierColor(tier));
        Tier.Object.SetActive(tier != StoreTier.F); // nobody needs to hear that he won the least
    }
}
