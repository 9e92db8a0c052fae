using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Scenes;

/// <summary>The player's car on a lit stage, its name, and the way out onto the island.</summary>
public static class MainMenuScene
{
    public const string Name = "MainMenu";

    public static void Build()
    {
        AddStage();
        OrbitFramings.BuildCamera();
        var canvas = Canvas.New("Menu");
        canvas.Object.Add<FocusPanel>();
        var shade = canvas.Area.Child<Shade>();
        (shade.From, shade.Strength) = (At.Bottom, 0.8f);
        shade.Area.Band(0, 300);
        canvas.Area.Child<Wordmark>().Area.Hang(At.TopLeft, x: 64, y: 56);

        var card = canvas.Area.Column(gap: 6, name: "Car").Hang(At.BottomLeft, 520, x: 64, y: 56);
        var heading = card.Row();
        var tier = heading.Tag("");
        var maker = heading.Text("", Letters.Lead, Ink.Soft);
        var model = card.Text("", Letters.Hero);
        var figures = card.Text("", Letters.Body, Ink.Soft);
        var drive = canvas.Area.MainButton("Drive", Icons.Play, Hint.Confirm);
        drive.Area.Hang(At.BottomRight, 220, 56, x: 64, y: 56);

        new SceneObject("Stage director").Add<MenuStage>(stage =>
            (stage.Tier, stage.Maker, stage.Model, stage.Figures, stage.Drive) = (tier, maker, model, figures, drive));
    }

    static void AddStage()
    {
        var light = Daylight.At(height: 58, compass: 100) with
        {
            Sun = new(3.2f, 3.0f, 2.8f), Zenith = new(0.010f, 0.016f, 0.034f), Horizon = new(0.020f, 0.024f, 0.042f), Glow = Vector3.Zero,
            Ground = new(0.010f, 0.011f, 0.014f), Clouds = 0, Fog = 0.03f, Exposure = 0.8f, Night = 0,
        };
        new SceneObject("Light").Add<Sky>(sky => (sky.OwnLight, sky.SeaLevel) = (light, -100));
        var floor = new SceneObject("Floor");
        floor.Transform.Position = new(0, -0.05f, 0);
        var asphalt = Solids.Box(new(160, 0.1f, 160), Surface.Asphalt);
        foreach (ref var vertex in asphalt.Vertices.AsSpan()) vertex.Tint = Vertex.Pack(new(0.8f, 0, 0, 1)); // black with rubber, and new
        floor.Add<MeshRenderer>().Mesh = asphalt;

        SoftLamps.Build();
        AddLamp(new(-5, 2.6f, 3), new(1, 0.62f, 0.30f), 3.5f);
        AddLamp(new(5.5f, 2.2f, -2), new(0.30f, 0.50f, 1), 4);
        AddLamp(new(0, 4.5f, -5), Vector3.One, 2.5f);
    }

    static void AddLamp(Vector3 place, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp");
        lamp.Transform.SetPose(place, Maths.LookRotation(new Vector3(0, 0.6f, 0) - place));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 16, 80));
    }
}
