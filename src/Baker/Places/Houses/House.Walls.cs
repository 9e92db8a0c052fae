/*
 * Builds the outer walls of a house side by side, with their doors, windows and ornaments. AddSide
 * cuts a wall into floors and bays, and AddBay decides for each cell whether it becomes blank
 * wall, a door or a window with its extras. All of them work in the flat coordinates of a Side,
 * where z is zero on the wall, positive towards the street and negative into the house; the side's
 * pose turns that into house coordinates. The flag fine picks the detail: fine walls have real
 * holes with reveals, coarse ones a plain sheet with panes laid before it.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Houses;

public sealed partial class House
{
    const float WindowReveal = 0.2f, DoorReveal = 0.25f; // metres behind the wall
    const int Tall = 7;         // floors; a house this tall stands alone and has windows on all sides
    const float RichTrim = 0.15f; // metres; houses with more of it carry gables over the windows of their first floor

    static readonly Vector3[] laundry = [new(1, 1, 1), new(0.25f, 0.4f, 0.7f), new(0.8f, 0.25f, 0.2f), new(0.95f, 0.8f, 0.4f)];

    /// <summary>One of the four walls, seen from outside: x to the right from its middle, y up.</summary>
    readonly record struct Side(Matrix4x4 Pose, float Wide, bool IsFront = false)
    {
        /// <summary>
        /// The middle of the wall is x = 0, so its right edge is simply -Left, which other methods
        /// rely on.
        /// </summary>
        public float Left => -Wide / 2;
        public Vector3 At(float x, float y, float z) => Vector3.Transform(new(x, y, z), Pose);
    }

    /// <summary>A rectangle in a wall, in metres.</summary>
    readonly record struct Area(float Left, float Bottom, float Right, float Top);

    void AddSide(Side side)
    {
        // Rounding down makes bays at least as wide as the style asks: 10 m at 3 m gives 3 bays of
        // 3.33 m. Only a wall narrower than one bay gets a narrower one.
        int bays = Math.Max(1, (int)(side.Wide / style.BayWidth));
        // Shops fill the whole ground floor of the front themselves, so its bays start one floor
        // up.
        for (int floor = side.IsFront && style.HasShops ? 1 : 0; floor < floors; floor++)
            for (int bay = 0; bay < bays; bay++)
                AddBay(side, floor, bay, bays);
        if (side.IsFront && style.HasShops) AddShops(side);
        if (fine && (side.IsFront || style.IsDetached)) AddCornice(side);
    }

    void AddBay(Side side, int floor, int bay, int bays)
    {
        float width = side.Wide / bays, left = side.Left + bay * width, middle = left + width / 2;
        // The ground floor has its own height, so floor 2 begins at one ground height plus one
        // storey: 4 + 3 = 7 m for heights of 4 and 3.
        float foot = floor == 0 ? 0 : style.GroundHeight + (floor - 1) * style.StoreyHeight;
        Area whole = new(left, foot, left + width, foot + (floor == 0 ? style.GroundHeight : style.StoreyHeight));
        // Gates come in bays 1, 4, 7 and so on, the door in bay 2 of 5 or 2 of 4. Both flags
        // ignore the floor, which is why it is tested again before a door is built.
        bool isGate = side.IsFront && style.IsFactory && bay % 3 == 1, isDoor = side.IsFront && !style.HasShops && bay == bays / 2;
        // The gap of 0.72 m to either side is half the house door, 0.52 m, plus the 0.2 m by which
        // its step sticks out. With 0 the two pieces meet in the middle.
        if (floor == 0 && !style.HasShops && style.Wall == Surface.Plaster) AddFoot(side, whole, isDoor ? 0.72f : 0);
        // Decides which bays stay blank, never on the front or on a factory. Above shops it is all
        // but the two outer bays, unless the house is tall; elsewhere it is each odd bay of a side
        // with a creeper. Of 5 bays that leaves out 1, 2 and 3 in the first case, 1 and 3 in the
        // second. Bay 0 is never blank, and AddWallRound depends on that.
        if (!side.IsFront && !style.IsFactory && (style.HasShops ? floors < Tall && bay > 0 && bay < bays - 1 : bay % 2 == 1 && HasCreeper(side)))
        {
            Fill(side, whole, 0, style.Wall, wall);
            // Planted once, from the ground floor, since one climber covers 90% of the height to
            // the eaves and so all floors of this bay.
            if (floor == 0 && !style.HasShops) Climb(side, middle, eaves * 0.9f, width * 0.52f, number % 2 == 0 ? Flora.Pink * 1.2f : null);
            return;
        }

        if (floor == 0 && (isGate || isDoor))
        {
            var door = side.IsFront && style.IsFactory ? new Area(middle - 1.7f, foot, middle + 1.7f, foot + 3.8f)
                : new Area(middle - 0.52f, foot, middle + 0.52f, foot + 2.15f);
            AddWallRound(side, whole, door, bay);
            AddDoor(side, door);
            return;
        }

        // The same bay and floor are used again further on with 5 or 9 added, so that shutters and
        // smaller extras do not simply follow the choice of balconies.
        bool hasBalcony = side.IsFront && floor > 0 && ShareAt(bay, floor) < style.Balconies;
        float half = style.WindowWidth / 2, sill = foot + style.Sill;
        // A balcony lowers only the bottom of the window, to 2 cm above the slab; its top stays in
        // line with its neighbours.
        Area window = new(middle - half, hasBalcony ? foot + 0.08f : sill, middle + half, sill + style.WindowHeight);
        AddWallRound(side, whole, window, bay);
        AddOpening(side, window, WindowReveal, Surface.Window, Lit(0.42f));
        if (!fine) return;
        FrameWindow(side, window, middle, floor);
        // The first match wins, so a window has at most one extra. Half the slab is at most 46% of
        // the bay, which keeps neighbouring balconies apart, and never over 1.15 m.
        if (hasBalcony) AddBalcony(side, middle, foot, MathF.Min(width * 0.46f, 1.15f), bay + floor);
        else if (ShareAt(bay + 5, floor) < style.Shutters) AddShutters(side, window, middle);
        else if (!side.IsFront || floor == 0 || ShareAt(bay, floor + 9) >= 0.22f) return;
        else if (floor % 2 == 0) AddWindowBox(side, window, middle, bay);
        else HangLaundry(side, window, bay);
    }

    /// <summary>Decorates the blank wall between the outer windows of a gable in town with a painted advertisement or ivy, and with pipes beside it.</summary>
    void DressGable(Side side, int hand)
    {
        // Half the width left between the two outer bays: a 12 m wall with 3 bays of 4 m leaves 6
        // - 4 = 2 m to each side of the middle. It is above zero only from three bays on.
        float free = side.Wide / 2 - side.Wide / Math.Max(1, (int)(side.Wide / style.BayWidth)), low = style.GroundHeight * 0.55f, high = eaves - 0.7f;
        // Tall houses have windows in the inner bays too, so there is no blank wall to dress.
        if (floors >= Tall) return;
        // The sum is taken before the bit test. For hands of -1 and 1 the sums differ by 2, so
        // exactly one of the two gables gets the poster: number 5 gives 4 and 6, and only 4 has
        // the bit clear.
        if ((number + hand & 2) == 0)
        {
            // The picture is 1.72 times as high as wide, and 0.29 * 1.72 is just under one half,
            // so it fits between low and high even when the height is the limit.
            float half = MathF.Min(free - 0.25f, (high - low) * 0.29f);
            // Subtracting two transformed points cancels the pose's translation and leaves a pure
            // direction along the wall.
            Vector3 middle = side.At(0, (low + high) / 2, 0.03f), right = side.At(half, 0, 0) - side.At(0, 0, 0);
            // each kind of house has its own width, and so its own poster
            mesh.Picture(middle, right, new(0, half * 1.72f, 0), Surface.Poster, (int)wide % 6, 4, 2);
        }
        else
            Climb(side, 0, high, free * 0.95f, null);
        if (!fine) return;
        foreach (int edge in Sides)
        {
            // The pipes run just outside the free strip, clear of the poster, which ends at least
            // 0.25 m inside it.
            float at = edge * (free + 0.05f);
            mesh.Tube(side.At(at, 0, 0.09f), side.At(at, eaves, 0.09f), 0.05f, Surface.Steel, 6, tint: Tint.Grey(0.6f));
        }
    }

    /// <summary>Whether a creeper grows on a side of the house, which then has fewer windows.</summary>
    bool HasCreeper(Side side) => ShareAt((int)MathF.Round(side.Pose.M41) + 20, number) < 0.5f;

    void Climb(Side side, float x, float reach, float half, Vector3? blossom)
    {
        // The plant grows at the origin in a mesh of its own, and is then shifted along the wall
        // before the pose turns it into place; the order of that product matters.
        var plant = new MeshBuilder();
        // Coarse plants have fewer but larger leaves. For a half width of 1.5 m and a reach of 8 m
        // the area is 15.6, which gives a count of 342 at size 0.27 but only 56 at 0.55. The seed
        // depends on house number and position, so detail does not change it.
        float size = fine ? 0.27f : 0.55f, area = half * reach * 1.3f;
        Flora.Climber(plant, half, reach, (int)(area / (size * size) * (fine ? 1.6f : 1.1f)), size, number * 31 + (int)(x * 10), blossom);
        mesh.Append(plant, Matrix4x4.CreateTranslation(x, 0, 0) * side.Pose);
    }

    /// <summary>Stones at the foot of a plastered wall, beside the door if there is one.</summary>
    void AddFoot(Side side, Area whole, float door)
    {
        // The thickness serves only as distance from the wall: the stones are flat sheets without
        // edges.
        const float height = 0.55f, thick = 0.04f; // metres
        float middle = (whole.Left + whole.Right) / 2;
        Fill(side, whole with { Right = middle - door, Top = height }, thick, Surface.Stone, Tint.Grey(0.85f));
        Fill(side, whole with { Left = middle + door, Top = height }, thick, Surface.Stone, Tint.Grey(0.85f));
    }

    // ---- openings

    void Fill(Side side, Area area, float z, Surface surface, uint tint)
    {
        var (left, bottom, right, top) = area;
        // Areas under a millimetre wide or high, and reversed ones, are dropped, so callers need
        // not check. The strip below a door on the ground floor has no height, for instance, and
        // vanishes here.
        if (right <= left + 0.001f || top <= bottom + 0.001f) return;
        mesh.Quad(side.At(left, bottom, z), side.At(right, bottom, z), side.At(right, top, z), side.At(left, top, z), surface, tint);
    }

    /// <summary>Four pieces round a hole. From afar nothing is cut out: one sheet serves the whole storey.</summary>
    void AddWallRound(Side side, Area whole, Area hole, int bay)
    {
        // The strips below and above span the whole bay, those beside the hole only its height, so
        // none overlap. In the coarse mesh bay 0 draws the sheet for the entire storey and the
        // other bays add nothing.
        if (fine)
        {
            Fill(side, whole with { Top = hole.Bottom }, 0, style.Wall, wall);
            Fill(side, whole with { Bottom = hole.Top }, 0, style.Wall, wall);
            Fill(side, hole with { Left = whole.Left, Right = hole.Left }, 0, style.Wall, wall);
            Fill(side, hole with { Left = hole.Right, Right = whole.Right }, 0, style.Wall, wall);
        }
        else if (bay == 0) Fill(side, whole with { Left = side.Left, Right = -side.Left }, 0, style.Wall, wall);
    }

    /// <summary>A hole with its four inner faces, and the pane or door in it.</summary>
    void AddOpening(Side side, Area hole, float depth, Surface pane, uint tint)
    {
        // Without a hole the pane has to lie 3 cm before the sheet to be seen.
        if (!fine)
        {
            Fill(side, hole, 0.03f, pane, tint);
            return;
        }
        var (left, bottom, right, top) = hole;
        var reveal = style.Wall == Surface.Plaster ? Surface.Wall : style.Wall;
        // The four faces look into the hole, not out of the wall, so their corners run around its
        // inside: left, right, top, then sill.
        mesh.Quad(side.At(left, bottom, 0), side.At(left, bottom, -depth), side.At(left, top, -depth), side.At(left, top, 0), reveal, trim);
        mesh.Quad(side.At(right, bottom, -depth), side.At(right, bottom, 0), side.At(right, top, 0), side.At(right, top, -depth), reveal,
            trim);
        mesh.Quad(side.At(left, top, -depth), side.At(right, top, -depth), side.At(right, top, 0), side.At(left, top, 0), reveal, trim);
        mesh.Quad(side.At(left, bottom, 0), side.At(right, bottom, 0), side.At(right, bottom, -depth), side.At(left, bottom, -depth),
            reveal,
            trim);
        Fill(side, hole, -depth, pane, tint);
    }

    /// <summary>A frame with upright bars, and with one across where there is more than one pane.</summary>
    void AddBars(Side side, Area pane, float z, float bar, uint tint, int columns)
    {
        // z is the back of the bars, which are 4.5 cm deep towards the street. It must suit the
        // pane: windows lie at -0.2 and their bars start at -0.19.
        var (left, bottom, right, top) = pane;
        Bar(left, bottom, left + bar, top);
        Bar(right - bar, bottom, right, top);
        Bar(left, top - bar, right, top);
        Bar(left, bottom, right, bottom + bar);
        // One column gives just the frame, two add a bar in the middle, and a factory's five add
        // four at each fifth.
        for (int i = 1; i < columns; i++)
        {
            float x = left + (right - left) * i / columns;
            Bar(x - bar / 2, bottom, x + bar / 2, top);
        }
        if (columns > 1) Bar(left, bottom + (top - bottom) * 0.68f, right, bottom + (top - bottom) * 0.68f + bar * 0.8f);

        void Bar(float x0, float y0, float x1, float y1) => mesh.Box(x0, y0, z, x1, y1, z + 0.045f, Surface.Wall, tint, side.Pose);
    }

    void AddDoor(Side side, Area door)
    {
        AddOpening(side, door, DoorReveal, style.IsFactory ? Surface.Sheet : Surface.Wall, style.IsFactory ? Tint.Of(0.30f, 0.42f,
            0.50f) : frame);
        if (!fine) return;
        // The step is placed from height 0 whatever the door's bottom is, so this method suits the
        // ground floor only.
        mesh.Box(door.Left - 0.2f, 0, -0.1f, door.Right + 0.2f, 0.14f, 0.5f, Surface.Kerb, Tint.Grey(0.9f), side.Pose); // step
        if (!style.IsFactory) // a small roof
            mesh.Box(door.Left - 0.3f, door.Top + 0.15f, 0, door.Right + 0.3f, door.Top + 0.25f, 0.8f, Surface.Roof, Tint.Grey(0.9f),
                side.Pose);
    }

    // ---- the parts of a window

    void FrameWindow(Side side, Area window, float middle, int floor)
    {
        var (left, bottom, right, top) = window;
        // The style's trim sets both how far the sill sticks out and how wide the surround is;
        // above 0.06 the surround appears, above RichTrim also the small gable.
        float edge = style.Trim;
        AddBars(side, window, -0.19f, 0.06f, trim, style.IsFactory ? 5 : 2);
        mesh.Box(left - 0.1f, bottom - 0.09f, -0.02f, right + 0.1f, bottom, edge, Surface.Wall, trim, side.Pose);
        if (edge > 0.06f)
        {
            mesh.Box(left - edge, top, 0, right + edge, top + 0.16f, 0.05f, Surface.Wall, trim, side.Pose);
            mesh.Box(left - edge, bottom, 0, left, top, 0.035f, Surface.Wall, trim, side.Pose);
            mesh.Box(right, bottom, 0, right + edge, top, 0.035f, Surface.Wall, trim, side.Pose);
        }
        if (edge > RichTrim && floor == 1)
            mesh.Prism([new(left - 0.2f, top + 0.24f), new(right + 0.2f, top + 0.24f), new(middle, top + 0.58f)], 0, 0.13f, Surface.Wall,
                trim,
                side.Pose);
    }

    void AddShutters(Side side, Area window, float middle)
    {
        const int slats = 4;
        float bottom = window.Bottom, height = window.Top - bottom, half = style.WindowWidth / 2, width = half * 0.92f;
        foreach (int hand in Sides)
        {
            // The shutter's inner edge stays 5 cm from the window. With a window of 1.2 m each
            // shutter is 0.552 m wide and covers 0.65 to 1.2 m from the middle.
            float x = middle + hand * (half + width / 2 + 0.05f), left = x - width / 2, right = x + width / 2;
            mesh.Box(left, bottom, 0.01f, right, window.Top, 0.05f, Surface.Wall, shutter, side.Pose);
            // Dividing by 4.2 instead of 4 leaves room above the last slat, which ends at 3.75 /
            // 4.2, or 89% of the height.
            for (int slat = 0; slat < slats; slat++)
                mesh.Box(left + 0.05f, bottom + 0.08f + slat * height / 4.2f, 0.05f, right - 0.05f, bottom + (slat + 0.75f) * height / 4.2f,
                    0.065f, Surface.Wall, shutter, side.Pose);
        }
    }

    void AddWindowBox(Side side, Area window, float middle, int bay)
    {
        mesh.Box(window.Left, window.Bottom - 0.02f, 0.08f, window.Right, window.Bottom + 0.16f, 0.28f, Surface.Wall,
            Tint.Of(0.45f, 0.2f, 0.12f), side.Pose);
        AddPlants(side.Pose, new(middle, window.Bottom + 0.26f, 0.2f), style.WindowWidth / 2, 9,
            bay % 2 == 0 ? Flora.Coral : Flora.White);
    }

    void HangLaundry(Side side, Area window, int bay)
    {
        float line = window.Bottom - 0.2f;
        mesh.Beam(side.At(window.Left - 0.3f, line, 0.45f), side.At(window.Right + 0.3f, line, 0.45f), 0.008f, Surface.Gap);
        // Cloths 0.32 m wide hang 0.42 m apart. Four cloths and four colours mean each colour
        // shows once, with the bay choosing which comes first.
        for (int i = 0; i < 4; i++)
            mesh.Box(window.Left - 0.2f + i * 0.42f, line - 0.45f - 0.2f * ShareAt(i, bay), 0.445f, window.Left + 0.12f + i * 0.42f, line,
                0.455f,
                Surface.Cloth, Tint.Of(laundry[(i + bay) % laundry.Length]), side.Pose);
    }

    /// <summary>A slab with thin bars in front of a door that reaches the floor; two of three carry flowers.</summary>
    void AddBalcony(Side side, float x, float foot, float half, int kind)
    {
        const float deep = 0.95f, bar = 0.012f; // metres
        const int bars = 12;
        float rail = foot + 1.05f;
        mesh.Box(x - half, foot - 0.08f, 0, x + half, foot + 0.06f, deep, Surface.Wall, trim, side.Pose);
        mesh.Box(x - half, rail, 0.90f, x + half, rail + 0.04f, deep, Surface.Gap, pose: side.Pose);
        foreach (int hand in Sides)
            mesh.Box(x + hand * half - 0.02f, rail, 0.0f, x + hand * half + 0.02f, rail + 0.04f, deep, Surface.Gap, pose: side.Pose);
        // Twelve gaps need thirteen bars, the first and last on the slab's edges; they are flat
        // strips, not boxes.
        for (int i = 0; i <= bars; i++)
        {
            float at = x - half + 2 * half * i / bars;
            mesh.Quad(side.At(at - bar, foot, 0.93f), side.At(at + bar, foot, 0.93f), side.At(at + bar, rail, 0.93f),
                side.At(at - bar, rail, 0.93f), Surface.Gap);
        }
        // The kind is bay plus floor, so the pattern of none, pink and white moves on by one from
        // bay to bay and from floor to floor.
        if (kind % 3 != 0)
            AddPlants(side.Pose, new(x + 0.2f * half, rail - 0.05f, 0.84f), half * 0.7f, 14,
                kind % 3 == 1 ? Flora.Pink : Flora.White);
    }

    void AddCornice(Side side)
    {
        if (style.IsDetached && style.Trim < 0.06f) return;
        float right = -side.Left;
        mesh.Box(side.Left - 0.01f, eaves - 0.05f, -0.1f, right + 0.01f, eaves + 0.16f, 0.10f + style.Trim, Surface.Wall, trim, side.Pose);
        // The second course lies on the first and sticks out 16 cm further, only on the front of
        // richly trimmed houses.
        if (style.Trim > 0.1f && side.IsFront)
            mesh.Box(side.Left - 0.02f, eaves + 0.16f, -0.1f, right + 0.02f, eaves + 0.32f, 0.26f + style.Trim, Surface.Wall, trim,
                side.Pose);
    }
}
