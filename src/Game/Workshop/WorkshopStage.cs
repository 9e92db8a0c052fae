using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Liveries;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Workshop;

/// <summary>
/// How the camera looks at what a list is about. Angle 0 is straight ahead of the car, 90 its left side, 180 behind; metres and degrees.
/// </summary>
/// <param name="Around">a socket of the car, "wheel 0" to "wheel 3", or empty for the whole car</param>
/// <param name="At">where on the screen the point appears: 0, 0 is the lower left corner</param>
/// <param name="LitFrom">the stage's lamps are made for a look from 40 degrees; another number turns them away from a mirror image</param>
public readonly record struct CarView(string Around, float Angle, float Pitch, float Distance, Vector2 At, Vector3 Aside = default, float LitFrom = 40)
{
    static readonly Vector2 beside = new(0.615f, 0.53f), middle = new(0.5f, 0.56f), wheel = new(0.615f, 0.56f);

    // tabs with tools on the left show the car beside them, the others in the middle
    public static readonly CarView
        Paint = new("", 40, 3.6f, 8.1f, new(0.605f, 0.565f)),
        PaintWheels = new("wheel 0", 86, 3, 3, wheel),
        Front = new("", 30, 4, 7.5f, middle),
        Rear = new("", 150, 4, 7.5f, middle),
        Side = new("", 112, 3, 7, middle),
        SideFront = new("", 62, 3.6f, 7.4f, middle),
        FrontWheel = new("wheel 0", 90, 3, 2.62f, wheel),
        RearWheel = new("wheel 2", 92, 3, 2.62f, wheel),
        Spoiler = new("socket_spoiler_handle", 146, 2, 5.3f, new(0.5f, 0.63f), new(0, 0, 0.2f)),
        Exhaust = new("socket_exhaust_00", 158, 8, 2.5f, beside, new(0, 0.1f, 0)),
        Towbar = new("socket_towbar", 150, 12, 2.5f, beside, new(0, 0.15f, 0)),
        FrontHood = new("socket_fronthood", 32, 7, 5, new(0.615f, 0.61f)),
        HeadHood = new("socket_headhood", 32, 7, 5, new(0.615f, 0.64f)),
        Flag = new("socket_flag", 52, 5, 4.9f, new(0.58f, 0.635f), new(0, 0.1f, 0)),
        Strobes = new("", 14, 3, 6.2f, beside, new(0, -0.2f, 1)),
        Lightbar = new("socket_lightbar", 32, 3, 6.9f, new(0.605f, 0.70f)),
        Neon = new("", 44, 5, 8.1f, new(0.605f, 0.565f)),
        Plate = new("socket_licenseplate", 169, 2, 1.4f, new(0.53f, 0.56f), LitFrom: 66),
        Windscreen = new("", 14, 4, 4.4f, new(0.53f, 0.64f), new(0, 0.44f, 0.3f)),
        Door = new("", 76, 4, 5.2f, new(0.53f, 0.58f), new(-0.5f, -0.06f, 0.15f));
}

/// <summary>The evening stage with a dressed car. The light turns with the camera, so that every side of the car is lit as well as its face.</summary>
public static class WorkshopStage
{
    const float FieldOfView = 30, Widescreen = 16 / 9f;

    static SceneObject car = null!;

    /// <summary>The skin of the car on the stage.</summary>
    /// <param name="material">paint or windows</param>
    public static PaintedSkin Skin(string material) => new(car.Get<MeshRenderer>()!.Mesh!, car.Transform.LocalToWorld, material);

    /// <summary>Registers a screen over a car.</summary>
    /// <param name="then">changes the stage before the screen comes</param>
    public static void Register(string name, Action<Area> build, CarView view, Func<Dress>? dress = null, Action? then = null) =>
        SceneLoader.Register("Screen " + name, () =>
        {
            Show(dress?.Invoke() ?? new(), view);
            then?.Invoke();
            build(Canvas.New(name).Area);
        });

    public static void Show(Dress dress, CarView view)
    {
        Backdrops.AddStage(null);
        TurnLight(view.Angle - view.LitFrom);
        car = WorkshopCar.Build(dress);
        Look(SceneLoader.FindFirst<Camera>()!, PointOf(dress, view), view);
    }

    /// <summary>Looks about from the driver's seat.</summary>
    public static void SitInside()
    {
        var eye = SceneLoader.FindFirst<Camera>()!;
        var seat = CarContent.Car("coupe").Cameras.First(camera => camera.IsInterior);
        eye.Transform.SetPose(seat.Position + new Vector3(0.16f, 0.08f, -0.24f), Maths.Euler(33, 4, 0));
        eye.FieldOfView = 64;
        var lamp = new SceneObject("Ceiling lamp");
        lamp.Transform.SetPose(seat.Position + new Vector3(0.3f, 0.14f, 0.1f), Maths.LookRotation(new Vector3(0, -1, 0.2f)));
        lamp.Add<Lamp>(light => (light.Color, light.Strength, light.Range, light.Angle, light.Falloff) = (new(1, 0.86f, 0.7f), 2.6f, 3, 170, 1));
    }

    /// <summary>Stickers on glass only take the light of the sky.</summary>
    public static void BringDay() => SceneLoader.FindFirst<Sky>()!.OwnLight = Daylight.At(18.9f);

    static void TurnLight(float degrees)
    {
        var turn = Maths.Euler(0, -degrees, 0);
        var lamps = new List<Lamp>();
        SceneLoader.FindAll(lamps);
        foreach (var lamp in lamps)
        {
            lamp.Transform.Position = Vector3.Transform(lamp.Transform.Position, turn);
            lamp.Transform.Rotation = turn * lamp.Transform.Rotation;
        }
        var sky = SceneLoader.FindFirst<Sky>()!;
        var light = sky.OwnLight!;
        sky.OwnLight = light with { Direction = Vector3.Transform(light.Direction, turn) };
    }

    static Vector3 PointOf(Dress dress, CarView view)
    {
        var model = CarContent.Car(dress.Car);
        if (view.Around.Length == 0) return new Vector3(0, 0.66f, 0) + view.Aside;
        if (view.Around.StartsWith("wheel", StringComparison.Ordinal)) return model.WheelAnchors[view.Around[^1] - '0'] + view.Aside;
        foreach (var part in WorkshopCar.Parts(model, dress).Reverse()) // plates: the rear one
            if (part.FindSocket(view.Around) is { } socket) return socket.Position + view.Aside;
        return new Vector3(0, 0.66f, 0) + view.Aside;
    }

    /// <summary>Puts a point of the car where the screen has room for it.</summary>
    static void Look(Camera eye, Vector3 point, CarView view)
    {
        float half = MathF.Tan(FieldOfView * Maths.Radians / 2) * MathF.Max(1, Widescreen / eye.Aspect); // higher screens see as much from side to side
        eye.FieldOfView = 2 * MathF.Atan(half) * Maths.Degrees;
        var place = point + Vector3.Transform(new Vector3(0, 0, view.Distance), Maths.Euler(-view.Pitch, -view.Angle, 0));
        float aside = MathF.Atan((view.At.X * 2 - 1) * half * eye.Aspect) * Maths.Degrees, up = MathF.Atan((view.At.Y * 2 - 1) * half) * Maths.Degrees;
        eye.Transform.SetPose(place, Maths.LookRotation(point - place) * Maths.Euler(up, -aside, 0));
    }
}
