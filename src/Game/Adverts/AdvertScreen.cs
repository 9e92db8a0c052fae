using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Roadside;

namespace Kestrava.Game.Adverts;

/// <summary>
/// Shows one of the island's own posters over everything for a while. Closing it early does not count as having seen it. At its end it closes by itself, so
/// that nothing can come between the player and the reward.
/// </summary>
public sealed class AdvertScreen : Component
{
    const float Duration = 8; // seconds of real time

    [Needed] public Image Poster = null!;
    [Needed] public LaneLine Progress = null!;
    [Needed] public Button Close = null!;
    [Needed] public ButtonLook CloseLook = null!;

    Action<bool>? finished;
    float seen;
    static int next;

    public static void Build(Area screen)
    {
        var page = screen.Child("Advert").Fill();
        page.Object.Add<FocusPanel>();
        page.Child<Image>("Night", night => (night.Color, night.CatchesTouches) = (Ink.Night, true)).Area.Fill();
        var poster = page.Child<Image>("Poster", image => image.KeepsAspect = true);
        poster.Area.Fill(Surfaces.Margin, 84, Surfaces.Margin, 84);
        page.Text("Advert", Letters.LabelBold, Ink.Soft).Area.Hang(At.TopLeft, 0, 24, Surfaces.Margin, 36);
        var close = page.Button("Close", Icons.Close, hint: Hint.Back);
        close.Area.Hang(At.TopRight, 0, 42, Surfaces.Margin, 26);
        close.AddEscape();
        var progress = page.Lane(0, Ink.Ember);
        progress.Area.Band(0, 10, Surfaces.Margin, Surfaces.Margin, 42);
        page.Object.SetActive(false);
        page.Object.Add<AdvertScreen>(advert =>
            (advert.Poster, advert.Progress, advert.Close, advert.CloseLook) = (poster, progress, close, close.Get<ButtonLook>()!));
        var shown = page.Object.Get<AdvertScreen>()!;
        close.Clicked += shown.BreakOff;
        AdvertService.Screen = shown.Show;
    }

    void Show(Action<bool> whenFinished)
    {
        (finished, seen) = (whenFinished, 0);
        next = (next + 1) % BillboardLook.Posters.Length;
        Poster.Texture = BillboardLook.PictureOf(BillboardLook.Posters[next]);
        Object.SetActive(true);
    }

    protected override void Frame()
    {
        seen += Clock.UnscaledFrameTime;
        Progress.Part = Maths.Clamp01(seen / Duration);
        CloseLook.Label = $"Close ({MathF.Ceiling(Duration - seen):0})";
        if (seen >= Duration) Finish();
    }

    /// <summary>Ignores the keys that may have opened the advert: a double press would close it and cost the player the reward.</summary>
    void BreakOff()
    {
        if (!Devices.WasPressed(Key.Enter) && !Devices.WasPressed(Key.Space) && !Devices.WasPressed(PadButton.South)) Finish();
    }

    void Finish()
    {
        Object.SetActive(false);
        finished?.Invoke(seen >= Duration);
    }
}
