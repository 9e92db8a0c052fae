using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using SkiaSharp;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>
/// Pictures of everything that can be won or bought, without a background, for cards. A picture is returned at once, still empty; soon after, the item is
/// rendered into it.
/// </summary>
public static class ItemPhoto
{
    const int Width = 264, Height = 156;

    static readonly Dictionary<string, Texture> known = [];
    static readonly Queue<Shot> waiting = [];

    /// <param name="Turn">degrees: 0 shows the front, 90 the side</param>
    /// <param name="Pitch">degrees that the camera looks down</param>
    readonly record struct Shot(
        Texture Film, float Turn, float Pitch, Func<IEnumerable<(Mesh, Matrix4x4)>> Pieces, Action<Dictionary<string, Material>>? Paint);

    public static Texture? Of(StoreItem? item) => item is PaintFinishItem paint ? OfPaint(paint.materialType, paints.GetValueOrDefault(paint.materialType, red))
        : item is { category: StoreCategory.Vinyl }
            ? References.VinylDatabase?.vinyls.Find(vinyl => vinyl.store == item) is { } vinyl ? VinylPictures.Of(vinyl) : null
        : item is not { icon.Length: > 0 } ? null : item.category switch
    {
        StoreCategory.Rim => Take(item.icon, 68, 5, () => [(TireShape.At(CarContent.Car("coupe").FrontWheels, 0), Matrix4x4.Identity), Whole(item.icon)]),
        StoreCategory.BrakeDisc => Take(item.icon, -62, 4, () => [Whole(item.icon)]),
        StoreCategory.BrakeCaliper => Take(item.icon, -66, 4, () => [Whole(item.icon)]),
        StoreCategory.Spoiler => Take(item.icon, 150, 14, () => [Whole(item.icon)]),
        StoreCategory.CarPart => Take(item.icon, item.icon.StartsWith("towbar", StringComparison.Ordinal) ? 150 : 30, 18, () => [Whole(item.icon)]),
        StoreCategory.StrobeLight => Take(item.icon, 24, 14, () => [Whole(item.icon)]),
        StoreCategory.Lightbar => Take(item.icon, 24, 14, () => [Whole(item.icon)],
            static materials => CarLightsManager.Shine(materials[CarMaterial.Glow], CarLightsManager.Amber, isLit: true)),
        StoreCategory.BodyKit => OfKit(item.icon),
        StoreCategory.Flag or StoreCategory.LicensePlate or StoreCategory.PaintTexture => CarContent.Picture(item.icon),
        _ => null,
    };

    static readonly NetworkColor red = new("#B01322");
    static readonly Dictionary<MaterialType, NetworkColor> paints = []; // as they are shown

    /// <summary>A ball with this finish. There is one picture for each finish, in the colour that was requested last.</summary>
    public static Texture OfPaint(MaterialType finish, NetworkColor color)
    {
        bool isOther = !paints.TryGetValue(finish, out var shown) || shown != color;
        paints[finish] = color;
        return Take($"paint {finish}", 0, 8, static () => [(ball.Value, Matrix4x4.Identity)], materials =>
        {
            materials[CarMaterial.Paint].SetColor("_BaseColor", color.ToColor() with { W = 1 });
            CarPaintManager.ApplyMaterialTypeProperties(materials[CarMaterial.Paint], finish, color.ToColor());
        }, isOther);
    }

    static readonly Lazy<Mesh> ball = new(static () =>
    {
        var ball = Solids.Ball(0.5f, 28, Surface.Paint);
        ball.SubMeshes = [new(CarMaterial.Paint, 0, ball.Indices.Length)];
        return ball;
    });

    static (Mesh, Matrix4x4) Whole(string part) => (CarContent.Shared(part).Levels[0], Matrix4x4.Identity);

    /// <param name="address">"cars/hatch/front_bumper_1"</param>
    static Texture OfKit(string address)
    {
        string[] path = address.Split('/');
        int end = path[^1].LastIndexOf('_');
        string slot = path[^1][..end].Replace('_', ' ');
        float turn = slot switch { PartName.FrontBumper => 34, PartName.RearBumper => 146, PartName.SideSkirts => 66, _ => 62 };
        return Take(address, turn, 9, () => CarContent.Kit(path[1], slot, int.Parse(path[^1][(end + 1)..])).Levels[0] is { Vertices.Length: > 0 } kit
                ? [(kit, Matrix4x4.Identity)] : [(ShowCar.Join(CarContent.Car(path[1]), level: 0), Matrix4x4.Identity)], // wings that are part of the body
            static materials => materials[CarMaterial.Fixed].SetColor("_BaseColor", new(0.5f, 0.52f, 0.56f, 1))); // black plastic would not be seen
    }

    static Texture Take(string name, float turn, float pitch, Func<IEnumerable<(Mesh, Matrix4x4)>> pieces, Action<Dictionary<string, Material>>? paint = null,
        bool again = false)
    {
        if (!known.TryGetValue(name, out var photo) || photo == null) known[name] = photo = new(Width, Height, name: name);
        else if (!again) return photo;
        waiting.Enqueue(new(photo, turn, pitch, pieces, paint));
        if (Photographer.Instance == null) new SceneObject("Photographer").Add<Photographer>();
        return photo;
    }

    /// <summary>
    /// Takes the pictures for a whole list together: the items stand in rows in front of one camera, and the result is cut into cards. This way, the light and
    /// shadows of the scene are calculated only once.
    /// </summary>
    [OnlyOne(Second.TakesOver)]
    sealed class Photographer : Component
    {
        const int Columns = 4, Rows = 4, OwnLayer = 30; // nothing else gets into the picture
        const float CellWidth = Width / 100f, CellHeight = Height / 100f, Room = 1.08f, Away = 20; // metres

