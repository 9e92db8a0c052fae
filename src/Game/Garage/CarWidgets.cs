using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Saves;
using SkiaSharp;
using static Kestrava.Game.Settings.UnitSettingsUtility;

namespace Kestrava.Game.Garage;

/// <summary>A car as lists and panels show it. Speeds in km/h, weight in kg.</summary>
public sealed record ShownCar(string Id, string Name, StoreTier Tier, int Score, string Drive,
    int TopSpeed, float ToHundred, int Power, int Handling, int Braking, int Weight, int Price = 0, int Level = 0)
{
    /// <summary>The key of a car that the player owns, and its looks.</summary>
    public string Owned { get; init; } = "";
    public CarDress? Dress { get; init; }

    /// <summary>Of the car's maker.</summary>
    public Icon? Logo { get; init; }
}

/// <summary>What pressing a card does, or why it does nothing.</summary>
public enum CarCardActionState { Buy, Equip, Equipped, Crate, LevelLocked }

/// <summary>Widgets shared by the screens about cars, written like those in <see cref="BasicWidgets"/>.</summary>
public static class CarWidgets
{
    public const float CardWidth = 192, CardHeight = 152, StripBottom = 22, SideWidth = 316;

    /// <summary>A list that scrolls sideways, from one edge of the screen to the other.</summary>
    public static ScrollView Strip(this Area screen, float height = CardHeight, float bottom = StripBottom, float gap = Surfaces.CardGap)
    {
        var window = screen.Child("Strip").Band(0, height, y: bottom);
        window.Object.Add<RaycastReceiver>();
        var content = window.Row(gap, name: "Cards").Hang(At.BottomLeft, height: height);
        content.Object.Get<Row>()!.Padding = new(Surfaces.Margin, 0);
        return window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
    }

    // ---- signs of a car

    /// <summary>The letter of a tier on its colour.</summary>
    public static TierLetter TierLetter(this Area parent, StoreTier tier, float size = 22) =>
        parent.Child<TierLetter>("Tier", letter => (letter.Tier, letter.Size) = (tier, size));

    /// <summary>Light in the colour of a tier, behind whatever is added to the same element later.</summary>
    public static void TierLight(this Area parent, StoreTier tier, float strength = 0.5f, float y = 0.5f)
    {
        var light = parent.Child<TierLight>("Light", light => (light.Tier, light.Strength, light.Y) = (tier, strength, y));
        light.Area.IgnoresLayout = true;
        light.Area.Fill();
    }

    /// <summary>One car of a list. The whole card is the button; its last line says what a press does.</summary>
    public static Button CarCard(this Area parent, ShownCar car, CarCardActionState state, Func<bool>? canPay = null)
    {
        var card = parent.Pressable(car.Name, padding: 11);
        card.Area.SizeDelta = new(CardWidth, CardHeight);
        card.Get<Column>()!.Gap = 3;
        bool isLocked = state is CarCardActionState.Crate or CarCardActionState.LevelLocked;
        card.Area.TierLight(car.Tier, isLocked ? 0.25f : 0.6f, 0.46f);
        var head = card.Area.Row();
        head.Plate(car.Score, 18, car.Tier);
        head.Spring();
        head.Text(car.Drive, Letters.Micro, Ink.Soft);
        var photo = card.Area.Car(car.Id, 150, owned: car.Owned, dress: car.Dress);
        if (isLocked) photo.Color = new(0xFF70747F);
        var name = card.Area.Text(car.Name, Letters.LabelBold, isLocked ? Ink.Soft : null);
        name.Cuts = true;
        card.Area.CardLine(state, $"<sprite=0> {car.Price:N0}", car.Level, canPay);
        return card;
    }

