/*
 * Assembles a car model, its kit parts, fitted extras and wheels into one joined mesh for a level
 * of detail, and wraps the levels in a scene object or in data for drawing many copies. Body and
 * the wheel methods give pairs of a mesh and a matrix in car space, which Join merges; Materials
 * makes the materials that submeshes look up by name. Build then adds shadow, lamps, flag, plates
 * and underglow to the scene object. Wheel indices run front left, front right, rear left, rear
 * right, and a missing dress stands for the factory look.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Flags;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>A car as it leaves the factory, as a single object: for pictures, and wherever a car is only looked at.</summary>
public static class ShowCar
{
    /// <summary>
    /// The index is the level of detail. Build reads one entry for each of the CarPart.LevelCount
    /// levels, so a shorter array would throw.
    /// </summary>
    internal static readonly float[] Reaches = [16, 55, 600]; // metres
    const float StrobeStrength = 4;

    public static SceneObject Build(string id, int kit = 0, bool lit = false, CarDress? dress = null)
    {
        var car = CarContent.Car(id);
        var standing = new SceneObject(id);
        var materials = Materials(car, dress);
        var levels = new LevelsOfDetail.Level[CarPart.LevelCount];
        for (int level = 0; level < levels.Length; level++)
        {
            var looks = standing.Add<MeshRenderer>();
            looks.Mesh = Join(car, level, kit, lit, dress);
            // Materials are matched to submeshes by position, so they follow the submesh order. A
            // submesh name that Materials has no entry for throws here. The levels share the same
            // material instances, so a later colour change shows in all of them.
            looks.Materials = [.. looks.Mesh.SubMeshes.Select(part => materials[part.Name])];
            levels[level] = new(Reaches[level], looks);
        }
        standing.Add<LevelsOfDetail>().Levels = levels;
        standing.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (car.High.X * 0.9f, (car.High.Z - car.Low.Z) / 2));
        if (lit) AddBeams(car, standing);
        if (dress is not null) AddLooseThings(car, standing, dress);
        return standing;
    }

    /// <summary>Adds what moves or shines by itself, and the plates.</summary>
    static void AddLooseThings(CarModel car, SceneObject standing, CarDress dress)
    {
        if (dress.Neon >= 0) Underglow.Add(standing, car, dress.Neon, dress.NeonColor);
        AddFlag(car, standing, dress);
        // Plates come last because an empty name leaves the method here; a step added below would
        // be skipped for cars without a plate.
        if (dress.Plate.Length == 0) return;
        foreach (string bumper in (string[])[PartName.FrontBumper, PartName.RearBumper])
            if (CarContent.Kit(car.Id, bumper, 0).FindSocket("socket_licenseplate") is { } place)
                LicensePlate.Build(standing, place).SetBaseTexture(CarContent.Picture($"plates/{dress.Plate}"));
    }

    internal static void AddFlag(CarModel car, SceneObject standing, CarDress dress)
    {
        if (dress.Flag.Length == 0 || CarContent.Kit(car.Id, PartName.Fenders, 0).FindSocket("socket_flag") is not { } wing) return;
        var flag = FlagItem.Build(standing, wing.Position);
        flag.Object.Layer = standing.Layer;
        flag.SetFlagTexture(CarContent.Picture($"flags/{dress.Flag}"));
    }

    /// <summary>Meshes and materials for drawing many copies of a car, each in its own colour.</summary>
    public static MeshLevel[] Levels(string id, float[] reaches)
    {
        var car = CarContent.Car(id);
        var materials = Materials(car);
        // White lets the colour of a copy come through unchanged where it is multiplied in.
        // Materials made a new set for this call, so no other car is repainted.
        materials[CarMaterial.Paint].SetColor("_BaseColor", Vector4.One);
        return [.. reaches.Select((reach, level) =>
        {
            var mesh = Join(car, level);
            return new MeshLevel(mesh, [.. mesh.SubMeshes.Select(part => materials[part.Name])], reach);
        })];
    }

    static IEnumerable<CarLight> NightLights(CarModel car) =>
        car.Parts.SelectMany(part => part.Lights).Where(light => light.Role is CarLightRole.Head or CarLightRole.Rear);

    static void AddBeams(CarModel car, SceneObject standing)
    {
        foreach (var light in NightLights(car))
        {
            var beam = new SceneObject("beam", standing);
            beam.Transform.SetLocalPose(light.Position + light.Direction * 0.12f, Maths.LookRotation(light.Direction));
            var lamp = beam.Add<Lamp>();
            if (light.Role == CarLightRole.Head)
                (lamp.Color, lamp.Strength, lamp.Range, lamp.Angle, lamp.Falloff, lamp.IsHeadlight) = (new(1, 0.94f, 0.82f), 16, 75, 56, 0.006f, true);
            else
                (lamp.Color, lamp.Strength, lamp.Range, lamp.Angle, lamp.Falloff) = (new(1, 0.05f, 0.03f), 0.45f, 5, 200, 1.2f);
        }
    }

    /// <summary>All parts of one level with one kit and the standard wheels.</summary>
    public static Mesh Join(CarModel car, int level, int kit = 0, bool lit = false, CarDress? dress = null)
    {
        var pieces = Body(car, level, kit, dress: dress);
        // Light meshes are already in car space, hence the identity matrix. They come from the
        // same selection that AddBeams gives its lamps, so glowing glass and beams belong
        // together.
        if (lit) pieces.AddRange(NightLights(car).Select(light => (light.Levels[level], Matrix4x4.Identity)));
        for (int wheel = 0; wheel < car.WheelAnchors.Length; wheel++)
        {
            pieces.AddRange(Turning(car, wheel, level, dress));
            pieces.Add(Caliper(car, wheel, level, dress));
        }
        return MeshJoin.Join(car.Id, pieces);
    }

    /// <summary>Everything but the wheels, and without some parts if that is asked.</summary>
    internal static List<(Mesh, Matrix4x4)> Body(CarModel car, int level, int kit = 0, string[]? without = null, CarDress? dress = null)
    {
        dress ??= CarDress.Factory;
        var pieces = new List<(Mesh, Matrix4x4)>();
        // The higher of both kit numbers wins: kit 1 with a dress that asks for 3 gives 3. The
        // spoiler slot stays at 0, whatever kit is asked for.
        var kits = PartName.Slots.Select(slot => CarContent.Kit(car.Id, slot, slot == PartName.Spoiler ? 0 : Math.Max(kit, dress.KitOf(slot))));
        foreach (var part in car.Parts.Where(part => without?.Contains(part.Name) != true).Concat(kits))
        {
            // A spoiler part is dropped for any dress value but -1, a scoop for a front hood of 0
            // or more. Only the mesh goes: the loop below still visits the part's sockets, so what
            // the dress fits there is placed.
            bool isReplaced = part.Name == PartName.Spoiler && dress.Spoiler != -1 || part.Name == PartName.Scoop && dress.FrontHood >= 0;
            if (!isReplaced) pieces.Add((part.Levels[level], Matrix4x4.Identity));
            var pipes = part.Sockets.Where(static socket => socket.IsExhaust).Select(static socket => socket.Position);
            foreach (var socket in part.Sockets)
            {
                if (dress.On(socket.Name) is not { } fitted) continue;
                var size = socket.IsExhaust ? fitted.SizeAmong(pipes, socket.Position) : Vector3.One;
                // The left matrix acts first: the thing is sized around its own origin, then put
                // in place. Exhausts are sized with regard to the pipes of the same part; other
                // things keep their size.
                pieces.Add((fitted.Levels[level], Matrix4x4.CreateScale(size) * PlaceOf(socket)));
            }
        }
        return pieces;
    }

    /// <summary>
    /// Acts from left to right: widen along the socket's own X by Room, then rotate, then move. In
    /// another order the widening would follow the car's axes or shift the position.
    /// </summary>
    internal static Matrix4x4 PlaceOf(CarSocket socket) =>
        Matrix4x4.CreateScale(socket.Room, 1, 1) * Matrix4x4.CreateFromQuaternion(socket.Rotation) * Matrix4x4.CreateTranslation(socket.Position);

    /// <summary>Tyre, rim and disc.</summary>
    internal static IEnumerable<(Mesh, Matrix4x4)> Turning(CarModel car, int index, int level, CarDress? dress = null)
    {
        var size = index < 2 ? car.FrontWheels : car.RearWheels;
        bool right = index % 2 == 1;
        // Front wheels are drawn at 0.8 of their width: 230 mm gives a scale of 0.8 in front and 1
        // at the rear.
        float across = size.tireWidth / TireShape.REFERENCE_TIRE_WIDTH_MM * (index < 2 ? 0.8f : 1);
        float up = size.tireDiameter / TireShape.REFERENCE_RIM_DIAMETER_IN;
        var place = Matrix4x4.CreateTranslation(car.WheelAnchors[index]);
        // The half turn stands before the translation, so a right wheel turns around its own
        // centre and not around the car's.
        var side = right ? Matrix4x4.CreateRotationY(MathF.PI) * place : place;
        var wheel = Matrix4x4.CreateScale(across, up, up) * side;
        yield return (TireShape.At(size, level), wheel);
        yield return (CarContent.Shared($"rim_{(dress is { Rim: >= 0 } ? dress.Rim : size.rimId)}").Levels[level], wheel);
        yield return (CarContent.Shared($"disc_{(dress ?? CarDress.Factory).Disc}").Levels[level], BrakePlace(car, index));
    }

    internal static (Mesh, Matrix4x4) Caliper(CarModel car, int index, int level, CarDress? dress = null) =>
        (CarContent.Shared($"caliper_{(dress ?? CarDress.Factory).Caliper}").Levels[level], BrakePlace(car, index));

    static Matrix4x4 BrakePlace(CarModel car, int index)
    {
        float size = car.BrakeDiscDiameter / 245;
        // Even indices, the left wheels, are mirrored along X instead of turned, so the front and
        // back of a caliper stay where they are. The negative scale reverses the winding of the
        // triangles. A disc diameter of 245 gives a size of 1, whatever the size of the rim.
        return Matrix4x4.CreateScale(index % 2 == 1 ? size : -size, size, size) * Matrix4x4.CreateTranslation(car.WheelAnchors[index]);
    }

    internal static Dictionary<string, Material> Materials(CarModel car, CarDress? dress = null)
    {
        Material New(string name, NetworkColor color)
        {
            var material = new Material(CarMaterial.ShaderOf(name), name);
            material.SetColor("_BaseColor", color.ToColor());
            return material;
        }
        // Without a dress the car's own colours apply; body and calipers below fall back in the
        // same way.
        var rims = New(CarMaterial.Rim, dress?.Rims ?? car.Colors.Rims);
        rims.SetFloat("_Metallic", 0.9f);
        rims.SetFloat("_Smoothness", 0.72f);
        rims.SetFloat("_ClearCoatStrength", 0.3f);
        var interior = New(CarMaterial.Interior, NetworkColor.White);
        interior.SetColor("_InteriorColor", car.Colors.Panels.ToColor());
        interior.SetColor("_LeatherColor", car.Colors.Leather.ToColor());
        var glow = New(CarMaterial.Glow, dress?.StrobeColor ?? NetworkColor.White);
        glow.SetKeyword("_EMISSION", true);
        glow.SetColor("_EmissionColor", (dress?.StrobeColor ?? NetworkColor.White).ToColor() * StrobeStrength);
        var body = dress?.Body ?? car.Colors.Body;
        var paint = New(CarMaterial.Paint, body);
        if (dress is not null && dress.Finish != MaterialType.Gloss) CarPaintManager.ApplyMaterialTypeProperties(paint, dress.Finish, body.ToColor());
        CarPaintManager.TryApplyTexture(paint, dress?.Pattern);
        return new()
        {
            [CarMaterial.Paint] = paint,
            [CarMaterial.Rim] = rims,
            [CarMaterial.Caliper] = New(CarMaterial.Caliper, dress?.Calipers ?? car.Colors.Calipers),
            [CarMaterial.Interior] = interior,
            [CarMaterial.Window] = New(CarMaterial.Window, new(40, 44, 46, 150)),
            [CarMaterial.Cover] = New(CarMaterial.Cover, NetworkColor.White),
            [CarMaterial.Fixed] = New(CarMaterial.Fixed, NetworkColor.White),
            [CarMaterial.Glow] = glow,
        };
    }
}
