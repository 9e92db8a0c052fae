/*
 * Registers one scene for each kind of car part and one for flags and plates. A page's iterator
 * loads the content and yields pairs of a mesh, already turned to the camera, and a colour; Show
 * sets these out in a grid before a wall and moves the camera back until the grid fits. ShowFlags
 * calls Show with no things, only for the sky, wall and camera, and then places its own objects.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Flags;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Everything that players put on their cars, side by side: for looking at shapes and finishes.</summary>
public static class PartsScene
{
    const string Name = "Parts";
    /// <summary>
    /// Used both for the camera and for working out its distance, so the grid still fits when this
    /// changes.
    /// </summary>
    const float FieldOfView = 20;

    // how each thing is turned towards the camera
    static readonly Matrix4x4 fromAbove = Matrix4x4.CreateRotationX(-0.30f);
    /// <summary>
    /// With these matrices the left factor acts first: the part is turned about its upright axis by
    /// a little less than half a turn, then tilted. Swapping the factors would tilt it sideways.
    /// </summary>
    static readonly Matrix4x4 asItIs = Matrix4x4.CreateRotationY(MathF.PI - 0.45f) * fromAbove;
    static readonly Matrix4x4 fromTheLeft = Matrix4x4.CreateRotationY(-MathF.PI / 2 - 0.30f);
    static readonly Matrix4x4 fromTheRight = Matrix4x4.CreateRotationY(MathF.PI / 2 - 0.30f);

    static readonly NetworkColor[] rimColors =
        [new("#A9ACB1"), new("#2A2C30"), new("#7D5A2E"), new("#D8D9DB"), new("#15171A"), new("#8E1620"), new("#55585E"), new("#B08A3A")];

    public static void Register()
    {
        Register("rims", 6, 0.74f, Rims);
        Register("brakes", 6, 0.36f, Brakes);
        Register("fittings", 6, 0.56f, Fittings);
        Register("wings", 3, 1.65f, () => Shared(spoilers: true));
        Register("lights", 3, 1.2f, () => Shared(spoilers: false));
        SceneLoader.Register($"{Name} flags", ShowFlags);
    }

    /// <summary>
    /// The things are gathered inside the lambda, so their content is loaded when the page is shown
    /// and not at registration.
    /// </summary>
    static void Register(string page, int columns, float step, Func<IEnumerable<(Mesh, NetworkColor)>> things) =>
        SceneLoader.Register($"{Name} {page}", () => Show(columns, step, [.. things()]));

    static IEnumerable<(Mesh, NetworkColor)> Rims()
    {
        var tyre = TireShape.At(new WheelConfig(0, 245, 35, 19), 0);
        // The colours start again after the eighth, so rim 8, counted from 0, looks like rim 0.
        // The same tyre mesh is joined to each rim.
        foreach (var (i, rim) in new GameContent().Rims.Rims!.Index())
            yield return (Join(fromTheLeft, tyre, Mesh(rim!.rimPrefab!)), rimColors[i % rimColors.Length]);
    }

    static IEnumerable<(Mesh, NetworkColor)> Brakes()
    {
        var brakes = new GameContent().Brakes;
        foreach (var disc in brakes.brakeDiscs) yield return (Join(fromTheRight, Mesh(disc!.discPrefab!)), NetworkColor.White);
        // Each caliper is joined with the disc of the same index and takes a colour from a list of
        // five. There must be a disc for every caliper, and no more than five calipers.
        foreach (var (i, caliper) in brakes.brakeCalipers.Index())
            yield return (Join(fromTheRight, Mesh(brakes.brakeDiscs[i]!.discPrefab!), Mesh(caliper!.caliperPrefab!)),
                new(((string[])["#6D6D71", "#2E3A8C", "#C81E1E", "#E3B41C", "#C6E01E"])[i]));
    }

    static IEnumerable<(Mesh, NetworkColor)> Fittings()
    {
        var parts = new GameContent().CarParts;
        // Steps through the enum by number, both ends included, so a type placed between the two
        // joins the page, and reordering them changes what is shown.
        for (var type = CarPartType.Exhaust; type <= CarPartType.HeadHood; type++)
            foreach (var part in parts.GetPartsByType(type)) yield return (Join(asItIs, Mesh(part!.partPrefab!)), new("#A81218"));
    }

    static IEnumerable<(Mesh, NetworkColor)> Shared(bool spoilers)
    {
        var content = new GameContent();
        var names = spoilers ? content.Spoilers.customSpoilers.Select(spoiler => spoiler!.prefab!)
            : content.CarLights.strobeLights.Concat(content.CarLights.lightbars).Select(light => light!.lightPrefab!);
        // Spoilers are turned by 0.45 only, without the near half turn in asItIs, and so show the
        // camera their other end.
        return names.Select(name => (Join(spoilers ? Matrix4x4.CreateRotationY(0.45f) * fromAbove : asItIs, Mesh(name)), new NetworkColor("#1D3865")));
    }

    /// <summary>All flags in the wind, and all plates below them.</summary>
    static void ShowFlags()
    {
        const int columns = 10, plateColumns = 6;
        var content = new GameContent();
        // With no things there are 0 rows, so the camera looks at height 0 and its distance
        // follows from the width alone: 10 columns of 0.55 make 5.5 metres. The places below are
        // measured from that centre.
        Show(columns, 0.55f, []);
        // A new row begins after ten flags, 0.36 lower: flag 0 is at y = 0.55 and flag 10 at 0.19.
        // A fifth row would be at -0.89, below the first row of plates at -0.62.
        foreach (var (i, flag) in content.Flags.flags.Index())
            FlagItem.Build(new("pole"), new((i % columns - 4.9f) * 0.55f, 0.55f - i / columns * 0.36f, 0), turn: 0)
                .SetFlagTexture(CarContent.Picture($"flags/{flag!.flagTexture}"));
        foreach (var (i, plate) in content.PlateTemplates.templates.Index())
            LicensePlate.Build(new("stand"), new("", new((i % plateColumns - 2.5f) * 0.86f, -0.62f - i / plateColumns * 0.24f, 0), Maths.Euler(0, 180, 0)))
                .SetBaseTexture(CarContent.Picture($"plates/{plate.templateSprite}_written"));
    }

    static Mesh Mesh(string part) => CarContent.Shared(part).Levels[0];

    /// <summary>
    /// One turn is applied to all the meshes, so parts such as tyre and rim keep their places
    /// relative to each other.
    /// </summary>
    static Mesh Join(Matrix4x4 turn, params Mesh[] meshes) => MeshJoin.Join("thing", meshes.Select(mesh => (mesh, turn)));

    static void Show(int columns, float step, (Mesh Mesh, NetworkColor Color)[] things)
    {
        // Rounds up, so the last row may be partly filled; no things give 0 rows.
        int rows = (things.Length + columns - 1) / columns;
        float wide = columns * step, tall = rows * step;
        new SceneObject("sky").Add<Sky>().TimeOfDay = 15.5f;
        var back = new SceneObject("wall");
        back.Transform.Position = new(0, tall / 2, step * 1.4f);
        back.Add<MeshRenderer>().Mesh = Solids.Box(new(wide * 6, tall * 6, 0.1f), Surface.Steel);
        for (int i = 0; i < things.Length; i++)
        {
            var (mesh, color) = things[i];
            var thing = new SceneObject("thing");
            // Counts from the top left, with half a step to reach the middle of a cell. For 6
            // columns of 0.74 the first x is 0.37 - 2.22 = -1.85.
            thing.Transform.Position = new((i % columns + 0.5f) * step - wide / 2, tall - (i / columns + 0.5f) * step, 0);
            // Body, rims and calipers get the same colour, so the part shows it whichever of these
            // materials its submeshes name.
            var materials = ShowCar.Materials(CarContent.Car("coupe"), new() { Body = color, Rims = color, Calipers = color });
            thing.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (mesh, [.. mesh.SubMeshes.Select(part => materials[part.Name])]));
        }
        var eye = new SceneObject("camera");
        eye.Add<Camera>().FieldOfView = FieldOfView;
        // Half the height to be seen, divided by the tangent of half the angle, plus 4 percent of
        // margin. The width counts as 9/16 of itself, for a picture of 16 to 9. Two rows of six
        // rims are 1.48 tall and 4.44 wide; the width gives 2.5 and decides, for a distance of
        // about 7.4.
        float away = MathF.Max(tall, wide * 9 / 16) / 2 / MathF.Tan(FieldOfView / 2 * MathF.PI / 180) * 1.04f;
        eye.Transform.SetPose(new(0, tall / 2, -away), Maths.LookRotation(Vector3.UnitZ));
    }
}