    /// <summary>The player's car of a model with its current looks: the selected one, or else the first.</summary>
    public static CarPhoto OwnCar(this Area parent, string model, float width)
    {
        string key = CarOwnershipManager.FindOwnedKey(model);
        var looks = key.Length > 0 ? CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))?.visual : null;
        return parent.Car(model, width, owned: key, dress: looks is null ? null : CarDress.Of(looks, model));
    }

    /// <summary>The last line of a card.</summary>
    public static void CardLine(this Area card, CarCardActionState state, string price, int level, Func<bool>? canPay = null)
    {
        var line = card.Row(6);
        line.SizeDelta = new(0, 18);
        switch (state)
        {
            case CarCardActionState.Buy:
                line.Price(price, canPay, Letters.LabelBold).Area.Grow = 1;
                break;
            case CarCardActionState.Equip:
                line.Text("Equip", Letters.Label, Ink.Soft);
                break;
            case CarCardActionState.Equipped:
                line.Icon(Icons.Check, 13, Ink.Rising);
                line.Text("Equipped", Letters.Label, Ink.Rising);
                break;
            case CarCardActionState.Crate:
                line.Icon(Icons.Crate, 14, Ink.Gold);
                line.Text("CRATES", Letters.Label, Ink.Soft);
                break;
            case CarCardActionState.LevelLocked:
                line.Icon(Icons.Lock, 12, Ink.Falling);
                line.Text(level > 0 ? $"LEVEL {level}" : price, Letters.Label, Ink.Soft);
                break;
        }
    }

    public static void Celebrate(this Area screen, ShownCar car, Action goOn) =>
        screen.Celebrate(car.Name, car.Tier, goOn, car.Score, $"{GetDisplayedKph(car.TopSpeed)}{GetSpeedUnitLabel()}", $"{car.ToHundred:F2}S", $"{car.Power}HP");

    /// <summary>Celebrates something new: its name in large letters, and a single button to continue.</summary>
    /// <param name="score">of a car; 0 for anything else</param>
    public static void Celebrate(this Area screen, string name, StoreTier tier, Action goOn, int score = 0,
        params ReadOnlySpan<string> figures)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Bottom, 0.8f)).Area.Band(0, 330);
        screen.Object.Add<Celebrates>();
        var words = screen.Column(12, "Car").Hang(At.BottomLeft, 760, x: 56, y: 52);
        var signs = words.Row(12);
        if (score > 0) signs.Plate(score, 30, tier);
        else signs.TierLetter(tier, 30);
        signs.Tag("NEW");
        var title = words.Text(name, Letters.Hero with { Size = 64 });
        (title.HasShadow, title.SmallestSize) = (true, 34);
        var facts = words.Row(30);
        foreach (string figure in figures) facts.Figure(figure);
        var button = screen.MainButton("Continue", hint: Hint.Confirm);
        button.Area.Hang(At.BottomRight, 240, 60, 56, 52);
        button.Clicked += goOn;
        button.AddEscape();
    }

    /// <summary>Starts the confetti as soon as the screen is open.</summary>
    sealed class Celebrates : Component
    {
        protected override void Started()
        {
            var confetti = ConfettiOverlayController.Instance;
            if (confetti != null) confetti.PlayConfetti();
        }
    }

    // ---- figures of a car

    /// <summary>Everything about one car, on the right. What can be done with it is added below.</summary>
    public static Area Statistics(this Area screen, ShownCar car)
    {
        var panel = screen.Panel("Statistics", gap: 14).Hang(At.TopRight, SideWidth, x: Surfaces.Margin, y: 88);
        var name = panel.Column(10);
        name.Text(car.Name, Letters.Title).SmallestSize = 17;
        var signs = name.Row(10);
        signs.Plate(car.Score, tier: car.Tier);
        signs.Text(car.Drive, Letters.LabelBold, Ink.Soft).Area.Grow = 1;
        if (car.Logo is { } logo) signs.Icon(logo, 30);
        var figures = panel.Row();
        Fact($"{GetDisplayedKph(car.TopSpeed)}{GetSpeedUnitLabel()}", "Top speed");
        Fact($"{car.ToHundred:F2}S", $"0 to {GetDisplayedKph(100)}");
        Fact($"{car.Power}HP", "Power");
        panel.Line();
        panel.Measure(Icons.Steering, "Handling", $"{car.Handling:N0}NM", CarStatMaxValues.Fill(car.Handling, CarStatMaxValues.Handling));
        panel.Measure(Icons.Brakes, "Braking", $"{car.Braking:N0}KG", CarStatMaxValues.Fill(car.Braking, CarStatMaxValues.Braking));
        panel.Measure(Icons.Weight, "Weight", $"{car.Weight:N0}KG", 1 - car.Weight / CarStatMaxValues.Weight);
        return panel;

        void Fact(string figure, string what)
        {
            var fact = figures.Column(4);
            (fact.Grow, fact.SizeDelta) = (1, new(10, 0));
            fact.Figure(figure, Letters.Title with { Size = 21 });
            fact.Text(what, Letters.Label, Ink.Soft).SmallestSize = 9;
        }
    }

    /// <summary>A measure that would change: gains are green, losses red.</summary>
    public static Figure Change(this Area parent, Icon icon, string name, string figure, float now, float then)
    {
        var measure = parent.Column(8, name);
        var words = measure.Row(9);
        words.Icon(icon, 16, Ink.Soft);
        words.Text(name, Letters.Label).Area.Grow = 1;
        var value = words.Figure(figure, Letters.BodyBold);
        if (then != now) value.Color = then > now ? Ink.Rising : Ink.Falling;
        measure.Child<ChangeLane>("Lane", lane => (lane.Now, lane.Then) = (now, then));
        return value;
    }

    /// <summary>The values that fill a bar. No car reaches them, so that even the best one shows the effect of a better part.</summary>
    public static class CarStatMaxValues
    {
        public const float Handling = 2500, Braking = 3000, Weight = 2500;

        /// <summary>How much of the bar is filled. The square root spreads out ordinary cars, which would otherwise all be close to its beginning.</summary>
        public static float Fill(float value, float max) => MathF.Sqrt(MathF.Max(value, 0) / max);
    }

    // ---- buying

    /// <summary>A secondary button that shows a price, with the currency in its own colour.</summary>
    public static Button PriceButton(this Area parent, string price, Func<bool>? canPay = null)
    {
        var button = parent.Pressable(price, PressGround.Card, 0);
        button.IsFinal = true;
        button.Get<PressLook>()!.Radius = Surfaces.Button;
        button.Get<Column>()!.Padding = new(14, 0);
        var text = button.Area.Price(price, canPay);
        (text.Align, text.Area.Grow) = (0.5f, 1);
        return button;
    }
}

