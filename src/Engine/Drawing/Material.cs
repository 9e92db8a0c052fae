using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// A shader with values for its properties. Colours are gamma-encoded, as on a screen, from 0 to 1; the renderer makes them linear. Values that the shader
/// does not know are kept, so that a material can change its shader and change back.
/// </summary>
public sealed class Material : EngineObject
{
    readonly Dictionary<int, Vector4> numbers = [];
    readonly Dictionary<int, Texture?> textures = [];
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

    /// <summary>Below 2500 for opaque materials; from there on, materials are drawn back to front.</summary>
    public int RenderQueue
    {
        get => renderQueue ?? shader?.RenderQueue ?? 2000;
        set => renderQueue = value;
    }

    internal Gpu.GpuMaterial? OnCard;

    /// <summary>Grows with every change that the renderer must send to the graphics card.</summary>
    internal int Version { get; private set; } = 1;

    public bool HasProperty(PropertyId id) => shader is not null && shader.SlotOf(id) >= 0;

    public float GetFloat(PropertyId id) => GetVector(id).X;
    public void SetFloat(PropertyId id, float value) => SetVector(id, new(value));

    public Vector4 GetColor(PropertyId id) => GetVector(id);
    public void SetColor(PropertyId id, Vector4 color) => SetVector(id, color);
    public void SetColor(PropertyId id, float red, float green, float blue, float alpha = 1) => SetVector(id, new(red, green, blue, alpha));

    /// <summary>Returns the shader's default if no value was set, or 0 if the shader has no such property.</summary>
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

    /// <summary>Returns the shader's default if none was set.</summary>
    public Texture? GetTexture(PropertyId id)
    {
        if (textures.TryGetValue(id, out var texture)) return texture != null ? texture : null;
        int slot = shader is null ? -1 : shader.SlotOf(id);
        return slot < 0 ? null : shader!.Properties[slot].Picture;
    }

    public void SetTexture(PropertyId id, Texture? texture)
    {
        if (textures.TryGetValue(id, out var old) && ReferenceEquals(old, texture)) return;
        textures[id] = texture;
        Version++;
    }

    /// <summary>
    /// How often the texture repeats (x, y), and where it begins (z, w). It is the property "_BaseMap_ST" for "_BaseMap".
    /// </summary>
    public Vector4 GetScaleOffset(PropertyId texture) => GetVector(texture.Name + PropertyId.ScaleOffset);
    public void SetScaleOffset(PropertyId texture, Vector4 scaleOffset) => SetVector(texture.Name + PropertyId.ScaleOffset, scaleOffset);

    public bool IsKeywordEnabled(string keyword) => keywords.Contains(keyword);

    public void SetKeyword(string keyword, bool enabled)
    {
        if (enabled ? keywords.Add(keyword) : keywords.Remove(keyword)) Version++;
    }

    /// <summary>Whether the two look exactly the same on the screen.</summary>
    public bool LooksLike(Material other)
    {
        if (ReferenceEquals(this, other)) return true;
        if (!ReferenceEquals(shader, other.shader) || RenderQueue != other.RenderQueue || !keywords.SetEquals(other.keywords)) return false;
        for (int i = 0; i < shader?.Properties.Count; i++)
        {
            var id = shader.Properties[i].Id;
            if (GetVector(id) != other.GetVector(id) || !ReferenceEquals(GetTexture(id), other.GetTexture(id))) return false;
        }
        return true;
    }

    public Material Copy(string? name = null)
    {
        var copy = new Material(shader, name ?? Name) { renderQueue = renderQueue };
        foreach (var (id, value) in numbers) copy.numbers[id] = value;
        foreach (var (id, texture) in textures) copy.textures[id] = texture;
        copy.keywords.UnionWith(keywords);
        return copy;
    }

    public override void Destroy() => IsGone = true;
}
