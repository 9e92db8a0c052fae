using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Houses;

/// <summary>
/// One builder for six families. Openings are real holes with a reveal, because their shadows make a plain wall believable. From 90 m on
/// the same house is drawn with flat windows, at a twentieth of the triangles. The plaster takes its colour from the instance.
/// </summary>
public sealed partial class House
{
    static readonly Vector3[] trims = [new(0.98f, 0.95f, 0.90f), new(0.86f, 0.80f, 0.70f), new(0.95f, 0.95f, 0.95f)];
    static readonly Vector3[] frames =
        [new(0.10f, 0.16f, 0.15f), new(0.20f, 0.10f, 0.06f), new(0.09f, 0.12f, 0.19f), new(0.75f, 0.73f, 0.68f)];
    static readonly Vector3[] shutters =
        [new(0.14f, 0.30f, 0.28f), new(0.36f, 0.16f, 0.11f), new(0.18f, 0.28f, 0.42f), new(0.30f, 0.36f, 0.24f)];

    readonly MeshBuilder mesh = new();
    readonly HouseStyle style;
    readonly bool fine;
    readonly Random dice;
    readonly int floors, number;
    readonly float wide, left, eaves; // metres; the front runs from left to -left
    readonly uint trim, frame, shutter, wall = Tint.Grey(1);

    /// <summary>
    /// The front looks along z, its foot stands at the origin. In a row, its sides are blank; a detached house has windows all round.
    /// </summary>
    public static MeshBuilder Build(Family family, int seed, float wide, int floors, bool fine, bool isDetached)
    {
        var style = HouseStyle.Of[family];
        if (family is Family.OldTown or Family.Boulevard && seed % 4 == 3) style = style with { Roof = Roof.Terrace };
        return new House(isDetached ? style with { IsDetached = true } : style, seed, wide, floors, fine).mesh;
    }

    /// <summary>How far right of its middle, seen from outside, a house has its door.</summary>
    public static float DoorOf(Family family, float wide)
    {
        int bays = Math.Max(1, (int)(wide / HouseStyle.Of[family].BayWidth));
        return ((bays / 2 + 0.5f) / bays - 0.5f) * wide;
    }

    House(HouseStyle style, int seed, float wide, int floors, bool fine)
    {
        (this.style, this.wide, this.floors, this.fine, number) = (style, wide, floors, fine, seed);
        dice = new(seed);
        left = -wide / 2;
        eaves = style.GroundHeight + style.StoreyHeight * (floors - 1);
        (trim, frame, shutter) = (OneOf(trims), OneOf(frames), OneOf(shutters));

        AddSide(new(Matrix4x4.Identity, wide, IsFront: true));
        if (style.IsDetached) AddOtherSides();
        else AddPartyWalls();
        AddRoof();
    }

    uint OneOf(Vector3[] colours) => Tint.Of(colours[dice.Next(colours.Length)]);

    void AddOtherSides()
    {
        foreach (int hand in Sides)
        {
            Side gable = new(Turned(hand * -MathF.PI / 2, hand * left, -style.Depth / 2), style.Depth);
            AddSide(gable);
            if (style.HasShops) DressGable(gable, hand);
        }
        AddSide(new(Turned(MathF.PI, 0, -style.Depth), wide));

        static Matrix4x4 Turned(float angle, float x, float z) => Matrix4x4.CreateRotationY(angle) * Matrix4x4.CreateTranslation(x, 0, z);
    }

    /// <summary>Blank walls towards the neighbours, with an old advertisement that shows where no neighbour hides it.</summary>
    void AddPartyWalls()
    {
        uint plaster = Tint.Grey(0.96f);
        float back = -style.Depth;
        mesh.Quad(new(left, 0, back), new(left, 0, 0), new(left, eaves, 0), new(left, eaves, back), style.Wall, plaster);
        mesh.Quad(new(-left, 0, 0), new(-left, 0, back), new(-left, eaves, back), new(-left, eaves, 0), style.Wall, plaster);
        mesh.Quad(new(-left, 0, back), new(left, 0, back), new(left, eaves, back), new(-left, eaves, back), style.Wall, plaster);
        if (!fine) return;
        foreach (int side in Sides)
            mesh.Picture(new(side * (-left + 0.02f), 5.4f, back * 0.42f), new(0, 0, -side * 1.7f), new(0, 3.1f, 0), Surface.Poster,
                dice.Next(6), 4, 2);
    }

    /// <summary>
    /// The tint of a window. Alpha tells the shader whether it is lit at night, as about two of five are. Homes have warm light, by which
    /// the shader knows where to draw curtains.
    /// </summary>
    uint Lit(float chance, float strength = 1)
    {
        var (dim, bright) = style.IsFactory ? (new Vector3(0.60f, 0.72f, 0.76f), new(0.82f, 0.92f, 0.95f))
            : (new Vector3(1f, 0.40f, 0.13f), new Vector3(1f, 0.62f, 0.34f));
        var colour = Vector3.Lerp(dim, bright, dice.NextSingle()) * (strength * (0.35f + 0.65f * dice.NextSingle()));
        return Tint.Of(colour, dice.NextSingle() < chance ? 1 : 0.3f);
    }

    /// <summary>A random share from 0 to 1 that depends only on the place on the house, so that all levels of detail agree.</summary>
    float ShareAt(int bay, int floor)
    {
        uint hash = (uint)(bay * 374761393 + floor * 668265263 + (int)(left * 97));
        hash = (hash ^ hash >> 13) * 1274126177;
        return (hash >> 8 & 0xffff) / 65535f;
    }

    void AddPlants(Matrix4x4 pose, Vector3 at, float half, int cards, Vector3 blossom)
    {
        const float card = 0.17f; // metres
        var plant = new MeshBuilder();
        Flora.Crown(plant, [(Vector3.Zero, new(half, 0.2f, 0.18f))], cards, card, new(cards + (int)(at.X * 10)));
        Flora.Bloom(plant, [(Vector3.Zero, new(half, 0.2f, 0.18f))], cards, card * 0.6f, cards + (int)(at.X * 7), blossom);
        mesh.Append(plant, Matrix4x4.CreateTranslation(at) * pose);
    }
}
