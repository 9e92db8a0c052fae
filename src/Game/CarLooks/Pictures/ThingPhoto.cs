/*
 * Photographs whole objects for cards and spreads the work over frames. Thing makes the image and
 * gets its texture from Of, which returns a known one or starts a Photographer. That routine waits
 * for a place from Studio, then builds the object, measures it, fits the camera to it, renders
 * once and clears up. The dictionary holds the texture from the moment it is asked for, so the
 * card shows the picture as soon as it is rendered. Part turns a car part into an object that can
 * be used as such a thing.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>Pictures of whole things without a background, for cards: crates, money. Each is taken once, in the first frames after it was asked for.</summary>
public static class ThingPhoto
{
    const int Width = 420, Height = 300;

    static readonly Dictionary<string, Texture> known = [];

    /// <param name="turn">degrees: 0 shows the front, 90 the side</param>
    /// <param name="above">degrees that the camera looks down</param>
    public static Image Thing(this Area parent, string name, Func<SceneObject> build, float width = 120, float turn = 30, float above = 16)
    {
        var image = parent.Child<Image>(name);
        (image.Texture, image.KeepsAspect) = (Of(name, build, turn, above), true);
        // Keeps the texture's proportions: a width of 120 gives a height of 120 × 300 / 420, about
        // 86.
        image.Area.SizeDelta = new(width, width * Height / Width);
        return image;
    }

    static Texture Of(string name, Func<SceneObject> build, float turn, float above)
    {
        if (known.TryGetValue(name, out var photo) && photo != null) return photo;
        photo = Texture.ForCamera(Width, Height, name);
        new SceneObject("Photographer").Add<Photographer>(taker =>
            (taker.Label, taker.Thing, taker.Turn, taker.Above, taker.Photo) = (name, build, turn, above, photo));
        return known[name] = photo;
    }

    /// <summary>A part that fits every car.</summary>
    public static SceneObject Part(string name) => Part(CarContent.Shared(name));

    /// <summary>A part in its factory colours.</summary>
    public static SceneObject Part(CarPart part, string like = "coupe")
    {
        var materials = ShowCar.Materials(CarContent.Car(like));
        var thing = new SceneObject(part.Name);
        thing.Add<MeshRenderer>(looks =>
        {
            looks.Mesh = part.Levels[0];
            // A piece whose name the car has no material for gets the fixed one, which must exist,
            // as it is looked up for each piece.
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(piece => materials.GetValueOrDefault(piece.Name, materials[CarMaterial.Fixed]))];
        });
        return thing;
    }

    sealed class Photographer : Component
    {
        const int OwnLayer = 29; // nothing else gets into the picture
        const float Room = 1.06f; // round the thing

        static readonly Vector3 studio = new(0, 200, 0); // above every scene

        public string Label = "";
        public float Turn, Above;
        [Needed] public Func<SceneObject> Thing = null!;
        [Needed] public Texture Photo = null!;
        /// <summary>
        /// Tells Destroyed whether the picture was finished, since that method also runs after a
        /// normal end.
        /// </summary>
        bool isTaken;

        protected override void Started() => StartRoutine(Take());

        /// <summary>The scene ended too soon: forgets the picture, so that the next request takes it again.</summary>
        protected override void Destroyed()
        {
            if (!isTaken) known.Remove(Label);
        }

        /// <summary>The tangent of the angle that just holds every corner of the thing.</summary>
        static float HalfHeight(Camera eye, List<MeshRenderer> looks)
        {
            // Starts just above zero, so that the camera never gets an angle of zero.
            float most = 0.001f;
            foreach (var piece in looks)
                foreach (var vertex in piece.Mesh!.Vertices)
                {
                    var seen = Vector3.Transform(piece.Transform.TransformPoint(vertex.Position), eye.WorldToCamera);
                    // Dividing by the depth makes near corners count for more, as in the picture.
                    // With Y 0.5 at depth 5 the result is 0.1; X 0.7 gives the same, because 0.7 ×
                    // 300 / 420 is 0.5.
                    most = MathF.Max(most, MathF.Max(MathF.Abs(seen.Y), MathF.Abs(seen.X) * Height / Width) / seen.Z);
                }
            return most;
        }

        IEnumerator<Wait> Take()
        {
            // The thing is built only after its place is booked, so the cost of building also
            // falls into the booked frame.
            yield return Wait.Until(Studio.TryBook);
            yield return Wait.EndOfFrame;
            var thing = Thing();
            // Must come before the bounds are read below, as these are taken where the thing
            // stands.
            thing.Transform.Position = studio;
            var looks = new List<MeshRenderer>();
            thing.FindInChildren(looks);
            Vector3 low = new(float.MaxValue), high = new(float.MinValue);
            foreach (var piece in looks)
            {
                // The layer belongs to each single object, so setting it on the root alone would
                // leave children out of the picture.
                piece.Object.Layer = OwnLayer;
                (low, high) = (Vector3.Min(low, piece.Bounds.Min), Vector3.Max(high, piece.Bounds.Max));
            }
            var middle = (low + high) / 2;
            // Three diagonals from the middle, each corner is at least two and a half in front of
            // the camera, so the depth in HalfHeight stays positive.
            float distance = (high - low).Length() * 3;
            var from = middle + Vector3.Transform(new Vector3(0, 0, distance), Maths.Euler(-Above, -Turn, 0));
            var view = Maths.LookRotation(middle - from);
            // The pose must be set before the camera is added, because HalfHeight already looks
            // through it while the camera is set up.
            Transform.SetPose(from, view);
            var camera = Object.Add<Camera>(eye =>
            {
                eye.IsEnabled = false;
                (eye.Target, eye.Background, eye.SeesLayers) = (Photo, Vector4.Zero, 1u << OwnLayer);
                // Comes closer for small things: a diagonal of 0.1 gives a distance of 0.3 and a
                // near plane at 0.075.
                eye.Near = MathF.Min(0.12f, distance / 4);
                // The margin is applied to the tangent, not the angle: 0.1 becomes 0.106, which
                // opens the view to about 12.1 degrees.
                eye.FieldOfView = 2 * MathF.Atan(HalfHeight(eye, looks) * Room) * Maths.Degrees;
            });
            var sky = Sky.Active;
            var light = sky != null ? sky.OwnLight : null;
            // Holds for the single render only and is put back before anything can yield.
            if (sky != null) sky.OwnLight = Daylight.At(38, -Turn + 205) with { Fog = 0 };
            camera.Render();
            if (sky != null) sky.OwnLight = light;
            // Set before the object is destroyed, or Destroyed would forget a finished picture.
            isTaken = true;
            thing.Destroy();
            Object.Destroy();
        }
    }
}
