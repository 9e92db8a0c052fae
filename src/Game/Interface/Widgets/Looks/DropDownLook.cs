/*
 * Draws the closed field and builds the open list on a separate canvas. Choice.Opened leads to
 * Open, which lays a full-screen button under a panel of option buttons. A press on that button,
 * an option, Escape, the pad's East button or the disabling of this component ends in Close. The
 * list field tells whether the list is open, and panel may be used only while list is not null.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>Shows the chosen option. A click opens the list of options over everything else; a click beside the list closes it.</summary>
public sealed class DropDownLook : Graphic, IContent
{
    const float RowHeight = 40, Padding = 8;
    const float Gap = 6, Margin = 16; // between field and list, and between list and edge of the screen
    const int OverEverything = 900;

    [Needed] public Choice Choice = null!;
    Glide hover, focus;
    Canvas? list;
    Area? panel;

    public DropDownLook() => CatchesTouches = true;

    public float NaturalWidth
    {
        get
        {
            float widest = 60;
            foreach (string option in Choice.Options) widest = MathF.Max(widest, Pen.WidthOf(option, Letters.BodyBold));
            // 56 covers the 14 before the text and the arrow at the right end.
            return widest + 56;
        }
    }

    public float HeightAt(float width) => 44;

    protected override void Created() => Choice.Opened += Open;
    /// <summary>
    /// The list has its own canvas without a parent, so it would stay on the screen if the field
    /// were disabled without closing it.
    /// </summary>
    protected override void Disabled() => Close();

    void Open()
    {
        if (list != null) return;
        list = Canvas.New("Options", OverEverything);
        var veil = list.Area.Child<Button>("Beside");
        veil.Area.Fill();
        veil.Object.Add<RaycastReceiver>();
        veil.Clicked += Close;

        panel = list.Area.Panel("List", Ground.DialogGlass, 4);
        Place(panel, list.Area);
        panel.Object.Add<FocusPanel>();
        var view = panel.List(0);
        Area.Of(view).Grow = 1;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            var option = AddOption(view.Content, i);
            // Scrolls to the chosen option, which may lie beyond the visible part of a long list.
            if (i == Choice.Chosen) view.Show(option.Area);
        }
    }

    /// <summary>Below the field, or above it where there is more room.</summary>
    void Place(Area panel, Area screen)
    {
        // Adding half the screen's size moves the origin from the centre to the bottom left
        // corner, so corner.Y is the space under the field.
        var corner = screen.FromScreen(Area.ScreenPoint(At.BottomLeft)) + screen.Size / 2;
        float whole = Choice.Options.Count * RowHeight + Padding;
        float below = corner.Y - Gap - Margin, above = screen.Height - corner.Y - Area.Height - Gap - Margin;
        // A list that fits below opens there even if there is more room above.
        bool opensUp = whole > below && above > below;
        float room = MathF.Max(below, above), height = whole;
        // With 20 options the whole is 808. In a room of 400, 9 rows would fit, so 8.5 are shown
        // and the height is 348.
        if (whole > room) height = (MathF.Floor((room - Padding) / RowHeight) - 0.5f) * RowHeight + Padding; // half a row shows that the list continues
        float y = opensUp ? corner.Y + Area.Height + Gap : corner.Y - height - Gap;
        panel.Hang(At.BottomLeft, Area.Width, height, corner.X, y);
    }

    Button AddOption(Area into, int index)
    {
        var option = into.Button(Choice.Options[index], index == Choice.Chosen ? Icons.Check : null, ButtonKind.Line);
        option.Get<ButtonLook>()!.IconBehind = true;
        option.IsFirst = index == Choice.Chosen;
        option.Area.SizeDelta = new(0, RowHeight);
        option.Clicked += () =>
        {
            // Closes first, so that whatever the new choice sets off runs with the list already
            // gone.
            Close();
            Choice.Chosen = index;
        };
        return option;
    }

    protected override void Frame()
    {
        if (list == null) return;
        if (Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East)) Close();
        else Place(panel!, list.Area); // the window may have been resized
    }

    void Close()
    {
        if (list != null) list.Object.Destroy();
        // Null lets Open build a new list and makes Frame and a second Close do nothing.
        list = null;
    }

    protected override void Draw(Pen pen)
    {
        float over = hover.Towards(Choice.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover), middle = pen.Height / 2;
        var ink = Choice.State == ControlState.Off ? Ink.Faint : Ink.Text;
        pen.Box(pen.Bounds, Ink.Light.WithAlpha((byte)(26 + 20 * over)), Surfaces.Button);
        pen.FocusRing(pen.Bounds, Surfaces.Button, focus.Towards(Choice.ShowsFocus, Motion.Hover));
        pen.Text(Choice.ChosenOption, 14, middle, Letters.BodyBold, ink);
        pen.Icon(Icons.Down, pen.Width - 20, middle, 14, ink);
    }
}
