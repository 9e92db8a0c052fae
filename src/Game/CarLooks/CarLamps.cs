using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>Shows a car's lights according to its switches: their glass glows, and their light falls on the road.</summary>
public sealed class CarLamps : Component
{
    enum Group { Head, Tail, Brake, Left, Right, ReverseLeft, ReverseRight }

    static readonly Vector3 white = new(1, 0.94f, 0.82f), red = new(1, 0.05f, 0.03f), amber = new(1, 0.36f, 0.02f); // linear
    static readonly Shelf<(string Car, Group Group, int Level), Mesh> meshes = new(static key => // shared by all cars of a model
        Join(key.Group, LightsOf(CarContent.Car(key.Car), key.Group), key.Level));

    const float ByDay = 0.2f; // share of their light that falls on the road by day, when the glass of a tail lamp is visible but not its light on the asphalt

    readonly SceneObject[] groups = new SceneObject[Enum.GetValues<Group>().Length];
    readonly List<(Lamp Lamp, float AtNight)> glows = []; // all but the headlights
    CarLightManager switches = null!;
    float shownNight = -1;

    /// <summary>False while the car is hidden, because its light would still be visible.</summary>
    public bool IsThere { get; set; } = true;

    /// <param name="body">the object to which the lamps are attached</param>
    /// <param name="material">for surfaces that cannot be painted</param>
    /// <param name="skin">the meshes that can be dented; the lamps' glass is added to them</param>
    public static CarLamps Add(
        SceneObject body, CarLightManager switches, CarModel model, Material material, List<MeshRenderer> skin) => body.Add<CarLamps>(lamps =>
    {
        lamps.switches = switches;
        foreach (var group in Enum.GetValues<Group>())
        {
            var shining = lamps.groups[(int)group] = Build(group, body, model, material, skin);
            if (group == Group.Head) continue;
            foreach (var child in shining.Children)
                if (child.Get<Lamp>() is var lamp && lamp != null) lamps.glows.Add((lamp, lamp.Strength));
        }
    });

    static SceneObject Build(Group group, SceneObject body, CarModel model, Material material, List<MeshRenderer> skin)
    {
        var shining = new SceneObject($"{group} lamps", body);
        var lights = LightsOf(model, group);
        var levels = new LevelsOfDetail.Level[CarPart.LevelCount];
        for (int level = 0; level < levels.Length; level++)
        {
            var glass = shining.Add<MeshRenderer>();
            glass.Mesh = MeshOf(model, group, level);
            glass.Materials = [material];
            glass.CastsShadows = false;
            levels[level] = new(ShowCar.Reaches[level], glass);
            skin.Add(glass);
        }
        shining.Add<LevelsOfDetail>(all => (all.Levels, all.KeepsNearest) = (levels, true));
        if (group == Group.Head) AddBeams(shining, lights);
        else
            foreach (var light in lights.Where(light => light.Direction.Z < 0)) AddLight(group, shining, light);
        shining.SetActive(false);
        return shining;
    }

    /// <summary>Joins the meshes that all cars of a model share. Can run on any thread.</summary>
    public static void Prepare(CarModel model)
    {
        foreach (var group in Enum.GetValues<Group>())
            for (int level = 0; level < CarPart.LevelCount; level++) MeshOf(model, group, level);
    }

    static Mesh MeshOf(CarModel model, Group group, int level) => meshes[(model.Id, group, level)];

    static CarLight[] LightsOf(CarModel model, Group group) => [.. model.Parts.SelectMany(static part => part.Lights).Where(light => Belongs(light, group))];

    static bool Belongs(CarLight light, Group group) => light.Role switch
    {
        CarLightRole.Head => group == Group.Head,
        CarLightRole.Rear => group == Group.Tail,
        CarLightRole.Stop => group == Group.Brake,
        CarLightRole.LeftSignal => group == Group.Left || group == Group.ReverseLeft && light.Direction.Z < 0,
        _ => group == Group.Right || group == Group.ReverseRight && light.Direction.Z < 0,
    };

    /// <summary>The glass of the rear signals shines white while the car reverses, also between two blinks.</summary>
    static Mesh Join(Group group, CarLight[] lights, int level)
    {
        var mesh = MeshJoin.Join($"{group} lamps", lights.Select(light => (light.Levels[level], Matrix4x4.Identity)));
        if (group is Group.ReverseLeft or Group.ReverseRight)
            foreach (ref var vertex in mesh.Vertices.AsSpan()) (vertex.Surface, vertex.Tint) = ((int)Surface.HeadGlow, Vertex.Pack(new(0.6f, 0.6f, 0.6f, 1)));
        return mesh;
    }

    /// <summary>In the menu the headlights' glass glows, but there are no beams, which would dazzle the player.</summary>
    static void AddBeams(SceneObject shining, CarLight[] lights)
    {
        if (GameState.IsInMenu || lights.Length == 0) return;
        SceneObject beams = new("beams", shining), both = new("beams from afar", shining);
        foreach (var light in lights) AddLight(Group.Head, beams, light);
        CarLight middle = new() { Position = lights[0].Position with { X = 0 }, Direction = Vector3.Normalize(new(0, -0.05f, 1)) };
        AddLight(Group.Head, both, middle, apart: 2 * MathF.Abs(lights[0].Position.X));
        shining.Add<HeadlightLOD>(choice => (choice.realHeadlight, choice.projectorHeadlight) = (beams, both));
    }

    static void AddLight(Group group, SceneObject shining, CarLight light, float apart = 0)
    {
        var beam = new SceneObject("light", shining);
        beam.Transform.SetLocalPose(light.Position + light.Direction * 0.12f, Maths.LookRotation(light.Direction));
        beam.Add<Lamp>(lamp =>
        {
            (lamp.Color, lamp.Strength, lamp.Range) = group switch
            {
                Group.Head => (white, 12, 120),
                Group.Tail => (red, 0.45f, 5),
                Group.Brake => (red, 1.6f, 9),
                Group.ReverseLeft or Group.ReverseRight => (white, 1.2f, 10),
                _ => (amber, 0.9f, 7),
            };
            lamp.Apart = apart;
            (lamp.Angle, lamp.Falloff, lamp.IsHeadlight) = group == Group.Head ? (84, 0.0022f, true) : (200, 1.2f, false);
        });
    }

    protected override void LateFrame()
    {
        Dim();
        Show(Group.Head, switches.HeadlightOn);
        Show(Group.Tail, switches.HeadlightOn);
        Show(Group.Brake, switches.StopLightsOn);
        Show(Group.Left, switches.IsLeftLit);
        Show(Group.Right, switches.IsRightLit);
        Show(Group.ReverseLeft, switches.RearLightOn && !switches.IsLeftLit);
        Show(Group.ReverseRight, switches.RearLightOn && !switches.IsRightLit);
    }

    void Dim()
    {
        const float Visible = 0.02f; // a smaller change cannot be seen
        var sky = Sky.Active;
        float night = sky != null ? Maths.Clamp01(sky.Light.Night) : 1;
        if (MathF.Abs(night - shownNight) < Visible) return;
        shownNight = night;
        foreach (var (lamp, atNight) in glows) lamp.Strength = atNight * Maths.Lerp(ByDay, 1, night);
    }

    void Show(Group group, bool isOn) => groups[(int)group].SetActive(isOn && IsThere);
}
