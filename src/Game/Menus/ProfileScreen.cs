/*
 * Builds two views of a side sheet from literal values: the profile with its figures and bests,
 * and a form for a new name. Build and BuildNewName both start with Begin, which dresses the
 * screen and hands back the sheet, and then fill that sheet from the top down. The small Add
 * methods each append one block to the area they are given, so the order of the calls is the order
 * of the blocks. Nothing is kept between calls.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Menus;

/// <summary>The player, and what the roads have seen of him.</summary>
public static class ProfileScreen
{
    public static void Build(Area screen)
    {
        var sheet = Begin(screen);
        AddPlayer(sheet, "Mirela", "Lvl 27", 0.69f, () => { });
        var figures = sheet.Row();
        AddFigure(figures, "2.3K KM", "Driven");
        AddFigure(figures, "61:48", "At the wheel");
        AddFigure(figures, "38", "Races won");
        sheet.Line();
        AddBest(sheet, Icons.Cruise, "Best Top Speed", "331 KM/H");
        AddBest(sheet, Icons.Drift, "Best Drift Score", "128,450");
        AddBest(sheet, Icons.Steering, "Total Drift Distance", "86.4 KM");
        AddBest(sheet, Icons.Garage, "Cars Owned", "6");
        sheet.Spring();
        sheet.Button("Edit profile", Icons.Edit).Area.SizeDelta = new(0, 52);
    }

    public static void BuildNewName(Area screen)
    {
        var sheet = Begin(screen);
        AddPlayer(sheet, "Mirela", "Lvl 27", 0.69f, () => { });
        var name = sheet.Column(6);
        name.Text("New name", Letters.Label, Ink.Soft);
        name.Field("Mirela", "Mirela_GT", 16);
        sheet.Text("Friends will see it at once.", Letters.Label, Ink.Soft);
        sheet.Spring();
        var answers = sheet.Row();
        answers.Button("Cancel", hint: Hint.Back).Area.SizeDelta = new(140, 52);
        // Cancel keeps its width of 140, while Save starts at 0 and grows into the rest of the
        // row.
        var save = answers.MainButton("Save", Icons.Check);
        (save.Area.SizeDelta, save.Area.Grow) = (new(0, 52), 1);
    }

    /// <summary>
    /// The shade, heading and wallet go on the screen itself; the returned sheet is a separate area
    /// for the caller's content.
    /// </summary>
    static Area Begin(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 104);
        screen.Head("Profile");
        screen.Wallet(1_284_500, 320, 85);
        return sheet;
    }

    static void AddPlayer(Area sheet, string name, string level, float part, Action rename)
    {
        var player = sheet.Row(18);
        player.Avatar(name, isYou: true, 76);
        var words = player.Column(6);
        words.Grow = 1;
        var title = words.Row(10);
        var text = title.Text(name, Letters.Headline);
        (text.IsLiteral, text.SmallestSize) = (true, 18);
        title.IconButton(Icons.Edit, 34).Clicked += rename;
        var progress = words.Row(10);
        progress.Text(level, Letters.LabelBold);
        // The part is a share from 0 to 1, so 0.69 fills 69 percent of the lane.
        var lane = progress.Lane(part, Ink.Ember);
        lane.Area.Grow = 1;
    }

    static void AddFigure(Area row, string figure, string name)
    {
        // A base width of 1 with equal growth gives the columns of a row the same width, however
        // long their figures are.
        var column = row.Column(5);
        (column.Grow, column.SizeDelta) = (1, new(1, 0));
        column.Text(figure, Letters.Title).SmallestSize = 15;
        column.Text(name, Letters.Label, Ink.Soft);
    }

    static void AddBest(Area sheet, Icon icon, string name, string figure)
    {
        var row = sheet.Row(14);
        row.SizeDelta = new(0, 34);
        row.Icon(icon, 20, Ink.Soft);
        // The name takes the free width and so pushes the figure to the far end of the row.
        row.Text(name, Letters.Body).Area.Grow = 1;
        row.Text(figure, Letters.Lead);
    }
}
