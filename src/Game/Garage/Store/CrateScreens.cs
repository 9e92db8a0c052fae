using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Garage.Store;

/// <summary>Something that was won. <paramref name="For"/> says which car it fits, <paramref name="Car"/> is the model when it is
/// one.</summary>
public sealed record ShownReward(string Title, string Amount, StoreTier Tier, Icon Icon, SKColor Color, string For = "",
    string? Car = null);

/// <summary>
/// A crate on the stage: closed, a crack of light, the rewards from the least to the best, and the best one alone. The light has the
/// colour of the best
/// tier inside, so whoever knows the colours knows before the lid is up.
/// </summary>
public static class CrateScreens
{
    static readonly ShownReward[] won =
    [
        new("Cash", "+18,000", StoreTier.F, Icons.Cash, Ink.Cash), new("Brake token", "x4", StoreTier.C, Icons.Token, Ink.Light, "Global"),
        new("Ducktail", "x1", StoreTier.B, Icons.Spoiler, Ink.Light, "For Sarrano Lira"),
        new("Sarrano Fulmar", "", StoreTier.S, Icons.Garage, Ink.Light, Car: "supercar"),
    ];

    public static void BuildClosed(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "Exotic crate", "Store", hasStrip: false);
        var words = screen.Column(14).Hang(At.BottomLeft, 420, x: Surfaces.Margin, y: 40);
        words.Text("YOU HAVE: 3", Letters.Lead, Ink.Soft).HasShadow = true;
        words.Pity(StoreTier.A, 7, 10);
        var open = screen.MainButton("OPEN NOW", Icons.Unlock, Hint.Confirm);
        open.Area.Hang(At.BottomRight, 276, 68, Surfaces.Margin, 40);
    }

    public static void BuildCrack(Area screen) => AddRays(screen, 0.5f, 0.9f);

    public static void BuildRewards(Area screen)
    {
        AddRays(screen, 0.71f);
        AddList(screen, won, shown: 3);
    }

    static void AddRays(Area screen, float at, float strength = 1) =>
        screen.Child<Rays>("Rays", rays => (rays.Tier, rays.At, rays.Strength) = (StoreTier.S, new(at, 0.40f), strength)).Area.Fill();

    /// <summary>A car does not stay a row: it takes the stage, and the others lie above its name.</summary>
    public static void BuildBest(Area screen)
    {
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Left, 0.6f)).Area.Pillar(0, 620);
        AddList(screen, won, won.Length - 1);
        screen.Celebrate(ExampleCars.Fulmar, () => { });
    }

    /// <summary>Anything else rises out of the light and turns above the crate.</summary>
    public static void BuildBestItem(Area screen)
    {
        AddRays(screen, 0.71f);
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Left, 0.6f)).Area.Pillar(0, 620);
        AddList(screen, won, won.Length - 1);
        screen.Celebrate("Kestrel 8", StoreTier.S, () => { }, figures: "x4");
    }

    /// <summary>One row for each reward, the best one last and largest. The next one is still on its way.</summary>
    static void AddList(Area screen, ShownReward[] rewards, int shown)
    {
        var list = screen.Column(10, "Rewards").Hang(At.TopLeft, 400, x: 56, y: 150);
        for (int i = 0; i < shown; i++) list.RewardRow(rewards[i], isBest: i == rewards.Length - 1);
    }

    /// <summary>An item with its tier's colour on the left edge, how many there are, and what it is for.</summary>
    public static Area RewardRow(this Area list, ShownReward reward, bool isBest = false)
    {
        var row = list.Panel(reward.Title, padding: 0);
        row.SizeDelta = new(0, isBest ? 132 : 76);
        row.Child<RewardGround>("Ground", ground => ground.Tier = reward.Tier).Area.IgnoresLayout = true;
        row.Object.Children[^1].Get<Area>()!.Fill();
        var line = row.Row(16);
        line.SizeDelta = new(0, isBest ? 132 : 76);
        line.Object.Get<Row>()!.Padding = new(20, 0, 18, 0);
        if (reward.Car is { } car) line.Car(car, 190);
        else line.Icon(reward.Icon, 34, reward.Color);
        var words = line.Column(5);
        words.Grow = 1;
        words.Text(reward.Title, isBest ? Letters.Title with { Size = 20 } : Letters.Lead).Cuts = true;
        if (reward.For.Length > 0) words.Text(reward.For, Letters.Label, Ink.Soft);
        if (reward.Amount.Length > 0) line.Text(reward.Amount, Letters.Title);
        return row;
    }

    /// <summary>How near the certain good reward is.</summary>
    public static void Pity(this Area parent, StoreTier tier, int count, int threshold)
    {
        var pity = parent.Column(9, "Pity");
        var words = pity.Row();
        var color = Ink.Mix(ColorSheet.Instance.GetTierColor(tier), Ink.Light, 0.25f);
        string hex = $"{color.Red:X2}{color.Green:X2}{color.Blue:X2}";
        var title = words.Text($"GUARANTEED <color=#{hex}>{tier}-TIER CAR <color=white>IN", Letters.Label);
        (title.SmallestSize, title.Area.Grow, title.Area.SizeDelta) = (9, 1, new(10, 0));
        words.Text($"{count}/{threshold}", Letters.LabelBold);
        var lane = pity.Lane(count / (float)threshold, color);
        lane.Dash = 24;
    }
}

/// <summary>Glass with the light of a tier coming in from the left.</summary>
public sealed class RewardGround : Graphic
{
    public StoreTier Tier;

    protected override void Draw(Pen pen)
    {
        if (Tier == StoreTier.F) return;
        var color = ColorSheet.Instance.GetTierColor(Tier);
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Panel);
        pen.Box(pen.Bounds, color.WithAlpha(150), color.WithAlpha(0), new(0, 0), new(pen.Width * 0.8f, 0));
        pen.Box(SKRect.Create(0, 0, 5, pen.Height), Ink.Mix(color, Ink.Light, 0.3f));
        pen.Canvas.Restore();
    }
}

/// <summary>Light that leaves a crate: a soft spot and beams that widen upwards.</summary>
public sealed class Rays : Graphic
{
    const int Beams = 9;
    const float Spread = 44; // units between two beams where they leave

    public StoreTier Tier;
    public SKPoint At = new(0.5f, 0.5f);
    public float Strength = 1;

    protected override void Draw(Pen pen)
    {
        var color = Ink.Mix(ColorSheet.Instance.GetTierColor(Tier), Ink.Light, 0.4f);
        float x = pen.Width * At.X, y = pen.Height * At.Y;
        pen.Glow(x, y - 30, 560, color.WithAlpha(Surfaces.Part(0.24f * Strength)), 0.7f);
        for (int i = 0; i < Beams; i++)
        {
            float off = i - Beams / 2, length = 300 + i * 53 % 7 * 34;
            pen.Canvas.Save();
            pen.Canvas.Translate(x + off * Spread, y);
            pen.Canvas.RotateDegrees(off * 8 + i * 37 % 11 - 95);
            pen.Glow(length * 1.02f, 0, length, color.WithAlpha(Surfaces.Part(0.30f * Strength)), 0.075f + i * 29 % 5 * 0.012f);
            pen.Canvas.Restore();
        }
    }
}
