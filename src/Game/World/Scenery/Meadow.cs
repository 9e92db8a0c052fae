using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// Draws blades of grass around the camera, and the crops on the fields. Each plant is computed from its position alone, so it stays put when the
/// camera moves. Beyond the range of the small blades, fewer and larger clumps keep the meadow from looking painted.
/// </summary>
public sealed class Meadow : Component, IWorldShiftListener
{
    const float Lowest = 2.8f, Steepest = 0.84f; // metres above the sea; smallest upward part of the ground's normal
    const float Above = 60;                      // metres above the camera where the rays that look for ground start
    const float FrameShare = 0.05f;              // share of the frame time for filling new tiles; each ring fills at least one per frame

    [Needed] public InstancedPropLibrary Library = null!;
    [Needed] public FieldMap Fields = null!;
    [Needed] public WorldChunkStreamingManager Streaming = null!;

    const float BladesApart = 0.46f, Thinnest = 1.2f; // metres, at the normal draw distance and at the shortest
    const float ClumpsApart = 2.3f; // metres; less at long draw distances
    const float BladeReach = 0.1f; // metres that a blade leans over a path
    const float TallestBlade = 0.21f, TallestClump = 0.46f; // metres, the heights of the models
    const int Probes = 8; // per side of a tile; between them the ground height is interpolated

    readonly List<Ring> rings = [];
    readonly float[,] heights = new float[Probes + 1, Probes + 1]; // ground heights under the tile that is being filled; NaN where no grass grows
    readonly List<GardenPath> paths = []; // those that cross the tile being filled
    readonly Vector3[,] colours = new Vector3[Probes + 1, Probes + 1]; // sampled at the probes only, because the colour changes slowly
    float reach; // the draw distance for which the rings were built

    /// <summary>True when every tile around the camera has been filled.</summary>
    public bool IsGrown { get; private set; }

    protected override void Enabled()
    {
        Transform.Position = -WorldOriginManager.OriginWorld;
        WorldOriginManager.Subscribe(this);
    }

    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;

    protected override void LateFrame()
    {
        var camera = Camera.Main;
        if (camera == null) return;
        if (reach != DrawingSettings.DrawDistance) Plant(reach = DrawingSettings.DrawDistance);
        var eye = WorldOriginManager.WorldFromLocal(camera.Transform.Position);
        IsGrown = true;
        double until = Clock.SinceStart + Clock.UnscaledFrameTime * FrameShare;
        foreach (var ring in rings) IsGrown &= ring.Follow(eye, until);
    }

    /// <summary>A longer draw distance gives a wider meadow that is also denser nearby.</summary>
    void Plant(float reach)
    {
        foreach (var ring in rings) ring.Clear();
        rings.Clear();
        rings.Add(new(this, tileSize: 8, across: Odd(9), cell: MathF.Min(BladesApart / reach, Thinnest), wide: 1, "grass 0", "grass 2"));
        rings.Add(new(this, tileSize: 32, across: Odd(7), cell: MathF.Min(ClumpsApart / reach, ClumpsApart), wide: 2, "grass 1"));

        int Odd(int usual) => Maths.FloorToInt(usual * reach / 2) * 2 + 1;
    }

    /// <summary>A grid of square tiles around the camera. Tiles left behind are reused ahead. Their size divides a chunk evenly.</summary>
    sealed class Ring
    {
        readonly Meadow meadow;
        readonly float tileSize, cell, wide;
        readonly int across;
        readonly Tile[] tiles;

        public Ring(Meadow meadow, float tileSize, int across, float cell, float wide, params string[] kinds)
        {
            (this.meadow, this.tileSize, this.across, this.cell, this.wide) = (meadow, tileSize, across, cell, wide);
            tiles = [.. Enumerable.Range(0, across * across).Select(_ => new Tile(meadow, kinds))];
        }

        public void Clear()
        {
            foreach (var tile in tiles) tile.Clear();
        }

