/*
 * Lays out the licence plate page and hangs an example plate on the coupe. PlateOf turns the rear
 * bumper's plate socket into one matrix, which places both the plate's picture and the handles
 * around its text, so the two stay aligned.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>The licence plate: its country's design, its text, and decals.</summary>
public static class PlateScreen
{
    const string Text = "KV-57X4";
    static readonly SKColor ink = new(0xFF14161C), ground = new(0xFFF2F3EE);
    static readonly Vector2 half = new(0.255f, 0.054f), letters = new(0.152f, 0.037f); // metres

    public static void Build(Area screen)
    {
        screen.WorkshopFrame(4, hasCategories: false);
        var place = PlateOf(CarContent.Car("coupe"));
        ExamplePatterns.Hang(ExamplePatterns.Plate(Text, "EU").ToTexture(), half, place);
        // Maps decal coordinates to metres on the plate, with x mirrored and the centre moved by
        // 0.024. The point (1, 1) lands at −0.176, 0.037 before the plate's matrix is applied.
        DecalHandles.New(screen, DecalHandles.FrameOf(at => Vector3.Transform(new Vector3(-0.024f - at.X * letters.X, at.Y * letters.Y, 0), place)));
        var panel = screen.ToolPanel("Plate", 11);
        panel.DropDown(1, "None", "Europe", "United Kingdom", "United States", "Japan").Area.SizeDelta = new(0, 36);
        // Uses the same constant as the hung plate, so the editor and the car show the same text.
        var text = new Decal("", PaintSheet.Left, default, new(1), ink) { Text = Text };
        DecalTools.New(panel, ink, [ink, .. ExampleLiveries.Kept[..3]]).Show(text);
        LayerList.New(screen).Show(ground, [text], [0]);
        VinylScreen.AddShop(screen, 0).Choose(0);
        VinylScreen.AddStrip(screen).Show("", canDuplicate: true, removes: true);
    }

    /// <summary>Just before the plate that the car has.</summary>
    static Matrix4x4 PlateOf(CarModel car)
    {
        var socket = CarContent.Kit(car.Id, PartName.RearBumper, 0).FindSocket("socket_licenseplate")!.Value;
        // Vectors are multiplied from the left, so the 10.5 mm offset is applied first and turns
        // with the socket. Placed after the rotation, it would follow the car's z axis instead.
        return Matrix4x4.CreateTranslation(0, 0, 0.0105f) * Matrix4x4.CreateFromQuaternion(socket.Rotation) * Matrix4x4.CreateTranslation(socket.Position);
    }
}
