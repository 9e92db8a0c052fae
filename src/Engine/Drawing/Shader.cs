using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Identifies a material's property. Names convert to it; keep it in a static field where it is used often.</summary>
public readonly record struct PropertyId(int Number)
{
    /// <summary>Appended to a texture's name, it names the property for how often it repeats (x, y) and where it begins (z, w).</summary>
    public const string ScaleOffset = "_ST";

    static readonly Dictionary<string, int> numbers = [];
    static readonly List<string> names = [""];

    public string Name { get { lock (numbers) return names[Number]; } }

    public static implicit operator PropertyId(string name)
    {
        lock (numbers)
        {
            if (numbers.TryGetValue(name, out int number)) return new(number);
            names.Add(name);
            return new(numbers[name] = names.Count - 1);
        }
    }

    public static implicit operator PropertyId(int number) => new(number);
    public static implicit operator int(PropertyId id) => id.Number;
}

/// <summary>"Layer" is a slice of the texture array that all surfaces share, so it needs no texture unit of its own.</summary>
public enum PropertyKind { Float, Vector, Color, Texture, Layer }

public sealed record ShaderProperty(string Name, PropertyKind Kind, Vector4 Default = default, Texture? Picture = null)
{
    public PropertyId Id { get; } = Name;
}

/// <summary>
/// How a material turns into pixels: the name of its program, the properties that materials can set, and the keywords that change it.
/// </summary>
public sealed partial class Shader
{
    static readonly Dictionary<string, Shader> all = [];
    static readonly List<Shader> order = [];
    static readonly HashSet<string> globalKeywords = [];

    readonly Dictionary<int, int> slots = [];

    public string Name { get; }
    public IReadOnlyList<ShaderProperty> Properties { get; }
    public IReadOnlyList<string> Keywords { get; }

    /// <summary>The default queue of its materials: 2000 for opaque ones, from 2500 for transparent ones, which are drawn back to front.</summary>
    public int RenderQueue { get; }

    /// <summary>The source file, and the macros defined when it is compiled.</summary>
    internal string Source { get; }
    internal string[] Defines { get; }
    internal int Index { get; }

    /// <summary>Back faces are not drawn: walls, roads and land are never seen from behind.</summary>
    internal bool HidesBacks { get; }

    /// <summary>Its texture has holes, so shadows need it too.</summary>
    internal bool HasHoles { get; }

    internal const int FirstClearQueue = 2500;

    Shader(string name, string source, string[] defines, int renderQueue, string[] keywords, params ShaderProperty[] properties)
    {
        (Name, Source, Defines, RenderQueue, Keywords) = (name, source, defines, renderQueue, keywords);
        // each texture gets a property for its scale and offset
        Properties = [.. properties, .. properties.Where(property => property.Kind == PropertyKind.Texture)
            .Select(map => new ShaderProperty(map.Name + PropertyId.ScaleOffset, PropertyKind.Vector, new(1, 1, 0, 0)))];
        HasHoles = defines.Contains("LEAVES");
        HidesBacks = defines.Contains("WALLS") && !defines.Contains("THINGS") || defines.Contains("ROAD") || defines.Contains("LAND");
        Index = order.Count;
        for (int i = 0; i < Properties.Count; i++) slots[Properties[i].Id] = i;
        all[name] = this;
        order.Add(this);
    }

    internal static Shader At(int index) => order[index];

    /// <summary>Returns null if there is no such shader.</summary>
    public static Shader? Find(string name) => all.GetValueOrDefault(name);

    internal int SlotOf(PropertyId id) => slots.TryGetValue(id, out int slot) ? slot : -1;

    /// <summary>Applies to all materials whose shader supports the keyword.</summary>
    public static void SetGlobalKeyword(string keyword, bool enabled)
    {
        if (enabled ? globalKeywords.Add(keyword) : globalKeywords.Remove(keyword)) GlobalVersion++;
    }

    public static bool IsGlobalKeywordEnabled(string keyword) => globalKeywords.Contains(keyword);

    internal static int GlobalVersion { get; private set; }

    internal static void ResetKeywords()
    {
        globalKeywords.Clear();
        GlobalVersion++;
    }
}
