using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using SkiaSharp;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>
/// A picture of a whole car without a background, for cards. Each is taken once, as soon as its card is on or near the screen. The picture of a player's
/// own car is taken again after its looks have changed.
/// </summary>
public sealed class CarPhoto : Graphic
{
    const int Width = 1120, Height = 500; // pixels
    const float Near = 1; // screens from the centre of this one; a card this close may soon be scrolled into view
    const float Glance = 0.05f; // seconds; a card that is only scrolled past needs no picture

    static readonly Dictionary<(string Car, float Turn, string Owned), Photo> taken = [];

    public string Car = "";

    /// <summary>Degrees: 90 shows the side, 40 rather the front.</summary>
    public float Turn = 90;

    /// <summary>The key of a player's own car or of an offer, and its parts and paint. Without a key, the car is shown as it leaves the factory.</summary>
    public string Owned = "";
    public CarDress? Dress;

    float seenFor; // s

    protected override void Created()
    {
        bool isKnown = taken.TryGetValue((Car, Turn, Owned), out var photo);
        if (isKnown && photo!.Dress == Dress) return;
        taken[(Car, Turn, Owned)] = new(Dress) { Picture = photo?.Picture }; // the old looks until the new ones are there
    }

    /// <summary>Takes the picture only when it is needed: a garage may hold dozens of cars, and each picture loads a whole car into memory.</summary>
    protected override void Frame()
    {
        var photo = taken[(Car, Turn, Owned)];
        if (photo.IsOrdered) return;
        var away = Vector2.Abs(Area.ScreenPoint(At.Middle) / Display.Size - At.Middle);
        bool isNear = Area.Width > 0 && MathF.Max(away.X, away.Y) < Near; // cards that a list keeps outside its view have no size yet
        seenFor = isNear ? seenFor + Clock.UnscaledFrameTime : 0;
        if (seenFor < Glance) return;
        photo.IsOrdered = true;
        new SceneObject("Photographer").Add<Photographer>(person => (person.Car, person.Turn, person.Photo) = (Car, Turn, photo));
    }

    sealed class Photo(CarDress? dress)
    {
        public readonly CarDress? Dress = dress;
        public SKImage? Picture;
        public bool IsOrdered;
    }

    protected override void Draw(Pen pen)
    {
        if (taken[(Car, Turn, Owned)].Picture is not { } photo) return;
        pen.Picture(photo, SKRect.Create(photo.Width, photo.Height), pen.Bounds.AspectFit(new(photo.Width, photo.Height)), SKColors.White);
    }

    internal static float HeightOf(float width) => width * Height / Width;

    sealed class Photographer : Component
    {
        const float Distance = 11;
        const int LiveryPixels = 1024; // 5 mm each
        const int OwnLayer = 31; // nothing else gets into the picture

        static readonly Vector3 studio = new(0, 400, 0); // above every scene

        public string Car = "";
        public float Turn;
        public Photo Photo = null!;

        /// <summary>The card that waits for the picture may outlive the current scene, so this object must do so too.</summary>
        protected override void Started()
        {
            SceneLoader.KeepAlive(Object);
            StartRoutine(Take());
        }

        IEnumerator<Wait> Take()
        {
            bool hasPattern = false;
            PaintTextureCache.GetTexture(Photo.Dress?.Pattern, _ => hasPattern = true);
            var painting = Photo.Dress?.Livery is { } worn && References.VinylDatabase is { } catalogue
                ? VinylPainter.PaintLivery(worn.Decals, catalogue, CarContent.Car(Car).PaintWays, LiveryPixels) : null;
            var reading = Worker.Run(() => ShowCar.Join(CarContent.Car(Car), level: 0, dress: Photo.Dress));
            yield return Wait.Until(() => hasPattern && painting is not { IsCompleted: false } && reading.IsCompleted && Studio.TryBook());
            yield return Wait.EndOfFrame;
            var model = CarContent.Car(Car);
            var materials = ShowCar.Materials(model, Photo.Dress);
            var livery = painting?.Result;
            CarPaintManager.PutOverlay(materials[CarMaterial.Paint], livery);
            var car = new SceneObject(Car);
            car.Add<MeshRenderer>(looks =>
                (looks.Mesh, looks.Materials) = (reading.Result, [.. reading.Result.SubMeshes.Select(part => materials[part.Name])]));
            (car.Layer, car.Transform.Position) = (OwnLayer, studio);
            if (Photo.Dress is { } dress) ShowCar.AddFlag(model, car, dress);
            var middle = studio + (model.Low + model.High) / 2;
            var (sin, cos) = MathF.SinCos(Turn * Maths.Radians);
            float across = (model.High.Z - model.Low.Z) * MathF.Abs(sin) + (model.High.X - model.Low.X) * MathF.Abs(cos) * 0.7f;
            var from = middle + Vector3.Transform(new Vector3(0, 0.6f, Distance), Maths.Euler(0, -Turn, 0));
            Transform.SetPose(from, Maths.LookRotation(middle - from));
            var film = Texture.ForCamera(Width, Height, Car);
            var camera = Object.Add<Camera>(eye =>
            {
                eye.IsEnabled = false;
                (eye.Target, eye.Background, eye.SeesLayers) = (film, Vector4.Zero, 1u << OwnLayer);
                eye.FieldOfView = 2 * MathF.Atan(across * 0.55f / Distance * Height / Width) * Maths.Degrees;
            });
            var sky = Sky.Active;
            var light = sky != null ? sky.OwnLight : null;
            if (sky != null) sky.OwnLight = Daylight.At(30, Turn + 150) with { Fog = 0 };
            camera.Render();
            if (sky != null) sky.OwnLight = light;
            using (var picture = Renderer.Read(film))
                if (picture is not null) Photo.Picture = SKImage.FromBitmap(picture); // scales down smoothly, unlike the render target
            film.Destroy();
            if (livery != null) livery.Destroy();
            car.Destroy();
            Object.Destroy();
        }
    }
}

public static class CarPhotos
{
    /// <param name="turn">degrees: 90 shows the side, 40 rather the front</param>
    /// <param name="owned">the key of a player's own car or of an offer</param>
    public static CarPhoto Car(this Area parent, string id, float width = 200, float turn = 90, string owned = "", CarDress? dress = null)
    {
        var photo = parent.Child<CarPhoto>("Car", photo => (photo.Car, photo.Turn, photo.Owned, photo.Dress) = (id, turn, owned, dress));
        photo.Area.SizeDelta = new(width, CarPhoto.HeightOf(width));
        return photo;
    }
}
