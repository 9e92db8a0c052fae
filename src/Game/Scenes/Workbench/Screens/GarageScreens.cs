using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Cars and everything that is bought for them.</summary>
public static class GarageScreens
{
    public static void Register()
    {
        Backdrops.OnStage("Card states", CardStates.Build, "coupe");
        Backdrops.OnRoad("Market buy", MarketScreens.BuildBuy, "roadster", part: 0.9f, carAt: 0.56f, side: 202);
        Backdrops.OnRoad("Market sell", MarketScreens.BuildSell, "coupe", part: 0.9f, carAt: 0.5f);
        Backdrops.OnRoad("Tags", MarketScreens.BuildTags, "roadster", part: 0.9f, carAt: 0.5f, side: 195);
        SceneLoader.Register("Screen Showroom", () =>
        {
            Showroom.Build(("electric", "62,000"), ("supercar", "890,000"), ("suv", "36,000"));
            AddEye(0.5f, 12, 3, 1.6f, new(0, 1.15f, 0));
        });
    }

    /// <summary>The car stands there with its lights on.</summary>
    static void OnOwnStage(string name, Action<Area> build, string car, float carAt = 0.5f, float distance = 8) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            Backdrops.AddStage(null, carAt, distance, -32);
            ShowCar.Build(car, lit: true);
            build(Canvas.New(name).Area);
        });

    /// <summary>Nothing shines but the car itself.</summary>
    static void InTheDark(string name, Action<Area> build, string car) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            Backdrops.AddStage(null, 0.5f, 8, -22);
            PutOutLamps(0.16f);
            AddLamp(new(4.5f, 2.8f, -4.5f), new(0.60f, 0.42f, 1), 14); // these draw its outline
            AddLamp(new(-5, 2.8f, -3), new(0.42f, 0.55f, 1), 9);
            ShowCar.Build(car, lit: true);
            build(Canvas.New(name).Area);
        });

    static void WithCrate(string name, Action<Area> build, float opening, float at, bool dark = false, string? prize = null) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            Backdrops.AddStage(null, at, 7.4f, -28);
            if (dark) PutOutLamps(0.25f);
            AddLamp(new(-4.6f, 3.4f, 3.6f), new(1, 0.96f, 0.92f), dark ? 1.6f : 5);
            AddLamp(new(3.8f, 2.6f, -4.6f), new(0.55f, 0.62f, 1), dark ? 9 : 7); // draws its edges
            CrateModel.Build(CrateModel.Exotic, opening, ColorSheet.Instance.tierSColor, opening < 20 ? 1.6f : 1);
            if (prize is not null) AddPrize(prize);
            build(Canvas.New(name).Area);
        });

    /// <summary>A part in the air over the open crate, with a light of its own.</summary>
    static void AddPrize(string part)
    {
        var prize = new SceneObject(part);
        var materials = ShowCar.Materials(CarContent.Car("coupe"));
        prize.Add<MeshRenderer>(looks =>
        {
            looks.Mesh = CarContent.Shared(part).Levels[0];
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(piece => materials[piece.Name])];
        });
        prize.Transform.SetPose(new(-0.25f, 1.62f, 0.75f), Maths.Euler(0, 40, 0));
        prize.Transform.LocalScale = new(1.9f);
        AddLamp(new(-3.6f, 2.6f, 4.6f), new(1, 0.95f, 0.9f), 9);
    }

    static void AddLamp(Vector3 place, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp");
        lamp.Transform.SetPose(place, Maths.LookRotation(new Vector3(0, 0.7f, 0) - place));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 16, 60));
    }

    static void PutOutLamps(float sky)
    {
        var lamps = new List<Lamp>();
        SceneLoader.FindAll(lamps);
        foreach (var lamp in lamps) lamp.IsEnabled = false;
        var skies = new List<Sky>();
        SceneLoader.FindAll(skies);
        var light = skies[0].Light;
        skies[0].OwnLight = light with
        {
            Zenith = light.Zenith * sky, Horizon = light.Horizon * sky, Glow = light.Glow * sky, Sun = light.Sun * sky, Bloom = 0.28f,
        };
    }

    /// <summary>Registers a screen over a car in the service hall.</summary>
    static void InHall(string name, Action<Area> build, float at, float distance = 8.6f, float angle = -40, float height = 1.25f,
        float steer = 0, float camber = 0, float lower = 0, float dirt = 0, float turn = 0, float lift = 0) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            ServiceHall.Build();
            PosedCar.Build("coupe", steer, camber, lower, dirt).Transform.Rotation = Maths.Euler(0, turn, 0);
            AddEye(at, distance, angle, height, new(0, 0.72f + lift, 0));
            build(Canvas.New(name).Area);
        });

    /// <summary>Looks at a point of the car so that it stands in the free part of the screen.</summary>
    static void AddEye(float carAt, float distance, float angle, float height = 1.25f, Vector3? aim = null, float fieldOfView = 30)
    {
        var eye = new SceneObject("Eye").Add<Camera>(eye => eye.FieldOfView = fieldOfView);
        var target = aim ?? new Vector3(0, 0.72f, 0);
        distance *= MathF.Max(1, 1.65f / eye.Aspect); // on narrow screens the car would lose its ends
        var place = new Vector3(target.X, 0, target.Z) + Vector3.Transform(new Vector3(0, height, distance), Maths.Euler(0, angle, 0));
        float halfWidth = MathF.Tan(fieldOfView * Maths.Radians / 2) * eye.Aspect;
        float aside = MathF.Atan((carAt * 2 - 1) * halfWidth) * Maths.Degrees;
        eye.Transform.SetPose(place, Maths.Euler(0, -aside, 0) * Maths.LookRotation(target - place));
    }
}
