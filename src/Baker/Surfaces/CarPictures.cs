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
        artist.Write("KES 241", 276, 80, 420, 80, new(14, 16, 22));
    });

    /// <summary>Upper half: the map in the middle of the dashboard. Lower half: the driver's dials.</summary>
    public static byte[] Screen() => Artist.Draw(artist =>
    {
        SKColor street = new(34, 44, 56), route = new(20, 120, 150), ring = new(60, 70, 80), ink = new(170, 178, 186),
            needle = new(190, 40, 24);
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
        Dial(100, 120, -22);
        Dial(412, 165, 10);
        artist.Write("86", 256, 398, 100, 62, ink);
        artist.Write("km/h", 256, 430, 100, 20, ink, isBold: false);

        void Dial(float x, float filled, float lean)
        {
            using (var back = artist.Ink(ring, 7)) artist.Canvas.DrawArc(new(x - 82, 302, x + 82, 466), 130, 280, false, back);
            using (var front = artist.Ink(route, 12)) artist.Canvas.DrawArc(new(x - 82, 302, x + 82, 466), 130, filled, false, front);
            artist.Line(7, needle, new(x, 384), new(x + lean, 318));
        }
    });
}
