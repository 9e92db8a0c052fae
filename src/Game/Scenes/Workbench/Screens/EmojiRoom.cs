/*
 * Sets three cars and pictures of people in front of a camera, with a status line above them.
 * Build makes the still part and adds two components: one aims the camera at the start, the other,
 * Applause, keeps sending emoji up. Both AddPerson and Applause work from the list of people, so
 * an emoji rises above the place where its person stands.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Social.Emoji;
using SkiaSharp;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>A meeting at night, and what people think of it.</summary>
public static class EmojiRoom
{
    /// <summary>
    /// At is the point between the feet on the ground, and Height is in metres.
    /// </summary>
    static readonly (Vector3 At, string Picture, float Height)[] people =
    [
        (new(-2.25f, 0, 2.2f), "person-2.png", 1.78f), (new(-1.15f, 0, 3), "person-1.png", 1.7f), (new(2.2f, 0, 2.4f), "person-3.png", 1.82f),
    ];

    public static void Build(Area screen)
    {
        Place("trackcoupe", new(0.6f, 0, 0), 12);
        Place("muscle", new(-3.9f, 0, -2.6f), 30);
        Place("roadster", new(5.2f, 0, -2.2f), -18);
        foreach (var (at, picture, height) in people) AddPerson(at, picture, height);
        screen.Child<Shade>().Area.Band(1, 110);
        DrivingHud.AddStatus(screen, "<sprite=0> 1,284,500  <sprite=1> 320  <sprite=2> 85", players: 6);
        // Camera.Main is looked up when the start runs, not while the screen is built, so the
        // camera has to exist by then.
        screen.Object.Add<AtStart>(start =>
            start.Do = () => CameraViews.LookPast(Camera.Main!, 34, new(-1.2f, 1.75f, 10.5f), new(0.2f, 1.45f, 0), 0.36f));
        screen.Object.Add<Applause>();

        static void Place(string car, Vector3 at, float turn) =>
            ShowCar.Build(car, lit: car == "muscle").Transform.SetPose(at, Maths.Euler(0, turn, 0));
    }

    /// <summary>A picture of somebody from the data folder, until people live in the game.</summary>
    public static void AddPerson(Vector3 at, string name, float height)
    {
        const float UnitsPerMetre = 100;
        string file = Path.Combine(Storage.DataFolder, name);
        // Leaves before anything is made, so a missing picture means neither a person nor a
        // shadow.
        if (!File.Exists(file)) return;
        var picture = SKImage.FromEncodedData(file);
        var person = new SceneObject("Person");
        // The canvas is centred on its object: a person of 1.78 m is raised by 0.89 to stand on
        // the ground.
        person.Transform.Position = at + new Vector3(0, height / 2, 0);
        // The width follows the picture's shape: 1.78 m is 178 units high, and a picture of 400 by
        // 800 pixels becomes 89 wide. Multiplying before dividing keeps the sum in floats.
        var canvas = person.Add<WorldCanvas>(canvas => (canvas.Size, canvas.UnitsPerMetre, canvas.PixelsPerUnit, canvas.FacesCamera) =
            (new(height * UnitsPerMetre * picture.Width / picture.Height, height * UnitsPerMetre), UnitsPerMetre, 4, true));
        var image = canvas.Area.Child<Image>("Picture");
        (image.Picture, image.Color) = (picture, new(0xFFDCD0E0));
        image.Area.Fill();
        var shadow = new SceneObject("Shadow");
        shadow.Transform.Position = at;
        shadow.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (0.34f, 0.26f));
    }

    /// <summary>Everybody likes something all the time.</summary>
    sealed class Applause : Component
    {
        const float Pause = 0.2f; // seconds

        /// <summary>
        /// 5 and 13 are listed twice and so come twice as often as the others.
        /// </summary>
        static readonly int[] favourites = [5, 12, 13, 1, 3, 5, 14, 4, 13, 8];

        float wait;
        int sent;

        protected override void Frame()
        {
            wait += Clock.FrameTime;
            if (wait < Pause) return;
            // Starts again from zero and drops the rest, so a slow frame sends one emoji and not
            // several.
            wait = 0;
            var (at, _, height) = people[sent % people.Length];
            // The count picks the picture and, through its remainder by 5, the sideways value:
            // -0.4, 0, 0.4, -0.2, 0.2, then again. Neighbours thus drift apart without random
            // numbers.
            EmojiBillboardParticle.New(favourites[sent % favourites.Length], at + new Vector3(0, height + 0.25f, 0))
                .Initialize(1.5f, new(sent * 7 % 5 * 0.2f - 0.4f, 1.25f, 0), 0.425f, 0.6f);
            sent++;
        }
    }
}
