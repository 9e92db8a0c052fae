/*
 * Fills a workshop screen with fixed example states for brake discs and calipers. Each builder
 * draws the frame, has AddTools add the tab switch and one slider, then adds the item list and the
 * strip.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>Discs and calipers. The rims are off meanwhile.</summary>
public static class BrakesScreen
{
    /// <summary>
    /// Turned copies Previewed, so it keeps the rims off and disc 3 while replacing the caliper and
    /// its colour.
    /// </summary>
    public static readonly Dress Previewed = new() { HasRims = false, Disc = 3, Caliper = 3 }, Turned = Previewed with { Calipers = new(0xFFE8B70C), Caliper = 4 };

    public static void BuildDiscs(Area screen)
    {
        screen.WorkshopFrame(3);
        AddTools(screen, 0, "Diameter", 200, 400, 370, "mm");
        screen.ItemList(ExampleItems.Discs, 1, 3);
        ConfirmationStrip.New(screen).Show("<sprite=0> 14,000", "Carbon discs");
    }

    /// <summary>A turned caliper costs nothing, but it must be kept.</summary>
    public static void BuildCalipers(Area screen)
    {
        screen.WorkshopFrame(3);
        AddTools(screen, 1, "Rotation", 0, 360, 24, "°");
        screen.ItemList(ExampleItems.Calipers, 4, 4);
        ConfirmationStrip.New(screen).Show("");
    }

    static (Choice Kind, StepperSlider Measure) AddTools(Area screen, int open, string measure, float minimum, float maximum, float value, string unit)
    {
        var tools = screen.ToolPanel("Brakes", 18);
        // Tuple elements are evaluated left to right, so the tabs are added before the slider.
        return (tools.Segments(open, "Discs", "Calipers"), tools.Adjust(measure, minimum, maximum, value, unit));
    }
}
