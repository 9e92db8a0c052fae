using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Social;
using Kestrava.Game.World;
using SkiaSharp;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The living pictures behind the screens, and the scenes that show one screen alone: <c>./play --scene "Screen Main menu"</c>.</summary>
public static class Backdrops
{
    /// <summary>Registers a screen over the evening stage.</summary>
    /// <param name="car">none for an empty stage</param>
    /// <param name="carAt">where the car stands between the left edge (0) and the right one (1)</param>
    public static void OnStage(string name, Action<Area> build, string? car = "electric", float carAt = 0.5f, float distance = 8.6f) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            AddStage(car, carAt, distance);
            build(Canvas.New(name).Area);
        });

    /// <summary>Registers a screen over the island: a car on one of its courses, seen from behind.</summary>
    /// <param name="part">of the course that it has driven, 0 to 1</param>
    /// <param name="carAt">where the car stands between the left edge (0) and the right one (1)</param>
    /// <param name="side">degrees that the camera stands aside; 180 looks the car in the face</param>
    public static void OnRoad(string name, Action<Area> build, string car = "trackcoupe", string course = "Grand Tour", float part = 0.9f,
        float hour = 18.4f, float carAt = 0.5f, float side = 0) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            IslandScene.Hour = hour;
            IslandScene.AddWorld();
            new SceneObject("Eye").Add<RoadView>(view =>
                (view.Car, view.Course, view.Part, view.CarAt, view.Side) = (car, course, part, carAt, side));
            build(Canvas.New(name).Area);
        }, BakedWorld.Load);

    /// <summary>Puts a car on its course, with a camera behind it; the world streams around the two.</summary>
    sealed class RoadView : Component, IWorldWalker
    {
        const float Ahead = 6, Distance = 8.5f, EyeHeight = 2.3f, Aim = 0.9f; // metres

        public string Car = "", Course = "";
        public float Part, CarAt, Side;

        public Vector3 Position => Transform.Position;
        public Vector3 Velocity => Vector3.Zero;

        protected override void Enabled() => WorldTrackedTargetResolver.LocalWalker = this;

        protected override void Disabled()
        {
            if (ReferenceEquals(WorldTrackedTargetResolver.LocalWalker, this)) WorldTrackedTargetResolver.LocalWalker = null;
        }

        protected override void Started()
        {
            var line = BakedWorld.Placements.Courses.First(drive => drive.Name == Course).Line;
            int at = Math.Clamp((int)(line.Length * Part), 0, line.Length - 2), next = at + 1;
            while (next < line.Length - 1 && Vector3.Distance(line[at], line[next]) < Ahead) next++;
            var origin = WorldOriginManager.Instance;
            if (origin != null) origin.InitializeOrigin(line[at]);
            var place = WorldOriginManager.LocalFromWorld(line[at]);
            var facing = Maths.LookRotation(line[next] - line[at]);
            ShowCar.Build(Car).Transform.SetPose(place, facing);

            var camera = Object.Add<Camera>();
            var behind = Vector3.Transform(new Vector3(0, 0, -Distance), Maths.Euler(0, Side, 0));
            var from = place + Vector3.Transform(behind, facing) + new Vector3(0, EyeHeight, 0);
            CameraViews.LookPast(camera, 46, from, place + new Vector3(0, Aim, 0), CarAt);
        }
    }

    /// <summary>Asphalt under the last light, hills around it, and lamps on the car.</summary>
    public static void AddStage(string? car, float carAt = 0.5f, float distance = 8.6f, float angle = -40)
    {
        EveningStage.Build();
        if (car is not null) ShowCar.Build(car);

        var eye = new SceneObject("Eye").Add<Camera>();
        var place = Vector3.Transform(new Vector3(0, 1.25f, distance), Maths.Euler(0, angle, 0));
        CameraViews.LookPast(eye, 30, place, new(0, 0.72f, 0), carAt);
    }
}
