/*
 * Checks scroll views, the snapping of a list to an item, the glide to a chosen element and a long
 * list that creates its cards as needed. The constructor builds a fresh horizontal list, then a
 * test changes a selection, a velocity or a size, lets frames pass with Step and compares places
 * on the screen. The frames between change and check matter because layout and gliding advance
 * with the game loop. SnapScroll moves the same view as the other helpers, so tests of plain
 * scrolling and gliding switch it off first.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Spare;

namespace Kestrava.Game.Tests.Interface;

public class ScrollingTests
{
    /// <summary>
    /// Keeps the reported indices in order, so a test can check how often the event was raised as
    /// well as for which item.
    /// </summary>
    readonly List<int> selected = [];
    readonly ScrollView view;
    readonly SnapScroll snap;

    /// <summary>Ten items of 100 units in a window of 375.</summary>
    public ScrollingTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        var window = Canvas.New("screen").Area.Child("window").Hang(At.TopLeft, 375, 100);
        var content = window.Row(0).Hang(At.Left, 0, 100);
        for (int i = 0; i < 10; i++) content.Child($"item {i}").SizeDelta = new(100, 100);
        view = window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
        snap = window.Object.Add<SnapScroll>(snap => (snap.scrollRect, snap.content) = (view, content));
        snap.OnItemSelected += selected.Add;
    }

    static void Step(int frames)
    {
        for (int i = 0; i < frames; i++) GameLoop.Step(1 / 60f);
    }

    /// <summary>
    /// The window hangs in the top left corner of the screen, so 0 is its left edge, 375 its right
    /// edge and 187.5 its middle.
    /// </summary>
    float MiddleOf(int item) => Area.Of(view.Content.Object.Children[item]).ScreenPoint(At.Middle).X;

    [Fact]
    public void A_selection_before_the_first_layout_is_applied_after_it()
    {
        snap.SetSelectedItem(4);
        Step(5);
        // One event only: item 0 is not reported first, as it is when nothing was selected before
        // the first layout.
        Assert.Equal([4], selected);
        Assert.Equal(187.5f, MiddleOf(4), 0.1f);
        // Half of the window is 187.5, here in whole units. This space at both ends lets even the
        // first and the last item reach the middle.
        Assert.Equal((188, 188), (view.Content.Object.Get<Row>()!.Padding.Left, view.Content.Object.Get<Row>()!.Padding.Right));
    }

    /// <summary>A press is handled before the next layout, when the item's place is not final yet.</summary>
    [Fact]
    public void A_pressed_item_scrolls_to_the_middle_and_no_further()
    {
        Step(5);
        snap.IsEnabled = false;
        view.Show(Area.Of(view.Content.Object.Children[5]), isCentred: true);
        Step(60);
        Assert.Equal(187.5f, MiddleOf(5), 0.5f);
    }

    [Fact]
    public void A_flicked_list_settles_on_the_nearest_item_and_ends_at_the_last_one()
    {
        Step(5);
        view.Velocity = new(-900, 0);
        Step(200);
        int settled = snap.SelectedIndex;
        Assert.InRange(settled, 2, 8);
        // The 0 was reported after the first layout. Items that pass the middle during the flick
        // must not be reported.
        Assert.Equal([0, settled], selected);
        Assert.Equal(187.5f, MiddleOf(settled), 0.1f);
        // The settled item is at least 2, so twelve steps would lead to 14 or beyond; the index
        // must stop at 9.
        for (int i = 0; i < 12; i++) snap.SelectNext();
        Step(200);
        Assert.Equal((9, 9), (snap.SelectedIndex, selected[^1]));
        Assert.Equal(187.5f, MiddleOf(9), 0.1f);
    }

    [Fact]
    public void A_vertical_list_centres_the_selected_item_too()
    {
        var window = Canvas.New("list").Area.Child("window").Hang(At.TopLeft, 300, 250);
        var content = window.Column(0).Hang(At.Top, 300, 0);
        for (int i = 0; i < 8; i++) content.Child($"item {i}").SizeDelta = new(300, 60);
        var list = window.Object.Add<ScrollView>(view => view.Content = content);
        var steps = window.Object.Add<SnapScroll>(snap =>
            (snap.scrollRect, snap.content, snap.scrollDirection) = (list, content, SnapScroll.ScrollDirection.Vertical));
        Step(5);
        // The order covers both ends and both directions. The expected 125 is half of the window's
        // height of 250.
        foreach (int item in (int[])[0, 3, 7, 2])
        {
            steps.SetSelectedItem(item);
            Step(200);
            Assert.Equal(125, Area.Of(content.Object.Children[item]).ScreenPoint(At.Middle).Y, 0.6f);
        }
    }

    [Fact]
    public void A_chosen_element_glides_into_the_middle()
    {
        snap.IsEnabled = false;
        Step(2);
        var target = Area.Of(view.Content.Object.Children[5]);
        ScrollRectSmoothCenterer.Center(view, target);
        Step(3);
        // Item 5 starts with its middle at 5 * 100 + 50 = 550, so after three frames the glide
        // must have begun but not arrived.
        Assert.InRange(MiddleOf(5), 190, 540);
        Step(120);
        Assert.Equal(187.5f, MiddleOf(5), 0.5f);
        ScrollRectSmoothCenterer.Center(view, Area.Of(view.Content.Object.Children[0]), instant: true);
        // The first item cannot reach the middle without space before it, so the view stops at its
        // left end, position 0.
        Assert.Equal(0, view.NormalizedPosition.X, 1e-3f);
    }

    [Fact]
    public void An_item_selected_while_the_list_still_scrolls_ends_up_visible()
    {
        snap.IsEnabled = false;
        Step(2);
        ScrollRectSmoothCenterer.Center(view, Area.Of(view.Content.Object.Children[5]), instant: true);
        ScrollRectSmoothCenterer.Center(view, Area.Of(view.Content.Object.Children[0]));
        Step(3);
        // The glide towards item 0 is still under way here. If it went on after this call, it
        // would carry item 5 out of the window again.
        view.Show(Area.Of(view.Content.Object.Children[5]));
        Step(120);
        Assert.InRange(MiddleOf(5), 0, 375);
    }

    [Fact]
    public void The_chosen_item_stays_visible_when_the_view_widens_and_narrows_again()
    {
        snap.IsEnabled = false;
        Step(2);
        ScrollRectSmoothCenterer.Center(view, Area.Of(view.Content.Object.Children[5]), instant: true);
        // At 1200 all ten items, 1000 units together, fit and nothing can scroll, so the place of
        // the item has to survive that state.
        foreach (float width in (float[])[1200, 375])
        {
            view.Window.SetSize(width, 100);
            Step(30);
        }
        Assert.Equal(187.5f, MiddleOf(5), 0.5f);
    }

    [Fact]
    public void A_long_list_creates_only_the_cards_near_the_window_at_their_right_places()
    {
        var cards = Canvas.New("cards").Area.LongList(static cells =>
            (cells.CellWidth, cells.CellHeight, cells.Gap, cells.Padding) = (100, 90, 10, new(0, 5, 0, 25)));
        Area.Of(cards).Hang(At.TopLeft, 330, 250);
        var (view, content) = (cards.view, cards.view.Content);
        foreach (int count in (int[])[500, 7, 0, 500])
        {
            cards.Fill(count, static (grid, card) => grid.Child($"{card}"));
            foreach (float place in (float[])[1, 0.98f, 0.5f, 0, 0.01f, 1])
            {
                Step(1);
                view.NormalizedPosition = new(0, place);
                Step(2);
                int rows = (count + 2) / 3;
                // Rows of 90 with gaps of 10 and a padding of 5 + 25: 7 cards make 3 rows and 3 *
                // 100 + 20 = 320. Then 70 lie outside the window, and at place 0.5 the content has
                // moved up by 35. Place 1 is the top.
                float height = count == 0 ? 30 : rows * 100 + 20, above = MathF.Max(0, height - 250) * (1 - place);
                Assert.Equal(height, content.Height, 0.1f);
                // ToDictionary throws if two cards carry the same number, so a card that exists
                // twice fails here.
                var shown = content.Object.Children.ToDictionary(static card => int.Parse(card.Name), static card => Area.Of(card).ScreenPoint(At.TopLeft));
                Assert.InRange(shown.Count, 0, 24);
                for (int card = 0; card < count; card++)
                {
                    var (row, column) = Math.DivRem(card, 3);
                    float y = 5 + row * 100 - above;
                    // Cards that overlap the window must exist, or the lookup throws. Card 4, in
                    // row 1 and column 1, belongs at (110, 105 - above).
                    if (y is > -90 and < 250) Assert.Equal(0, System.Numerics.Vector2.Distance(new(column * 110, y), shown[card]), 0.2f);
                }
            }
        }
    }
}
