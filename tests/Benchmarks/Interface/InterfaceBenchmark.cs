/*
 * Measures the processor time of three screens: a HUD, long lists and the island map. Each Measure
 * method begins the game loop anew, sets the same display size and builds its own canvas, so the
 * screens do not add to each other. The timed work is DrawFrame, which lays out and draws the
 * canvases; a HUD frame changes its values first.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud.Gauges;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Benchmarks.Interface;

/// <summary>What the interface costs the processor: layout, text and drawing commands. Filling pixels is the graphics card's work.</summary>
static class InterfaceBenchmark
{
    public static void Run()
    {
        MeasureHud();
        MeasureList();
        MeasureMap();
    }

    static void MeasureHud()
    {
        GameLoop.Begin();
        Display.Size = new(1920, 1080);
        var screen = Canvas.New("HUD").Area;
        var gauge = screen.Child<Gauge>();
        gauge.Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size);
        var points = screen.Child<Counter>();
        var texts = new Text[45];
        var rows = screen.Column(4).Hang(At.TopLeft, 300, x: 32, y: 32);
        for (int i = 0; i < texts.Length; i++) texts[i] = rows.Text($"Line {i}");
        for (int i = 0; i < 10; i++) rows.Lane(i / 10f);
        int frame = 0;

        // Changes ten elements: the gauge, the counter and eight of the texts.
        void Frame()
        {
            frame++;
            gauge.Speed = frame % 300;
            gauge.Revolutions = frame * 37 % 9000;
            points.Value = frame * 7;
            // Adding 13 per frame gives each text a new content every time, and the offset of 101
            // keeps the eight different from one another.
            for (int i = 0; i < 8; i++) texts[i].Content = numbers[(frame * 13 + i * 101) % numbers.Length];
            DrawFrame();
        }

        Measure.Tell("frame of a HUD: 60 elements, 10 of them change", Measure.Median(Frame, 2000), "µs", 1000);
        Measure.Tell("the same when nothing changes", Measure.Median(DrawFrame, 2000), "µs", 1000);
        // Drawn onto a small surface made beforehand, because the recorder and picture of
        // DrawFrame would count as allocations themselves.
        using var surface = SKSurface.Create(new SKImageInfo(64, 64));
        Measure.Tell("allocated for its layout and drawing", Measure.Garbage(() =>
        {
            Canvases.Layout();
            Canvases.Draw(surface.Canvas);
        }), "bytes", 0);
    }

    /// <summary>
    /// Formatted in advance, so that neither the time nor the garbage of making strings is charged
    /// to the HUD.
    /// </summary>
    static readonly string[] numbers = [.. Enumerable.Range(0, 5000).Select(number => $"{number:N0} m")];

    static ScrollView NewList(int rows)
    {
        GameLoop.Begin();
        Display.Size = new(1920, 1080);
        var list = Canvas.New("list").Area.List();
        Area.Of(list).Hang(At.Middle, 600, 600);
        for (int i = 0; i < rows; i++)
        {
            var row = list.Content.Row();
            row.Avatar($"Driver {i}", size: 32);
            row.Text($"Driver {i}", Letters.BodyBold).Area.Grow = 1;
            row.Plate(i, 18);
            row.Button("Invite");
        }
        // The first layout of all rows happens here, outside the frames that the caller times.
        DrawFrame();
        return list;
    }

    static void MeasureList()
    {
        var list = NewList(500);
        float position = 1;
        Measure.Tell("frame of a list with 500 rows while it scrolls", Measure.Median(() =>
        {
            // Moves in every frame, so no timed frame is at rest. One pass from 1 down to 0.01
            // takes about 330 frames, after which it jumps back to the start.
            position = position < 0.01f ? 1 : position - 0.003f;
            list.NormalizedPosition = new(0, position);
            DrawFrame();
        }, 1000), "µs", 4000);
        // The result is not needed: DrawFrame works on the canvases as a whole.
        NewList(2000);
        Measure.Tell("frame of a list with 2000 rows at rest", Measure.Median(DrawFrame, 1000), "µs", 4000);
    }

    static void MeasureMap()
    {
        GameLoop.Begin();
        Display.Size = new(1920, 1080);
        var map = Canvas.New("map").Area.Child<IslandMap>("Island");
        map.Area.Fill();
        map.Names = MapPlaces.Names;
        var times = new List<double>();
        // Each zoom is 15 % closer than the last: 0.2, 0.23, 0.2645 and so on below 3. The first
        // entry of times therefore belongs to the widest view.
        for (map.Zoom = 0.2f; map.Zoom < 3; map.Zoom *= 1.15f)
        {
            DrawFrame(); // asks for its pictures, which are drawn on other threads
            // Gives the other threads time to finish, so that the median describes frames that
            // have their pictures.
            Thread.Sleep(300);
            times.Add(Measure.Median(DrawFrame, 100));
        }
        Measure.Tell("frame of the map of the whole island", times[0], "µs", 3000);
        Measure.Tell("the same at the slowest zoom", times.Max(), "µs", 3000);
    }

    /// <summary>
    /// Layout comes first, since drawing uses the places it assigns. The recorder only notes the
    /// drawing commands and the picture is dropped at once, so no pixels are filled.
    /// </summary>
    static void DrawFrame()
    {
        Canvases.Layout();
        using var recorder = new SKPictureRecorder();
        Canvases.Draw(recorder.BeginRecording(new(0, 0, 1920, 1080)));
        using var picture = recorder.EndRecording();
    }
}
