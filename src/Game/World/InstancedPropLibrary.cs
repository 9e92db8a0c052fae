using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.World;

/// <summary>
/// The things that stand in the world in many copies, such as trees, houses and lamps. Placements refer to them by their index in this list.
/// </summary>
public sealed class InstancedPropLibrary
{
    public sealed class Prototype
    {
        public string name = "";
        public float lodSize = 1;             // metres
        public Vector3 lodReferencePoint;
        public float cullRadius = 1;
        public Vector3 cullCenter;
        public List<Lod> lods = [];           // from near to far
    }

    public sealed class Lod
    {
        /// <summary>The thing's share of the screen height at which this level gives way to the next.</summary>
        public float screenRelativeTransitionHeight;
        public List<Part> parts = [];
    }

    public sealed class Part
    {
        public Mesh mesh = new();
        public Material?[] materials = [];    // empty: the default materials for the mesh's surfaces
        public Vector3 localPosition;
        public Quaternion localRotation = Quaternion.Identity;
        public Vector3 localScale = Vector3.One;
        public bool shadowCasting = true;
        public bool receiveShadows = true;
    }

    /// <summary>
    /// Height of the visible area one metre ahead, at a field of view of 60 degrees; converts screen heights into distances.
    /// </summary>
    const float PictureHeight = 1.1547f;

    public List<Prototype> prototypes = [];
    MeshLevel[]?[] levels = [];
    readonly Dictionary<Material?[], Material?[]> own = []; // each level's original materials, by the array of those in use

    public static float HeightAt(float size, float distance) => size / (PictureHeight * distance);

    /// <summary>The levels of a prototype as the renderer draws them.</summary>
    public MeshLevel[] LevelsOf(int kind) => levels[kind] ??= Fitted([.. prototypes[kind].lods.Select(lod => LevelOf(prototypes[kind], lod))]);

    /// <summary>Swaps in the materials for the current shader level. All copies in the world share them.</summary>
    public void FitMaterials()
    {
        foreach (var known in levels)
            if (known is not null) Fitted(known);
    }

    MeshLevel[] Fitted(MeshLevel[] levels)
    {
        foreach (var (_, worn, _) in levels)
        {
            if (!own.TryGetValue(worn, out var materials)) own.Add(worn, materials = [.. worn]);
            for (int i = 0; i < worn.Length; i++) worn[i] = ShaderDowngradeRuntime.ResolveForCurrentLevel(materials[i]);
        }
        return levels;
    }

    /// <summary>The prototype's index, or −1.</summary>
    public int Find(string name) => prototypes.FindIndex(prototype => prototype.name == name);

    static MeshLevel LevelOf(Prototype prototype, Lod lod)
    {
        var part = lod.parts[0];
        var materials = part.materials.Length > 0 ? part.materials : MeshParts.MaterialsFor(part.mesh);
        return new(part.mesh, materials, prototype.lodSize / (PictureHeight * lod.screenRelativeTransitionHeight));
    }

    public void Write(BinaryWriter file)
    {
        file.Write(prototypes.Count);
        foreach (var prototype in prototypes)
        {
            file.Write(prototype.name);
            file.Write(prototype.lodSize);
            file.Write(prototype.cullRadius);
            file.Write(prototype.lods.Count);
            foreach (var lod in prototype.lods)
            {
                file.Write(lod.screenRelativeTransitionHeight);
                lod.parts[0].mesh.Write(file);
            }
        }
    }

    public static InstancedPropLibrary Read(BinaryReader file) => Read(file, Mesh.Read);

    /// <summary>For meshes that are only drawn, so that their triangles need not stay in memory.</summary>
    public static InstancedPropLibrary ReadToDraw(BinaryReader file) => Read(file, Mesh.ReadToDraw);

    static InstancedPropLibrary Read(BinaryReader file, Func<BinaryReader, Mesh> readMesh)
    {
        var library = new InstancedPropLibrary();
        for (int left = file.ReadInt32(); left > 0; left--)
        {
            var prototype = new Prototype { name = file.ReadString(), lodSize = file.ReadSingle(), cullRadius = file.ReadSingle() };
            for (int levels = file.ReadInt32(); levels > 0; levels--)
                prototype.lods.Add(new() { screenRelativeTransitionHeight = file.ReadSingle(),
                    parts = [new() { mesh = readMesh(file) }] });
            library.prototypes.Add(prototype);
        }
        library.levels = new MeshLevel[]?[library.prototypes.Count];
        Parallel.For(0, library.levels.Length, kind =>
        {
            string name = library.prototypes[kind].name;
            if (ParkedCars.Knows(name)) library.levels[kind] = ParkedCars.LevelsOf(name);
            else if (Sitters.Knows(name)) library.levels[kind] = Sitters.LevelsOf(name);
        });
        return library;
    }
}
