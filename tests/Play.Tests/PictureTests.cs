/*
 * Runs the game with command-line arguments that make it draw a scene into a PNG file, and judges
 * the pixels it finds there. Single scenes are checked for variety, sky brightness and the colour
 * of a known object, and sheets of cars for enough colours in each cell. A last test gives the
 * game a graphics driver that is too old and checks how it ends. The limits are loose on purpose
 * of comparison: they tell a drawn picture from an empty or wrongly lit one, not one exact picture
 * from another.
 */
using SkiaSharp;

namespace Kestrava.Play.Tests;

[Collection(VirtualScreen.Name)]
public class PictureTests
{
    /// <summary>Takes a picture of a scene into artifacts/pictures, where developers can look at it, too.</summary>
    static SKBitmap Take(string scene)
    {
        // "Golden Light" becomes golden-light.png.
        string file = Path.Combine(PictureFolder(), $"{scene.ToLowerInvariant().Replace(' ', '-')}.png");
        // An old picture must not pass for a new one if the game writes none.
        File.Delete(file);
        var result = GameProgram.Run(["--scene", scene, "--size", "640x360", "--frames", "4", "--picture", file]);
        Assert.True(result.ExitCode == 0, result.Errors);
        Assert.Equal("", result.Errors);
        return SKBitmap.Decode(file);
    }

    /// <summary>
    /// Climbs from the folder of the test's binaries to the one that holds the solution file, so
    /// the tests have to run from somewhere below it.
    /// </summary>
    static string PictureFolder()
    {
        var folder = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(folder.FullName, "Kestrava.slnx"))) folder = folder.Parent!;
        return Directory.CreateDirectory(Path.Combine(folder.FullName, "artifacts", "pictures")).FullName;
    }

    /// <summary>The brightness of the upper fifth: lamps light the road at night, never the sky.</summary>
    static float SkyBrightness(SKBitmap picture) =>
        picture.Pixels.Take(picture.Width * picture.Height / 5).Average(pixel => (pixel.Red + pixel.Green + pixel.Blue) / 765f);

    [Fact]
    public void Day_evening_and_night_are_drawn_with_the_right_light()
    {
        using SKBitmap day = Take("Light"), evening = Take("Golden Light"), night = Take("Rainy Night");
        foreach (var picture in (SKBitmap[])[day, evening, night])
        {
            var colors = picture.Pixels.CountBy(pixel => pixel).ToList();
            Assert.True(colors.Count > 5000, $"Only {colors.Count} colours");
            // At 640 by 360 there are 230,400 pixels, so no colour may cover 23,040 or more.
            Assert.True(colors.Max(color => color.Value) < picture.Pixels.Length / 10, "One colour fills a tenth of the picture");
        }
        // Brightness runs from 0 to 1, as 765 is three channels of 255. The sky is the first
        // 46,080 pixels, which are the top 72 rows.
        Assert.True(SkyBrightness(day) > SkyBrightness(evening) && SkyBrightness(evening) > 2 * SkyBrightness(night));

        // the red ball stands on the left in front of the meadow: the right way round, lit and in its colour
        var ball = day.GetPixel(60, 253);
        Assert.True(ball.Red > 2 * ball.Green && ball.Red > 2 * ball.Blue, $"{ball} instead of red");
    }

    /// <summary>Sixteen rows of three: at an angle, from the front and from behind.</summary>
    [Theory]
    [InlineData("Fleet")]
    [InlineData("Golden Fleet")]
    [InlineData("Night Fleet")]
    public void Every_car_is_drawn_from_three_sides(string scene)
    {
        const int Width = 400, Height = 225, Cars = 16, Sides = 3;
        string file = Path.Combine(PictureFolder(), $"{scene.ToLowerInvariant().Replace(' ', '-')}.png");
        File.Delete(file);
        var result = GameProgram.Run(["--scene", scene, "--size", $"{Width}x{Height}", "--fleet", file]);
        Assert.True(result.ExitCode == 0, result.Errors);
        Assert.Equal("", result.Errors);

        using var sheet = SKBitmap.Decode(file);
        // Three columns of 400 and sixteen rows of 225 make a sheet of 1200 by 3600.
        Assert.Equal((Width * Sides, Height * Cars), (sheet.Width, sheet.Height));
        for (int row = 0; row < Cars; row++)
            for (int column = 0; column < Sides; column++)
            {
                var colours = new HashSet<SKColor>();
                // Every second pixel in both directions is enough: 200 by 113, or 22,600 samples a
                // cell. An empty cell would hold only a few colours.
                for (int x = 0; x < Width; x += 2)
                    for (int y = 0; y < Height; y += 2) colours.Add(sheet.GetPixel(column * Width + x, row * Height + y));
                Assert.True(colours.Count > 1000, $"Car {row}, side {column}: only {colours.Count} colours");
            }
    }

    [Fact]
    public void An_old_graphics_driver_ends_the_game_with_a_clear_message()
    {
        // The variable makes Mesa report OpenGL 3.0, whatever the machine can do.
        var result = GameProgram.Run(["--frames", "2"], ("MESA_GL_VERSION_OVERRIDE", "3.0"));
        Assert.Equal(1, result.ExitCode);
        Assert.StartsWith("Kestrava needs a graphics driver with OpenGL 4.1", result.Errors);
        // One line only: a stack trace would add more.
        Assert.Single(result.Errors.TrimEnd().Split('\n'));
    }
}