        /// <summary>Fills tiles that have come into range; false if time ran out before all were done.</summary>
        public bool Follow(Vector3 eye, double until)
        {
            int middleX = Maths.FloorToInt(eye.X / tileSize), middleZ = Maths.FloorToInt(eye.Z / tileSize), half = across / 2;
            for (int x = middleX - half; x <= middleX + half; x++)
                for (int z = middleZ - half; z <= middleZ + half; z++)
                {
                    var tile = tiles[Wrap(x) * across + Wrap(z)];
                    if (tile.Place == (x, z) || !meadow.Streaming.IsChunkLoadedWorld(new((x + 0.5f) * tileSize, 0, (z + 0.5f) * tileSize)))
                        continue;
                    tile.Grow(x, z, this, eye.Y + Above);
                    if (Clock.SinceStart > until) return false;
                }
            return true;
        }

        int Wrap(int tile) => (tile % across + across) % across;

        sealed class Tile(Meadow meadow, string[] kinds)
        {
            readonly SceneObject patch = new("grass", meadow.Object);
            readonly List<InstancedMesh> plants = [];

            public (int X, int Z) Place { get; private set; } = (int.MinValue, 0);

            public void Clear() => patch.Destroy();

            public void Grow(int x, int z, Ring ring, float from)
            {
                Place = (x, z);
                int count = (int)(ring.tileSize / ring.cell);
                if (plants.Count == 0)
                {
                    foreach (string kind in kinds)
                        plants.Add(patch.Add<InstancedMesh>(copies =>
                            (copies.Levels, copies.CastsShadows) = (meadow.Library.LevelsOf(meadow.Library.Find(kind)), false)));
                    plants[0].Expect(count * count);
                }
                foreach (var kind in plants) kind.Clear();
                patch.Transform.LocalPosition = new(x * ring.tileSize, 0, z * ring.tileSize);
                var corner = patch.Transform.Position;
                var world = WorldOriginManager.WorldFromLocal(corner);
                float apart = ring.tileSize / Probes;
                Probe(corner, new(world.X, world.Z), apart, from);
                meadow.Fields.FindPaths(new Vector2(world.X, world.Z) + new Vector2(ring.tileSize / 2), ring.tileSize, meadow.paths);
                for (int i = 0; i < count; i++)
                    for (int k = 0; k < count; k++)
                    {
                        uint hash = (uint)((x * count + i) * 73856093 ^ (z * count + k) * 19349663);
                        hash = (hash ^ hash >> 13) * 1274126177;
                        var inTile = new Vector2(i + (hash & 1023) / 1023f, k + (hash >> 10 & 1023) / 1023f) * ring.cell;
                        Sow(hash, inTile, new Vector2(world.X, world.Z) + inTile, corner, apart, ring.wide, from);
                    }
            }

            /// <summary>Probes every second point first, and the points between them only at the edges of grass and on steep steps.</summary>
            void Probe(Vector3 corner, Vector2 world, float apart, float from)
            {
                for (int step = 2; step > 0; step--)
                    for (int i = 0; i <= Probes; i += step)
                        for (int k = 0; k <= Probes; k += step)
                        {
                            int oddI = i & 1, oddK = k & 1;
                            if (step == 1 && (oddI | oddK) == 0) continue;
                            meadow.colours[i, k] = MeadowColour.At(world + new Vector2(i, k) * apart);
                            if (step == 1 && FindBetween(i - oddI, k - oddK, i + oddI, k + oddK, 0.5f * oddI, 0.5f * oddK, 2 * apart,
                                out meadow.heights[i, k])) continue;
                            meadow.heights[i, k] = FindGround(corner + new Vector3(i, 0, k) * apart, from, out float height) ? height : float.NaN;
                        }
            }

