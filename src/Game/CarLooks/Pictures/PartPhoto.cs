/*
 * Draws small pictures of car parts and paint samples into textures that are handed out at once
 * and filled at the end of a frame. The public methods choose a key, a camera angle and functions
 * that build the meshes, and pass them to Of. On a new key, Of starts a Photographer, which sets
 * the part up far above the scene, lights it, renders it once and then destroys itself.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Hud;
using Kestrava.Game.Workshop;
using SkiaSharp;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Pictures of single parts without a background, for cards. Each is taken once, soon after it was asked for.</summary>
public static class PartPhoto
{
    const int Width = 264, Height = 156;

    /// <summary>
    /// Filled by Of under the texture's own name, so two requests that make the same name share one
    /// picture.
    /// </summary>
    static readonly Dictionary<string, Texture> known = [];

    /// <summary>A rim with its tyre.</summary>
    public static Texture Rim(int number) => Of($"rim {number}", 68, 5, () =>
    {
        var size = CarContent.Car("coupe").FrontWheels;
        // The rim goes into the tyre without any shift, so both meshes must be modelled about the
        // same centre.
        return [(TireShape.At(size, 0), Matrix4x4.Identity), (CarContent.Shared($"rim_{number}").Levels[0], Matrix4x4.Identity)];
    });

    public static Texture Disc(int number) => Of($"disc {number}", -62, 4, () => [(WorkshopCar.Disc(number), Matrix4x4.Identity)]);

    /// <summary>A part that fits every car: "exhaust_001", "spoiler_3".</summary>
    public static Texture Shared(string name, float turn = 30, float pitch = 18) => Of(name, turn, pitch, () => [(CarContent.Shared(name).Levels[0], Matrix4x4.Identity)]);

    /// <summary>A bumper, skirt or fender in its colour, where it sits on the car.</summary>
    public static Texture Kit(Dress dress, string slot, int variant)
    {
        var model = CarContent.Car(dress.Car);
        var wheel = model.WheelAnchors[0];
        // The angle counts from the nose of the car: 34 looks at the front from one side, 146 at
        // the tail. The point is in the car's own metres. The last number is half the height shown
        // there: 0.72 with the margin of 1.08 in Take gives a view about 1.56 m high.
        var (turn, middle, reach) = slot switch
        {
            PartName.FrontBumper => (34, new Vector3(0, 0.46f, model.High.Z - 0.35f), 0.72f),
            PartName.RearBumper => (146, new Vector3(0, 0.52f, model.Low.Z + 0.35f), 0.72f),
            PartName.SideSkirts => (72, new Vector3(model.Low.X, 0.42f, 0), 0.86f),
            _ => (66, wheel + new Vector3(0, 0.1f, 0), 0.56f),
        };
        bool isPlastic = slot is PartName.SideSkirts or PartName.Fenders; // black on a dark car, so it is shown in the car's colour
        // The rest of the car is built without this slot, or the fitted part and the shown one
        // would be drawn in the same place.
        return Of($"{dress.Car} {dress.Body} {slot} {variant}", turn, 9, () => [(CarContent.Kit(dress.Car, slot, variant).Levels[0], Matrix4x4.Identity)], dress,
            () => WorkshopCar.Pieces(model, dress, without: slot), (middle, reach), isPlastic);
    }

    /// <summary>A wing on the tail of a car; −1 is the car's own.</summary>
    public static Texture Spoiler(Dress dress, int number)
    {
        var stock = CarContent.Kit(dress.Car, PartName.Spoiler, 0);
        // Read from the stock kit even if another wing is shown, because the socket also centres
        // the frame below. Each car's stock kit needs it.
        var socket = stock.FindSocket("socket_spoiler_handle")!.Value;
        // The left matrix applies first: the wing turns about its own origin and then moves to the
        // socket. The other order would swing the socket's position round the car's origin.
        var place = Matrix4x4.CreateFromQuaternion(socket.Rotation) * Matrix4x4.CreateTranslation(socket.Position);
        return Of($"{dress.Car} spoiler {number}", 142, 14, () => [number < 0 ? (stock.Levels[0], Matrix4x4.Identity) : (CarContent.Shared($"spoiler_{number}").Levels[0], place)],
            dress, () => WorkshopCar.Pieces(CarContent.Car(dress.Car), dress, without: PartName.Spoiler), (socket.Position + new Vector3(0, 0.02f, 0.1f), 0.66f));
    }

    /// <summary>A ball that shows a colour and a finish.</summary>
    public static Texture Paint(SKColor color, MaterialType finish) => Of($"{color} {finish}", 0, 8, () =>
    {
        var ball = Solids.Ball(0.5f, 40, Surface.Paint);
        // One sub-mesh over all indices, named as paint, makes the lookup in Take give the ball
        // the material of the dress below.
        ball.SubMeshes = [new(CarMaterial.Paint, 0, ball.Indices.Length)];
        return [(ball, Matrix4x4.Identity)];
    }, new() { Body = color, Finish = finish });

    /// <param name="around">stands round the part, dark</param>
    /// <param name="isPainted">all of it wears the body's paint</param>
    /// <param name="frame">a point and half the height of the picture, in metres; none: the whole part</param>
    static Texture Of(string name, float turn, float pitch, Func<IEnumerable<(Mesh, Matrix4x4)>> pieces, Dress? dress = null,
        Func<IEnumerable<(Mesh, Matrix4x4)>>? around = null, (Vector3, float)? frame = null, bool isPainted = false)
    {
        if (known.TryGetValue(name, out var photo) && photo != null) return photo;
        photo = Texture.ForCamera(Width, Height, name);
        new SceneObject("Photographer").Add<Photographer>(photographer =>
        {
            (photographer.Photo, photographer.Pieces, photographer.Around, photographer.Close) = (photo, pieces, around, frame);
            (photographer.Dress, photographer.Turn, photographer.Pitch, photographer.IsPainted) = (dress ?? new(), turn, pitch, isPainted);
        });
        // Stored before anything is drawn, so a second request in the same frame finds it and
        // starts no second Photographer.
        return known[name] = photo;
    }

    sealed class Photographer : Component
    {
        const int OwnLayer = 30;     // nothing else gets into the picture
        /// <summary>
        /// Degrees from bottom to top. The narrow angle keeps the camera far off and the
        /// perspective flat: for a reach of 0.72 it stands 0.72 / tan 10° × 1.08, about 4.4 m away.
        /// </summary>
        const float FieldOfView = 20;

        static readonly Vector3 studio = new(0, 300, 0); // above every scene

        [Needed] public Texture Photo = null!;
        [Needed] public Func<IEnumerable<(Mesh, Matrix4x4)>> Pieces = null!;
        [Needed] public Dress Dress = null!;
        public Func<IEnumerable<(Mesh, Matrix4x4)>>? Around;
        public (Vector3 Middle, float Reach)? Close;
        public float Turn, Pitch;
        public bool IsPainted;

        protected override void Started() => StartRoutine(Take());

        IEnumerator<Wait> Take()
        {
            // Pieces and Around are called only after this wait, not when the picture is asked
            // for.
            yield return Wait.EndOfFrame;
            var materials = WorkshopCar.Materials(CarContent.Car(Dress.Car), Dress);
            var mesh = MeshJoin.Join(Photo.Name, Pieces());
            var part = new SceneObject(Photo.Name);
            (part.Layer, part.Transform.Position) = (OwnLayer, studio);
            part.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (mesh, [.. mesh.SubMeshes.Select(piece => materials[IsPainted ? CarMaterial.Paint : piece.Name])]));
            if (Around is not null) AddAround(part);

            var turn = Maths.Euler(-Pitch, -Turn, 0);
            // A given point counts from the car's origin, which lies at the studio point. Without
            // one, the centre of the bounds is used, from which Reach measures too.
            var middle = studio + (Close?.Middle ?? mesh.Bounds.Center);
            float distance = (Close?.Reach ?? Reach(mesh, turn)) / MathF.Tan(FieldOfView / 2 * Maths.Radians) * 1.08f;
            // The extra 180 degrees turn the view back to the middle, which also reverses the sign
            // of the pitch.
            Transform.SetPose(middle + Vector3.Transform(new Vector3(0, 0, distance), turn), Maths.Euler(Pitch, 180 - Turn, 0));
            var camera = Object.Add<Camera>(eye =>
            {
                // Switched off, it draws nothing by itself; the single Render below fills the
                // texture.
                eye.IsEnabled = false;
                (eye.Target, eye.Background, eye.SeesLayers, eye.FieldOfView) = (Photo, Vector4.Zero, 1u << OwnLayer, FieldOfView);
            });
            var sky = Sky.Active;
            var light = sky != null ? sky.OwnLight : null;
            // Borrows the scene's sky for one render. No yield may come before the light is put
            // back, or the game would show a frame in studio light.
            if (sky != null) sky.OwnLight = Daylight.At(34, Turn - 36) with { Fog = 0 };
            camera.Render();
            if (sky != null) sky.OwnLight = light;
            part.Destroy();
            Object.Destroy();
        }

        void AddAround(SceneObject part)
        {
            var dark = new Material(Shader.CarPaint);
            WorkshopCar.Finish(dark, new(0xFF343947), MaterialType.Matte);
            // A second renderer on the part's own object shares its layer and position, and goes
            // when Take destroys the part.
            part.Add<MeshRenderer>(looks =>
            {
                looks.Mesh = MeshJoin.Join(Photo.Name + " around", Around!());
                looks.Materials = [.. looks.Mesh.SubMeshes.Select(_ => dark)];
            });
        }

        /// <summary>Half the height of a picture that shows all of it.</summary>
        static float Reach(Mesh mesh, Quaternion turn)
        {
            var back = Quaternion.Conjugate(turn);
            float reach = 0;
            foreach (var vertex in mesh.Vertices)
            {
                // The inverse turn brings the vertex into the camera's axes. Sideways distance is
                // then scaled to the height: 0.5 m counts as 0.5 × 156 / 264, about 0.30. Depth is
                // left out, so the margin in Take must allow for near corners that look larger.
                var seen = Vector3.Transform(vertex.Position - mesh.Bounds.Center, back);
                reach = MathF.Max(reach, MathF.Max(MathF.Abs(seen.X) * Height / Width, MathF.Abs(seen.Y)));
            }
            return reach;
        }
    }
}
