using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>A switch of the car, and the key that does the same.</summary>
public readonly record struct CarSwitch(Icon Icon, Hint Key, LampState State = LampState.Off);

/// <summary>One player in the ranking of a room. Place 0: not placed yet.</summary>
public sealed record RankedPlayer(int Place, string Name, string Score, bool IsYou = false);

/// <summary>Widgets shared by the driving screens, used like those in <see cref="BasicWidgets"/>.</summary>
public static class DrivingWidgets
{
    public const float SideWidth = 280, NoticeWidth = 356;
    const float Lean = 0.14f, MostLean = 0.26f; // slant of letters

    // icons of the driving screens
    public static readonly Icon Phone = new("",
        "M8.6 2.6h6.8a2.2 2.2 0 0 1 2.2 2.2v14.4a2.2 2.2 0 0 1-2.2 2.2H8.6a2.2 2.2 0 0 1-2.2-2.2V4.8a2.2 2.2 0 0 1 2.2-2.2zM11 18h2");
    public static readonly Icon Smile = new("",
        "M2.8 12a9.2 9.2 0 1 0 18.4 0 9.2 9.2 0 1 0-18.4 0z M8 14.2c1 1.7 2.3 2.5 4 2.5s3-.8 4-2.5M9 9v1.2M15 9v1.2");

    static bool? forFingers;

    /// <summary>True for touch players: they see the map at the top, pedals at the bottom, and no key hints.</summary>
    public static bool ForFingers { get => forFingers ?? Devices.LastUsed == DeviceKind.Touch; set => forFingers = value; }

    /// <summary>Adds an element to a zone over the road; its height follows its content.</summary>
    public static Area In(this Area screen, HudZone zone, string name) => HudPlaces.Of(screen)[zone].Column(8, name);

    /// <summary>A slanted style; the slant grows with haste, from 0 to 1.</summary>
    public static TextStyle Hasty(this TextStyle style, float haste) =>
        style.Running() with { Lean = Lean + (MostLean - Lean) * Math.Clamp(haste, 0, 1) };

    /// <summary>Slanted text, drawn directly over the world.</summary>
    public static Text Running(this Area parent, string content, TextStyle style, float haste = 0, SKColor? color = null, float align = 0)
    {
        var text = parent.Text(content, style.Hasty(haste), color, align);
        text.HasShadow = true;
        return text;
    }

    /// <summary>Shows a text such as "Time: 42.3s" with small words and a large, slanted figure.</summary>
    public static ValueLine Value(this Area parent, string content, float size = 34, SKColor? color = null) =>
        parent.Child<ValueLine>("Value", value => (value.Content, value.Size, value.Color) = (content, size, color ?? Ink.Text));

    /// <summary>Speed lines beside a number: full when it changes, gone 0.4 s later.</summary>
    public static Streaks Streaks(this Area parent, float strength, float width = 90, float height = 40)
    {
        var streaks = parent.Child<Streaks>("Streaks", streaks => streaks.Strength = strength);
        streaks.Area.SizeDelta = new(width, height);
        return streaks;
    }

    /// <summary>A line along the lower edge of a panel that shows the time left.</summary>
    public static LaneLine TimeLeft(this Area panel, float part)
    {
        var lane = panel.Lane(part, Ink.Light);
        (lane.Thickness, lane.Dash, lane.Area.IgnoresLayout) = (3, 22, true);
        lane.Area.Band(0, 3, Surfaces.Panel, Surfaces.Panel, 5);
        return lane;
    }

    /// <summary>A progress line with marks where stars are earned.</summary>
    public static StarLane StarLane(this Area parent, float part, params float[] limits) =>
        parent.Child<StarLane>("Stars", lane => (lane.Part, lane.Limits) = (part, limits));

    /// <summary>Replaces the list's content with a short ranking.</summary>
    public static void Ranks(this Area list, IEnumerable<RankedPlayer> players)
    {
        list.Clear();
        foreach (var (place, name, score, isYou) in players)
        {
            var row = list.Panel(name, isYou ? Ground.ChosenCard : Ground.Card, 0);
            row.Object.Get<Surface>()!.Radius = Surfaces.Segment;
            row.SizeDelta = new(0, 28);
            var inside = row.Row(9);
            (inside.Grow, inside.Object.Get<Row>()!.Padding) = (1, new(5, 0, 9, 0));
            inside.Child<PlacePlate>("Place", plate => plate.Place = place);
            var player = inside.Text(name, Letters.LabelBold);
            (player.IsLiteral, player.Cuts, player.Area.Grow) = (!isYou, true, 1); // only the word "You" is translated
            inside.Text(score, Letters.LabelBold, isYou ? null : Ink.Soft);
        }
    }