/// <summary>A soft light in a tier's colour, cut to the card's corners.</summary>
public sealed class TierLight : Graphic
{
    public StoreTier Tier;
    public float Strength = 0.5f, Y = 0.5f;

    protected override void Draw(Pen pen)
    {
        var color = Tier == StoreTier.F ? new(0xFF5B6378) : ColorSheet.Instance.GetTierColor(Tier);
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, Surfaces.Card);
        pen.Glow(pen.Width / 2, pen.Height * Y, pen.Width * 0.62f, color.WithAlpha(Surfaces.Part(Strength)), 0.62f);
        pen.Canvas.Restore();
    }
}

public sealed class TierLetter : Graphic, IContent
{
    public StoreTier Tier;
    public float Size = 22;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        var color = ColorSheet.Instance.GetTierColor(Tier);
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        pen.Box(box, color, Size * 0.22f);
        if (Tier == StoreTier.F) pen.Outline(box, Ink.Light.WithAlpha(70), Size * 0.22f, 1); // its grey is as dark as the cards
        pen.Text(Tier.ToString(), pen.Width / 2, pen.Height / 2, Letters.LabelBold with { Size = Size * 0.6f }, Ink.On(color), 0.5f);
    }
}

/// <summary>A lane line up to the smaller of two values, and the difference in its own colour.</summary>
public sealed class ChangeLane : Graphic, IContent
{
    public float Now, Then;

    public float NaturalWidth => 120;
    public float HeightAt(float width) => 4;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2, more = MathF.Max(Now, Then), less = MathF.Min(Now, Then);
        if (more > less) pen.Lane(0, middle, pen.Width, more, Then > Now ? Ink.Success : Ink.Error);
        pen.Lane(0, middle, pen.Width, less, Ink.Light, empty: more > less ? SKColors.Transparent : null);
    }
}
