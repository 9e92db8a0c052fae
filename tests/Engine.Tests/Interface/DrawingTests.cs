/*
 * Checks painting by its pixels: a test hangs boxes on a 1280 by 720 canvas, has Pictures.Draw lay
 * out and paint them, and compares colours at chosen points. xUnit makes a new instance for each
 * test, so the constructor gives each one its own screen canvas. At this display size one unit is
 * one pixel, so positions can be read as pixels.
 */
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Engine.Tests.Interface;

public class DrawingTests
{
    readonly Area screen;

    public DrawingTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
    }

    static Image Box(Area parent, SKColor color, float x, float y, float size)
    {
        var box = parent.Child<Image>();
        box.Color = color;
        // Offsets count right and down from the upper left corner: x = 50 with size = 100 covers
        // 50 to 150.
        box.Area.Hang(At.TopLeft, size, size, x, y);
        return box;
    }

    [Fact]
    public void Later_siblings_cover_earlier_ones_and_higher_canvases_cover_lower_ones()
    {
        var red = Box(screen, SKColors.Red, 0, 0, 100);
        Box(screen, SKColors.Blue, 0, 0, 100);
        Assert.Equal(SKColors.Blue, Pictures.Draw().GetPixel(50, 50));
        red.Object.SiblingIndex = 1;
        Assert.Equal(SKColors.Red, Pictures.Draw().GetPixel(50, 50));
        // Red covers 0 to 100 and green 50 to 150. They overlap at 70, where the canvas of order
        // -1 loses; at 120 there is just green.
        Box(Canvas.New("below", -1).Area, SKColors.Green, 50, 50, 100);
        using var picture = Pictures.Draw();
        Assert.Equal((SKColors.Red, SKColors.Green), (picture.GetPixel(70, 70), picture.GetPixel(120, 120)));
    }

    [Fact]
    public void Groups_fade_and_clips_cut_off_all_their_children()
    {
        var window = screen.Child("window").Hang(At.TopLeft, 100, 100);
        window.Object.Add<Clip>();
        var group = window.Object.Add<Group>();
        group.Alpha = 0.5f;
        // The child reaches 150 but the window ends at 100, so 75 shows the fade and 120 the clip.
        // White at half alpha on black is 127.5, hence the range.
        Box(window, SKColors.White, 50, 50, 100);
        using var picture = Pictures.Draw();
        Assert.InRange(picture.GetPixel(75, 75).Red, (byte)126, (byte)129);
        Assert.Equal(SKColors.Black, picture.GetPixel(120, 120));
        group.Alpha = 0;
        Assert.Equal(SKColors.Black, Pictures.Draw().GetPixel(75, 75));
    }

    [Theory]
    [InlineData(FillMethod.FromLeft, true, false)]
    [InlineData(FillMethod.FromRight, false, true)]
    [InlineData(FillMethod.Clockwise, false, true)]
    public void An_image_fills_from_the_chosen_side(FillMethod method, bool isLeftFilled, bool isRightFilled)
    {
        // Clockwise starts at the top, so its first half is the right one.
        var box = Box(screen, SKColors.White, 0, 0, 100);
        (box.FillAmount, box.FillMethod) = (0.5f, method);
        using var picture = Pictures.Draw();
        Assert.Equal((isLeftFilled, isRightFilled), (picture.GetPixel(20, 50) == SKColors.White, picture.GetPixel(80, 50) == SKColors.White));
    }

    [Fact]
    public void Sliced_pictures_keep_their_corners()
    {
        using var source = new SKBitmap(30, 30);
        source.Erase(SKColors.Blue);
        for (int i = 0; i < 100; i++) source.SetPixel(i % 10, i / 10, SKColors.Red); // the upper left corner
        var box = Box(screen, SKColors.White, 0, 0, 300);
        (box.Picture, box.Slices) = (SKImage.FromBitmap(source), new(10));
        // With slices the red corner stays 10 pixels wide and 40 is blue; without them everything
        // stretches tenfold and red reaches 100.
        using var picture = Pictures.Draw();
        Assert.Equal((SKColors.Red, SKColors.Blue), (picture.GetPixel(5, 5), picture.GetPixel(40, 40)));
        box.Slices = null;
        Assert.Equal(SKColors.Red, Pictures.Draw().GetPixel(40, 40));
    }

    sealed class Broken : Graphic
    {
        protected override void Draw(Pen pen) => throw new InvalidOperationException("broken");
    }

    [Fact]
    public void A_broken_graphic_is_logged_once_and_the_rest_is_drawn()
    {
        var lines = new List<string>();
        void Listen(LogLevel level, string line) => lines.Add(line);
        Log.Written += Listen;
        // It stands before the white box, which therefore shows that drawing goes on after the
        // exception.
        screen.Child<Broken>().Area.Fill();
        Box(screen, SKColors.White, 0, 0, 100);
        Pictures.Draw();
        Assert.Equal(SKColors.White, Pictures.Draw().GetPixel(50, 50));
        Log.Written -= Listen;
        Assert.Single(lines);
    }
}