            /// <summary>
            /// Interpolates the height between four probes, NaN if none of them met grass. Returns false if only some of them did, or if they lie at the top
            /// and the foot of a wall: then the ground itself must be probed.
            /// </summary>
            bool FindBetween(int i, int k, int nextI, int nextK, float x, float z, float apart, out float height)
            {
                var heights = meadow.heights;
                float a = heights[i, k], b = heights[nextI, k], c = heights[i, nextK], d = heights[nextI, nextK];
                height = Maths.Lerp(Maths.Lerp(a, b, x), Maths.Lerp(c, d, x), z);
                float rise = MathF.Max(MathF.Max(a, b), MathF.Max(c, d)) - MathF.Min(MathF.Min(a, b), MathF.Min(c, d));
                return rise < apart || float.IsNaN(a) && float.IsNaN(b) && float.IsNaN(c) && float.IsNaN(d);
            }

            /// <summary>Returns false where no grass grows.</summary>
            static bool FindGround(Vector3 at, float from, out float height)
            {
                bool isFound = PhysicsWorld.Raycast(at with { Y = from }, -Vector3.UnitY, from, out var ground, 1 << Layers.Default);
                height = ground.Point.Y;
                return isFound && ground.Surface == (byte)Surface.Grass && height >= Lowest && ground.Normal.Y >= Steepest;
            }

            void Sow(uint hash, Vector2 inTile, Vector2 world, Vector3 corner, float apart, float wide, float from)
            {
                var ragged = new Vector2((hash >> 6 & 63) - 31.5f, (hash >> 12 & 63) - 31.5f) / 18; // metres; gives fields an irregular edge
                foreach (var path in meadow.paths)
                    if (path.DistanceTo(world) < GardenPath.Half + BladeReach * wide) return;
                bool isField = meadow.Fields.IsField(world + ragged, out var crop);
                if (isField && crop.Height == 0) return;
                if (isField && crop.Cover < 0.9f) // in rows, with soil between them
                {
                    float row = Vector2.Dot(world - meadow.Fields.Corner, FieldMap.AcrossRows) / crop.Rows;
                    inTile += FieldMap.AcrossRows * ((MathF.Round(row) - row) * crop.Rows * 0.85f);
                }
                var (x, z) = (inTile.X / apart, inTile.Y / apart);
                int i = Math.Min((int)x, Probes - 1), k = Math.Min((int)z, Probes - 1);
                (x, z) = (x - i, z - k);
                if (FindBetween(i, k, i + 1, k + 1, x, z, apart, out float height) ? float.IsNaN(height)
                    : !FindGround(corner + new Vector3(inTile.X, 0, inTile.Y), from, out height)) return;
                float clump = Maths.Noise(world.X / 4, world.Y / 4);
                if (wide > 1 && clump < 0.42f && !isField) return;
                var colours = meadow.colours;
                var colour = Vector3.Lerp(Vector3.Lerp(colours[i, k], colours[i + 1, k], x), Vector3.Lerp(colours[i, k + 1], colours[i + 1, k + 1], x), z);
                float tall = (0.6f + 1.6f * clump * clump) * MathF.Sqrt(wide);
                if (isField)
                {
                    colour = crop.Colour * (0.8f + 0.4f * (hash >> 24) / 255f);
                    tall = crop.Height * (0.85f + 0.3f * clump) / (wide > 1 ? TallestClump : TallestBlade);
                }
                var turn = Turns[hash & (Turns.Length - 1)] * wide;
                var pose = new Matrix4x4(turn.X, 0, -turn.Y, 0, 0, tall, 0, 0, turn.Y, 0, turn.X, 0, inTile.X, height, inTile.Y, 1);
                bool blooms = !isField && plants.Count > 1 && (hash >> 20 & 7) == 0 && Maths.Noise(world.X / 13, world.Y / 13) > 0.55f;
                plants[blooms ? 1 : 0].Add(new InstancedMesh.Copy(pose, new(colour, 1)));
            }
        }
    }

    /// <summary>Cosine and sine of the possible rotations of a plant.</summary>
    static readonly Vector2[] Turns = [.. Enumerable.Range(0, 64)
        .Select(static i => new Vector2(MathF.Cos(i * MathF.Tau / 64), MathF.Sin(i * MathF.Tau / 64)))];
}
