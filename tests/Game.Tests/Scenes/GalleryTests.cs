/*
 * Opens the gallery scene on a display of fixed size and checks that its pages draw and its
 * controls react. Input goes in through Devices, as it would from a real mouse or keyboard, and
 * takes effect in the frames that Step runs. A test therefore reports something, steps and only
 * then looks at the control.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Scenes.Workbench;
using SkiaSharp;

namespace Kestrava.Game.Tests.Scenes;

public class GalleryTests
{
    public GalleryTests()
    {
        GameLoop.Begin();
        Display.Size = new(1920, 1080);
        GameStart.RegisterScenes();
        SceneLoader.Load(GalleryScene.Name);
        Step(3);
    }

    static void Step(int frames)
    {
        for (int i = 0; i < frames; i++) GameLoop.Step(1 / 60f);
    }

    static List<T> All<T>() where T : class
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found;
    }

    /// <summary>
    /// Presses and releases in separate frames, so that the control sees both. x is a share of its
    /// width, from 0 at the left to 1 at the right.
    /// </summary>
    static void Click(Component control, float x = 0.5f)
    {
        Devices.ReportMouse(Area.Of(control).ScreenPoint(new(x, 0.5f)), Vector2.One);
        Devices.ReportMouse(MouseButton.Left, true);
        Step(1);
        Devices.ReportMouse(MouseButton.Left, false);
        Step(1);
    }

    [Theory]
    [InlineData("")]
    [InlineData(" screens")]
    [InlineData(" loading")]
    public void Every_gallery_page_is_drawn_without_errors(string page)
    {
        var complaints = new List<string>();
        void Listen(LogLevel level, string line)
        {
            if (level == LogLevel.Error) complaints.Add(line);
        }
        Log.Written += Listen;
        SceneLoader.Load(GalleryScene.Name + page);
        Step(3);
        using var picture = new SKBitmap(1920, 1080);
        using var canvas = new SKCanvas(picture);
        Canvases.Draw(canvas);
        Log.Written -= Listen;
        Assert.Empty(complaints);
        // Counts different byte values, not colours, so 256 is the most there can be. An empty or
        // flat page would have only a few.
        Assert.True(picture.GetPixelSpan().ToArray().Distinct().Count() > 200); // letters with soft edges, and surfaces
    }

    [Fact]
    public void Every_control_responds_to_mouse_and_keyboard()
    {
        // The controls are told apart by the order in which FindAll returns them, so a control
        // added to the gallery can shift these numbers.
        var (segments, tabs, dropDown) = (All<Choice>()[0], All<Choice>()[1], All<Choice>()[2]);
        Click(segments, x: 0.9f);
        Assert.Equal("Ultra", segments.ChosenOption);
        Click(tabs, x: 0.65f); // the keys that turn them lie behind the words
        Assert.Equal("For sale", tabs.ChosenOption);
        Devices.ReportKey(Key.Q, true);
        Step(1);
        Assert.Equal("New", tabs.ChosenOption);

        var toggle = All<Toggle>()[1];
        Click(toggle);
        Assert.True(toggle.IsOn);
        var slider = All<Slider>()[0];
        Click(slider, x: 0.02f);
        Assert.InRange(slider.Value, 0, 5);
        Click(slider, x: 1 - 70 / slider.Area.Width); // the line ends there, and the number begins
        Assert.Equal(100, slider.Value, 0.5f);

        var field = All<InputField>()[0];
        Click(field);
        Devices.ReportText("Mirela");
        Step(1);
        Assert.Equal("Mirela", field.Text);

        var list = All<ScrollView>()[0];
        Click(dropDown);
        Assert.Equal(ControlState.Rest, All<Button>()[0].State); // the open list covers the page
        Click(All<Button>().Last(button => button.Object.Name == "Deutsch"));
        Assert.Equal("Deutsch", dropDown.ChosenOption);
        Step(20); // until a second click has passed

        Devices.ReportMouse(Area.Of(list).ScreenPoint(At.Middle), Vector2.One);
        // The wheel acts on what lies under the pointer, so the mouse is moved over the list
        // first.
        Devices.ReportWheel(-3);
        Step(2);
        Assert.True(list.NormalizedPosition.Y < 1);
    }
}
