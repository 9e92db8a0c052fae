using Kestrava.Engine.Interface;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Events.Online;

/// <summary>Somebody in the lobby of a race.</summary>
public readonly record struct Racer(string Name, int Score, int Stake, bool IsReady, bool IsYou = false, bool IsHost = false);

/// <summary>What a panel of a race can be asked to do.</summary>
public enum RacePress { Pot, Normal, Go, Exit, InviteAll, Raise, Ready, Rematch }

/// <summary>Races against others: the way in, the lobby, the result.</summary>
public static class RaceScreens
{
    const int Places = 8;

    static readonly Racer[] racers =
    [
        new("Mirela", 618, 1500, false, IsYou: true, IsHost: true), new("Jonas", 571, 1500, true), new("tvora_k", 559, 1000, true),
        new("Ada Lind", 604, 1000, false), new("Bo", 488, 1000, true),
    ];

    static readonly (string Place, string Reward)[] awards =
    [
        ("1ST", "12,000 <sprite=0>"), ("2ND", "8,000 <sprite=0>"), ("3RD", "5,000 <sprite=0>"), ("4TH", "2,000 <sprite=0>"),
        ("5TH", "1,000 <sprite=0>"),
    ];

    // ---- the way in

    public static void BuildEntrance(Area screen)
    {
        DrivingHud.AddDriver(screen, 8);
        AddEntrance(screen, "Drift", "Round the Lantern, 3.8 km", isPot: true, "Entry Fee :  <sprite=0> 1,000", "Create", _ => { });
    }

    /// <summary>Somebody else has chosen already.</summary>
    public static void BuildEntranceJoin(Area screen)
    {
        DrivingHud.AddDriver(screen, 8);
        AddEntrance(screen, "Sprint", "Motorway Mile, 3.1 km", isPot: false, "Entry Fee :  <sprite=0> 0", "Join", _ => { }, 3);
    }

    /// <param name="waiting">drivers in a lobby that is open already; its host has chosen the prize</param>
    public static Area AddEntrance(
        Area screen, string race, string course, bool isPot, string fee, string go, Action<RacePress> pressed, int waiting = 0)
    {
        var icon = race switch { "Drag" => Icons.DragRace, "Drift" => Icons.Drift, _ => Icons.Cruise };
        var panel = EventScreens.AddCard(screen, new(icon, race, course));
        var modes = panel.Row(8);
        Mode("POT RACE", "Everybody pays in,\nthe winner takes it", Icons.Cash, isPot, RacePress.Pot);
        Mode("NORMAL RACE", "Free, with a reward\nfor each place", Icons.Trophy, !isPot, RacePress.Normal);
        var below = panel.Row();
        below.Text(fee, Letters.BodyBold).Area.Grow = 1;
        if (waiting > 0) below.Text($"{waiting} are waiting", Letters.Label, Ink.Rising);
        var plus = waiting > 0 ? Icons.Players : Icons.Plus;
        EventScreens.AddAnswers(panel, go, plus, () => pressed(RacePress.Go), () => pressed(RacePress.Exit));
        return panel;

        void Mode(string name, string says, Icon sign, bool isChosen, RacePress press)
        {
            var card = modes.Pressable(name, PressGround.Card, 12, isChosen);
            (card.Area.Grow, card.Area.SizeDelta, card.IsInteractable) = (1, new(1, 112), waiting == 0);
            card.Clicked += () => pressed(press);
            var head = card.Area.Row();
            head.Icon(sign, 22, isChosen ? null : Ink.Soft);
            head.Spring();
            if (isChosen) head.Icon(Icons.Check, 15);
            card.Area.Spring();
            card.Area.Text(name, Letters.LabelBold with { Track = 0.03f }, isChosen ? null : Ink.Soft);
            card.Area.Text(says, Letters.Micro with { Track = 0, Weight = Weight.Medium }, Ink.Soft);
        }
    }

    // ---- the lobby

    public static void BuildPotLobby(Area screen) =>
        AddLobby(screen, "Drift", true, "Round the Lantern, 3.8 km", racers, "12", hasRaisedLast: false, _ => { });

    public static void BuildPotLobbyRaised(Area screen)
    {
        Racer[] ready = [.. racers.Select(racer => racer with { IsReady = true })];
        AddLobby(screen, "Drift", true, "Round the Lantern, 3.8 km", ready, "4", hasRaisedLast: true, _ => { });
    }

    public static void BuildNormalLobby(Area screen) =>
        AddLobby(screen, "Sprint", false, "Motorway Mile, 3.1 km", racers[..1], "", hasRaisedLast: false, _ => { });

