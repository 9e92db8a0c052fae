using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// Shows new levels when the player comes back to the main menu: the level in large digits, and below it what it has unlocked. On the road, only a small
/// panel announces them.
/// </summary>
public sealed class LevelUpScreen : Component
{
    const int OverMenu = 90, MostCards = 4; // below what opens over the menu

    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    /// <summary>Sets the starting point for players who have not been in the menu yet. Must run before prizes left from the last session are paid.</summary>
    public static void StartCounting()
    {
        if (UserDetails.Instance is { } player) player.SeenLevel ??= ProgressionManager.GetLevelForXp(player.Progress.Xp);
    }

    /// <summary>Opens if the player enters the main menu with a higher level than at the last visit. The player closes it.</summary>
    public static LevelUpScreen? OpenIfRisen()
    {
        if (UserDetails.Instance is not { } player) return null;
        int xp = player.Progress.Xp, level = ProgressionManager.GetLevelForXp(xp), before = player.SeenLevel ?? level;
        if (player.SeenLevel == level) return null;
        player.SeenLevel = level;
        UserDetailsJsonHandler.SaveUserDetails(player);
        if (level <= before) return null;
        var canvas = Canvas.New("Level up", OverMenu);
        Build(canvas, before, level, xp);
        return canvas.Object.Add<LevelUpScreen>();
    }

    static void Build(Canvas canvas, int before, int level, int xp)
    {
        var screen = canvas.Area;
        screen.Object.Add<FocusPanel>();
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.6f);
        left.Area.Pillar(0, 520);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.8f);
        below.Area.Band(0, 330);

        var words = screen.Column(0, "Level").Hang(At.TopLeft, 330, x: Surfaces.Margin, y: 36);
        words.Text("LEVEL UP!", Letters.Headline.Running(), Ink.EmberLight).HasShadow = true;
        var number = words.Text($"{level}", Letters.Hero with { Size = 190 });
        (number.HasShadow, number.Area.SizeDelta) = (true, new(0, 186));
        var progress = words.Row(14);
        var fill = progress.Lane(ProgressionManager.GetLevelProgress(xp), Ink.Ember);
        (fill.Thickness, fill.Area.Grow) = (5, 1);
        string gained = level >= ProgressionManager.MaxLevel ? "MAX"
            : $"{ProgressionManager.GetXpProgressInLevel(xp):N0} / {ProgressionManager.GetLevelCost(level):N0}";
        progress.Text(gained, Letters.BodyBold).HasShadow = true;

        var unlocked = References.StoreItemDatabase?.FindNews(before, level) ?? [];
        var (row, _, _) = ProgressScreen.AddHead(screen, unlocked.Count > 0 ? "YOU'VE UNLOCKED" : "", "");
        var button = row.MainButton("Continue", hint: Hint.Confirm);
        button.Area.SizeDelta = new(216, 52);
        button.Clicked += screen.Object.Destroy;
        button.AddEscape();
        var cards = ProgressScreen.AddCards(screen);
        foreach (var item in unlocked.Take(MostCards))
            cards.PrizeCard(Prize.Of(ProgressionReward.StoreItem(item)), "", PrizeState.Won, 1).SizeDelta = new(1, ProgressScreen.CardHeight);
    }

    protected override void Started()
    {
        Menu.mainPanel!.SetActive(false);
        Menu.Redrawn += Object.Destroy; // the balances can open the store
        ConfettiOverlayController.Instance?.PlayConfetti();
    }

    protected override void Destroyed()
    {
        if (MenuTransitionManager.Instance == null) return;
        Menu.Redrawn -= Object.Destroy;
        if (Menu.CurrentState != MenuState.Main) return;
        Menu.mainPanel!.SetActive(true);
    }
}