        static readonly Vector3 studio = new(0, 300, 0); // above every scene
        static readonly Quaternion view = Maths.Euler(0, 180, 0);

        public static Photographer? Instance => Only<Photographer>.Living;

        protected override void Started() => StartRoutine(Work());

        /// <summary>The scene ended too soon: forgets the missing pictures, so that the next request takes them again.</summary>
        protected override void Destroyed()
        {
            foreach (var shot in shots) waiting.Enqueue(shot);
            foreach (var shot in waiting) known.Remove(shot.Film.Name);
            foreach (var thing in things) thing.Destroy();
            waiting.Clear();
        }

        readonly List<Shot> shots = [];
        readonly List<SceneObject> things = [];

        /// <summary>Joins the meshes on another thread, because some items have many parts. One item is placed in each frame; rendering is fast.</summary>
        IEnumerator<Wait> Work()
        {
            while (waiting.Count > 0)
            {
                while (shots.Count < Columns * Rows && waiting.TryDequeue(out var shot))
                {
                    shots.Add(shot);
                    var making = Worker.Run(() => Prepare(shot));
                    do yield return Wait.NextFrame; while (!making.IsCompleted);
                    if (making.Exception is { } fault) Leave(shot, fault);
                    else things.Add(PutUp(shot, making.Result, CellPlace(things.Count % Columns, things.Count / Columns)));
                }
                yield return Wait.EndOfFrame;
                TakeAll();
            }
            Object.Destroy();
        }

        /// <summary>A file may be missing or damaged. Its card stays empty, and all others get their pictures.</summary>
        void Leave(Shot shot, Exception fault)
        {
            GameLog.Error($"[ItemPhoto] There is no picture of '{shot.Film.Name}': {fault.GetBaseException().Message}");
            shots.Remove(shot);
        }

        void TakeAll()
        {
            foreach (var thing in things) thing.SetActive(true);
            var film = Texture.ForCamera(Columns * Width, Rows * Height, "items");
            Transform.SetPose(studio + new Vector3(0, 0, Away), view);
            var camera = Object.Add<Camera>(eye =>
            {
                eye.IsEnabled = false;
                (eye.Target, eye.Background, eye.SeesLayers, eye.OrthographicSize) = (film, Vector4.Zero, 1u << OwnLayer, Rows * CellHeight / 2);
            });
            var sky = Sky.Active;
            var light = sky != null ? sky.OwnLight : null;
            if (sky != null) sky.OwnLight = Daylight.At(34, -36) with { Fog = 0 };
            camera.Render();
            if (sky != null) sky.OwnLight = light;
            using (var picture = Renderer.Read(film))
                for (int i = 0; i < shots.Count && picture is not null; i++) Cut(picture, i % Columns, i / Columns, shots[i].Film);
            foreach (var thing in things) thing.Destroy();
            camera.Destroy();
            film.Destroy();
            things.Clear();
            shots.Clear();
        }

        static void Cut(SKBitmap picture, int column, int row, Texture card)
        {
            using var cell = new SKBitmap();
            if (picture.ExtractSubset(cell, SKRectI.Create(column * Width, row * Height, Width, Height))) card.Take(cell);
        }

        /// <summary>The position of a cell, counted from the upper left as the camera sees it.</summary>
        static Vector3 CellPlace(int column, int row) =>
            studio + new Vector3((Columns / 2f - column - 0.5f) * CellWidth, (Rows / 2f - row - 0.5f) * CellHeight, 0);

        /// <summary>What is photographed, the car whose colours it has, how it is turned, and how large it is then.</summary>
        readonly record struct Model(Mesh Mesh, CarModel Car, Quaternion Turn, float Size);

        static Model Prepare(Shot shot)
        {
            var mesh = MeshJoin.Join(shot.Film.Name, shot.Pieces());
            var turn = view * Quaternion.Conjugate(Maths.Euler(shot.Pitch, 180 - shot.Turn, 0));
            return new(mesh, CarContent.Car("coupe"), turn, CellHeight / 2 / (HalfHeight(mesh, turn) * Room));
        }

        static SceneObject PutUp(Shot shot, Model model, Vector3 place)
        {
            var (mesh, car, turn, size) = model;
            var materials = ShowCar.Materials(car);
            shot.Paint?.Invoke(materials);
            var thing = new SceneObject(shot.Film.Name) { Layer = OwnLayer };
            thing.SetActive(false);
            thing.Transform.SetPose(place - Vector3.Transform(mesh.Bounds.Center * size, turn), turn);
            thing.Transform.LocalScale = new(size);
            thing.Add<MeshRenderer>(looks =>
            {
                (looks.Mesh, looks.Materials) = (mesh, [.. mesh.SubMeshes.Select(piece => materials[piece.Name])]);
                looks.CastsShadows = false; // onto its neighbours
            });
            return thing;
        }

        /// <summary>Half the height of a picture that shows the whole mesh.</summary>
        static float HalfHeight(Mesh mesh, Quaternion turn)
        {
            float reach = 0;
            foreach (var vertex in mesh.Vertices)
            {
                var seen = Vector3.Transform(vertex.Position - mesh.Bounds.Center, turn);
                reach = MathF.Max(reach, MathF.Max(MathF.Abs(seen.X) * Height / Width, MathF.Abs(seen.Y)));
            }
            return reach;
        }
    }
}
