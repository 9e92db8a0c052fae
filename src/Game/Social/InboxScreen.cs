/*
 * Lays out the inbox and the short notes on the road from sample news. Build and BuildEmpty pass
 * their data to AddInbox, which draws veil, panel and heading and then either the empty message or
 * one row per item through AddItem. A click on yes or no travels back through AddItem's callback
 * to the caller's answer, together with the item. BuildInPlay is separate and puts a notice and
 * two toasts over the driving display.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;
using SkiaSharp;

namespace Kestrava.Game.Social;

/// <summary>Something that others did.</summary>
/// <param name="CanAnswer">with yes or no; those stand first</param>
public readonly record struct NewsItem(Icon Icon, SKColor Color, string Main, string Small, bool CanAnswer = false);

/// <summary>What friends, clans and buyers want or have done: behind the bell of the menu, and as short notes on the road.</summary>
public static class InboxScreen
{
    static readonly SKColor done = new(0xFF0E8A4E), clan = new(0xFF7A3FE0);

    /// <summary>
    /// The first three can be answered and get buttons; the others only tell what happened.
    /// </summary>
    static readonly NewsItem[] news =
    [
        new(Icons.Clan, clan, "Harbour Wolves", "Ada Lind invites you to the clan", true),
        new(Icons.Clan, clan, "<b>Слоны & Elefanten", "xX_Nightdrifter_Xx invites you to the clan", true),
        new(Icons.FriendAdd, Ink.Primary, "Νίκος Παππάς sent you a friend request", "Accept friend request?", true),
        new(Icons.Garage, done, "Tarn Coupé sold for <sprite=0>148,000", "Today, 9:12"),
        new(Icons.Cash, done, "+<sprite=0>5,000 from Jonas", "Yesterday"),
        new(Icons.Players, Ink.Steel, "Łukasz is your friend now", "Yesterday"),
    ];

    public static void Build(Area screen)
    {
        AddInbox(screen, news, "Kite Bay Drivers", (_, _) => { });
    }

    public static void BuildEmpty(Area screen)
    {
        // No news and no clan name: the panel is 260 high instead of 530, shows the empty message
        // and has no clan sign in its heading.
        AddInbox(screen, [], "", (_, _) => { });
    }

    /// <summary>Hangs below the bell, over everything else.</summary>
    /// <param name="ownClan">empty: none</param>
    public static Area AddInbox(Area screen, IReadOnlyList<NewsItem> news, string ownClan, Action<NewsItem, bool> answer)
    {
        // Adds to the screen in drawing order: the veil has to come before the panel so that it
        // lies behind it.
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        var panel = screen.Panel("News", Ground.DialogGlass, 18, 10).Hang(At.TopRight, 444, news.Count == 0 ? 260 : 530, Surfaces.Margin, 78);
        panel.Object.Add<PanelMotion>().Entrance = Entrance.Toast;
        var head = panel.Row(10);
        head.SizeDelta = new(0, 34);
        head.Text("News", Letters.Title).Area.Grow = 1;
        if (ownClan.Length > 0)
        {
            head.Icon(Icons.Clan, 16, Ink.Soft);
            head.Text(ownClan, Letters.LabelBold, Ink.Soft).IsLiteral = true;
        }
        head.IconButton(Icons.Close, 32);
        // Returns the panel early, so no empty list competes with the springs for the height.
        if (news.Count == 0)
        {
            panel.Spring();
            panel.Nothing(Icons.Bell, "All quiet. Invitations, sales and gifts arrive here.");
            panel.Spring();
            return panel;
        }
        var list = panel.List(8);
        Area.Of(list).Grow = 1;
        // True sorts after false, hence descending. The sort is stable: sale, invitation A, gift,
        // invitation B becomes A, B, sale, gift, so the caller's order survives within both
        // groups. The lambda adds the item, since a row knows only yes or no.
        foreach (var item in news.OrderByDescending(item => item.CanAnswer)) AddItem(list.Content, item, yes => answer(item, yes));
        return panel;
    }

    /// <summary>
    /// Builds a card with sign, two lines of text and, for a question, two buttons. The column of
    /// words grows, which pushes the buttons to the end of the row.
    /// </summary>
    static void AddItem(Area list, NewsItem item, Action<bool> answer)
    {
        var row = list.Panel("Item", Ground.Card, 0).Row(14);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(12, 11));
        row.Signboard(item.Icon, item.Color, 42);
        var words = row.Column(3);
        words.Grow = 1;
        var main = words.Text(PlayerText.Harmless(item.Main), Letters.BodyBold);
        main.Wraps = true;
        words.Text(PlayerText.Harmless(item.Small), Letters.Label, Ink.Soft).Wraps = true;
        // News without a question ends here, so answer is never called for it.
        if (!item.CanAnswer) return;
        var yes = row.IconButton(Icons.Check, 40, ButtonKind.Paper);
        yes.Clicked += () => answer(true);
        var no = row.IconButton(Icons.Close, 40);
        no.Clicked += () => answer(false);
    }

    /// <summary>On the road an invitation can be answered; sales and money only say so, one after the other.</summary>
    public static void BuildInPlay(Area screen)
    {
        DrivingHud.AddDriver(screen, 94);
        var left = screen.Column(12).Hang(At.TopLeft, 356, x: Surfaces.Margin, y: 28);
        NoticeHuds.AddNotice(left, new(Icons.Clan, clan, "Harbour Wolves", "Ada Lind invites you", true, true, 0.7f), _ => { });
        Dialogs.AddToast(screen, "Tarn Coupé sold for <sprite=0>148,000", Icons.Garage);
        // The second toast gets a strip of its own, 58 further along y, since both are shown at
        // the same time and would otherwise cover each other.
        var below = screen.Child("Second").Band(1, 60, y: 58);
        // Only the name goes through Harmless. The sprite tag is the game's own and has to remain
        // markup.
        Dialogs.AddToast(below, $"+<sprite=0>5,000 from {PlayerText.Harmless("Jonas")}", Icons.Cash);
    }
}
