/*
 * Lays out two sample screens in an area that the caller hands in, with their values written as
 * literals. AddSettings divides one page into a head, a column of places, a list of settings and a
 * row of hints; its local functions fill the two columns by closing over the variables assigned
 * before their first call. AddDriving puts two shades on the screen first, then the gauge and the
 * amounts, and leaves the notice and the combo to a helper each.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Two whole screens out of the gallery's widgets: one for reading and choosing, one for driving.</summary>
static class GalleryPages
{
    public static void AddSettings(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Ground", surface => (surface.Ground, surface.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        var page = screen.Child("Page").Pillar(0.5f, 1088, 50, 37);

        var head = page.Row().Band(1, 44);
        head.Text("Settings", Letters.Headline);
        head.Spring();
        head.Button("Main menu", Icons.Home);
        head.MainButton("Resume", Icons.Play, Hint.Back);

        var places = page.Column(6).Hang(At.TopLeft, 216, x: -16, y: 90);
        Place("Paused", Icons.Pause);
        Place("General", Icons.General);
        Place("Graphics", Icons.Graphics);
        Place("Audio", Icons.Audio);
        Place("Controls", Icons.Controls);

        // The list begins at 240, to the right of the places, and the row of hints below uses the
        // same 240. Move both together, or the hints no longer line up with the settings.
        var list = page.Column(3).Band(1, left: 240, y: 88);
        Segments("Quality preset", 2, "Low", "Medium", "High", "Ultra");
        Segments("Frame rate", 1, "30", "60", "120");
        Slider("Resolution", 100);
        Slider("Render distance", 72);
        Segments("Shaders", 2, "Low", "Medium", "High");
        Segments("Shadows", 2, "Low", "Medium", "High", "Ultra");
        Segments("Reflections", 2, "Off", "Low", "Medium", "High", "Ultra");
        Segments("Sky", 2, "Simple", "Clouds", "Full");
        list.Setting("Smooth edges").Toggle(true);

        var hints = page.Row(20).Hang(At.BottomLeft, x: 240);
        hints.KeyHint(Hint.Choose, "Choose");
        hints.KeyHint(Hint.Change, "Change");
        hints.KeyHint(Hint.Tabs, "Tabs");

        // The current place is found by comparing its name with "Graphics". Renaming that entry
        // without changing the comparison leaves no place marked. The action is empty, so choosing
        // a place changes nothing here.
        void Place(string name, Icon icon) => places.Place(name, icon, () => { }, isHere: name == "Graphics");
        void Segments(string name, int chosen, params string[] options) => list.Setting(name).Segments(chosen, options).Area.SizeDelta = new(380, 34);
        // The value is already a percentage from 0 to 100 and is only rounded for display: 72
        // reads "72%", while a fraction such as 0.72 would read "1%". The size matches that of the
        // segments, so that both kinds of row end in equal controls.
        void Slider(string name, float value) => list.Setting(name).Slider(0, 100, value, percent => $"{percent:F0}%").Area.SizeDelta = new(380, 34);
    }

    public static void AddDriving(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var below = screen.Child<Shade>();
        // This shade lies along the lower edge, so its From is changed to match; the upper one
        // keeps the default.
        below.From = At.Bottom;
        below.Area.Band(0, 230);

        var gauge = screen.Child<Gauge>();
        (gauge.Speed, gauge.Revolutions, gauge.Gear, gauge.Fuel, gauge.Heat) = (86, 6300, "3", 0.58f, 0.42f);
        gauge.Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size, Surfaces.Margin, Surfaces.Margin);

        var status = screen.Row(22).Hang(At.TopRight, x: 32, y: 34);
        foreach (string amount in (string[])["<sprite=0> <color=#65E890>1,284,500", "<sprite=1> 320", "<sprite=2> 85"])
            status.Text(amount, Letters.BodyBold).HasShadow = true;

        AddNotice(screen);
        AddCombo(screen);
    }

    static void AddNotice(Area screen)
    {
        var notice = screen.Panel("Notice", padding: 12).Hang(At.TopLeft, 356, x: 32, y: 28);
        var row = notice.Row();
        var sign = row.Child<Image>("Sign");
        (sign.Color, sign.Radius) = (Ink.Primary, Surfaces.Button);
        sign.Area.SizeDelta = new(44);
        sign.Area.Icon(Icons.Drift, 25).Area.Fill();
        var words = row.Column(0);
        // The words take the width left over by the sign and the two buttons, which pushes the
        // buttons to the end of the row.
        words.Grow = 1;
        words.Text("Drift race", Letters.BodyBold);
        words.Text("Jonas invites you", Letters.Label, Ink.Soft);
        row.IconButton(Icons.Check, kind: ButtonKind.Main);
        row.IconButton(Icons.Close);
    }

    static void AddCombo(Area screen)
    {
        var combo = screen.Column(6, "Combo").Hang(At.Top, 252, y: 22);
        var points = combo.Row(16, align: 0.5f);
        points.Text("4280<size=30>pt", Letters.Hero.Running()).HasShadow = true;
        var times = points.Panel("Times", Ground.Paper, 0);
        // The panel has a fixed size and no padding, so the text is centred by its own alignment
        // of 0.5.
        times.SetSize(54, 36);
        times.Text("3X", Letters.Title.Running(), Ink.Dark, 0.5f);
        var lane = combo.Lane(0.64f, Ink.Ember);
        (lane.Thickness, lane.Dash, lane.Empty) = (5, 18, Ink.Night.WithAlpha(130));
        combo.Text("+ 640 <sprite=0>", Letters.Lead, align: 0.5f).HasShadow = true;
    }
}
