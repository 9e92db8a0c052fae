/*
 * Builds the loading screen as one object tree and connects its parts. LoadingScreenSingleton, on
 * the top object, shows or hides the canvas and writes the progress into the bar. LoadingFigures
 * only reads the bar, and derives the percentage and the road's movement from it, so the bar's
 * Part is the one source of progress. It also picks a tip each time it is enabled.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Loading;

/// <summary>The template of the loading screen.</summary>
public static class LoadingScreen
{
    /// <summary>
    /// StartFailure uses 2000 to lie above this screen, so this must stay lower.
    /// </summary>
    const int OverEverything = 1000;
    const float Sides = 80;

    public static SceneObject Build()
    {
        var top = new SceneObject("Loading screen");
        var canvas = Canvas.New("Canvas", OverEverything, top);
        var screen = canvas.Area;
        screen.Object.Add<RaycastReceiver>();
        screen.Object.Add<FocusPanel>(curtain => curtain.StaysOnTop = true); // blocks all keys while loading
        var road = screen.Child<EveningRoad>();
        road.Area.Fill();
        var shade = screen.Child<Shade>();
        (shade.From, shade.Strength) = (At.Bottom, 0.9f);
        shade.Area.Band(0, 260);

        screen.Child<Wordmark>().Area.Hang(At.TopLeft, x: Sides, y: 64);
        // Holds all that tells of progress, apart from road and wordmark, so that GiveUp can hide
        // it and leave the picture.
        var figures = screen.Child("Figures").Fill();
        figures.Text("On the way", Letters.Lead).Area.Hang(At.BottomLeft, x: Sides, y: 112);
        var percent = figures.Text("", Letters.Lead.Running(), align: 1);
        percent.Area.Hang(At.BottomRight, 80, 24, Sides, 112);
        var bar = figures.Child<RoadBar>();
        bar.Area.Band(0, 26, Sides, Sides, 75);
        var tip = figures.Text("", Letters.Body, Ink.Soft);
        tip.Area.Hang(At.BottomLeft, x: Sides, y: 38);

        figures.Object.Add<LoadingFigures>(shown => (shown.Bar, shown.Percent, shown.Road, shown.Tip) = (bar, percent, road, tip));
        // The singleton sits on the top object and switches only the canvas below it. Hiding the
        // screen therefore does not switch off the component that has to show it again.
        top.Add<LoadingScreenSingleton>(loading => (loading.canvas, loading.figures, loading.fillImage) = (canvas.Object, figures.Object, bar));
        return top;
    }

    /// <summary>Shows the percentage, and moves the road as the bar fills.</summary>
    sealed class LoadingFigures : Component
    {
        const string NextTip = "next_tip";
        const float DashesPerLoad = 24;

        [Needed] public RoadBar Bar = null!;
        [Needed] public Text Percent = null!;
        [Needed] public EveningRoad Road = null!;
        [Needed] public Text Tip = null!;

        /// <summary>Tips for the first drive come first.</summary>
        static string[] Tips =>
        [
            $"Stuck? {SignOf(RoadKeys.Recover)} puts the car back on its wheels, and pressed again, onto the road.",
            $"Slides count only in drift mode: {SignOf(RoadKeys.Drift)} turns it on.",
            "Race your friends: pick a sprint or drag on the map, drive there and invite them.",
            "Keep drifting: the multiplier never drops while the combo lasts.",
            "The phone has a drone: take a picture of your car.", "Speed traps pay once for every star.", "Settings, Controls lists the keys and buttons.",
            "A cold engine pulls less: warm it up before you race.",
        ];

        /// <summary>
        /// Tips are put together anew at each reading, so they name the keys of the device used
        /// last.
        /// </summary>
        static string SignOf(Hint key) => Devices.LastUsed == DeviceKind.Pad ? key.OnPad : key.Printed;

        /// <summary>
        /// No percentage equals −1, so the first frame writes the text even at 0%.
        /// </summary>
        int shown = -1;

        /// <summary>Shows a different tip each time, even after a restart, because few players load often enough in one evening to see them all.</summary>
        protected override void Enabled()
        {
            int tip = Preferences.GetInt(NextTip);
            // Relies on the two tips with keys being the first; a new tip that names a key must go
            // there too, and the 2 must grow with it.
            string[] tips = Devices.LastUsed == DeviceKind.Touch ? Tips[2..] : Tips; // skips the tips about keys
            // The stored number may come from the longer list. A 7 saved with all eight tips gives
            // 7 % 6 = 1 on a touch screen, and 2 is saved for the next time.
            Tip.Content = tips[tip % tips.Length];
            Preferences.SetInt(NextTip, (tip + 1) % tips.Length);
        }

        protected override void LateFrame()
        {
            // Half a bar is 12 dashes of road.
            Road.Way = Bar.Part * DashesPerLoad;
            // Cuts off instead of rounding, so 0.999 still reads 99%.
            int percent = (int)(Bar.Part * 100);
            if (percent == shown) return;
            shown = percent;
            Percent.Content = $"{percent}%";
        }
    }
}
