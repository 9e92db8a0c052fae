using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions.Manager;

namespace Kestrava.Pilot;

/// <summary>What a player reads on the screen, and where it stands in pixels.</summary>
static class Eyes
{
    const int LineHeight = 8; // pixels; what differs by less stands in one line
    const float Faded = 0.05f;

    // ---- texts

    public static void ListTexts() => List(Texts());

    static IEnumerable<(string Text, Vector2 At)> Texts() =>
        All<Text>().Where(static text => text.Content.Length > 0).Select(static text => (text.Content.Replace('\n', '|'), Middle(text)))
            .Concat(All<ValueLine>().Select(static value => (value.Content, Middle(value))));

    public static bool Reads(string text) => Find(Texts(), text) is not null;

    public static Vector2 FindText(string text) => Find(Texts(), text) ?? throw new Failure($"Nowhere stands \"{text}\"");

    // ---- buttons

    public static void ListButtons() => List(Buttons());

    static IEnumerable<(string Text, Vector2 At)> Buttons() =>
        All<Button>().Where(static button => button.IsUsable).Select(static button => (button.Name, Middle(button)));

    public static Vector2 FindButton(string name) => Find(Buttons(), name) ?? throw new Failure($"There is no button \"{name}\" that can be pressed");

    // ---- both

    /// <summary>What is called so, or else what contains it.</summary>
    static Vector2? Find(IEnumerable<(string Text, Vector2 At)> seen, string wanted)
    {
        var all = seen.Where(one => one.Text.Contains(wanted, StringComparison.OrdinalIgnoreCase)).ToList();
        return all.Count == 0 ? null : all.MinBy(one => one.Text.Length).At;
    }

    static void List(IEnumerable<(string Text, Vector2 At)> seen)
    {
        foreach (var (text, at) in seen.OrderBy(static one => (int)one.At.Y / LineHeight).ThenBy(static one => one.At.X))
            Console.WriteLine($"  {at.X:0},{at.Y:0} {text}");
    }

    static List<T> All<T>() where T : Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found.FindAll(static one => one.IsActiveAndEnabled && IsSeen(Area.Of(one)));
    }

    static Vector2 Middle(Component on) => Area.Of(on).ScreenPoint(new(0.5f));

    static bool IsSeen(Area area)
    {
        var middle = area.ScreenPoint(new(0.5f));
        if (middle.X < 1 || middle.Y < 1 || middle.X > Display.Size.X || middle.Y > Display.Size.Y) return false;
        for (var at = area.Object; at != null; at = at.Parent)
            if (at.Get<Group>() is Group { Alpha: < Faded } || at.Get<Clip>() is Clip clip && !Area.Of(clip).Contains(middle)) return false;
        return true;
    }

    // ---- where the player is

    public static void TellAll()
    {
        if (UserDetails.Instance is { } player)
            Console.WriteLine($"  {player.Account.Username}: cash {CurrencyManager.Cash}, gold {CurrencyManager.Gold}, gems {CurrencyManager.Gem}, "
                + $"experience {player.Progress.Xp}, {player.OwnedCarKeys.Count} cars");
        Console.WriteLine($"  car: {Traveller.Car}");
        Console.WriteLine($"  screen: {Screen}");
        Console.WriteLine($"  room: {Room}");
    }

    static string Screen
    {
        get
        {
            string scene = SceneLoader.Active.Name;
            if (LoadingScreenSingleton.Instance is LoadingScreenSingleton { isVisible: true }) return $"{scene} is loading";
            if (GameState.IsInMenu && MenuTransitionManager.Instance is MenuTransitionManager menu) scene = $"menu, {menu.CurrentState}";
            else if (CanvasElementsManager.Instance is CanvasElementsManager road) scene = $"road, {road.ActiveOverlay}";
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
            if (!RoomRunner.IsRunning) return "none";
            var rooms = NetworkConnectionManager.Instance!;
            string players = string.Join(", ", RoomRunner.Players.Select(static player => RoomRunner.NameOf(player, "himself")));
            return rooms.IsSingleplayer ? "alone" : $"{rooms.Runner?.SessionName}, {RoomRunner.Players.Count} players: {players}";
        }
    }
}
