/*
 * Builds the panels for experience, unlocked items, rewards and finds. Levels and unlocked items
 * go into the News zone, rewards and finds into Won. Most builders return the widgets they made,
 * and the caller keeps and updates them, since nothing is remembered here. BuildLevel and
 * BuildReward put such a panel on a screen together with the driver's instruments, using fixed
 * values.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>An item of the store that a new level has opened.</summary>
public readonly record struct UnlockedItem(string Name, Icon Icon, StoreTier Tier);

/// <summary>What the player has won: experience, levels, money, finds.</summary>
public static class GrowthHuds
{
    public static readonly UnlockedItem[] Items =
    [
        new("Race turbo", Icons.Turbo, StoreTier.A), new("Vento rims", Icons.Wheel, StoreTier.B),
        new("Swan spoiler", Icons.Spoiler, StoreTier.C), new("Pearl paint", Icons.Paint, StoreTier.E),
    ];

    public static void BuildLevel(Area screen)
    {
        DrivingHud.AddDriver(screen, 142);
        // The text and the filled part are passed separately and have to agree: 4120 / 4500 is
        // about 0.92.
        AddLevel(screen, 27, 28, "4120/4500", 0.92f);
    }

    public static void BuildReward(Area screen)
    {
        DrivingHud.AddDriver(screen, 64);
        AddReward(screen, "+ 1,500 <sprite=0>", Icons.Drift);
    }

    /// <param name="levelUp">shown and shaken when the line has run over its end</param>
    public static (Text Level, Text Next, Text Experience, LaneLine Fill) AddLevel(
        Area screen, int level, int next, string experience, float part, string levelUp = "")
    {
        var row = screen.In(HudZone.News, "Level").Panel("Level", padding: 14).Row(20);
        var now = Number(level, Ink.Text);
        var middle = row.Column(9);
        middle.Grow = 1;
        // A level-up title takes the place of the experience, so the text returned as Experience
        // is then that title.
        var text = levelUp.Length > 0 ? middle.Running(levelUp, Letters.Title, 0.5f, Ink.EmberLight, 0.5f)
            : middle.Text($"<sprite=3> {experience}", Letters.Lead, align: 0.5f);
        var fill = middle.Lane(part, Ink.Ember);
        (fill.Thickness, fill.Dash) = (6, 18);
        // The next level is added only now, because the row takes its children in the order of the
        // calls: level, line, next level.
        return (now, Number(next, Ink.Soft), text, fill);

        Text Number(int level, SKColor color) => row.Text($"LVL\n<size=250%><line-height=82%>{level}", Letters.LabelBold, color, 0.5f);
    }

    public static void AddUnlocked(Area screen, string title, IReadOnlyList<UnlockedItem> unlocked)
    {
        var panel = screen.In(HudZone.News, "Unlocked").Panel("Unlocked", padding: 9, gap: 5);
        panel.Text(title, Letters.LabelBold, align: 0.5f);
        var row = panel.Row(8, 0.5f);
        foreach (var item in unlocked)
        {
            var slot = row.Column(3, item.Name);
            // A fixed width keeps the tiles equal whatever the names. Four items take 4 × 91 plus
            // three gaps of 8, which is 388.
            slot.SizeDelta = new(91, 0);
            var tile = slot.Child<Image>("Tier");
            (tile.Color, tile.Radius) = (ColorSheet.Instance.GetTierColor(item.Tier), Surfaces.Segment);
            tile.Area.SizeDelta = new(0, 38);
            // The icon's colour is derived from the tile's, so the tile must have its tier colour
            // by now.
            tile.Area.Icon(item.Icon, 27, Ink.On(tile.Color)).Area.Fill();
            slot.Text(item.Name, Letters.Label, align: 0.5f).SmallestSize = 11;
        }
    }

    // ---- below the balances

    /// <summary>Leans further while it still grows.</summary>
    public static Text AddReward(Area screen, string amount, Icon? source, bool isGrowing = false)
    {
        // Shared by standing and growing rewards: isGrowing only adds the streaks and the stronger
        // lean. A null source leaves out the icon.
        var row = screen.In(HudZone.Won, "Reward").Row(12, 1);
        row.SizeDelta = new(0, 52);
        row.Dim(0.2f);
        row.Streaks(isGrowing ? 0.8f : 0, 60, 30);
        if (source is not null) row.Icon(source, 28).HasShadow = true;
        return row.Running(amount, Letters.Headline, isGrowing ? 0.4f : 0);
    }

    /// <summary>Things that are hidden in the world, and the car that all of them together win.</summary>
    public static Text AddFind(Area screen, string count, string target, string? prize)
    {
        var row = BeginFind(screen, prize);
        row.Spring();
        row.Icon(Icons.Search, 20, Ink.Soft);
        // Count and target are joined without a separator, so the target brings its own: "3" and
        // "/10" give "3/10".
        return row.Text($"{count}<size=18><color=#B9BFCE>{target}", Letters.Headline);
    }

    /// <summary>Stays until it is claimed.</summary>
    public static Button AddFoundAll(Area screen, string? prize)
    {
        // The button is returned without a handler; the caller attaches the claiming and removes
        // the panel.
        var claim = BeginFind(screen, prize).Button("Claim", Icons.Garage, ButtonKind.Paper, new("Y", ""));
        claim.Area.Grow = 1;
        return claim;
    }

    /// <summary>
    /// The common start of both find panels. A null prize leaves out the car, and the row begins
    /// with whatever the caller adds.
    /// </summary>
    static Area BeginFind(Area screen, string? prize)
    {
        var row = screen.In(HudZone.Won, "Find").Panel("Find", padding: 10).Row(10);
        if (prize is not null) row.Car(prize, 104, 60);
        return row;
    }
}
