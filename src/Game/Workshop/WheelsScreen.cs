using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>Rims, and the size of the tyres as it is printed on their walls.</summary>
public static class WheelsScreen
{
    public static readonly Dress Previewed = new() { Rim = 3 }, RearOnly = new() { RearRim = 8 };

    public static void Build(Area screen)
    {
        screen.WorkshopFrame(2);
        AddTools(screen, 0);
        screen.ItemList(ExampleItems.Rims(), 2, 0);
        ConfirmationStrip.New(screen).Show("<sprite=0> 5,200", "Star");
    }

    /// <summary>Wanted, but only crates hold it.</summary>
    public static void BuildCrate(Area screen)
    {
        screen.WorkshopFrame(2);
        AddTools(screen, 2);
        screen.ItemList(ExampleItems.Rims(), 2, 6);
        ConfirmationStrip.New(screen).ShowCrateLocked("EXOTIC CRATE", "Fork");
    }

    /// <summary>The tyre's size as three drums, for both axles or one.</summary>
    public static (Stepper Placement, Choice Width, Choice Sidewall, Choice Rim) AddTools(Area screen, int placement)
    {
        var tools = screen.ToolPanel("Tyres");
        var where = tools.Stepper(placement, "Both", "Front", "Rear");
        var drums = tools.Row(8);
        return (where, drums.Drum("Width", "MM", 4, "195", "205", "215", "225", "235", "245", "255"), drums.Drum("Sidewall", "%", 2, "25", "30", "35", "40", "45", "50"),
            drums.Drum("Rim", "INCH", 3, "16", "17", "18", "19", "20", "21"));
    }
}
