/*
 * Fills a screen area with fixed example states of the paint tab, with colours, prices and cash
 * written into the code. Each Build method starts with the workshop frame, adds the tool panel
 * through AddTools and the list of finishes through AddFinishes. A confirmation strip follows
 * where the chosen pattern or finish differs from the equipped one. Equipped and chosen items are
 * passed as positions, so they depend on the order of the example lists. The Dress members
 * describe cars in the same colours as these states.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>Colour, pattern and finish of one group of surfaces.</summary>
public static class PaintScreen
{
    /// <summary>
    /// The page and group arguments of AddTools are positions in these arrays, so a new order
    /// changes what the states show as selected.
    /// </summary>
    static readonly string[] pages = ["Body", "Wheels", "Interior", "Custom"], body = ["Body", "Windows"], wheels = ["Rims", "Calipers"], inside = ["Interior", "Leather"];
    /// <summary>
    /// The first tile has no picture and stands for no pattern. BuildTexture chooses position 2,
    /// whose price must agree with the one in its confirmation strip.
    /// </summary>
    static readonly (SKImage? Picture, string Need)[] textures =
    [
        (null, "Select"), (ExamplePatterns.Carbon, "<sprite=0> 800"), (ExamplePatterns.Camouflage, "<sprite=2> 40"), (ExamplePatterns.Waves, "Lv.12"), (ExamplePatterns.Checks, "Crate"),
        (ExamplePatterns.Stripes, "<sprite=0> 600"), (ExamplePatterns.Dots, "<sprite=0> 600"),
    ];

    static readonly SKColor teal = new(0xFF0C8C7E), bronze = new(0xFFC98A2B), smoke = new(0xFF2A1C4E), silver = new(0xFFE6EAF0),
        cognac = new(0xFF8C5A3A), olive = new(0xFF5E6B4A);
    /// <summary>
    /// The row of saved colours is the same in all states, whichever colour is being edited.
    /// </summary>
    static readonly SKColor[] kept = [teal, ExampleItems.Red, new(0xFFF3F1EA), new(0xFF16181F), new(0xFFE0A21A), new(0xFF2B5CE9)];

    /// <summary>
    /// An alpha of 205 out of 255 is about 80 percent, which is the opacity that BuildWindows puts
    /// on its slider.
    /// </summary>
    public static readonly Dress Pearl = new() { Car = "supercar", Body = teal, Finish = MaterialType.Pearl }, Smoked = new() { Body = teal, Windows = smoke.WithAlpha(205) },
        Bronze = new() { Body = teal, Rims = bronze }, Cognac = new() { Body = teal, Leather = cognac }, Chrome = new() { Body = silver, Finish = MaterialType.Chrome };

    /// <summary>
    /// As a property it makes a new Dress and a new texture at each read, unlike the fields above,
    /// which are made once.
    /// </summary>
    public static Dress Camouflaged => new() { Car = "bigmuscle", Body = olive, Finish = MaterialType.Matte, Pattern = ExamplePatterns.Camouflage.ToTexture(), PatternRepeats = 5 };

    // ---- states

    /// <summary>As the tab opens.</summary>
    public static void BuildUntouched(Area screen, long cash)
    {
        screen.WorkshopFrame(0, cash: cash);
        AddTextures(AddTools(screen, 0, body, 0, ExampleItems.Red).Panel, 0, 0);
        AddFinishes(screen, ExampleItems.Red, 0, 0);
    }

    /// <summary>A finish that costs something.</summary>
    public static void Build(Area screen)
    {
        // Without a cash argument the frame shows its own default amount.
        screen.WorkshopFrame(0);
        AddTextures(AddTools(screen, 0, body, 0, teal).Panel, 0, 0);
        AddFinishes(screen, teal, 0, 3);
        ConfirmationStrip.New(screen).Show("<sprite=0> 12,000", "Pearl");
    }

    /// <summary>A pattern takes the place of the colour.</summary>
    public static void BuildTexture(Area screen)
    {
        screen.WorkshopFrame(0);
        // Pattern 2 is chosen while 0 is equipped, and the finish stays at 2 for both, so the
        // strip below speaks of the pattern alone.
        AddTextures(AddTools(screen, 0, body, 0, olive).Panel, 0, 2);
        AddFinishes(screen, olive, 2, 2);
        ConfirmationStrip.New(screen).Show("<sprite=2> 40", "Camouflage");
    }

    /// <summary>Only windows can be seen through.</summary>
    public static void BuildWindows(Area screen)
    {
        screen.WorkshopFrame(0);
        // The percentage is formatted without decimals, so 80 reads as 80%. Windows get this
        // slider where the body has its row of patterns.
        AddTools(screen, 0, body, 1, smoke).Panel.Setting("Opacity").Slider(0, 100, 80, part => $"{part:F0}%").Area.SizeDelta = new(170, 34);
        AddFinishes(screen, smoke, 0, 0);
    }

    /// <summary>Rims say which of them the colour is for.</summary>
    public static void BuildRims(Area screen)
    {
        screen.WorkshopFrame(0);
        // The stepper goes to the returned panel, so it stands below the colour tools that
        // AddTools has already added.
        AddTools(screen, 1, wheels, 0, bronze).Panel.Stepper(0, "Both", "Front", "Rear", "Left", "Right");
        AddFinishes(screen, bronze, 0, 0);
    }

    /// <summary>
    /// Equipped and chosen finish are the same here, so there is nothing to confirm and no strip.
    /// </summary>
    public static void BuildInterior(Area screen)
    {
        screen.WorkshopFrame(0);
        AddTools(screen, 2, inside, 1, cognac);
        AddFinishes(screen, cognac, 2, 2);
    }

    /// <summary>The answer to a press that the player cannot pay.</summary>
    public static void BuildTooExpensive(Area screen)
    {
        // The frame and the list of finishes must get the same amount, or the cash on show would
        // contradict the finishes marked as too expensive. The strip asks for 60,000, which is
        // more than 41,200.
        const int Cash = 41_200;
        screen.WorkshopFrame(0, cash: Cash);
        AddTextures(AddTools(screen, 0, body, 0, silver).Panel, 0, 0);
        AddFinishes(screen, silver, 0, 7, Cash);
        ConfirmationStrip.New(screen).Show("<sprite=0> 60,000", "Chrome", canPay: false);
        Dialogs.AddToast(screen, "Not enough cash.", Icons.Warning);
    }

    // ---- parts

    /// <summary>The page, the group of surfaces and the colour. What only some groups have is added to the panel.</summary>
    static (Area Panel, Choice Page, Stepper Group, ColorPicker Color) AddTools(Area screen, int page, string[] groups, int group, SKColor color)
    {
        var tools = screen.ToolPanel("Paint", 11);
        // The tuple is evaluated from left to right, which puts the pages above the groups and the
        // groups above the colour picker.
        var (choice, stepper, picker) = (tools.Segments(page, pages), tools.Stepper(group, groups), tools.ColorPicker(color, 92));
        tools.SavedColors(color, kept);
        return (tools, choice, stepper, picker);
    }

    /// <summary>
    /// Without a choose action the tiles can still be pressed, but nothing happens.
    /// </summary>
    static void AddTextures(Area tools, int equipped, int chosen, Action<int>? choose = null)
    {
        var row = tools.PulledRow(64, 10);
        for (int i = 0; i < textures.Length; i++)
        {
            // A lambda captures the loop variable itself, so without this copy all tiles would
            // report the value of i after the loop, which is 7 for seven patterns.
            int texture = i;
            row.TextureTile(textures[i].Picture, textures[i].Need, i == chosen, i == equipped).Button.Clicked += () => choose?.Invoke(texture);
        }
    }

    /// <summary>
    /// Finishes that cost more than the cash are copied with CanPay and ForAdvert off, while one
    /// that costs exactly the cash stays payable. The default amount is the largest int, which
    /// leaves all of them payable.
    /// </summary>
    static void AddFinishes(Area screen, SKColor color, int equipped, int chosen, int cash = int.MaxValue)
    {
        screen.ItemList([.. ExampleItems.Finishes(color).Select(finish => finish.Price <= cash ? finish : finish with { CanPay = false, ForAdvert = false })], equipped, chosen);
    }
}
