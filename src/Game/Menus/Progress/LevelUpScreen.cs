using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Menus.Progress;

/// <summary>A new level, once the road is behind you: the number has the stage, and what it opened lies below.</summary>
public static class LevelUpScreen
{
    static readonly Prize[] unlocked =
    [
        new(PrizeKind.Part, 0, "Swan spoiler", "spoiler_3"), new(PrizeKind.Part, 0, "Vento rims", "rim_4"),
        new(PrizeKind.Part, 0, "Twin exhaust", "exhaust_002"),
        new(PrizeKind.Car, 0, "Sarrano Fulmar", "supercar"),
    ];

    public static void Build(Area screen) => AddLevel(screen, 28, "120/4650", 0.03f, unlocked, () => { });

    public static (Text Level, LaneLine Fill) AddLevel(
        Area screen, int level, string experience, float part, IReadOnlyList<Prize> unlocked, Action goOn)
    {
        screen.Object.Add<FocusPanel>();
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.6f);
        left.Area.Pillar(0, 520);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.8f);
        below.Area.Band(0, 330);

        screen.Celebrate();
        var words = screen.Column(0, "Level").Hang(At.TopLeft, 330, x: Surfaces.Margin, y: 36);
        var cry = words.Text("LEVEL UP!", Letters.Headline.Running(), Ink.EmberLight);
        cry.HasShadow = true;
        var number = words.Text($"{level}", Letters.Hero with { Size = 190 });
        (number.HasShadow, number.Area.SizeDelta) = (true, new(0, 186));
        var progress = words.Row(14);
        var fill = progress.Lane(part, Ink.Ember);
        (fill.Thickness, fill.Area.Grow) = (5, 1);
        progress.Text(experience, Letters.BodyBold).HasShadow = true;

        var (row, _, _) = ProgressScreen.AddHead(screen, "YOU'VE UNLOCKED", "");
        var button = row.MainButton("Continue", hint: Hint.Confirm);
        button.Area.SizeDelta = new(216, 52);
        button.Clicked += goOn;
        var cards = ProgressScreen.AddCards(screen);
        foreach (var prize in unlocked) cards.PrizeCard(prize, "", PrizeState.Won, 1).SizeDelta = new(1, 172);
        return (number, fill);
    }
}