    /// <summary>A strip of the car's switches, with their keys below if wanted.</summary>
    public static Switchboard Switches(this Area parent, IEnumerable<CarSwitch> switches, bool hasKeys = false)
    {
        var row = parent.Panel("Switches", padding: 0).Row(0);
        row.Object.Get<Row>()!.Padding = new(5, hasKeys ? 3 : 0);
        return row.Object.Add<Switchboard>(board =>
        {
            foreach (var (icon, key, state) in switches) board.Add(row, icon, state, hasKeys ? key : default);
        });
    }

    /// <summary>Shows a button's key or pad shortcut over its corner.</summary>
    /// <param name="rests">hides the shortcut while a screen such as the phone is open, because the key does something else there</param>
    public static void Cap(this Area button, Hint hint, bool rests = false)
    {
        if (hint == default) return;
        var cap = button.Child<KeyCap>("Key", cap => (cap.Hint, cap.Rests) = (hint, rests));
        cap.Area.IgnoresLayout = true;
        cap.Area.Hang(At.BottomRight, 18, 17, -5, -5);
    }

    /// <summary>An on-screen joystick for the left thumb.</summary>
    public static Joystick Joystick(this Area screen)
    {
        var stick = screen.Child<Joystick>("Stick");
        stick.Area.Hang(At.BottomLeft, Hud.Joystick.Size, Hud.Joystick.Size, Surfaces.Margin, Surfaces.Margin);
        return stick;
    }

    /// <summary>A round button over the world, with its shortcut.</summary>
    public static Button RoundButton(this Area parent, Icon icon, Hint key = default, float size = 48)
    {
        var button = parent.Pressable("Button", padding: 0);
        button.Area.SizeDelta = new(size);
        if (size < 48) button.Object.Add<ExpandedTapTarget>(target => (target.extraHorizontal, target.extraVertical) = (0, 0));
        button.Get<PressLook>()!.Radius = size / 2;
        button.Get<Column>()!.Align = 0.5f;
        button.Area.Icon(icon, size * 0.46f);
        button.Area.Cap(key, rests: true);
        return button;
    }
}

/// <summary>A small label with a shortcut, for the keyboard or the pad, whichever the player is using.</summary>
public sealed class KeyCap : Graphic
{
    public Hint Hint;
    public bool Rests; // hidden while a screen is open

    protected override void Draw(Pen pen)
    {
        string key = Hint.Text;
        bool rests = Focus.HasPanel ? Rests || Devices.LastUsed == DeviceKind.Pad : Rests && KeyLetters.IsLent(Hint); // in panels the pad moves the focus
        if (key.Length == 0 || DrivingWidgets.ForFingers || rests || Hint.IsWritten || !KeyPress.IsNamedOn(Object.Parent!)) return;
        float width = MathF.Max(pen.Width, Pen.WidthOf(key, Letters.Micro) + 10);
        var box = SKRect.Create(pen.Width - width, 0, width, pen.Height);
        pen.FloatingShadow(box, 5, 6, 2);
        pen.Box(box, Ink.Light, 5);
        pen.Text(key, box.MidX, box.MidY, Letters.Micro, Ink.Dark, 0.5f);
    }
}

/// <summary>A shortcut below a switch. It is hidden while a screen is open, because the key does not work then.</summary>
public sealed class KeyLetters : Graphic, IContent
{
    const float Gap = 3; // above the letters

    public Hint Hint;

    public float NaturalWidth => Pen.WidthOf(Hint.Text, Letters.Micro);
    public float HeightAt(float width) => Focus.HasPanel ? 0 : Gap + Letters.Micro.Size;

    /// <summary>Pad arrows also answer questions, call cars, leave events and claim rewards. True while one of these replaces the switch.</summary>
    public static bool IsLent(Hint hint) => Devices.LastUsed == DeviceKind.Pad && hint.Pad switch
    {
        "↑" => KeyPress.IsTaken(PadButton.Up) || NotificationPanel.Takes(PadButton.Up) || TagController.AsksByKeys,
        "↓" => KeyPress.IsTaken(PadButton.Down) || NotificationPanel.Takes(PadButton.Down),
        "→" => KeyPress.IsTaken(PadButton.Right),
        _ => RoadKeys.IsDoorLent(hint),
    };

    protected override void Draw(Pen pen)
    {
        if (!Focus.HasPanel && !IsLent(Hint)) pen.Text(Hint.Text, pen.Width / 2, (pen.Height + Gap) / 2, Letters.Micro, Ink.Soft, 0.5f);
    }
}

/// <summary>Splits a text around its number, so that only the number is large.</summary>
public sealed class ValueLine : Graphic, IContent
{
    const float Gap = 7, UnitGap = 3;

    public string Content = "";
    public float Size = 34;

    TextStyle Large => (Letters.Headline with { Size = Size }).Running();

