/*
 * Draws the workshop's entry page from fixed example data: a frame and one row of four cards at
 * the bottom. Build has AddRoom make each card and uses the returned button to hang more below the
 * text, a progress lane for upgrades and three gauges from Level for maintenance. Nothing is read
 * from a save.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Garage;

/// <summary>The four rooms of the workshop. Each says how the car stands there.</summary>
public static class TuningScreen
{
    const float Height = 164;

    public static void Build(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, MenuTab.Tuning);
        var rooms = screen.Row(Surfaces.CardGap, name: "Rooms").Hang(At.Bottom, 1216, Height, y: 28);
        AddRoom(rooms, "Customize", Icons.Paint, "Paint, wheels, vinyls", isChosen: true);
        var steps = AddRoom(rooms, "Upgrade", Icons.Turbo, "17 of 49 steps", ExampleCars.Lira).Area;
        steps.Child("Gap").SizeDelta = new(0, 1);
        // The f matters: 17 / 49f fills about 0.35 of the lane, while whole numbers would divide
        // to 0. The same figures stand in the card's text above.
        steps.Lane(17 / 49f);
        AddRoom(rooms, "Suspension", Icons.Suspension, "As built");
        var care = AddRoom(rooms, "Maintenance", Icons.Wrench, "Needs oil").Area.Row(14);
        Level(care, Icons.Fuel, 0.75f);
        Level(care, Icons.Wash, 0.62f);
        Level(care, Icons.Oil, 0.34f);
    }

    static Button AddRoom(Area rooms, string name, Icon icon, string state, ShownCar? scored = null, bool isChosen = false)
    {
        var room = rooms.Pressable(name, padding: 20, isChosen: isChosen);
        (room.Area.Grow, room.Area.SizeDelta) = (1, new(10, Height));
        room.Get<Column>()!.Gap = 7;
        var head = room.Area.Row();
        head.SizeDelta = new(0, 46);
        head.Icon(icon, 38);
        head.Spring();
        if (scored is { } car) head.Plate(car.Tier, car.Score, 22);
        room.Area.Text(name, Letters.Title with { Size = 20 });
        room.Area.Text(state, Letters.Label, Ink.Soft);
        return room;
    }

    /// <summary>Yellow and red as the car would show it on the road.</summary>
    static void Level(Area row, Icon icon, float part)
    {
        var level = row.Row(7);
        level.Grow = 1;
        level.Icon(icon, 14, Ink.Soft);
        // The limits belong to the better colour: exactly 0.3 is Warning and exactly 0.6 is Light.
        // Here 0.34 gives Warning, 0.62 and 0.75 give Light.
        var lane = level.Lane(part, part < 0.3f ? Ink.Error : part < 0.6f ? Ink.Warning : Ink.Light);
        (lane.Dash, lane.Gap, lane.Area.SizeDelta, lane.Area.Grow) = (9, 3, new(10, 0), 1);
    }
}
