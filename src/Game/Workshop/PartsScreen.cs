/*
 * Lays out the workshop pages for exhausts, flags and hoods from example items. Each Build method
 * first calls AddFrame, which draws the shared frame and a tool panel with one button per kind and
 * highlights the open one, and then adds its item list. AddFlag is separate: it puts a flag on the
 * car model instead of drawing interface.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>What is bolted on, and the flag.</summary>
public static class PartsScreen
{
    static readonly Icon
        exhaust = new("", "M2.6 9.6h10.6v6.6H2.6M13.2 9.6a1.7 3.3 0 0 1 0 6.6a1.7 3.3 0 0 1 0-6.6"
            + "M17.4 8.6c1.5-1.2 2.8-.2 4.2-1.3M17.8 12.9c1.4-1.2 2.6-.2 4-1.3M17.4 17.2c1.5-1.2 2.8-.2 4.2-1.3"),
        towbar = new("M13.4 6.4a3.3 3.3 0 1 0 6.6 0a3.3 3.3 0 1 0-6.6 0z", "M2.8 17.4h9.6a4.3 4.3 0 0 0 4.3-4.3V9.8M2.8 13.8v7.2"),
        frontHood = new("", "M3 19.4L6.2 5.6h11.6L21 19.4z M9 13.4l.9-3.4h4.2l.9 3.4z"),
        roofHood = new("", "M2.6 18.6c2.2-5.6 5-8.4 9.4-8.4s7.2 2.8 9.4 8.4z M9.4 10.2l.8-4.4h5.2l-1 4.4"),
        flag = new("", "M5 2.8v18.4M5 4.4c4.4-2.4 8.4 2.4 14.4 0v9.8c-6 2.4-10-2.4-14.4 0");
    /// <summary>
    /// The Build methods pass positions in this array to AddFrame: 0 for exhausts, 2 for hoods, 4
    /// for flags. Reordering it would highlight the wrong button.
    /// </summary>
    static readonly (string Name, Icon Icon)[] kinds = [("Exhaust", exhaust), ("Towbar", towbar), ("Front hood", frontHood), ("Roof hood", roofHood), ("Flag", flag)];

    public static readonly Dress WithExhaust = new() { Exhaust = 3 }, WithHood = new() { FrontHood = 2 };

    public static void BuildExhausts(Area screen)
    {
        AddFrame(screen, 0);
        screen.ItemList(ExampleItems.Exhausts, 0, 2);
        // Price and name are written out here, so they do not follow a change to the example
        // items.
        ConfirmationStrip.New(screen).Show("<sprite=0> 2,600", "Flat pipe");
    }

    public static void BuildFlags(Area screen)
    {
        AddFrame(screen, 4);
        screen.ItemList(ExampleItems.Flags, 1, 1);
    }

    public static void BuildHoods(Area screen)
    {
        AddFrame(screen, 2);
        screen.ItemList(ExampleItems.Hoods, 0, 3);
        ConfirmationStrip.New(screen).Show("<sprite=0> 4,800", "Wide bonnet scoop");
    }

    /// <summary>On the stage: a flag on the fender, in the wind.</summary>
    public static void AddFlag()
    {
        // The coupe's fenders must have a socket of this name, as its value is taken without a
        // check.
        var socket = CarContent.Kit("coupe", PartName.Fenders, 0).FindSocket("socket_flag")!.Value;
        ExamplePatterns.Hoist(ExampleItems.Flags[1].Picture!.ToTexture(), socket.Position);
    }

    /// <summary>
    /// Without a choose action the buttons are still drawn, but a tap does nothing.
    /// </summary>
    static void AddFrame(Area screen, int open, Action<int>? choose = null)
    {
        screen.WorkshopFrame(5);
        var tools = screen.ToolPanel("Parts", 2);
        for (int i = 0; i < kinds.Length; i++)
        {
            // A copy for each pass, because the lambda would otherwise share i and report 5 for
            // every button once the loop has ended.
            int kind = i;
            tools.Place(kinds[i].Name, kinds[i].Icon, () => choose?.Invoke(kind), isHere: i == open);
        }
    }
}
