using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// A shader with values for its properties. Colours are those that one sees on a screen, 0 to 1; the renderer makes them linear.
/// Values that the shader does not know are kept, so that a material can change its shader and change back.
/// </summary>
public sealed class Material : EngineObject
{
    /// <summary>A texture with the size of its repeat and where it begins.</summary>
    record struct Map(Texture? Texture, Vector4 ScaleOffset);

    static readonly Vector4 wholeTexture = new(1, 1, 0, 0);

    readonly Dictionary<int, Vector4> numbers = [];
    readonly Dictionary<int, Map> maps = [];
    readonly HashSet<string> keywords = [];
    Shader? shader;
    int? renderQueue;

    public Material(Shader? shader, string name = "")
    {
        this.shader = shader;
        Name = name != "" || shader is null ? name : shader.Name;
    }

    public Shader? Shader
    {
        get => shader;
        set
        {
            if (shader == value) return;
            shader = value;
            Version++;
        }
    }

    /// <summary>Opaque materials lie below 2500; from there on they are drawn back to front.</summary>
    public int RenderQueue
    {
        get => renderQueue ?? shader?.RenderQueue ?? 2000;
        set => renderQueue = value;
    }

    public bool DoubleSidedGlobalIllumination;
    public int GlobalIlluminationFlags;

    /// <summary>Grows with every change that the renderer must send to the graphics card.</summary>
    internal int Version { get; private set; } = 1;

    public bool HasProperty(PropertyId id) => shader is not null && shader.SlotOf(id) >= 0;

    public float GetFloat(PropertyId id) => GetVector(id).X;
    public void SetFloat(PropertyId id, float value) => SetVector(id, new(value));

    public Vector4 GetColor(PropertyId id) => GetVector(id);
    public void SetColor(PropertyId id, Vector4 color) => SetVector(id, color);
    public void SetColor(PropertyId id, float red, float green, float blue, float alpha = 1) => SetVector(id, new(red, green, blue, alpha));

    /// <summary>The shader's own value when none was set; 0 when it has no such property either.</summary>
    public Vector4 GetVector(PropertyId id)
    {
        if (numbers.TryGetValue(id, out var value)) return value;
        int slot = shader?.SlotOf(id) ?? -1;
        return slot < 0 ? default : shader!.Properties[slot].Default;
    }

    public void SetVector(PropertyId id, Vector4 value)
    {
        if (numbers.TryGetValue(id, out var old) && old == value) return;
        numbers[id] = value;
        Version++;
    }

    public Texture? GetTexture(PropertyId id) => maps.TryGetValue(id, out var map) && map.Texture != null ? map.Texture : null;

    public void SetTexture(PropertyId id, Texture? texture)
    {
        maps[id] = maps.TryGetValue(id, out var map) ? map with { Texture = texture } : new(texture, wholeTexture);
        Version++;
    }

    /// <summary>How often the texture repeats (x, y), and where it begins (z, w).</summary>
    public Vector4 GetScaleOffset(PropertyId id) => maps.TryGetValue(id, out var map) ? map.ScaleOffset : wholeTexture;

    public void SetScaleOffset(PropertyId id, Vector4 scaleOffset)
    {
        maps[id] = new(GetTexture(id), scaleOffset);
        Version++;
    }

    public bool IsKeywordEnabled(string keyword) => keywords.Contains(keyword);

    public void SetKeyword(string keyword, bool enabled)
    {
        if (enabled ? keywords.Add(keyword) : keywords.Remove(keyword)) Version++;
    }

    public Material Copy(string? name = null)
    {
        var copy = new Material(shader, name ?? Name)
        {
            renderQueue = renderQueue, DoubleSidedGlobalIllumination = DoubleSidedGlobalIllumination, GlobalIlluminationFlags = GlobalIlluminationFlags,
        };
        foreach (var (id, value) in numbers) copy.numbers[id] = value;
        foreach (var (id, map) in maps) copy.maps[id] = map;
        copy.keywords.UnionWith(keywords);
        return copy;
    }

    public override void Destroy() => IsGone = true;
}
