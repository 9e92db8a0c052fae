using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Hud;

public enum DronePress { View, Lock, Reset, Hide, Photo, Exit }

/// <summary>Taking photos with a flying camera. Everything stands at the edges, and one press clears the picture.</summary>
public static class DroneScreen
{
    public static void Build(Area screen) => AddControls(screen, looksAtCar: true, isLocked: true, _ => { }, (_, _) => { });

    /// <param name="adjust">a slider was pulled: its name, and −1 to 1</param>
    public static void AddControls(Area screen, bool looksAtCar, bool isLocked, Action<DronePress> pressed, Action<string, float> adjust)
    {
        screen.Child<Finder>().Area.Fill();
        var top = screen.Row(10, name: "Top").Hang(At.TopRight, x: Surfaces.Margin, y: 28);
        top.RoundButton(Icons.Eye, "H").Clicked += () => pressed(DronePress.Hide);
        top.RoundButton(Icons.Undo, "R").Clicked += () => pressed(DronePress.Reset);
        top.RoundButton(Icons.Close, "ESC").Clicked += () => pressed(DronePress.Exit);

        var view = screen.Panel("View", padding: 0).Hang(At.TopLeft, 176, 48, Surfaces.Margin, 28);
        var target = view.Segments(looksAtCar ? 1 : 0, "Free", "Car");
        target.Area.Grow = 1;
        target.Changed += _ => pressed(DronePress.View);
        var hold = screen.RoundButton(isLocked ? Icons.Lock : Icons.Unlock, "L", 48, isLocked ? Ink.Success : null);
        hold.Area.Hang(At.TopLeft, 48, 48, Surfaces.Margin + 192, 28);
        hold.Clicked += () => pressed(DronePress.Lock);

        var shutter = screen.Pressable("Photo", PressGround.None, 0);
        shutter.Area.Hang(At.Right, 84, 84, Surfaces.Margin);
        shutter.Area.Child<Shutter>().Area.SizeDelta = new(84);
        shutter.Area.Cap("ENTER");
        shutter.Clicked += () => pressed(DronePress.Photo);

        if (DrivingWidgets.ForFingers) screen.Joystick();

        var sliders = screen.Row(28, name: "Adjust").Hang(At.Bottom, y: 26);
        sliders.Dim(0.45f);
        Slider("Tilt", Icons.Rotate, 0.35f);
        Slider("Zoom", Icons.Search, 0);
        Slider("Height", Icons.Scale, -0.2f);

        void Slider(string name, Icon icon, float value)
        {
            var column = sliders.Column(2, name);
            column.SizeDelta = new(220, 0);
            column.Child<CenteredSlider>("Slider", slider => slider.Value = value).Changed += value => adjust(name, value);
            var words = column.Row(7, 0.5f);
            words.Icon(icon, 14).HasShadow = true;
            words.Text(name, Letters.LabelBold).HasShadow = true;
        }
    }

    /// <summary>Only the world, and the way back.</summary>
    public static void BuildHidden(Area screen)
    {
        var back = screen.RoundButton(Icons.Eye, "H");
        back.Area.Hang(At.TopRight, 48, 48, Surfaces.Margin, 28);
        back.Object.Add<Group>().Alpha = 0.6f;
    }
}

/// <summary>Thirds and corners, as in a viewfinder.</summary>
public sealed class Finder : Graphic
{
    protected override void Draw(Pen pen)
    {
        var thin = Ink.Light.WithAlpha(46);
        for (int i = 1; i <= 2; i++)
        {
            pen.Box(SKRect.Create(pen.Width * i / 3, 0, 1, pen.Height), thin);
            pen.Box(SKRect.Create(0, pen.Height * i / 3, pen.Width, 1), thin);
        }
        float x = pen.Width / 2, y = pen.Height / 2;
        for (int side = -1; side <= 1; side += 2)
        {
            pen.Box(SKRect.Create(x + side * 16 - 6, y - 1, 12, 2), Ink.Light.WithAlpha(200));
            pen.Box(SKRect.Create(x - 1, y + side * 16 - 6, 2, 12), Ink.Light.WithAlpha(200));
        }
    }
}

public sealed class Shutter : Graphic
{
    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2;
        pen.Glow(middle, pen.Height / 2, middle * 1.3f, Ink.Night.WithAlpha(120), core: 0.6f);
        pen.Arc(middle, pen.Height / 2, middle - 3, 0, 360, Ink.Light, 4);
        pen.Disc(middle, pen.Height / 2, middle - 10, Ink.Ember);
        pen.Icon(Icons.Photo, middle, pen.Height / 2, 30, Ink.Dark);
    }
}

/// <summary>Pulled aside it goes on changing something, the faster the further; let go, it springs back to the middle.</summary>
public sealed class CenteredSlider : Graphic, IContent, IPointerDown, IPointerUp, IPointerDrag
{
    const int Marks = 10;
    const float Knob = 26;

    /// <summary>−1 to 1.</summary>
    public float Value;

    public event Action<float>? Changed;

    public CenteredSlider() => CatchesTouches = true;

    public float NaturalWidth => 220;
    public float HeightAt(float width) => 40;

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) => Set(0);
    public void PointerUp(PointerEvent e) => Set(0);

    void Take(PointerEvent e) => Set(Math.Clamp((Area.PartAt(e.Position).X * 2 - 1) * Area.Width / (Area.Width - Knob), -1, 1));

    void Set(float value)
    {
        Value = value;
        Changed?.Invoke(value);
    }

    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2, y = pen.Height / 2, way = middle - Knob / 2, at = middle + Value * way, step = way / Marks;
        for (int i = -Marks; i < Marks; i++)
        {
            float x = middle + i * step;
            bool isLit = Value > 0 ? i >= 0 && x < at : i < 0 && x + step > at && Value < 0;
            pen.Box(SKRect.Create(x + 1.5f, y - 2, step - 3, 4), isLit ? Ink.Light : Ink.Night.WithAlpha(140), 1);
        }
        pen.Box(SKRect.Create(middle - 1, y - 8, 2, 16), Ink.Light.WithAlpha(180), 1);
        var knob = SKRect.Create(at - Knob / 2, y - 14, Knob, 28);
        pen.FloatingShadow(knob, 8, 8, 3);
        pen.Box(knob, Ink.Light, 8);
        pen.Box(SKRect.Create(at - 1, y - 5, 2, 10), Ink.Dark.WithAlpha(120), 1);
    }
}
