using Kestrava.Game.CarLooks.Dashboard;
using SkiaSharp;

namespace Kestrava.Baker.Surfaces;

/// <summary>The number plate of cars that have none of their own, and the screens of dashboards.</summary>
static class CarPictures
{
    /// <summary>Four plates, one above the other, so that cars side by side have different ones.</summary>
    public static byte[] Plate() => Artist.Draw(static artist =>
    {
        artist.Canvas.Clear(new(118, 118, 114));
        artist.Box(0, 0, 46, 512, new(10, 40, 120));
        artist.Canvas.Scale(1, 4.9f / 4); // a plate is 4.9 times as wide as high
        foreach (var (i, number) in ((string[])["KV-57X4", "MR-20H8", "TA-83D1", "ES-46J9"]).Index())
            artist.Write(number, 276, 80 + i * 512 / 4.9f, 420, 80, new(14, 16, 22));
    });

    const float Cell = 512 / 3f; // pixels

    /// <summary>Nine places in three rows: the first two hold a map, which is visible through the windows, and the rest the faces of dials.</summary>
    public static byte[] Screen() => Artist.Draw(artist =>
    {
        SKColor street = new(34, 44, 56), route = new(20, 120, 150);
        artist.Canvas.Clear(new(1, 2, 3)); // nearly black: the screen glows, and anything brighter would look pale at night
        artist.InField(0, 0, 2 * Cell, Cell, () =>
        {
            for (int i = -1; i < 5; i++)
            {
                artist.Line(6, street, new(i * 87, 0), new(i * 87 + 47, Cell));
                artist.Line(6, street, new(0, i * 48 + 7), new(2 * Cell, i * 48 + 33));
            }
            artist.Line(8, route, new(157, Cell), new(131, 70), new(219, 77), new(197, 0));
        });
        foreach (var face in DriversDials.Speeds) Face(artist, face, 40, 20);
        foreach (var face in DriversDials.Engines) Face(artist, face, 1, 0.5f);
        Face(artist, DriversDials.Power, 20, 10);
    });

    /// <param name="figures">the step from one to the next</param>
    /// <param name="marks">likewise</param>
    static void Face(Artist artist, DialFace face, float figures, float marks)
    {
        const float Radius = 77; // pixels
        var middle = new SKPoint((face.Place % 3 + 0.5f) * Cell, (face.Place / 3 + 0.5f) * Cell);
        float last = face.Last;
        SKColor ring = new(44, 54, 64), ink = new(176, 184, 192);
        using (var line = artist.Ink(ring, 3)) artist.Canvas.DrawCircle(middle.X, middle.Y, Radius, line);
        for (float value = 0; value <= last; value += marks)
        {
            bool isFigure = value % figures == 0;
            artist.Line(isFigure ? 3.5f : 2, ink, On(value, Radius - 3), On(value, Radius - (isFigure ? 15 : 9)));
            bool hasRoom = last <= 100 || value % (2 * figures) == 0 && value < last; // the speed itself stands beside the last one
            if (isFigure && hasRoom) artist.Write($"{value:0}", On(value, 48).X, On(value, 48).Y + 6, 40, 17, ink);
        }

        SKPoint On(float value, float radius)
        {
            var (sin, cos) = MathF.SinCos((value / last * 2 - 1) * DriversDials.Reach * MathF.PI / 180); // clockwise from the top
            return new(middle.X + sin * radius, middle.Y - cos * radius);
        }
    }
}