    /// <param name="seconds">until the start; empty while too few drivers are there</param>
    public static void AddLobby(
        Area screen, string race, bool isPot, string course, Racer[] racers, string seconds, bool hasRaisedLast, Action<RacePress> pressed)
    {
        screen.Object.Add<FocusPanel>();
        var page = screen.FullPage(top: 72);
        AddHead(page, race, isPot, $"{course}, {racers.Length} of {Places} drivers", seconds);
        var table = page.Child("Drivers").Band(1, 404, right: 380, y: 86);
        table.Object.Add<Grid>(grid => (grid.Columns, grid.Gap, grid.CellHeight) = (2, Surfaces.CardGap, 92));
        foreach (var racer in racers) AddRacer(table, racer, isPot);
        for (int i = racers.Length; i < Places; i++)
            if (i == racers.Length) table.Button("Invite all", Icons.FriendAdd).Clicked += () => pressed(RacePress.InviteAll);
            else AddFree(table);
        var side = page.Panel("Prize", Ground.Card, gap: 16).Hang(At.TopRight, 360, 404, y: 86);
        if (isPot) AddPot(side, hasRaisedLast, () => pressed(RacePress.Raise));
        else AddAwards(side, racers.Length);
        var leave = page.Button("Leave", Icons.Back, hint: Hint.Back);
        leave.Area.Hang(At.TopLeft, 0, 56, y: 508);
        leave.Clicked += () => pressed(RacePress.Exit);
        var ready = page.MainButton("Ready", Icons.Check, Hint.Confirm);
        ready.IsInteractable = !racers.First(racer => racer.IsYou).IsReady;
        ready.Area.Hang(At.TopRight, 360, 56, y: 508);
        ready.Clicked += () => pressed(RacePress.Ready);
    }

    static void AddHead(Area page, string race, bool isPot, string says, string seconds)
    {
        var head = page.Row(18, name: "Head").Band(1, 58);
        head.Signboard(race == "Drift" ? Icons.Drift : Icons.Cruise, Ink.Primary, 58);
        var words = head.Column(5);
        words.Grow = 1;
        words.Text(race, Letters.Headline);
        var below = words.Row();
        below.Tag(isPot ? "POT RACE" : "NORMAL RACE", isPot ? Ink.Gold : Ink.Cash);
        below.Text(says, Letters.Label, Ink.Soft);
        if (seconds.Length == 0)
        {
            head.Text("Waiting for a second driver", Letters.Body, Ink.Soft);
            return;
        }
        head.Text("Starts in", Letters.Body, Ink.Soft);
        bool isNear = seconds.Length == 1;
        head.Running(seconds, Letters.Hero, isNear ? 0.8f : 0, isNear ? Ink.EmberLight : null, 1).Area.SizeDelta = new(62, 0);
    }

