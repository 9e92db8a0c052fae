/*
 * Lays the shared widgets out on one screen, captioned for the most part with the call that makes
 * them, as a reference for whoever builds a screen. Build hangs three columns of equal width below
 * the heading and fills them from top to bottom. Named makes a captioned panel, and the Add
 * methods put examples into the panel they are given. The values are fixed samples, so the sheet
 * shows looks and not behaviour.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Every widget of <see cref="ScreenWidgets"/> with the words that make it.</summary>
public static class WidgetSheet
{
    public static void Build(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Head("Widgets");
        // Columns are 388 wide and start at 88 to clear the heading. The outer two keep the margin
        // from their edge, the middle one is centred.
        var left = screen.Column().Hang(At.TopLeft, 388, x: Surfaces.Margin, y: 88);
        AddPressables(Named(left, "Pressable(name, ground, padding, isChosen)"));
        AddMeasures(Named(left, "Measure · Stars · Running"));
        var middle = screen.Column().Hang(At.Top, 388, y: 88);
        AddSigns(Named(middle, "Signboard(icon, color, size)"));
        Named(middle, "ColorPicker(color) · Swatch(color, isChosen)").ColorPicker(new(0xFF1493AC), 80);
        AddSwatches(middle);
        var right = screen.Column().Hang(At.TopRight, 388, x: Surfaces.Margin, y: 88);
        AddRewards(Named(right, "Reward(icon, color, amount, what)"));
        AddPrices(Named(right, "Price(text, canPay)"));
        AddCounting(Named(right, "An amount rises, or falls"));
        Named(right, "Nothing(icon, text)").Nothing(Icons.Crate, "No crates. Win a race to get one.");
        screen.CategoryBar(0, (Icons.Paint, "Paint"), (Icons.BodyKit, "Body kit"), (Icons.Wheel, "Wheels"), (Icons.Brakes, "Brakes"));
    }

    /// <summary>
    /// The name serves both as the object's name and as the visible caption. The panel is returned
    /// so that the caller can fill it below the caption.
    /// </summary>
    static Area Named(Area column, string name)
    {
        var panel = column.Panel(name, padding: 16);
        panel.Text(name, Letters.Label, Ink.Soft);
        return panel;
    }

    static void AddPressables(Area panel)
    {
        var cards = panel.Row();
        foreach (var (car, isChosen) in ((string, bool)[])[("hothatch", true), ("muscle", false)])
        {
            var card = cards.Pressable(car, PressGround.Card, 10, isChosen);
            (card.Area.Grow, card.Area.SizeDelta) = (1, new(1, 0));
            card.Area.Car(car, 140);
            card.Area.Text(isChosen ? "Car(\"hothatch\")" : "Car(\"muscle\")", Letters.LabelBold);
        }
        var row = panel.Pressable("Row", PressGround.Card, 14).AsRow();
        row.Area.Icon(Icons.Players);
        // The text takes up the free width and so pushes the arrow to the far end.
        row.Area.Text(".AsRow()", Letters.BodyBold).Area.Grow = 1;
        row.Area.Icon(Icons.Next, 14, Ink.Faint);
    }

    static void AddMeasures(Area panel)
    {
        panel.Measure(Icons.Steering, "Handling", "1840NM", 0.74f);
        panel.Measure(Icons.Brakes, "Braking", "2210KG", 0.5f);
        var row = panel.Row(24);
        row.Stars(2, 24);
        row.Running().Area.Grow = 1;
    }

    static void AddSigns(Area panel)
    {
        var row = panel.Row(14);
        row.Signboard(Icons.Drift, Ink.Primary);
        // One sign carries a badge, to show how it sits on the board.
        row.Signboard(Icons.Taxi, Ink.Gold, 62).Badge = 2;
        row.Signboard(Icons.Store, Ink.Light, 62);
        row.Signboard(Icons.SpeedCheck, Ink.Error, 62);
        row.Signboard(Icons.Trophy, Ink.Gold, 52);
    }

    static void AddSwatches(Area column)
    {
        var row = column.Panel("Swatches", padding: 16).Row(10);
        uint[] colors = [0xFF2A7F62, 0xFF1493AC, 0xFFF2F4F8, 0xFFB8142A, 0xFF2B5CE9, 0xFFC65A2E];
        // Exactly one swatch is marked as chosen, the second, whose color is also the one set in
        // the picker above.
        foreach (uint color in colors) row.Swatch(new(color), color == colors[1]);
        row.Swatch(Ink.Steel, false).Icon = Icons.Plus;
    }

    static void AddRewards(Area panel)
    {
        var row = panel.Row(10);
        row.Reward(Icons.Cash, Ink.Cash, "18,500", "Cash");
        row.Reward(Icons.Experience, Ink.EmberLight, "740", "XP");
    }

    static void AddCounting(Area panel)
    {
        var row = panel.Row(24);
        // Still pictures of an amount that is changing: the color tags are written into the text
        // by hand, green for rising and red for falling.
        row.Text("<sprite=0> <color=#65E890>1,302,140</color>", Letters.BodyBold);
        row.Text("<sprite=2> <color=#FF7474>61</color>", Letters.BodyBold);
    }

    static void AddPrices(Area panel)
    {
        var row = panel.Row(24);
        row.Price("<sprite=0> 12,000");
        // canPay is a function rather than a flag. This one returns false to show the price as too
        // high; its neighbours leave it out.
        row.Price("<sprite=2> 900", canPay: static () => false);
        row.Price("<sprite=1> 60", style: Letters.Title);
    }
}
