/*
 * Fills a screen with driving displays whose values are typed in rather than read from a car.
 * BuildZones and BuildTouchZones share FillZones, while BuildLongTexts puts German texts into much
 * the same places. Moments pairs a sentence with a builder for each stage of a movement, and
 * BuildMoment runs that builder and hangs the sentence at the bottom. Some of those builders first
 * get a place near the top, either from Bring, which moves an existing zone, or from Middle, which
 * makes a new column.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Sheets to look at: every place over the road at once, and things that move in three of their moments.</summary>
public static class DrivingSheets
{
    /// <summary>The road stays free.</summary>
    public static void BuildZones(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        FillZones(screen);
        // Timing is added here and not in FillZones, because the touch sheet shares that method
        // and goes without it.
        RoomHuds.AddTiming(screen, "86 KPH", [("0-100 KPH", "4.82s"), ("0-200 KPH", "--"), ("400 M", "--")], "Reset");
    }

    /// <summary>German is a third longer. What stands below moves down rather than under it.</summary>
    public static void BuildLongTexts(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        Notice asks = new(Icons.FriendAdd, Ink.Primary, "tvora_k hat dir eine Freundschaftsanfrage geschickt",
            "Freundschaftsanfrage annehmen?", true, true, 0.5f);
        // The answer goes nowhere: the callback is empty, so accepting or declining changes
        // nothing on this sheet.
        NoticeHuds.AddNotice(screen.In(HudZone.Notice, "Notice"), asks, _ => { });
        // The part 0.58 and the three marks equal those in FillZones, so the two sheets can be
        // compared by their words alone. The dot in 7.500 is the German separator of thousands,
        // typed in like the rest of the text.
        EventHuds.AddTime(screen, "Verbleibende Zeit: 42.3s", 0.58f, [0, 0.25f, 0.45f], "+ 7.500 <sprite=0>");
        EventHuds.AddScore(screen, "Punktestand: 12480", "Nächstes Ziel: 15000", 2, 0.83f, "+ 2.500 <sprite=0>", "+640");
        GrowthHuds.AddUnlocked(screen, "STUFEN 27-28 FREIGESCHALTET",
        [
            new("Rennturbolader", Icons.Turbo, StoreTier.A), new("Felgen Vento", Icons.Wheel, StoreTier.B),
            new("Heckflügel Schwan", Icons.Spoiler, StoreTier.C), new("Perlmuttlack", Icons.Paint, StoreTier.E),
        ]);
        RoomHuds.AddChallenge(screen, "Fahre am weitesten mit hoher Geschwindigkeit, ohne zu bremsen!", "2:06", 0.42f, RoomHuds.Ranks);
        RoomHuds.AddTiming(screen, "86 KPH", [("0-100 KPH", "4.82s"), ("0-200 KPH", "--"), ("400 M", "--")], "Zurücksetzen");
    }

    /// <summary>
    /// Lays out the touch controls instead of the driver's display, then fills the same zones as
    /// BuildZones, which shows whether the two get in each other's way.
    /// </summary>
    public static void BuildTouchZones(Area screen)
    {
        DrivingHud.BuildTouch(screen);
        FillZones(screen);
    }

    /// <summary>
    /// What is added here appears on both the plain and the touch sheet, so a new display has to
    /// find room on each of them.
    /// </summary>
    static void FillZones(Area screen)
    {
        DrivingHud.AddLeaveEvent(screen);
        SkillHuds.AddDrift(screen, SkillHuds.Combo);
        // The part of the line is not worked out from the text: 4120 / 4500 is about 0.916, given
        // as 0.92. Change the two together.
        GrowthHuds.AddLevel(screen, 27, 28, "4120/4500", 0.92f);
        NoticeHuds.AddNotice(screen.In(HudZone.Notice, "Notice"), NoticeHuds.Invitation, _ => { });
        GrowthHuds.AddReward(screen, "+ 1,500 <sprite=0>", Icons.Drift);
        EventHuds.AddTime(screen, "Time: 42.3s", 0.58f, [0, 0.25f, 0.45f], "+ 7,500 <sprite=0>");
        // Here too the part follows the text by hand: 12480 of 15000 is about 0.83.
        EventHuds.AddScore(screen, "Score: 12480", "Next: 15000", 2, 0.83f, "+ 2,500 <sprite=0>", "+640");
        RoomHuds.AddChallenge(screen, "Hold the longest non-stop drift!", "2:06", 0.42f, RoomHuds.Ranks);
    }

    /// <summary>Each moment stands in the middle of the screen and says what happens.</summary>
    public static readonly (string Name, (string Says, Action<Area> Build)[] Moments)[] Moments =
    [
        ("drift", [
            ("A drift begins. The points lean by 8 degrees and run.",
                screen => SkillHuds.AddDrift(screen, new(38, 1, 0.06f, 0))),
            ("The higher the multiplier, the further they lean, and the longer are the dashes that they leave.",
                screen => SkillHuds.AddDrift(screen, new(4280, 3, 0.97f, 640))),
            ("The line is full: the plate jumps to 135 % and springs back in 0.25 s, the line begins anew.",
                screen => SkillHuds.AddDrift(screen, new(4420, 4, 0.01f, 660, Kick: 0.9f))),
        ]),
        ("countdown", [
            ("A second begins: the number lands large and leaning, with a lamp and a tick.",
                screen => EventHuds.AddCountdown(screen, "2", 1)),
            ("0.3 s later it rests, and the dashes are gone.", screen => EventHuds.AddCountdown(screen, "2", 0)),
            ("All lamps, and the colour of what to press. It leaves after a second.",
                screen => EventHuds.AddCountdown(screen, "GO!", 0.5f)),
        ]),
        ("speed", [
            ("Standing, the digits stand too.", screen => AddSpeed(screen, 0, 0, 0.08f, "N")),
            ("Full throttle: they lean by 14 degrees, as the driver is pressed into the seat.",
                screen => AddSpeed(screen, 96, 1, 0.82f, "3")),
            ("Hard braking raises them. In between they follow the pedals within 0.15 s.", screen => AddSpeed(screen, 131, -1, 0.4f, "4")),
        ]),
        ("trap", [
            ("The measured speed, for 1 s.", screen => SkillHuds.AddTrapValue(screen, "148<size=23><color=white>KPH")),
            ("New stars fill one after the other, 0.3 s apart. The verdict stays for 1.5 s.",
                screen => SkillHuds.AddTrapStars(screen, 2, "SUCCESS", true)),
            ("The room's best and you, for 3 s.", screen => SkillHuds.AddTrapRanks(screen, SkillHuds.TrapRanks)),
        ]),
        ("level", [
            ("Experience runs along the line for 1 s.", screen => GrowthHuds.AddLevel(screen, 27, 28, "4120/4500", 0.92f)),
            ("Over its end: the words shake for 0.5 s, and the line goes on from the left.",
                screen => GrowthHuds.AddLevel(screen, 28, 29, "60/4700", 0.06f, "LEVEL UP!")),
            ("What the new level has opened, the most valuable first, for 5 s.",
                screen => GrowthHuds.AddUnlocked(screen, "YOU'VE UNLOCKED", GrowthHuds.Items)),
        ]),
        ("daily-task", [
            ("Each open task introduces itself when a new day begins.",
                screen => NoticeHuds.AddTask(Middle(screen), "TODAY'S TASK 1/3", Icons.Drift, "DRIFT FOR 2 KM", 0)),
            ("The line runs on from where it was last seen.",
                screen => NoticeHuds.AddTask(Middle(screen), "DAILY TASK COMPLETED!", Icons.Drift, "DRIFT FOR 2 KM", 1)),
            ("Then the reward, for 3 s. Later it waits in the menu.",
                screen => NoticeHuds.AddTaskReward(Middle(screen), Icons.Drift, "5,000 <sprite=0>")),
        ]),
        ("won", [
            ("Money from one source adds up while more comes within 0.6 s.",
                screen => GrowthHuds.AddReward(Bring(screen, HudZone.Won), "+ 1,500 <sprite=0>", Icons.Drift, isGrowing: true)),
            ("A find, and the car that all ten win.", screen => GrowthHuds.AddFind(Bring(screen, HudZone.Won), "3", "/10", "roadster")),
            ("All found: this stays until it is claimed.", screen => GrowthHuds.AddFoundAll(Bring(screen, HudZone.Won), "roadster")),
        ]),
        ("timing", [
            ("Waits until the car stands and pulls away.", screen => AddTiming(screen, "0 KPH", "Start", "--", "--", "--")),
            ("Each result comes the moment it is driven.", screen => AddTiming(screen, "163 KPH", "Reset", "4.82s", "--", "--")),
            ("All three: the run is over.", screen => AddTiming(screen, "212 KPH", "Reset", "4.82s", "13.90s", "12.71s")),
        ]),
    ];

    /// <summary>
    /// The builder comes from the table of moments and gets the whole screen, so it decides itself
    /// where its display goes. The caption belongs to the screen and not to that display, and stays
    /// at the bottom wherever the display is moved.
    /// </summary>
    public static void BuildMoment(Area screen, string says, Action<Area> build)
    {
        build(screen);
        // The panel has a fixed size while the sentences differ in length, so the words must wrap
        // and take up the room inside it.
        var words = screen.Panel("Says", padding: 14).Hang(At.Bottom, 392, 68, y: 24).Text(says, Letters.Body, align: 0.5f);
        (words.Wraps, words.Area.Grow) = (true, 1);
    }

    /// <summary>
    /// Pull runs from -1 for hard braking through 0 at rest to 1 for full throttle, as the three
    /// speed moments use it. Fuel and heat are the same each time, so they do not distract from
    /// what changes.
    /// </summary>
    static void AddSpeed(Area screen, int speed, float pull, float revolutions, string gear)
    {
        var readout = screen.Child<SpeedReadout>("Speed");
        (readout.Speed, readout.Pull, readout.Revolutions, readout.Gear) = (speed, pull, revolutions, gear);
        (readout.Fuel, readout.Heat) = (0.58f, 0.42f);
        readout.Area.Hang(At.Top, SpeedReadout.Width, SpeedReadout.Height, y: 90);
        // Enlarges the finished readout through its transform; the width and height given to Hang
        // stay those of the normal readout.
        readout.Transform.LocalScale = new(1.7f);
    }

    /// <summary>
    /// Needs three times, in the order of the labels: with fewer, the index fails, and more are
    /// ignored. A result not yet driven is passed as "--". Bring is an argument and so runs first,
    /// which means that the zone has moved before the timing is added.
    /// </summary>
    static void AddTiming(Area screen, string speed, string button, params string[] times) => RoomHuds.AddTiming(
        Bring(screen, HudZone.Timing), speed, [("0-100 KPH", times[0]), ("0-200 KPH", times[1]), ("400 M", times[2])], button);

    /// <summary>
    /// For the builders that take the area to fill, such as AddTask. It makes a new column and
    /// leaves the zones where they are, whereas Bring serves builders that take the whole screen.
    /// </summary>
    static Area Middle(Area screen) => screen.Column(8).Hang(At.Top, DrivingWidgets.NoticeWidth, y: 90);

    /// <summary>Brings a place from the side to where a moment is looked at.</summary>
    static Area Bring(Area screen, HudZone zone)
    {
        // A zone may lie inside other areas, and moving it alone would leave it bound to them. The
        // loop climbs to the area directly under the screen: for a zone in a column on the screen,
        // one step reaches the column. The zone must lie somewhere below this screen, or the climb
        // runs out of parents.
        var place = HudPlaces.Of(screen)[zone];
        while (place.Object.Parent != screen.Object) place = Area.Of(place.Object.Parent!);
        // Hangs the outermost area, so other zones inside it move along.
        place.Hang(At.Top, DrivingWidgets.SideWidth, y: 90);
        // Gives back the screen and not the place, so that the call can stand as the first
        // argument of a builder.
        return screen;
    }
}