    static void AddRacer(Area table, Racer racer, bool isPot)
    {
        var card = table.Panel(racer.Name, racer.IsYou ? Ground.ChosenCard : Ground.Card, 0);
        var row = card.Row(14);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(16, 0));
        row.Avatar(racer.Name, racer.IsYou, 48);
        var words = row.Column(6);
        words.Grow = 1;
        var name = words.Row(8);
        name.Text(racer.Name, Letters.BodyBold).IsLiteral = true;
        if (racer.IsHost) name.Icon(Icons.Host, 15, Ink.Gold);
        var below = words.Row(10);
        below.Plate(racer.Score, 20);
        below.Icon(racer.IsReady ? Icons.Check : Icons.Clock, 14, racer.IsReady ? Ink.Rising : Ink.Faint);
        below.Text(racer.IsReady ? "Ready" : "Not ready", Letters.Label, racer.IsReady ? Ink.Rising : Ink.Faint);
        if (isPot) row.Text($"{racer.Stake:N0} <sprite=0>", Letters.BodyBold);
    }

    static void AddFree(Area table)
    {
        var free = table.Panel("Free", Ground.Card, 0);
        free.Object.Add<Group>().Alpha = 0.5f;
        free.Text("Free", Letters.LabelBold, Ink.Faint, 0.5f).Area.Grow = 1;
    }

    /// <summary>One may raise again only after somebody else has.</summary>
    static void AddPot(Area side, bool hasRaisedLast, Action raise)
    {
        var total = side.Column(4);
        total.Text("Total pot", Letters.Body, Ink.Soft);
        total.Text(hasRaisedLast ? "6,500 <sprite=0>" : "6,000 <sprite=0>", Letters.Hero with { Size = 46 });
        side.Line();
        var entry = side.Row();
        entry.Text("Your entry", Letters.Body, Ink.Soft).Area.Grow = 1;
        entry.Text(hasRaisedLast ? "2,000 <sprite=0>" : "1,500 <sprite=0>", Letters.BodyBold);
        int own = hasRaisedLast ? 2000 : 1500;
        side.Child<PotShares>("Shares", shares => shares.Stakes = [own, 1500, 1000, 1000, 1000]);
        side.Spring();
        AddRaise(side, "+ 500", !hasRaisedLast).Clicked += raise;
        string says = hasRaisedLast ? "You can raise again after another driver has." : "Whoever raises puts more into the pot.";
        side.Text(says, Letters.Label, Ink.Soft, 0.5f).Wraps = true;
    }

    static Button AddRaise(Area side, string label, bool canRaise)
    {
        var button = side.Button("", kind: ButtonKind.Quiet);
        (button.Area.SizeDelta, button.IsInteractable) = (new(0, 56), canRaise);
        button.Object.Add<Row>(row => (row.Gap, row.Align) = (10, 0.5f));
        var ground = button.Area.Child<Image>("Ground");
        (ground.Color, ground.Radius) = (canRaise ? Ink.Cash : SKColors.Transparent, Surfaces.Button);
        ground.Area.IgnoresLayout = true;
        ground.Area.Fill();
        var ink = canRaise ? Ink.Dark : Ink.Faint;
        button.Area.Text(label, Letters.Lead, ink);
        button.Area.Icon(Icons.Cash, 22, ink);
        return button;
    }

    static void AddAwards(Area side, int racers)
    {
        side.Text("Prize Pool 12,000 <sprite=0>", Letters.Lead);
        side.Line();
        for (int i = 0; i < awards.Length; i++)
        {
            var row = side.Row();
            var ink = i < racers ? Ink.Text : Ink.Faint;
            row.Child<PlacePlate>("Place", plate => plate.Place = i + 1);
            row.Text(awards[i].Place, Letters.BodyBold, ink).Area.Grow = 1;
            row.Text(awards[i].Reward, Letters.BodyBold, ink);
        }
        side.Spring();
        side.Text("More drivers, more prizes.", Letters.Label, Ink.Soft, 0.5f);
    }

    // ---- the result

    public static void BuildWin(Area screen)
    {
        var confetti = screen.Child<Confetti>(); // behind the sheet, so that nothing flies over the words
        confetti.Area.Fill();
        confetti.Play();
        AddResult(screen, "Drift Race", true, 1, "ST\nPLACE", "YOU WIN!", "YOUR REWARD: 6,000 <sprite=0>", true, _ => { });
    }

    public static void BuildLoss(Area screen) =>
        AddResult(screen, "Sprint Race", false, 4, "TH\nPLACE", "YOU LOST!", "YOUR REWARD: 0 <sprite=0>", false, _ => { });

    public static void AddResult(
        Area screen, string title, bool isPot, int place, string order, string status, string reward, bool isGood,
        Action<RacePress> pressed)
    {
        screen.Object.Add<FocusPanel>();
        var sheet = screen.SideSheet(top: 64);
        var head = sheet.Column(8);
        head.Text(title, Letters.Headline);
        head.Row().Tag(isPot ? "POT RACE" : "NORMAL RACE", isPot ? Ink.Gold : Ink.Cash);
        var line = sheet.Row(12);
        line.SizeDelta = new(0, 150);
        line.Object.Get<Row>()!.Padding = new(place == 1 ? -32 : -4, 0, 0, 0); // figures are all as wide, and a 1 is narrow
        line.Running(place.ToString(), Letters.Hero with { Size = 168 }, 0.2f, PlacePlate.ColorOf(place)).HasShadow = false;
        line.Text(order, Letters.Headline, Ink.Soft);
        sheet.Text(status, Letters.Headline, isGood ? Ink.Success : Ink.Falling);
        sheet.Text(reward, Letters.Lead);
        sheet.Spring();
        var again = sheet.MainButton("Rematch", Icons.Undo, Hint.Confirm);
        again.Area.SizeDelta = new(0, 56);
        again.Clicked += () => pressed(RacePress.Rematch);
        var exit = sheet.Button("Exit", hint: Hint.Back);
        exit.Area.SizeDelta = new(0, 48);
        exit.Clicked += () => pressed(RacePress.Exit);
    }
}

/// <summary>What each driver has put into the pot; yours comes first.</summary>
public sealed class PotShares : Graphic, IContent
{
    public int[] Stakes = [];

    public float NaturalWidth => 200;
    public float HeightAt(float width) => 8;

    protected override void Draw(Pen pen)
    {
        float x = 0, unit = (pen.Width - 4 * (Stakes.Length - 1)) / MathF.Max(1, Stakes.Sum());
        for (int i = 0; i < Stakes.Length; i++)
        {
            pen.Box(SKRect.Create(x, 0, Stakes[i] * unit, pen.Height), i == 0 ? Ink.Ember : Ink.Light.WithAlpha(110), 2);
            x += Stakes[i] * unit + 4;
        }
    }
}
