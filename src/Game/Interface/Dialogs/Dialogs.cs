/*
 * Builds toasts, questions and the list of winnings as trees of areas below a given screen, and
 * returns the root of each so that the caller can place it. The Build methods fill them with fixed
 * texts. Ask and ShowWon first add a focus panel and a veil to the screen, then their content on
 * top. Nothing here removes what was built: Ask only reports the clicked answer through its
 * callback.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Interface.Dialogs;

/// <summary>Something that the player has got.</summary>
public readonly record struct Won(Icon Icon, string Title, string Amount, StoreTier Tier);

/// <summary>What comes up over every other screen: a short answer, a question, and what was won.</summary>
public static class Dialogs
{
    const float AskWidth = 500, WithProduct = 400, WithoutProduct = 200, LineHeight = 68;

    static readonly Won[] won =
    [
        new(Icons.Cash, "Cash", "18,500", StoreTier.F), new(Icons.Vinyl, "Vinyl set Harbour lines", "x 4", StoreTier.D),
        new(Icons.Wheel, "Rim Kestrel 5", "19 inch", StoreTier.B), new(Icons.Paint, "Pearl paint Midnight", "New", StoreTier.S),
    ];

    public static void BuildQuestion(Area screen) => Ask(screen, "Are you sure you want to save this group?", "Save", "Cancel", _ => { });

    public static void BuildPurchase(Area screen) =>
        Ask(screen, "ARE YOU SURE YOU WANT TO BUY THIS CAR?", "BUY", "CANCEL", _ => { }, "roadster", "<sprite=0> 86,000");

    public static void BuildWon(Area screen) => ShowWon(screen, won);

    /// <summary>
    /// AddToast and AddResult hang what they build at 62. The first toast stays there, and the
    /// later Hang calls move the others to 122 and 196, so that the three do not overlap.
    /// </summary>
    public static void BuildToasts(Area screen)
    {
        AddToast(screen, "Equipped.");
        AddToast(screen, "Not enough cash.", Icons.Warning).Hang(At.Top, y: 122);
        AddResult(screen, "Room challenge", "You came first", "+ 12,000 <sprite=0>").Hang(At.Top, y: 196);
    }

    /// <summary>One line on paper that leaves by itself.</summary>
    public static Area AddToast(Area screen, string message, Icon? icon = null)
    {
        var toast = screen.Panel("Toast", Ground.Paper, 0).Hang(At.Top, y: 62);
        var row = toast.Row(12);
        row.Object.Get<Row>()!.Padding = new(20, 13);
        row.Icon(icon ?? Icons.Check, 17, Ink.Dark);
        row.Text(message, Letters.BodyBold, Ink.Dark);
        toast.Object.Add<PanelMotion>().Entrance = Entrance.Toast;
        return toast;
    }

    /// <summary>How something ended, in three lines.</summary>
    public static Area AddResult(Area screen, string what, string result, string award)
    {
        var toast = screen.Panel("Result", Ground.Paper, 16).Hang(At.Top, 360, y: 62);
        var row = toast.Row(16);
        row.Signboard(Icons.Trophy, Ink.Gold, 52);
        var words = row.Column(3);
        // The words take the free width, which pushes the award to the right end of the 360 wide
        // panel.
        words.Grow = 1;
        words.Text(what, Letters.Label, Ink.Dark.WithAlpha(180));
        words.Text(result, Letters.Lead, Ink.Dark);
        row.Text(award, Letters.Lead, Ink.Dark);
        toast.Object.Add<PanelMotion>().Entrance = Entrance.Toast;
        return toast;
    }

    /// <summary>Two answers, and what it is about when that can be seen.</summary>
    public static Area Ask(Area screen, string question, string yes, string no, Action<bool> answer, string? car = null, string price = "")
    {
        // The focus panel goes on the screen itself, not on the dialog, so the caller should pass
        // an area that belongs to this question alone.
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        // A car decides both the height, 400 instead of 200, and whether picture and price are
        // added below. A price without a car is ignored.
        var dialog = screen.Panel("Dialog", Ground.DialogGlass, 24, 18).Hang(At.Middle, AskWidth, car is null ? WithoutProduct : WithProduct);
        dialog.Object.Add<PanelMotion>().Entrance = Entrance.Dialog;
        var title = dialog.Text(question, Letters.Lead, align: 0.5f);
        (title.Wraps, title.Area.Grow) = (true, 1);
        if (car is not null)
        {
            var product = dialog.Panel("Product", Ground.Card, 10);
            product.Car(car, 340, 62).Area.SizeDelta = new(0, 152);
            dialog.Text(price, Letters.Title, align: 0.5f);
        }
        var answers = dialog.Row();
        var refuse = answers.Button(no, hint: Hint.Back);
        refuse.Area.SizeDelta = new(170, 52);
        // Both answers only call back; the dialog stays, and can be answered again, until the
        // caller hides or removes it.
        refuse.Clicked += () => answer(false);
        var agree = answers.MainButton(yes, hint: Hint.Confirm);
        (agree.Area.SizeDelta, agree.Area.Grow) = (new(0, 52), 1);
        agree.Clicked += () => answer(true);
        return dialog;
    }

    /// <summary>A row for each thing, the best one last. They slide in one after the other; a tap shows all, the next one closes.</summary>
    public static Area ShowWon(Area screen, Won[] won)
    {
        // The order of creation is the order of the layers: veil, glow, then the rows.
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        // Max throws on an empty array of tiers, so a list without winnings gets a gold glow
        // instead.
        var best = won.Length == 0 ? Ink.Gold : ColorSheet.Instance.GetTierColor(won.Max(thing => thing.Tier));
        screen.Child<TierGlow>("Glow", glow => glow.Color = best).Area.Fill();
        var panel = screen.Column(10, "Won").Hang(At.Middle, 520);
        panel.Text("Yours now", Letters.Headline, align: 0.5f).HasShadow = true;
        // Sorts by the same tier values as Max above, so the last row has the colour of the glow.
        // OrderBy is stable: things of equal tier keep the order in which they were passed. The
        // array itself is not changed.
        foreach (var thing in won.OrderBy(thing => thing.Tier)) AddWon(panel, thing);
        panel.Text("Tap to go on", Letters.Label, Ink.Soft, 0.5f);
        return panel;
    }

    /// <summary>
    /// One row of fixed height: sign, title, amount and tag. Sign and tag share the tier's colour.
    /// </summary>
    static void AddWon(Area panel, Won thing)
    {
        var color = ColorSheet.Instance.GetTierColor(thing.Tier);
        var row = panel.Panel(thing.Title, Ground.DialogGlass, 0);
        row.SizeDelta = new(0, LineHeight);
        row.Object.Get<Surface>()!.Radius = Surfaces.Card;
        var inside = row.Row(16);
        (inside.Grow, inside.Object.Get<Row>()!.Padding) = (1, new(12, 0, 20, 0));
        inside.Signboard(thing.Icon, color, 44);
        // The title takes the width that the others leave, which keeps amount and tag at the right
        // end however short it is.
        var title = inside.Text(thing.Title, Letters.Lead);
        (title.Cuts, title.Area.Grow) = (true, 1);
        inside.Text(thing.Amount, Letters.Lead, Ink.Soft);
        inside.Tag(thing.Tier.ToString(), color);
    }
}

/// <summary>Light of a tier's colour behind what was won.</summary>
public sealed class TierGlow : Graphic
{
    /// <summary>
    /// Color is set by ShowWon. WithAlpha replaces its alpha with 120 of 255, a little under half,
    /// whatever the tier's colour had.
    /// </summary>
    protected override void Draw(Pen pen) => pen.Glow(pen.Width / 2, pen.Height / 2, 560, Color.WithAlpha(120), 0.62f);
}
