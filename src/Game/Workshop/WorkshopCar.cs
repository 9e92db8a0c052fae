/*
 * Turns a Dress, a plain record of colours and catalogue numbers, into one scene object for the
 * workshop's stage. Build makes the materials, then joins the meshes from Pieces into a single
 * mesh whose sub-meshes find their materials by name. Pieces puts together Body, which walks Parts
 * and fills their sockets, and Wheels, which sets tyre, rim, disc and caliper at each anchor.
 * Parts also lets the stage look up a socket to aim the camera at. WorkshopCar keeps no state
 * between calls, so a changed Dress shows only after another Build.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Workshop;

/// <summary>How a car stands on the workshop's stage. Numbers are those of the catalogues; −1 is what the factory fits, or nothing.</summary>
public sealed record Dress
{
    public string Car = "coupe";
    public SKColor Body = new(0xFFB01322), Rims = new(0xFF8D9096), Calipers = new(0xFFD8232A), Windows = new(40, 44, 46, 150), Leather = new(0xFF5A2E1A), Panels = new(0xFF22242A);
    public MaterialType Finish = MaterialType.Gloss;
    /// <summary>
    /// A negative Rim takes the model's own rimId and a negative RearRim follows Rim, so setting
    /// Rim alone changes front and rear. Disc and Caliper have no such fallback: their numbers go
    /// straight into part names such as disc_1.
    /// </summary>
    public int Rim = -1, RearRim = -1, Disc = 1, Caliper = 2;
    public int FrontBumper, RearBumper, SideSkirts, Fenders, Spoiler = -1;
    public int Exhaust = 1, Towbar = -1, FrontHood = -1, HeadHood = -1;

    /// <summary>Off while the brakes are looked at.</summary>
    public bool HasRims = true;

    /// <summary>Lies on the body colour: decals, or a pattern that repeats.</summary>
    public Texture? Livery, WindowLivery, Pattern;
    public float PatternRepeats = 14;
}

/// <summary>Builds a dressed car out of the baked parts.</summary>
public static class WorkshopCar
{
    public static SceneObject Build(Dress dress)
    {
        var model = CarContent.Car(dress.Car);
        var car = new SceneObject(dress.Car);
        var materials = Materials(model, dress);
        car.Add<MeshRenderer>(looks =>
        {
            looks.Mesh = MeshJoin.Join(dress.Car, Pieces(model, dress));
            // Materials must stand in the order of the sub-meshes. A sub-mesh name without an
            // entry in the dictionary throws here, so a part with a new material name needs its
            // entry first.
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
        });
        car.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (model.High.X * 0.9f, (model.High.Z - model.Low.Z) / 2));
        return car;
    }

    /// <param name="without">one of the slots that hold kits</param>
    public static IEnumerable<(Mesh, Matrix4x4)> Pieces(CarModel model, Dress dress, string without = "") => [.. Body(model, dress, without), .. Wheels(model, dress)];

    /// <summary>
    /// The order matters to WorkshopStage, which searches this list from the end: a socket on a kit
    /// is found before one of the same name on the model. Spoiler kit 0 is listed whatever the
    /// dress says, because Body needs its sockets.
    /// </summary>
    public static IEnumerable<CarPart> Parts(CarModel model, Dress dress) =>
    [
        .. model.Parts,
        CarContent.Kit(model.Id, PartName.FrontBumper, dress.FrontBumper), CarContent.Kit(model.Id, PartName.RearBumper, dress.RearBumper),
        CarContent.Kit(model.Id, PartName.SideSkirts, dress.SideSkirts), CarContent.Kit(model.Id, PartName.Fenders, dress.Fenders),
        CarContent.Kit(model.Id, PartName.Spoiler, 0),
    ];

    static IEnumerable<(Mesh, Matrix4x4)> Body(CarModel model, Dress dress, string without)
    {
        foreach (var part in Parts(model, dress))
        {
            // Skipping the part also skips its sockets, so whatever hangs on that kit goes with
            // it. The length check is needed because every name starts with an empty prefix.
            if (part.Name.StartsWith(without, StringComparison.Ordinal) && without.Length > 0) continue;
            // Only the mesh of the kit's spoiler depends on the dress. With Spoiler at 3 that mesh
            // is left out, but the sockets below are still filled, and spoiler_3 goes on the
            // spoiler handle.
            if (part.Name != PartName.Spoiler || dress.Spoiler < 0) yield return (part.Levels[0], Matrix4x4.Identity);
            // The fitted mesh is turned about its own origin first and then moved to the socket;
            // the other order would swing it around the car's origin.
            foreach (var socket in part.Sockets)
                if (Fitted(socket.Name, dress) is { } fitted)
                    yield return (fitted.Levels[0], Matrix4x4.CreateFromQuaternion(socket.Rotation) * Matrix4x4.CreateTranslation(socket.Position));
        }
    }

    /// <summary>
    /// Null leaves the socket empty, either for an unknown name or for a negative number. Exhausts
    /// match by prefix, so a car with several exhaust sockets gets the same one on each: number 1
    /// gives exhaust_001.
    /// </summary>
    static CarPart? Fitted(string socket, Dress dress) => socket switch
    {
        "socket_licenseplate" => CarContent.Shared("licenseplate_0"),
        "socket_spoiler_handle" => Shared("spoiler_", dress.Spoiler),
        "socket_towbar" => Shared("towbar_", dress.Towbar),
        "socket_fronthood" => Shared("fronthood_", dress.FrontHood),
        "socket_headhood" => Shared("headhood_", dress.HeadHood),
        _ when socket.StartsWith("socket_exhaust", StringComparison.Ordinal) => Shared("exhaust_00", dress.Exhaust),
        _ => null,
    };

    static CarPart? Shared(string name, int number) => number < 0 ? null : CarContent.Shared(name + number);

    static IEnumerable<(Mesh, Matrix4x4)> Wheels(CarModel model, Dress dress)
    {
        for (int i = 0; i < model.WheelAnchors.Length; i++)
        {
            // Anchors come in the order front left, front right, rear left, rear right: below 2 is
            // the front axle, odd is the right side.
            var size = i < 2 ? model.FrontWheels : model.RearWheels;
            int rim = i < 2 || dress.RearRim < 0 ? dress.Rim : dress.RearRim;
            float across = size.tireWidth / TireShape.Width * (i < 2 ? 0.8f : 1), up = size.tireDiameter / TireShape.Diameter;
            float brake = model.BrakeDiscDiameter / 245;
            bool isRight = i % 2 == 1;
            var place = Matrix4x4.CreateTranslation(model.WheelAnchors[i]);
            var wheel = Matrix4x4.CreateScale(across, up, up) * (isRight ? Matrix4x4.CreateRotationY(MathF.PI) * place : place);
            // Left brakes are mirrored in x, while right wheels are given a half turn. A half turn
            // would also reverse z and carry the caliper to the other end of the disc; the mirror
            // keeps it at the same end on both sides.
            var brakes = Matrix4x4.CreateScale(isRight ? brake : -brake, brake, brake) * place;
            if (dress.HasRims)
            {
                yield return (TireShape.At(size, 0), wheel);
                yield return (CarContent.Shared($"rim_{(rim < 0 ? size.rimId : rim)}").Levels[0], wheel);
            }
            yield return (dress.HasRims ? CarContent.Shared($"disc_{dress.Disc}").Levels[0] : Disc(dress.Disc), brakes);
            yield return (CarContent.Shared($"caliper_{dress.Caliper}").Levels[0], brakes);
        }
    }

    /// <summary>A disc of dull steel: a polished one mirrors the dark stage and cannot be seen.</summary>
    public static Mesh Disc(int number)
    {
        // The copy keeps the steel surface out of the shared catalogue mesh, which dressed cars
        // with rims use too.
        var disc = CarContent.Shared($"disc_{number}").Levels[0].Copy();
        foreach (ref var vertex in disc.Vertices.AsSpan())
            if (vertex.Surface == (int)Surface.Disc) vertex.Surface = (int)Surface.Steel;
        return disc;
    }

    /// <summary>By the names of the sub-meshes.</summary>
    public static Dictionary<string, Material> Materials(CarModel model, Dress dress)
    {
        var materials = ShowCar.Materials(model);
        var paint = materials[CarMaterial.Paint];
        Finish(paint, dress.Body, dress.Finish);
        materials[CarMaterial.Rim].SetColor("_BaseColor", ColorOf(dress.Rims));
        materials[CarMaterial.Rim].SetFloat("_Metallic", 0.6f);
        materials[CarMaterial.Caliper].SetColor("_BaseColor", ColorOf(dress.Calipers));
        materials[CarMaterial.Window].SetColor("_BaseColor", ColorOf(dress.Windows));
        materials[CarMaterial.Interior].SetColor("_LeatherColor", ColorOf(dress.Leather));
        materials[CarMaterial.Interior].SetColor("_InteriorColor", ColorOf(dress.Panels));
        Cover(paint, dress.Livery);
        Cover(materials[CarMaterial.Window], dress.WindowLivery);
        // A pattern takes the place of the paint's base map, while a livery lies in the overlay
        // map, so both can be on the car at once.
        if (dress.Pattern == null) return materials;
        paint.SetTexture("_BaseMap", dress.Pattern);
        paint.SetScaleOffset("_BaseMap", new(dress.PatternRepeats, dress.PatternRepeats, 0, 0));
        return materials;
    }

    static void Cover(Material material, Texture? livery)
    {
        if (livery == null) return;
        material.SetTexture("_OverlayMap", livery);
        material.SetFloat("_OverlayStrength", 1);
    }

    /// <summary>What a finish does to a colour.</summary>
    public static void Finish(Material paint, SKColor color, MaterialType finish)
    {
        var (metal, smooth, coat, flakes) = finish switch
        {
            MaterialType.Gloss => (0.08f, 0.99f, 1f, 0.14f),
            MaterialType.Satin => (0.04f, 0.65f, 0.7f, 0.06f),
            MaterialType.Matte => (0, 0.2f, 0.15f, 0.15f),
            MaterialType.Pearl => (0.15f, 0.98f, 1, 0.15f),
            MaterialType.VelvetSoftTouch => (0, 0.2f, 0.15f, 0),
            MaterialType.Frozen => (0.6f, 0.5f, 0.6f, 0.08f),
            MaterialType.AnodizedLike => (0.8f, 0.9f, 0.9f, 0),
            _ => (1, 1, 0f, 0),
        };
        paint.SetColor("_BaseColor", ColorOf(color));
        paint.SetFloat("_Metallic", metal);
        paint.SetFloat("_Smoothness", smooth);
        paint.SetFloat("_ClearCoatStrength", coat);
        paint.SetFloat("_MicroflakeStrength", flakes);
        // How the colour changes with the angle of view. Finishes not listed get strength 0, yet
        // their two shift colours are still set below.
        var (strength, power, turn, lighter) = finish switch
        {
            MaterialType.Pearl => (0.85f, 1.6f, 50f, 0f),
            MaterialType.VelvetSoftTouch => (0.35f, 1.2f, 0, 0.6f),
            MaterialType.Frozen => (0.7f, 2.5f, 0, 0.9f),
            MaterialType.AnodizedLike => (0.3f, 4, 30, 0),
            _ => (0, 4f, 0, 0),
        };
        color.ToHsv(out float hue, out float strong, out float bright);
        // Adding 360 before the remainder keeps the hue from going negative. A pearl with hue 330
        // has its edge turned by 50, and 740 % 360 gives 20. Brightness is capped at 100, the top
        // of the HSV scale.
        SKColor Turned(float by) => SKColor.FromHsv((hue + by + 360) % 360, strong, MathF.Min(100, bright * 1.1f));
        // A finish either fades towards white or turns its hue; lighter decides. Frozen mixes in
        // 0.9 of white at the edge and 0.9 * 0.55, about half, midway.
        SKColor Shifted(float part) => lighter > 0 ? Ink.Mix(color, SKColors.White, lighter * part) : Turned(turn * part);
        paint.SetFloat("_AngleShiftStrength", strength);
        paint.SetFloat("_AngleShiftPower", power);
        paint.SetColor("_AngleShiftColorMid", ColorOf(Shifted(0.55f)));
        paint.SetColor("_AngleShiftColorEdge", ColorOf(Shifted(1)));
        if (finish == MaterialType.Pearl) paint.SetFloat("_AngleShiftSheenStrength", 0.4f);
    }

    /// <summary>
    /// Brings bytes to the range 0 to 1 in the order red, green, blue, alpha: the default window
    /// alpha of 150 becomes about 0.59.
    /// </summary>
    public static Vector4 ColorOf(SKColor color) => new Vector4(color.Red, color.Green, color.Blue, color.Alpha) / 255;
}
