/*
 * Reads the running game and turns it into console lines and pixel positions. Texts collects what
 * the canvases show, and Buttons builds on it to name the controls that a click would hit. Both
 * lists go either to List, which prints them, or to Find, which gives one place or null; FindText
 * and FindButton turn null into a Failure. PlayedGame.Step calls Watch at its end, and Watch keeps
 * in static fields what it saw at its last look. TellAll and ListCars ask the game's objects
 * instead.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using static Kestrava.Game.Hud.CanvasElementsManager;

namespace Kestrava.Pilot;

/// <summary>What a player reads on the screen, and where it stands in pixels.</summary>
static class Eyes
{
    const int LineHeight = 8; // pixels; what differs by less stands in one line
    const char Icon = '\uFFFC'; // where a text shows a picture

    public readonly record struct Sight(string Name, Vector2 At);

    public static void ListTexts() => List(Texts());
    public static bool Reads(string text) => Find(Texts(), text) is not null;
    public static Vector2 FindText(string text) => Find(Texts(), text) ?? throw new Failure($"Nowhere stands \"{text}\"");

    public static List<Sight> Texts()
    {
        var seen = new List<Sight>();
        // Line breaks and pictures become spaces before the trim, so each text prints as one line,
        // and one that was only a picture ends up empty and is dropped below.
        Canvases.Read((text, at) => seen.Add(new(text.Replace('\n', ' ').Replace(Icon, ' ').Trim(), at)));
        seen.RemoveAll(static text => text.Name.Length == 0);
        return seen;
    }

    public static void ListButtons() => List(Buttons());
    public static Vector2 FindButton(string name) => Find(Buttons(), name) ?? throw new Failure($"No button \"{name}\" can be pressed");

    /// <summary>All controls that react to a click in their middle, sliders and the like too, with what is written on them.</summary>
    public static List<Sight> Buttons()
    {
        var texts = Texts();
        var controls = new List<Control>();
        SceneLoader.FindAll(controls);
        // The suffix is part of the name that Find searches and measures. Of two controls with the
        // same label, the one that keys can reach is 15 characters shorter and wins.
        return [.. from control in controls
            where control.IsUsable && IsOnTop(control)
            select new Sight($"{NameOf(control, texts)}{(Focus.Reaches(control.Object) ? "" : " (not for keys)")}", MiddleOf(control))];
    }

    static Vector2 MiddleOf(Control control) => control.Area.ScreenPoint(new(0.5f));

    /// <summary>
    /// The bounds come first, so Canvases.Under is asked only for pixels in the window: at a width
    /// of 1280, x runs from 0 to below 1280. What lies there may be a child of the control, hence
    /// IsWithin; a hit on something else means that the control is covered.
    /// </summary>
    static bool IsOnTop(Control control) => MiddleOf(control) is var middle && middle.X >= 0 && middle.Y >= 0
        && middle.X < Display.Size.X && middle.Y < Display.Size.Y && IsWithin(Canvases.Under(middle), control.Object);

    static string NameOf(Control control, List<Sight> texts)
    {
        // A control named Music, of a type Slider, over the text "80" becomes "Music 80 (Slider)".
        // Distinct drops a text that equals the control's name.
        var written = texts.Where(text => control.Area.Contains(text.At)).Select(static text => text.Name);
        return string.Join(' ', written.Prepend(control.Name).Distinct()) + (control is Button ? "" : $" ({control.GetType().Name})");
    }

    /// <summary>Prints the control that has the focus, and what is wrong with it.</summary>
    public static void TellChosen()
    {
        if (Focus.Current is not Control chosen)
        {
            Console.WriteLine("  nothing is chosen");
            return;
        }
        string faults = (Focus.IsShown ? "" : ", not shown") + (chosen.IsUsable ? "" : ", switched off") + (IsOnTop(chosen) ? "" : ", covered or outside");
        var at = MiddleOf(chosen);
        Console.WriteLine($"  {at.X:0},{at.Y:0} {NameOf(chosen, Texts())}{faults}");
    }

    static bool IsWithin(SceneObject? element, SceneObject top)
    {
        while (element != null && element != top) element = element.Parent;
        return element != null;
    }

    /// <summary>The place of the shortest name that contains the wanted one.</summary>
    static Vector2? Find(List<Sight> seen, string wanted)
    {
        var fitting = seen.FindAll(one => one.Name.Contains(wanted, StringComparison.OrdinalIgnoreCase));
        // The shortest name is the closest fit: for "play", "Play" wins over "Play again". The
        // count is checked because MinBy throws on an empty sequence of structs.
        return fitting.Count == 0 ? null : fitting.MinBy(static one => one.Name.Length).At;
    }

    static void List(List<Sight> seen)
    {
        // Whole-number division sorts into bands of 8 pixels, each read from left to right: y 40
        // to 47 gives 5, and 48 starts the next band.
        foreach (var (name, at) in seen.OrderBy(static one => (int)one.At.Y / LineHeight).ThenBy(static one => one.At.X))
            Console.WriteLine($"  {at.X:0},{at.Y:0} {name}");
    }

    public static Vector2 FindPrice()
    {
        var tags = new List<TagController>();
        SceneLoader.FindAll(tags);
        var tag = tags.Find(static tag => tag.IsActiveAndEnabled) ?? throw new Failure("Nothing is for sale here");
        return Area.Of(tag).ScreenPoint(new(0.5f));
    }

    // ---- texts that are new since the last look

    const int LooksEvery = 12; // frames

    /// <summary>
    /// Holds the texts of the last look only, without their digits, so a text that vanishes for one
    /// look is news when it returns.
    /// </summary>
    static readonly HashSet<string> known = [];
    static int frames;

    public static bool Watches;

    public static void Watch()
    {
        // The counter moves only while Watches is set. At 60 steps a second, every twelfth gives
        // five looks a second, and a text that comes and goes between two looks is not reported.
        if (!Watches || ++frames % LooksEvery != 0) return;
        var now = Texts().Select(static text => text.Name).DistinctBy(WithoutDigits).ToArray();
        // The comparison has to come before known is replaced below. "80 km/h" after "75 km/h" is
        // no news, as both are stored as " km/h"; at the first look everything is news.
        string news = string.Join(" | ", now.Where(static text => !known.Contains(WithoutDigits(text))));
        known.Clear();
        known.UnionWith(now.Select(WithoutDigits));
        if (news.Length > 0) Console.WriteLine($"~ {news}");
    }

    /// <summary>A clock or a balance that changes is no news.</summary>
    public static string WithoutDigits(string text) => string.Concat(text.Where(static letter => !char.IsDigit(letter)));

    // ---- where the player is

    public static void TellAll()
    {
        if (UserDetails.Instance is { } player)
            Console.WriteLine($"  {player.Account.Username}: cash {CurrencyManager.Cash}, gold {CurrencyManager.Gold}, gems {CurrencyManager.Gem}, "
                + $"experience {player.Progress.Xp}, {player.OwnedCarKeys.Count} cars");
        if (StatisticsTracker.Stats is { } won)
            Console.WriteLine($"  races won: sprint {won.SpeedRaceWins}, drag {won.DragWins}, drift {won.DriftRaceWins}; {won.BetsWon} of them for a pot");
        Console.WriteLine($"  {Traveller.Whereabouts}");
        Console.WriteLine($"  screen: {Screen}");
        Console.WriteLine($"  room: {Room}");
    }

    /// <summary>Whose cars stand in the room, who sits in them, and who walks.</summary>
    public static void ListCars()
    {
        foreach (var car in VehicleManager.All)
        {
            string seats = string.Join(", ", car.GetSeatOccupants().Select(static one => $"{one.Character.Nickname} on {one.SeatIndex}"));
            // The owner is looked up among the players now in the room, so a car whose owner is
            // not there is shown as of "nobody".
            var owners = RoomRunner.Players.Where(one => RoomRunner.UserIdOf(one) == car.VehicleOwnerUserId);
            Console.WriteLine($"  {car.Name} of {owners.Select(static one => RoomRunner.NameOf(one, "you")).FirstOrDefault("nobody")}, "
                + $"simulated by {car.NetworkedObject.StateAuthority}, at {Traveller.Show(car.Transform)}: {(seats.Length > 0 ? seats : "empty")}"
                + $"{(car.IsForSale ? $", for sale at {car.SalePriceCash}" : car.IsLocked ? ", locked" : "")}"
                + $"{(car.IsIntangible ? ", a ghost" : "")}{LooksOf(car.carManager)}");
        }
        var people = new List<CharacterManager>();
        SceneLoader.FindAll(people);
        // Seated people are already listed with their car. An emote index below 0 prints nothing,
        // while 0 counts as an emote.
        foreach (var person in people.Where(static one => !one.IsInVehicle))
            Console.WriteLine($"  {person.Nickname} on foot at {Traveller.Show(person.Transform)}"
                + (person.characterAnimator.currentEmoteIndex is >= 0 and var emote ? $", emote {emote}" : ""));
    }

    static string LooksOf(CarManager car)
    {
        var (lamps, paints) = (car.carLightManager, car.carPaintManager);
        // Scales each colour part from the range 0 to 1 up to 255, so 0.2 is printed as 51.
        var paint = paints.MaterialOf(CarMaterial.Paint).GetColor("_BaseColor") * 255;
        return $"; paint {paint.X:0} {paint.Y:0} {paint.Z:0}{(paints.OverlayTexture != null ? " with decals" : "")}{(lamps.HeadlightOn ? ", headlamps" : "")}"
            + $"{(lamps.currentBlinkState == CarLightManager.BlinkState.None ? "" : $", blinks {lamps.currentBlinkState}")}"
            + $"{(car.vehicleManager.vehicleSoundManager.IsHornHeld ? ", honks" : "")}";
    }

    static string Screen
    {
        get
        {
            if (LoadingScreenSingleton.Instance is LoadingScreenSingleton { isVisible: true }) return "loading";
            // Without a CanvasElementsManager the pattern fails just as it does with the overlay
            // None, and the answer is plain "road".
            string scene = GameState.IsInMenu ? $"menu, {MenuTransitionManager.Instance?.CurrentState}"
                : CanvasElementsManager.Instance is CanvasElementsManager { ActiveOverlay: not GameplayOverlay.None } road ? $"road, {road.ActiveOverlay}"
                : "road";
            var panels = new List<FocusPanel>();
            SceneLoader.FindAll(panels);
            string open = string.Join(", ", panels.Where(static panel => panel.IsActiveAndEnabled).Select(static panel => panel.Name));
            return open.Length > 0 ? $"{scene}; open: {open}" : scene;
        }
    }

    static string Room
    {
        get
        {
            // This check comes first because the lines below take
            // NetworkConnectionManager.Instance as present.
            if (!RoomRunner.IsRunning) return "none";
            var rooms = NetworkConnectionManager.Instance!;
            string players = string.Join(", ", RoomRunner.Players.Select(static player => RoomRunner.NameOf(player, "you")));
            return rooms.IsSingleplayer ? "alone" : $"{rooms.Runner?.SessionName}, {RoomRunner.Players.Count} players: {players}";
        }
    }
}
