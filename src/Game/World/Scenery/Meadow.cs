using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// Blades of grass around the camera. What stands in a place depends on the place alone, so it stays put when the camera moves; beyond
/// the small blades, fewer and larger clumps keep the meadow from turning into paint.
/// </summary>
public sealed class Meadow : Component, IWorldShiftListener
{
    const float Lowest = 2.8f, Steepest = 0.84f; // metres above the sea; the least that the ground may face up
    const float Above = 60;                      // metres over the camera from where the ground is looked for
    const float FrameShare = 0.05f;              // of a frame's time in which new tiles may grow; one grows in any case

    [Needed] public InstancedPropLibrary Library = null!;
    [Needed] public WorldChunkStreamingManager Streaming = null!;

    const float BladesApart = 0.46f, Thinnest = 1.2f; // metres, at the usual distance of sight and at the shortest
    const float ClumpsApart = 2.3f; // metres; closer for who sees far
    const int Probes = 8; // to a side of a tile: between them the ground is taken as even

    readonly List<Ring> rings = [];
    readonly float[,] heights = new float[Probes + 1, Probes + 1]; // of the ground under the tile that grows; not a number where no grass grows
    float reach; // for which the rings were made

    /// <summary>Everything around the camera has its grass.</summary>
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
        foreach (var ring in rings) IsGrown &= ring.Follow(eye);
    }

    /// <summary>Who sees far has a wide meadow, and close by a thick one.</summary>
    void Plant(float reach)
    {
        foreach (var ring in rings) ring.Clear();
        rings.Clear();
        rings.Add(new(this, tileSize: 8, across: Odd(9), cell: MathF.Min(BladesApart / reach, Thinnest), wide: 1, "grass 0", "grass 2"));
        rings.Add(new(this, tileSize: 32, across: Odd(7), cell: MathF.Min(ClumpsApart / reach, ClumpsApart), wide: 2, "grass 1"));

        int Odd(int usual) => Maths.FloorToInt(usual * reach / 2) * 2 + 1;
    }

    /// <summary>Square tiles that part a chunk evenly, each used again for another place when it is left behind.</summary>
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

        /// <summary>False when there was not enough time for all of it.</summary>
        public bool Follow(Vector3 eye)
        {
            int middleX = Maths.FloorToInt(eye.X / tileSize), middleZ = Maths.FloorToInt(eye.Z / tileSize), half = across / 2;
            double until = Clock.SinceStart + Clock.UnscaledFrameTime * FrameShare;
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
                if (plants.Count == 0)
                    foreach (string kind in kinds)
                        plants.Add(patch.Add<InstancedMesh>(copies =>
                            (copies.Levels, copies.CastsShadows) = (meadow.Library.LevelsOf(meadow.Library.Find(kind)), false)));
                foreach (var kind in plants) kind.Clear();
                patch.Transform.LocalPosition = new(x * ring.tileSize, 0, z * ring.tileSize);
                int count = (int)(ring.tileSize / ring.cell);
                Probe(ring.tileSize / Probes, from);
                for (int i = 0; i < count; i++)
                    for (int k = 0; k < count; k++) Sow(x * count + i, z * count + k, new Vector2(i, k) * ring.cell, ring, from);
            }

            void Probe(float apart, float from)
            {
                for (int i = 0; i <= Probes; i++)
                    for (int k = 0; k <= Probes; k++)
                        meadow.heights[i, k] = FindGround(patch.Transform.Position + new Vector3(i, 0, k) * apart, from, out float height) ? height : float.NaN;
            }

            /// <summary>False where no grass grows.</summary>
            static bool FindGround(Vector3 at, float from, out float height)
            {
                bool isFound = PhysicsWorld.Raycast(at with { Y = from }, -Vector3.UnitY, from, out var ground, 1 << Layers.Default);
                height = ground.Point.Y;
                return isFound && ground.Surface == (byte)Surface.Grass && height >= Lowest && ground.Normal.Y >= Steepest;
            }

            /// <summary>Between four probes that all met grass, or met none, nobody has to ask again.</summary>
            bool FindGround(Vector2 inTile, float apart, float from, out float height)
            {
                var (x, z) = (inTile.X / apart, inTile.Y / apart);
                int i = Math.Min((int)x, Probes - 1), k = Math.Min((int)z, Probes - 1);
                var heights = meadow.heights;
                height = Maths.Lerp(Maths.Lerp(heights[i, k], heights[i + 1, k], x - i), Maths.Lerp(heights[i, k + 1], heights[i + 1, k + 1], x - i), z - k);
                if (!float.IsNaN(height)) return true;
                bool isBare = float.IsNaN(heights[i, k]) && float.IsNaN(heights[i + 1, k]) && float.IsNaN(heights[i, k + 1]) && float.IsNaN(heights[i + 1, k + 1]);
                return !isBare && FindGround(patch.Transform.Position + new Vector3(inTile.X, 0, inTile.Y), from, out height);
            }

            void Sow(int cellX, int cellZ, Vector2 corner, Ring ring, float from)
            {
                uint hash = (uint)(cellX * 73856093 ^ cellZ * 19349663);
                hash = (hash ^ hash >> 13) * 1274126177;
                float a = (hash & 1023) / 1023f, b = (hash >> 10 & 1023) / 1023f;
                var inTile = corner + new Vector2(a, b) * ring.cell;
                if (!FindGround(inTile, ring.tileSize / Probes, from, out float height)) return;
                var world = WorldOriginManager.WorldFromLocal(patch.Transform.Position + new Vector3(inTile.X, 0, inTile.Y));
                float clump = Maths.Noise(world.X / 4, world.Z / 4);
                if (ring.wide > 1 && clump < 0.42f) return;
                float tall = 0.6f + 1.6f * clump * clump;
                var pose = Matrix4x4.CreateScale(ring.wide, tall * MathF.Sqrt(ring.wide), ring.wide) * Matrix4x4.CreateRotationY(a * 6.3f)
                    * Matrix4x4.CreateTranslation(inTile.X, height, inTile.Y);
                bool blooms = plants.Count > 1 && (hash >> 20 & 7) == 0 && Maths.Noise(world.X / 13, world.Z / 13) > 0.55f;
                plants[blooms ? 1 : 0].Add(new InstancedMesh.Copy(pose, new(MeadowColour.At(new(world.X, world.Z)), 1)));
            }
        }
    }
}
