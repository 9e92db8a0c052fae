/*
 * Builds the workshop screens for strobes, lightbars and neon from example items, and puts
 * matching lights on the stage. The Build methods fill a screen and share AddTools, while the
 * public Add methods place boxes and lamps through AddTube and AddGlow. The two groups do not call
 * each other; they share only the two colours. Each Add call creates new objects and returns
 * nothing, so a second call doubles the lights.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Workshop;

/// <summary>Strobes, lightbars and the light under the car, with a colour of their own.</summary>
public static class LightsScreen
{
    /// <summary>
    /// Used by the colour pickers and by the objects on the stage, so a change here keeps both in
    /// agreement.
    /// </summary>
    static readonly SKColor neon = new(0xFF18D4C0), strobe = new(0xFF2F7BFF);

    public static void BuildNeon(Area screen)
    {
        screen.WorkshopFrame(6);
        var tools = AddTools(screen, 2);
        tools.ColorPicker(neon, 96);
        tools.SavedColors(neon, [neon, new(0xFFFF3D8B), new(0xFF7A4DFF), new(0xFFFFB02E)]);
        screen.ItemList(ExampleItems.Neons, 2, 2);
        ConfirmationStrip.New(screen).Show("<sprite=0> 1,500", "New color");
    }

    public static void BuildStrobes(Area screen)
    {
        screen.WorkshopFrame(6);
        var tools = AddTools(screen, 0);
        var groups = tools.Row(8);
        foreach (string group in (string[])["Inner", "Outer"]) groups.Switch(group, group == "Inner");
        tools.ColorPicker(strobe, 96);
        screen.ItemList(ExampleItems.Strobes, 0, 2);
        ConfirmationStrip.New(screen).ShowLevelLocked("LEVEL 18", "Quad strobe");
    }

    /// <summary>Lightbars keep their colours.</summary>
    public static void BuildLightbar(Area screen)
    {
        screen.WorkshopFrame(6);
        AddTools(screen, 1);
        screen.ItemList(ExampleItems.Lightbars, 2, 2);
    }

    /// <summary>
    /// The kind is a position in the stepper below, so the numbers passed by the Build methods have
    /// to follow its order: 0 for Strobe, 1 for Lightbar, 2 for Neon.
    /// </summary>
    static Area AddTools(Area screen, int kind)
    {
        var tools = screen.ToolPanel("Lights");
        tools.Stepper(kind, "Strobe", "Lightbar", "Neon");
        return tools;
    }

    // ---- on the stage

    public static void AddNeon()
    {
        var car = CarContent.Car("coupe");
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            AddTube(new(side * 0.80f, 0.12f, 0), new(0.03f, 0.02f, 2.1f), neon);
            // Five lamps per side, from −1.44 to 1.44 along the car. They sit 0.18 further out
            // than the tube, so their light falls beside the body.
            for (int i = -2; i <= 2; i++) AddGlow(new(side * 0.98f, 0.26f, i * 0.72f), neon, 6);
        }
        // Three lamps lie across the front and one at the back, each 0.1 beyond the car's bounds.
        for (int i = -1; i <= 1; i++) AddGlow(new(i * 0.5f, 0.26f, car.High.Z + 0.1f), neon, 5);
        AddGlow(new(0, 0.26f, car.Low.Z - 0.1f), neon, 6);
    }

    public static void AddLightbar()
    {
        // If the body or its socket is missing, a fixed point above the car is used. All parts of
        // the bar are placed relative to this point.
        var at = CarContent.Car("coupe").FindPart(PartName.Body)?.FindSocket("socket_lightbar")?.Position ?? new(0, 1.2f, -0.2f);
        AddTube(at + new Vector3(0, 0.015f, 0), new(1.04f, 0.03f, 0.17f), new(0xFF191B22), glows: false);
        // Seven segments of width 0.124 at steps of 0.142 leave gaps of 0.018. Together they span
        // 0.976, which fits on the base of 1.04.
        for (int i = -3; i <= 3; i++)
        {
            // Three segments on the negative side take the strobe colour, the middle one is nearly
            // white and the other three are red. The two lamps below follow the same sides.
            var color = i < 0 ? strobe : i > 0 ? new SKColor(0xFFFF3B30) : new(0xFFF1F4FF);
            AddTube(at + new Vector3(i * 0.142f, 0.06f, 0), new(0.124f, 0.058f, 0.15f), color);
        }
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) AddGlow(at + new Vector3(side * 0.3f, 0.35f, 0.3f), side < 0 ? strobe : new(0xFFFF3B30), 3);
    }

    public static void AddStrobes()
    {
        float nose = CarContent.Car("coupe").High.Z;
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            // The tubes sit just behind the foremost point of the car, and their lamps 0.25 ahead
            // of it, to light the ground in front.
            AddTube(new(side * 0.24f, 0.40f, nose - 0.02f), new(0.15f, 0.022f, 0.02f), strobe);
            AddGlow(new(side * 0.24f, 0.38f, nose + 0.25f), strobe, 3);
        }
    }

    static void AddTube(Vector3 at, Vector3 size, SKColor color, bool glows = true)
    {
        var tube = new SceneObject("Tube");
        tube.Transform.Position = at;
        var material = new Material(Shader.Lit);
        material.SetColor("_BaseColor", WorkshopCar.ColorOf(color));
        if (glows)
        {
            // The factor lifts the emission above the plain colour, up to 6 per component. The
            // keyword switches emission on in the shader, so the two belong together.
            material.SetColor("_EmissionColor", WorkshopCar.ColorOf(color) * 6);
            material.SetKeyword("_EMISSION", true);
        }
        // The size goes into the mesh, so the transform keeps its scale.
        tube.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (Solids.Box(size, Surface.Painted), [material]));
    }

    static void AddGlow(Vector3 at, SKColor color, float strength)
    {
        var light = new SceneObject("Glow");
        // Points down with a slight tilt, because a direction exactly parallel to the up axis
        // would leave the rotation undefined.
        light.Transform.SetPose(at, Maths.LookRotation(new Vector3(0, -1, 0.01f)));
        // The power of 2.2 below darkens middle values, so 0.5 becomes about 0.22 while 0 and 1
        // stay. The tubes use the same colour without this step.
        var linear = WorkshopCar.ColorOf(color);
        light.Add<Lamp>(lamp => (lamp.Color, lamp.Strength, lamp.Range, lamp.Angle, lamp.Falloff) =
            (new(MathF.Pow(linear.X, 2.2f), MathF.Pow(linear.Y, 2.2f), MathF.Pow(linear.Z, 2.2f)), strength, 3, 175, 1.2f));
    }
}