    public float NaturalWidth
    {
        get
        {
            var (before, figure, unit) = FigureParts.Of(Content);
            return (before.Length > 0 ? Pen.WidthOf(before, Letters.BodyBold) + Gap : 0) + Pen.WidthOf(figure, Large)
                + (unit.Length > 0 ? UnitGap + Pen.WidthOf(unit, Letters.Lead.Running()) : 0);
        }
    }

    public float HeightAt(float width) => Size * 1.08f;

    protected override void Draw(Pen pen)
    {
        var (before, figure, unit) = FigureParts.Of(Content);
        float middle = pen.Height / 2, small = middle + (Size - Letters.Body.Size) * TextStyle.Capitals / 2, x = Wording.RunsLeft ? NaturalWidth : 0;
        var (way, align) = Wording.Way;
        if (before.Length > 0) x += way * (pen.Text(before, x, small, Letters.BodyBold, Ink.Text, align, shadow: true) + Gap);
        x += way * (pen.Text(figure, x, middle, Large, Color, align, shadow: true) + UnitGap);
        pen.Text(unit, x, small - 1, Letters.Lead.Running(), Color, align, shadow: true);
    }
}

/// <summary>Slanted speed lines that end where a number begins.</summary>
public sealed class Streaks : Graphic
{
    static readonly (float Y, float Length, float Strength)[] dashes =
        [(0.16f, 0.62f, 0.5f), (0.42f, 1, 0.9f), (0.66f, 0.74f, 0.65f), (0.9f, 0.4f, 0.4f)];

    const float Lasts = 0.4f; // seconds

    double hitAt = double.MinValue;

    /// <summary>Strength while the number does not change, 0 to 1.</summary>
    public float Strength = 1;

    /// <summary>Call it when the number changes.</summary>
    public void Hit() => hitAt = Clock.UnscaledTime;

    /// <summary>Draws the lines on the right of the number instead.</summary>
    public bool IsMirrored;

    public Streaks() => Color = Ink.Light;

    protected override void Draw(Pen pen)
    {
        float now = MathF.Max(Strength, 1 - (float)(Clock.UnscaledTime - hitAt) / Lasts);
        if (now <= 0) return;
        pen.Canvas.Save();
        if (IsMirrored) pen.Canvas.Scale(-1, 1, pen.Width / 2, 0);
        pen.Canvas.Skew(-0.14f, 0);
        foreach (var (y, length, strength) in dashes)
        {
            float right = pen.Width + pen.Height * 0.14f, left = right - pen.Width * length * now, top = y * pen.Height - 2;
            var ink = Color.WithAlpha(Surfaces.Part(strength * now));
            pen.Box(new(left, top, right, top + 4), ink.WithAlpha(0), ink, new(left, 0), new(right, 0), 1.5f);
        }
        pen.Canvas.Restore();
    }
}

/// <summary>A line that shows the player's progress, with a star wherever one is earned.</summary>
public sealed class StarLane : Graphic, IContent
{
    public float Part;

    /// <summary>Where each star is earned, 0 to 1.</summary>
    public float[] Limits = [];

    /// <summary>For time limits: the line empties, and a star goes out when the line has passed it.</summary>
    public bool Falls;

    public float NaturalWidth => 200;
    public float HeightAt(float width) => 24;

    protected override void Draw(Pen pen)
    {
        const float Line = 5;
        pen.Lane(0, Line, pen.Width, Part, Ink.Ember, 5, 16, 4, Ink.Night.WithAlpha(140));
        foreach (float limit in Limits)
        {
            float x = Math.Clamp(limit * pen.Width, 7, pen.Width - 7);
            bool isOn = Falls ? Part >= limit && Part > 0 : Part >= limit;
            if (limit > 0) pen.Box(SKRect.Create(limit * pen.Width - 1, Line - 5, 2, 10), Ink.Light);
            pen.Icon(Icons.Star, x, 18, 13, isOn ? Ink.Gold : Ink.Light.WithAlpha(150), shadow: true);
        }
    }
}

/// <summary>A place in a ranking.</summary>
public sealed class PlacePlate : Graphic, IContent
{
    static readonly SKColor[] metals = [new(0xFFFFC23D), new(0xFFD5DCE8), new(0xFFE09A5F)];

    /// <summary>0: not placed yet.</summary>
    public int Place;

    /// <summary>Gold, silver or bronze for the first three places.</summary>
    public static SKColor? ColorOf(int place) => place is >= 1 and <= 3 ? metals[place - 1] : null;

    public float NaturalWidth => 20;
    public float HeightAt(float width) => 20;

    protected override void Draw(Pen pen)
    {
        var metal = ColorOf(Place);
        if (metal is { } color) pen.Box(pen.Bounds, color, 5);
        string text = Place > 0 ? Place.ToString() : "—";
        pen.Text(text, pen.Width / 2, pen.Height / 2, Letters.LabelBold, metal is null ? Ink.Soft : Ink.Dark, 0.5f);
    }
}
