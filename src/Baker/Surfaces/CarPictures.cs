using Kestrava.Game.CarLooks.Dashboard;
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>The number plate of cars that have none of their own, and the screens of dashboards.</summary>
static class CarPictures
{
    public static byte[] Plate() => Artist.Draw(artist =>
    {
        artist.Canvas.Clear(new(118, 118, 114));
        artist.Box(0, 0, 46, 512, new(10, 40, 120));
        artist.Canvas.Scale(1, 4.9f); // a plate is that much wider than high
        artist.Write("KV-57X4", 276, 80, 420, 80, new(14, 16, 22));
    });

    /// <summary>Upper half: the map in the middle of the dashboard. Lower half: the faces of the driver's dials, speed and engine.</summary>
    public static byte[] Screen() => Artist.Draw(artist =>
    {
        SKColor street = new(34, 44, 56), route = new(20, 120, 150);
        artist.Canvas.Clear(new(5, 8, 12));
        artist.InField(0, 0, 512, 256, () =>
        {
            for (int i = -1; i < 5; i++)
            {
                artist.Line(9, street, new(i * 130, 0), new(i * 130 + 70, 256));
                artist.Line(9, street, new(0, i * 72 + 10), new(512, i * 72 + 50));
            }
            artist.Line(12, route, new(236, 256), new(196, 105), new(328, 116), new(296, 0));
        });
        Face(artist, 128, DriversDials.FastestSpeed, 40, 20, null);
        Face(artist, 384, DriversDials.FastestEngine, 1, 0.5f, 7);
    });

    /// <param name="figures">the step from one to the next</param>
    /// <param name="marks">likewise</param>
    /// <param name="red">from here on the engine suffers</param>
    static void Face(Artist artist, float middle, float last, float figures, float marks, float? red)
    {
        const float Height = 384, Radius = 116; // pixels
        SKColor ring = new(44, 54, 64), ink = new(176, 184, 192), hot = new(190, 40, 24);
        using (var line = artist.Ink(ring, 4)) artist.Canvas.DrawCircle(middle, Height, Radius, line);
        for (float value = 0; value <= last; value += marks)
        {
            bool isFigure = value % figures == 0;
            var color = value >= red ? hot : ink;
            artist.Line(isFigure ? 5 : 3, color, On(value, Radius - 5), On(value, Radius - (isFigure ? 22 : 14)));
            if (isFigure && (last < 100 || value % (2 * figures) == 0)) artist.Write($"{value:0}", On(value, 72).X, On(value, 72).Y + 9, 60, 25, color);
        }

        SKPoint On(float value, float radius)
        {
            var (sin, cos) = MathF.SinCos((value / last * 2 - 1) * DriversDials.Reach * MathF.PI / 180); // clockwise from the top
            return new(middle + sin * radius, Height - cos * radius);
        }
    }
}
