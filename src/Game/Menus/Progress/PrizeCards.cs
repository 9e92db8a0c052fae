/*
 * Describes a reward as a Prize and draws it as a card with a heading, a picture and an amount.
 * Prize.Of reduces a ProgressionReward to one kind, a pile size and a text. PrizeCard lays a
 * column over a PrizeGround, adds the heading and asks Picture for the drawing that suits the
 * kind. The caller passes in the PrizeState, which decides on tag, lock, dimming and glow; nothing
 * here works it out from the reward.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using SkiaSharp;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// Picture and ColorOf both handle Car as their last, catch-all case. A new kind would be drawn as
/// a car until both switches name it, and Picture would then read an Item that may be null.
/// </summary>
public enum PrizeKind { Cash, Gold, Gems, Part, Car }

/// <summary>
/// Next adds a tag and a bright edge, Won glows just as strongly without them, Locked adds a
/// padlock, and Claimed replaces the amount with a check mark.
/// </summary>
public enum PrizeState { Locked, Next, Claimed, Won }

/// <summary>A reward as it is shown: its kind, the size of the pile (0 to 3), and the text below it.</summary>
public readonly record struct Prize(PrizeKind Kind, int Size, string Amount, StoreItem? Item = null)
{
    // from these amounts on, a larger pile is shown
    static readonly int[] cashSizes = [4000, 12000, 30000], goldSizes = [8, 20, 50], gemSizes = [3, 8, 20];

    /// <summary>
    /// Shows one kind even if the reward holds several: the store item first, then gems, gold and
    /// cash. With 5 gems and 1000 cash it becomes Gems of size 1, and a reward with none of these
    /// becomes Cash of size 0.
    /// </summary>
    public static Prize Of(ProgressionReward reward)
    {
        string text = reward.ToInlineText();
        // A store reward whose item is null does not match, and is judged by its currencies
        // instead.
        if (reward is { rewardType: ProgressionRewardType.StoreItem, storeItem: { } item })
            return new(item.category == StoreCategory.Car ? PrizeKind.Car : PrizeKind.Part, 0, text, item);
        return reward.Gem > 0 ? new(PrizeKind.Gems, SizeOf(reward.Gem, gemSizes), text)
            : reward.Gold > 0 ? new(PrizeKind.Gold, SizeOf(reward.Gold, goldSizes), text)
            : new(PrizeKind.Cash, SizeOf(reward.Cash, cashSizes), text);

        // Counts the steps reached, so 12000 cash passes 4000 and 12000 and gives 2. Three steps
        // keep the result between 0 and 3.
        static int SizeOf(int amount, int[] steps) => steps.Count(step => amount >= step);
    }
}

public static class PrizeCards
{
    public static SKColor ColorOf(PrizeKind kind) => kind switch
    {
        PrizeKind.Cash => Ink.Cash, PrizeKind.Gold => Ink.Gold, PrizeKind.Gems => Ink.Gem,
        PrizeKind.Part => new(0xFF9A5BFF), _ => Ink.EmberLight,
    };

    /// <summary>A card that is recognisable from a distance. It glows most while its prize is the next one.</summary>
    public static Area PrizeCard(this Area parent, Prize prize, string head, PrizeState state, float grow = 0)
    {
        var card = parent.Child(head);
        card.Grow = grow;
        card.Object.Add<PrizeGround>(ground => (ground.State, ground.Color) = (state, ColorOf(prize.Kind)));
        card.Object.Add<Column>(column => (column.Padding, column.Gap) = (new(12, 12), 4));
        // An empty heading leaves out the whole title row, and with it the tag and the padlock.
        if (head.Length > 0) AddHead(card, head, state);
        var picture = card.Picture(prize);
        picture.Color = SKColors.White.WithAlpha(state == PrizeState.Claimed ? (byte)90 : (byte)255);
        (picture.Area.SizeDelta, picture.Area.Grow) = (default, 1);
        if (state == PrizeState.Claimed)
        {
            var claimed = card.Row(6, 0.5f);
            claimed.Icon(Icons.Check, 14, Ink.Rising);
            claimed.Text("CLAIMED", Letters.Label, Ink.Rising);
        }
        else card.Text(prize.Amount, Letters.Lead, align: 0.5f).SmallestSize = 12;
        return card;
    }

    static void AddHead(Area card, string head, PrizeState state)
    {
        var title = card.Row(6);
        title.SizeDelta = new(0, 20);
        var name = title.Text(head, Letters.BodyBold, state == PrizeState.Claimed ? Ink.Soft : null);
        (name.Area.Grow, name.SmallestSize) = (1, 11);
        if (state == PrizeState.Next) title.Tag("UP NEXT", Ink.Light);
        if (state == PrizeState.Locked) title.Icon(Icons.Lock, 14, Ink.Faint);
    }

    /// <summary>
    /// The photo gets a box of 5 to 3, so 100 wide is 60 high. PrizeCard then clears that size and
    /// lets the picture grow into the free room.
    /// </summary>
    static Graphic Photo(this Area parent, StoreItem? item, float width)
    {
        var taken = ItemPhoto.Of(item);
        if (taken == null) return parent.Icon(ItemIcons.Of(item), width * 0.6f); // upgrades have no photo
        var image = parent.Child<Image>("Photo", photo => (photo.Texture, photo.KeepsAspect) = (taken, true));
        image.Area.SizeDelta = new(width, width * 0.6f);
        return image;
    }

    /// <summary>
    /// A car's id must begin with "Car/", because its first four characters are cut off without a
    /// check: "Car/abc" becomes "abc".
    /// </summary>
    public static Graphic Picture(this Area parent, Prize prize, float width = 100) => prize.Kind switch
    {
        PrizeKind.Cash => parent.Thing($"cash {prize.Size}", () => Treasure.Cash(prize.Size), width, 32, 24),
        PrizeKind.Gold => parent.Thing($"gold {prize.Size}", () => Treasure.Gold(prize.Size), width, 32, 24),
        PrizeKind.Gems => parent.Thing($"gems {prize.Size}", () => Treasure.Gems(prize.Size), width, 20, 18),
        PrizeKind.Part => parent.Photo(prize.Item, width),
        _ => parent.Car(prize.Item!.id["Car/".Length..], width, 52),
    };
}

/// <summary>A glass background that glows in the colour of its prize.</summary>
public sealed class PrizeGround : Graphic
{
    public PrizeState State;

    public PrizeGround() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        bool isNext = State == PrizeState.Next;
        pen.Glass(pen.Bounds, Surfaces.Card, isNext ? 0.7f : 0.62f, isNext ? Ink.Steel : null);
        // The glow reaches 0.62 of the width from the middle, past the sides of the card, so it is
        // cut to the card's shape. Restoring lifts the cut before the edge is drawn.
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Card);
        // Claimed takes the last case, which makes it fainter than a locked card.
        float strength = State switch { PrizeState.Next or PrizeState.Won => 0.5f, PrizeState.Locked => 0.2f, _ => 0.08f };
        pen.Glow(pen.Width / 2, pen.Height * 0.56f, pen.Width * 0.62f, Color.WithAlpha(Surfaces.Part(strength)), 0.62f);
        pen.Canvas.Restore();
        if (isNext) pen.Edge(pen.Bounds, Surfaces.Card, 2); // a light ring would look like the focus
    }
}
