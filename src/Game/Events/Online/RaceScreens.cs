/*
 * Builds what a player sees of a race against others: the entrance card, the lobby and the result
 * sheet, each added to the Area that the caller passes in. The static builders keep nothing
 * between calls. They read a snapshot such as LobbyPage or the race outcome, lay out widgets from
 * it and report clicks through the caller's callback as a RacePress, so what a click does is
 * decided elsewhere. Two of them hand back live texts: AddLobby returns the countdown, which stays
 * empty until ShowCountdown fills it, and AddResult returns the note about an unpaid pot.
 * PotShares is the bar that the lobby of a pot race draws from the stakes.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Sessions;
using SkiaSharp;

namespace Kestrava.Game.Events.Online;

/// <summary>A driver in the lobby of a race.</summary>
/// <param name="Score">of the driver's car; 0 while unknown</param>
public readonly record struct Racer(string Name, ProfilePicture? Picture, int Score, StoreTier Tier, int Stake, bool IsReady, bool IsYou, bool IsHost);

/// <summary>Everything that a lobby shows.</summary>
/// <param name="Awards">for each place, when there is no pot</param>
public sealed record LobbyPage(
    Icon Icon, string Race, bool IsPot, string Course, Racer[] Racers, int Places, int TotalPot, int Raise, bool CanRaise,
    IReadOnlyList<Reward> Awards);

/// <summary>The buttons on the panels of a race.</summary>
public enum RacePress { Pot, Normal, Go, Exit, InviteAll, Raise, Rematch }

/// <summary>Races against others: the way in, the lobby, the result.</summary>
public static class RaceScreens
{
    const float LongestName = 160; // units, so that the stake beside it can be read
    /// <summary>
    /// Used by WhyWithoutPlace when the outcome brings no reason of its own.
    /// </summary>
    const string BrokenOff = "You lost the connection before the places were known.";
    public const string LastPrize = "The others were still racing. You have the prize for the last place.";
    public const string Alone = "Nobody is here to race you.";
    public const string FateOfPot = "The winner gets the pot. If nobody wins, you get your entry back.";
    const string WhenPotIsPaid = "The pot is paid as soon as the other drivers' games confirm your win."; // the server waits for drivers who were just cut off
    const string WhenStakeIsBack = "You get it when the other drivers' games confirm that nobody won.";

    // ---- the way in

    /// <param name="lobby">status of a lobby that is already open, whose host has chosen the prize; null without one</param>
    /// <param name="isUnearned">the player has the fee, but may not pay it from money that was not earned; the card says so</param>
    public static Area AddEntrance(
        Area screen, Icon icon, string race, string course, bool isPot, string fee, bool canPay, string? lobby, bool isUnearned, bool canGo,
        Action<RacePress> pressed)
    {
        var small = Letters.Micro with { Track = 0, Weight = Weight.Medium };
        var panel = EventScreens.AddCard(screen, new(icon, race, course));
        var modes = panel.Row(8);
        Mode("POT RACE", "Everyone pays in,\nthe winner takes it", Icons.Cash, isPot, RacePress.Pot);
        Mode("NORMAL RACE", "Free, with a reward\nfor each place", Icons.Trophy, !isPot, RacePress.Normal);
        var below = panel.Row();
        var costs = below.Text(fee, Letters.BodyBold, canPay ? null : Ink.Falling);
        // The warning about unearned money comes first and hides the one about being alone.
        // Without a connection manager the comparison with true fails, so nothing is said about
        // being alone.
        string? trouble = isUnearned ? Ledger.OnlyEarned : NetworkConnectionManager.Instance?.IsSingleplayer == true ? Alone : null; // before the player pays
        // One text serves two purposes: a warning replaces the status of the lobby, and without
        // either it stays empty.
        var says = trouble is null ? below.Text(lobby ?? "", Letters.Label, canGo ? Ink.Rising : Ink.Soft) : below.Text(trouble, small, Ink.Falling);
        // Only a warning is long enough to wrap. The flag then also picks who takes the spare
        // width: the warning itself, or else the fee, which pushes the short status to the far
        // side.
        says.Wraps = trouble is not null;
        (says.Wraps ? says : costs).Area.Grow = 1;
        bool isNew = lobby is null;
        // Creating and joining report the same RacePress.Go, so the caller must know by itself
        // whether a lobby is open.
        var go = EventScreens.AddAnswers(panel, isNew ? "Create" : "Join", isNew ? Icons.Plus : Icons.Players,
            () => pressed(RacePress.Go), () => pressed(RacePress.Exit));
        // The caller's canGo alone decides. Neither canPay nor the warning above disables the
        // button here, they only change what is written.
        go.IsInteractable = canGo;
        go.IsFinal = isPot && !isNew; // the host may have opened the pot while the driver was choosing a free race
        return panel;

        void Mode(string name, string says, Icon sign, bool isChosen, RacePress press)
        {
            // With a lobby open, both cards still show which prize applies but cannot be pressed,
            // and neither gets the shortcut below.
            var card = modes.Pressable(name, PressGround.Card, 12, isChosen);
            (card.Area.Grow, card.Area.SizeDelta, card.IsInteractable) = (1, new(1, 84), lobby is null);
            card.Clicked += () => pressed(press);
            if (!isChosen && lobby is null) // no arrow keys here: they steer the car
            {
                // Mode is called once with isPot and once with its opposite, so just one card is
                // unchosen and a single key can stand for "the other prize". The key sits on that
                // card, so the entrance has to be built again after a switch.
                card.Area.Cap(RoadKeys.OtherPrize);
                var key = card.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (card, Key.J, PadButton.Up));
                card.Object.Add<GivesWay>(way => way.Key = key);
            }
            var head = card.Area.Row(8);
            head.Icon(sign, 20, isChosen ? null : Ink.Soft);
            var title = head.Text(name, Letters.LabelBold with { Track = 0.03f }, isChosen ? null : Ink.Soft);
            (title.SmallestSize, title.Area.Grow) = (9, 1);
            card.Area.Spring();
            card.Area.Text(says, small, Ink.Soft);
        }
    }

    /// <summary>On a gamepad the same button answers a notification at the top left, which takes precedence.</summary>
    sealed class GivesWay : Component
    {
        [Needed] public KeyPress Key = null!;

        /// <summary>
        /// Only a clash matters: while the two labels differ, the key stays on whatever the HUD
        /// shows. If they are the same, it is off as long as the notice zone is taken. A missing
        /// HUD counts as not taken.
        /// </summary>
        protected override void Frame() =>
            Key.IsEnabled = RoadKeys.OtherPrize.Text != RoadKeys.Yes.Text || TopHudController.Instance?.IsTaken(HudZone.Notice) != true;
    }

    // ---- the lobby

    /// <returns>the countdown's label and its seconds</returns>
    public static (Text Says, Text Seconds) AddLobby(Area screen, LobbyPage lobby, Action<RacePress> pressed)
    {
        var page = screen.FullPage().Hang(At.Middle, 1104, 564); // centred, even in a tall window
        var countdown = AddHead(page, lobby);
        // The inset of 380 leaves room for the prize panel, 360 wide, and a gap of 20. Height and
        // offset match that panel's, so change them together.
        var table = page.Child("Drivers").Band(1, 404, right: 380, y: 86);
        table.Object.Add<Grid>(grid => (grid.Columns, grid.Gap, grid.CellHeight) = (2, Surfaces.CardGap, 92));
        foreach (var racer in lobby.Racers) AddRacer(table, racer, lobby.IsPot);
        if (lobby.Racers.Length < lobby.Places)
        {
            var invite = table.Button("Invite all", Icons.FriendAdd);
            invite.IsFirst = true; // keeps the focus: each new driver moves this button, and "Leave" may become the nearest one
            invite.Clicked += () => pressed(RacePress.InviteAll);
        }
        // The invite button already fills one place, hence the start at one more than the number
        // of racers. With 3 racers and 8 places, i runs from 4 to 7: 3 cards, the button and 4
        // free places make 8. A full lobby gets neither button nor free places.
        for (int i = lobby.Racers.Length + 1; i < lobby.Places; i++) AddFree(table);
        var side = page.Panel("Prize", Ground.Card, gap: 16).Hang(At.TopRight, 360, 404, y: 86);
        if (lobby.IsPot) AddPot(side, lobby, () => pressed(RacePress.Raise));
        else AddAwards(side, lobby);
        var leave = page.Button("Leave", Icons.Back, hint: Hint.Back);
        // 508 and the height of 56 add up to the page's 564, below the table and the prize panel,
        // which end at 86 + 404 = 490.
        leave.Area.Hang(At.TopLeft, 0, 56, y: 508);
        leave.Clicked += () => pressed(RacePress.Exit);
        leave.AddEscape();
        return countdown;
    }

    static (Text Says, Text Seconds) AddHead(Area page, LobbyPage lobby)
    {
        var head = page.Row(18, name: "Head").Band(1, 58);
        head.Signboard(lobby.Icon, Ink.Primary, 58);
        var words = head.Column(5);
        words.Grow = 1;
        words.Text(lobby.Race, Letters.Headline);
        var below = words.Row();
        below.Tag(lobby.IsPot ? "POT RACE" : "NORMAL RACE", lobby.IsPot ? Ink.Gold : Ink.Cash);
        below.Text($"{lobby.Course}, {lobby.Racers.Length} of {lobby.Places} drivers", Letters.Label, Ink.Soft);
        var says = head.Text("", Letters.Body, Ink.Soft);
        var seconds = head.Running("", Letters.Hero, align: 1);
        // The fixed width keeps the label beside it from moving when the number loses a digit.
        seconds.Area.SizeDelta = new(62, 0);
        return (says, seconds);
    }

    /// <summary>The last ten seconds are slanted and highlighted.</summary>
    public static void ShowCountdown((Text Says, Text Seconds) countdown, int seconds, string waitsFor)
    {
        // Zero or less means that no countdown is running: the label then says what the lobby
        // waits for, and the number is blank.
        countdown.Says.Content = seconds > 0 ? "Starts in" : waitsFor;
        countdown.Seconds.Content = seconds > 0 ? seconds.ToString() : "";
        // Highlighted from 9 downwards, while 10 is still plain. Colour and style are set on each
        // call, so a countdown that starts anew loses the highlight.
        countdown.Seconds.Color = seconds < 10 ? Ink.EmberLight : Ink.Text;
        countdown.Seconds.Style = Letters.Hero.Hasty(seconds < 10 ? 0.8f : 0);
    }

    static void AddRacer(Area table, Racer racer, bool isPot)
    {
        var card = table.Panel(racer.Name, racer.IsYou ? Ground.ChosenCard : Ground.Card, 0);
        var row = card.Row(14);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(16, 0));
        row.Avatar(racer.Name, racer.IsYou, 48).Picture = racer.Picture;
        var words = row.Column(6);
        words.Grow = 1;
        var name = words.Row(8);
        // Other texts here carry sprite tags, but a name comes from a player, so it is shown
        // literally. It shrinks to size 11 and is cut if it is still too long.
        var who = name.Text(racer.Name, Letters.BodyBold);
        (who.IsLiteral, who.Cuts, who.SmallestSize) = (true, true, 11);
        // Only long names get a fixed width. A short one keeps its own, so that the host's icon
        // stands right beside it.
        if (who.NaturalWidth > LongestName) who.Area.SizeDelta = new(LongestName, 0);
        if (racer.IsHost) name.Icon(Icons.Host, 15, Ink.Gold);
        var below = words.Row(10);
        if (racer.Score > 0) below.Plate(racer.Score, 20, racer.Tier);
        below.Icon(racer.IsReady ? Icons.Check : Icons.Clock, 14, racer.IsReady ? Ink.Rising : Ink.Faint);
        below.Text(racer.IsReady ? "Ready" : "Not ready", Letters.Label, racer.IsReady ? Ink.Rising : Ink.Faint);
        if (isPot) row.Text($"{racer.Stake:N0} <sprite=0>", Letters.BodyBold);
    }

    static void AddFree(Area table)
    {
        var free = table.Panel("Free", Ground.Card, 0);
        // The group fades the card together with its text.
        free.Object.Add<Group>().Alpha = 0.5f;
        free.Text("Free place", Letters.LabelBold, align: 0.5f).Area.Grow = 1;
    }

    /// <summary>Players may raise again only after someone else has.</summary>
    static void AddPot(Area side, LobbyPage lobby, Action raise)
    {
        var total = side.Column(4);
        total.Text("Total pot", Letters.Body, Ink.Soft);
        total.Text($"{lobby.TotalPot:N0} <sprite=0>", Letters.Hero with { Size = 46 });
        side.Line();
        // Racer is a struct, so if no racer is marked as the player this gives an entry of 0 and
        // does not fail.
        int own = lobby.Racers.FirstOrDefault(static racer => racer.IsYou).Stake;
        var entry = side.Row();
        entry.Text("Your entry", Letters.Body, Ink.Soft).Area.Grow = 1;
        entry.Text($"{own:N0} <sprite=0>", Letters.BodyBold);
        // The player's own stake must come first, because PotShares colours by index alone. The
        // others follow in the order of the page.
        side.Child<PotShares>("Shares", shares =>
            shares.Stakes = [own, .. lobby.Racers.Where(static racer => !racer.IsYou).Select(static racer => racer.Stake)]);
        side.Spring();
        string says = lobby.CanRaise ? "To raise, you pay more into the pot." : "You can raise again after another driver does.";
        side.Text(says, Letters.Label, Ink.Soft, 0.5f).Wraps = true; // above the button, so that a longer text does not move it
        AddRaise(side, $"+ {lobby.Raise:N0}", lobby.CanRaise).Clicked += raise;
    }

    static Button AddRaise(Area side, string label, bool canRaise)
    {
        // The button's own label stays empty: its text and icon are separate children, set side by
        // side by the row added below.
        var button = side.Button("", kind: ButtonKind.Quiet);
        (button.Area.SizeDelta, button.IsInteractable, button.IsFinal) = (new(0, 56), canRaise, true);
        button.Object.Add<Row>(row => (row.Gap, row.Align) = (10, 0.5f));
        // Added before the label and the icon so that it is drawn behind them.
        var ground = button.Area.Child<Image>("Ground");
        (ground.Color, ground.Radius) = (canRaise ? Ink.Cash : SKColors.Transparent, Surfaces.Button);
        // Otherwise the row would give the ground a cell of its own beside the label and the icon.
        ground.Area.IgnoresLayout = true;
        ground.Area.Fill();
        var ink = canRaise ? Ink.Dark : Ink.Faint;
        button.Area.Text(label, Letters.Lead, ink);
        button.Area.Icon(Icons.Cash, 22, ink);
        return button;
    }

    static void AddAwards(Area side, LobbyPage lobby)
    {
        // Counts only places that a present driver can take: with 3 racers and awards for 5
        // places, the first three are added up. The sum starts from an empty reward, so a list
        // without awards gives 0.
        side.Text($"Prize Pool {Amount(lobby.Awards.Take(lobby.Racers.Length).Aggregate(default(Reward), static (sum, award) => sum + award))}", Letters.Lead);
        side.Line();
        var list = side.Column(8);
        for (int i = 0; i < lobby.Awards.Count; i++)
        {
            var row = list.Row();
            // The places beyond the present number of drivers are listed too, but faint. With 3
            // racers, i = 0 to 2 are in full colour.
            var ink = i < lobby.Racers.Length ? Ink.Text : Ink.Faint;
            row.Child<PlacePlate>("Place", plate => plate.Place = i + 1);
            row.Text($"{i + 1}{EndingOf(i + 1)}", Letters.BodyBold, ink).Area.Grow = 1;
            row.Text(Amount(lobby.Awards[i]), Letters.BodyBold, ink);
        }
        side.Spring();
        if (lobby.Racers.Length < lobby.Awards.Count) side.Text("More drivers, more prizes.", Letters.Label, Ink.Soft, 0.5f);
    }

    /// <summary>
    /// Meant for places up to 20, where only the first three have an ending of their own; 11 to 13
    /// rightly get TH.
    /// </summary>
    public static string EndingOf(int place) => place switch { 1 => "ST", 2 => "ND", 3 => "RD", _ => "TH" };

    /// <summary>
    /// An empty reward is written as a zero, so that the pool, the list and the result still show a
    /// figure.
    /// </summary>
    public static string Amount(Reward reward) => reward.IsEmpty ? "0 <sprite=0>" : reward.ToInlineText();

    // ---- the result

    /// <returns>the note that is shown until the pot has paid the player; null if it owes them nothing</returns>
    public static Text? AddResult(Area screen, string title, bool isPot, OnlineRaceEventManager.OnlineRaceOutcome outcome, Action<RacePress> pressed)
    {
        int placement = outcome.Placement, drivers = outcome.TotalParticipants;
        // Second or third place is good only if somebody came behind: 2nd of 3 is, 2nd of 2 is
        // not. A placement of 0 means no place, and is neither a win nor good.
        bool isWin = placement == 1, isGood = isWin || placement is 2 or 3 && placement != drivers;
        if (isWin)
        {
            var confetti = screen.Child<Confetti>(); // behind the sheet, so that nothing flies over the words
            confetti.Area.Fill();
            confetti.Play();
        }
        var sheet = screen.SideSheet(top: 64);
        var head = sheet.Column(8);
        head.Text(title, Letters.Headline);
        head.Row().Tag(isPot ? "POT RACE" : "NORMAL RACE", isPot ? Ink.Gold : Ink.Cash);
        if (placement > 0) AddPlace(sheet, placement);
        else sheet.Text(WhyWithoutPlace(outcome), Letters.Lead, Ink.Soft).Wraps = true;
        // No verdict if nobody won or the connection broke off. Otherwise a driver without a
        // place, who sank for example, reads that they lost.
        if (!outcome.HasNoWinner && !outcome.HasBrokenOff)
            sheet.Text(isWin ? "YOU WIN!" : isGood ? "GREAT!" : "YOU LOST!", Letters.Headline, isGood ? Ink.Success : Ink.Falling);
        // Points may be null, and then no lines are added.
        foreach (var (name, points) in outcome.Points ?? [])
        {
            var line = sheet.Row(12);
            var who = line.Text(name, Letters.BodyBold);
            (who.IsLiteral, who.Cuts, who.Area.Grow) = (true, true, 1);
            line.Text($"{points:N0} points", Letters.Body, Ink.Soft);
        }
        if (outcome.IsTooLate) sheet.Text("Time ran out before the finish.", Letters.Lead, Ink.Soft).Wraps = true;
        // The first case that fits is shown: a returned stake, then the promise while a pot race
        // is still open and the pot not lost, then the reward. With HasLostPot set, an open race
        // therefore shows the reward.
        sheet.Text(outcome.ReturnedStake > 0 ? $"YOU GET BACK: {outcome.ReturnedStake:N0} <sprite=0>"
            : isPot && outcome is { IsOpen: true, HasLostPot: false } ? FateOfPot
            : $"YOUR REWARD: {Amount(outcome.Reward)}", Letters.Lead).Wraps = true;
        Text? whenPaid = null;
        // An outcome that still carries a pot has a payment outstanding: the whole pot for the
        // winner, the own stake for anyone else. The label goes back to the caller, who can change
        // it once the money has come.
        if (outcome.Pot is not null) (whenPaid = sheet.Text(isWin ? WhenPotIsPaid : WhenStakeIsBack, Letters.Label, Ink.Soft)).Wraps = true;
        sheet.Spring();
        var again = sheet.MainButton("Rematch", Icons.Undo, Hint.Confirm);
        again.Area.SizeDelta = new(0, 56);
        again.Clicked += () => pressed(RacePress.Rematch);
        var exit = sheet.Button("Exit", hint: Hint.Back);
        exit.Area.SizeDelta = new(0, 48);
        exit.Clicked += () => pressed(RacePress.Exit);
        exit.AddEscape();
        return whenPaid;
    }

    /// <summary>
    /// Asked only when there is no placement. Several flags may be set, and the first that fits
    /// wins, so a sunk car is named before a lost connection.
    /// </summary>
    static string WhyWithoutPlace(OnlineRaceEventManager.OnlineRaceOutcome outcome) =>
        outcome.HasSunk ? "The car sank."
        : outcome.HasLeft ? "You left before the finish."
        : outcome.HasBrokenOff ? outcome.WhyCarIsGone ?? BrokenOff : "Nobody reached the finish in time.";

    static void AddPlace(Area sheet, int place)
    {
        var line = sheet.Row(12);
        line.SizeDelta = new(0, 150);
        line.Object.Get<Row>()!.Padding = new(place == 1 ? -32 : -4, 0, 0, 0); // all digits have the same width, and a 1 is narrow
        line.Running(place.ToString(), Letters.Hero with { Size = 168 }, 0.2f, PlacePlate.ColorOf(place)).HasShadow = false;
        line.Text($"{EndingOf(place)}\nPLACE", Letters.Headline, Ink.Soft);
    }
}

/// <summary>What each driver has put into the pot; yours comes first.</summary>
public sealed class PotShares : Graphic, IContent
{
    public int[] Stakes = [];

    public float NaturalWidth => 200;
    /// <summary>
    /// The bar keeps its height at any width; Draw then divides the width it really gets.
    /// </summary>
    public float HeightAt(float width) => 8;

    protected override void Draw(Pen pen)
    {
        // Width per coin, once the gaps of 4 between the shares are taken off. Stakes of 100, 100
        // and 200 on a width of 368 leave 360, so 0.9 per coin: boxes of 90, 90 and 180 at x = 0,
        // 94 and 188. The minimum of 1 prevents a division by zero when nobody has paid anything.
        float x = 0, unit = (pen.Width - 4 * (Stakes.Length - 1)) / MathF.Max(1, Stakes.Sum());
        for (int i = 0; i < Stakes.Length; i++)
        {
            pen.Box(SKRect.Create(x, 0, Stakes[i] * unit, pen.Height), i == 0 ? Ink.Ember : Ink.Light.WithAlpha(110), 2);
            x += Stakes[i] * unit + 4;
        }
    }
}
