/*
 * Builds the two steps of the profile as side sheets. Each public method calls Begin for the sheet
 * and its heading, adds the content of its step, and closes with Next, so the order of calls is
 * the order on the sheet. The look step exists twice: BuildCharacter shows the colour rows closed,
 * and BuildOwnColor shows the same rows with one picker open. The tables of pictures and colours
 * at the top feed both steps.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Menus;

/// <summary>One part of a character that has colours of its own.</summary>
public readonly record struct ColorRow(string Name, SKColor[] Colors, int Chosen);

/// <summary>Who are you? A name and a picture first, then how one looks. Editing the profile later shows the same two steps.</summary>
public static class IntroScreens
{
    /// <summary>
    /// Each name serves as the button's name and also selects the avatar that is drawn on it.
    /// </summary>
    static readonly string[] pictures =
    [
        "Mirela", "Jonas", "tvora_k", "Ada Lind", "Bo", "Ines", "Kaito", "Mara", "Sol", "Pip", "Otto", "Yara", "Nils", "Rune", "Zoe", "Teo", "Lio",
        "Vik", "Esa", "Una", "Kim", "Noor", "Ravi", "Ida", "Cem", "Olu", "Wren", "Juno", "Hal", "Fay",
    ];

    /// <summary>
    /// The order matters: BuildOwnColor opens a row by its index, and 4 is the jacket. Moving or
    /// inserting rows above it would open another one.
    /// </summary>
    static readonly ColorRow[] rows =
    [
        Row("Eyes", 3, 0xFF3A2418, 0xFF6B4423, 0xFF7A6332, 0xFF566B3F, 0xFF667078, 0xFF2F5277),
        Row("Skin", 0, 0xFFDDB49B, 0xFFC99373, 0xFFA96E4F, 0xFF865238, 0xFF633A27, 0xFF412417),
        Row("Hair", 5, 0xFF17120F, 0xFF332014, 0xFF704629, 0xFFA87342, 0xFFC9A05A, 0xFF8F3F28),
        Row("Shirt", 0, 0xFFE8E1D3, 0xFF8FA9C4, 0xFFC3A16B, 0xFF1D1B1A, 0xFF7A8B6A, 0xFF7A2F3A),
        Row("Jacket", 3, 0xFF242629, 0xFF1F314D, 0xFF315778, 0xFF334833, 0xFF65313A, 0xFF8B643C),
        Row("Details", 0, 0xFFB08A3C, 0xFFA3423A, 0xFF2E6D69, 0xFFD7C7A2, 0xFF536E89, 0xFF303236),
        Row("Trousers", 2, 0xFF17191C, 0xFF32363A, 0xFF243B5A, 0xFF8F7855, 0xFF46513D, 0xFF4A3324),
        Row("Shoes", 3, 0xFF151515, 0xFF3A2418, 0xFF8A5E35, 0xFFDED8CC, 0xFF5A2329, 0xFF2B2D31),
    ];

    /// <summary>
    /// Chosen counts from 0 within the row's own colours, so Eyes with 3 starts at 0xFF566B3F.
    /// Colours are written as alpha, red, green, blue; the leading FF makes them opaque.
    /// </summary>
    static ColorRow Row(string name, int chosen, params uint[] colors) => new(name, [.. colors.Select(color => new SKColor(color))], chosen);

    public static void BuildName(Area screen)
    {
        var sheet = Begin(screen, 1, "Who is driving?");
        var you = sheet.Row(20);
        you.Avatar("Mirela", isYou: true, 84);
        var name = you.Column(6);
        name.Grow = 1;
        name.Text("Your name", Letters.Label, Ink.Soft);
        name.Field("Mirela", "Mirela", 16);
        sheet.Text("Letters, digits, - . and _, up to 16.", Letters.Label, Ink.Soft);
        sheet.Line();
        AddPictures(sheet, pictures, 0, _ => { });
        Next(sheet, "Next");
    }

    public static void BuildCharacter(Area screen)
    {
        var sheet = Begin(screen, 2, "How do you look?");
        AddColors(sheet, rows, open: -1);
        Next(sheet, "Finish");
        AddModels(screen);
    }

    /// <summary>One's own colour for the jacket; the picker opens below its row.</summary>
    public static void BuildOwnColor(Area screen)
    {
        var sheet = Begin(screen, 2, "How do you look?");
        // Row 4 is Jacket, counted from 0.
        AddColors(sheet, rows, open: 4);
        Next(sheet, "Finish");
        AddModels(screen);
    }

    /// <summary>
    /// Must come first in each screen, because it creates the sheet that the other helpers fill.
    /// The step is only printed, and the total of 2 is fixed in the text.
    /// </summary>
    static Area Begin(Area screen, int step, string title)
    {
        screen.Object.Add<FocusPanel>();
        var sheet = screen.SideSheet(top: 34);
        var head = sheet.Column(8);
        var steps = head.Row(6);
        steps.Text($"Step {step} of 2", Letters.Label, Ink.Soft);
        head.Text(title, Letters.Headline).SmallestSize = 22;
        return sheet;
    }

    static void Next(Area sheet, string label) => sheet.MainButton(label, Icons.Next).Area.SizeDelta = new(0, 56);

    static void AddPictures(Area sheet, string[] names, int chosen, Action<int> choose)
    {
        var list = sheet.List();
        Area.Of(list).Grow = 1;
        var table = list.Content.Child("Pictures");
        // Five columns put the 30 pictures into six rows; with cells of 70 and gaps of 10 these
        // take 6 × 70 + 5 × 10 = 470 in height, besides the padding.
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap, grid.Padding) = (5, 70, 10, new(2)));
        for (int i = 0; i < names.Length; i++)
        {
            // The click handler needs a copy of its own. A for loop has one i for all rounds, so
            // handlers that captured it would all pass names.Length after the loop.
            int index = i;
            var picture = table.Pressable(names[i], PressGround.Card, 7, isChosen: i == chosen);
            picture.Clicked += () => choose(index);
            picture.Area.Avatar(names[i], size: 56);
        }
    }

    /// <param name="open">the row whose own colour is being mixed, or −1</param>
    static void AddColors(Area sheet, ColorRow[] rows, int open)
    {
        var list = sheet.List(4);
        Area.Of(list).Grow = 1;
        for (int i = 0; i < rows.Length; i++)
        {
            var row = list.Content.Row(10);
            row.Object.Get<Row>()!.Padding = new(6, 0);
            row.SizeDelta = new(0, 48);
            row.Text(rows[i].Name, Letters.Body).Area.Grow = 1;
            // In the open row no ready-made colour is marked, since the player's own colour is the
            // chosen one there. With open at −1, each row marks its Chosen colour.
            for (int color = 0; color < rows[i].Colors.Length; color++) row.Swatch(rows[i].Colors[color], i != open && color == rows[i].Chosen, 32);
            // The last swatch stands for the own colour. In the open row it shows the colour that
            // the picker below starts with, so the two values must be changed together.
            var own = row.Swatch(i == open ? new(0xFF1493AC) : new(0xFF343B5C), i == open, 32);
            own.Icon = i == open ? Icons.Check : Icons.Plus;
            if (i != open) continue;
            // Added to the list before the next row is, which places it directly below the open
            // one.
            var picker = list.Content.Panel("Own colour", Ground.Card, 14);
            picker.ColorPicker(new(0xFF1493AC), 96);
        }
    }

    /// <summary>Below the person: the one before, any, the next.</summary>
    static void AddModels(Area screen)
    {
        // Belongs to the screen and not to the sheet, so it does not scroll with the colour rows.
        var row = screen.Row(10, name: "Models").Hang(At.Bottom, x: 232, y: Surfaces.Margin);
        row.IconButton(Icons.Back, 48);
        row.Button("Random", Icons.Recover).Area.SizeDelta = new(150, 48);
        row.IconButton(Icons.Next, 48);
    }
}
